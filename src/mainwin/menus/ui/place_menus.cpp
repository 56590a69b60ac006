#include "mainwin/menus/ui/place_menus.h"

#include <QApplication>
#include <QCursor>
#include <QMenu>
#include <algorithm>
#include <vector>

#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/keys.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/actions/panel_commands.h"
#include "mainwin/menus/ui/menu_editor.h"
#include "mainwin/menus/user_menu.h"
#include "mainwin/ui/main_window.h"
#include "panels/drawing/path_display.h"
#include "panels/load.h"
#include "panels/tabs/folder_tabs.h"

namespace {

// The latest 26 places; one that was visited twice stands there once.
std::vector<int> PlacesToShow(const DirHistory& history) {
  constexpr int kMost = 26;
  std::vector<int> places;
  for (int i = std::min(history.Count() - 1, history.Position() + kMost);
       i >= 0 && static_cast<int>(places.size()) < kMost; --i)
    if (std::ranges::none_of(places, [&](int shown) { return history[shown] == history[i]; }))
      places.push_back(i);
  if (!CurrentSettings()->reverseHistory) std::ranges::reverse(places);
  return places;
}

QPoint PointFor(const TZARVANE& window, Side side, MenuPlace where) {
  if (where == kAtPointer) return QCursor::pos();
  const PanelWidget& panel = *window.Panels[side];
  return where == kOverActiveList
             ? panel.List->mapToGlobal(QPoint())
             : panel.Path->mapToGlobal(QPoint(panel.Path->width(), panel.Path->height()));
}

}  // namespace

void ShowHistoryMenu(TZARVANE& window, MenuPlace where) {
  const Side side = SideOfHistory();
  const DirHistory& history = Panel(side).history;
  if (history.Count() == 0) return PanelHost().Beep(BeepKind::Default);
  QMenu menu(&window);
  for (const int place : PlacesToShow(history)) {
    QAction* item = menu.addAction(WithoutMnemonic(TextOfPlace(history[place])));
    item->setData(place);
    item->setCheckable(history[place] == history[history.Position()]);  // no empty boxes beside the others
    item->setChecked(true);
    if (item->isChecked()) menu.setActiveAction(item);
  }
  const QAction* chosen = menu.exec(PointFor(window, side, where));
  if (!chosen) return;
  window.FocusPanel(side);
  const int index = chosen->data().toInt();
  const Modifiers held = HeldKeys(QApplication::keyboardModifiers());
  if ((held.ctrl || held.shift) && TabsEnabled())
    InsertDirTab(side, TabFor(side, history[index]), true);
  else
    GotoDirHistoryEntry(side, index);
}

// The hotlist

namespace {

constexpr int kAdd = -1, kRemove = -2, kConfigure = -3;

void Fill(QMenu& menu, const std::vector<MenuItem>& items, int marked) {
  for (const MenuItem& item : items) {
    if (item.kind == MenuItem::Kind::Separator) {
      menu.addSeparator();
    } else if (item.kind == MenuItem::Kind::Popup) {
      Fill(*menu.addMenu(ToQt(item.caption)), item.items, marked);
    } else {
      QAction* action = menu.addAction(ToQt(item.caption));
      action->setData(item.entry);
      action->setCheckable(item.entry == marked);
      action->setChecked(item.entry == marked);
    }
  }
}

void AddPlace(TZARVANE& window, const Location& place) {
  if (ReadEntries(MainSettings(), kHotlist).size() >= kMostMenuEntries)
    return PanelHost().Beep(BeepKind::Error);
  ChecksQuestion question{.caption = "Zarvane",
                          .info = LoadLangString(text::kNewTitleForMenuEntry),
                          .line = ProposedTitle(place),
                          .checks = {{LoadLangString(text::kAlsoSaveTargetFolder)}}};
  if (EditChecksDialog(&window, question) != kOk) return;
  const UserEntry entry{
      .title = WithoutLeadingDashes(*question.line),
      .cmd = "cd " + HotlistPath(place),
      .path = question.checks[0].on ? HotlistPath(Panel(Other(ActivePanel())).location) : ""};
  if (entry.title.empty()) return;
  UserEntries hotlist = ReadEntries(MainSettings(), kHotlist);
  hotlist.push_back(entry);
  TellIfUnsaved(WriteEntries(MainSettings(), kHotlist, hotlist));
}

void RemovePlace(const Location& place) {
  UserEntries hotlist = ReadEntries(MainSettings(), kHotlist);
  const int entry = FindInHotlist(hotlist, place);
  if (entry == 0) return;
  RemoveMenuEntry(hotlist, entry - 1);
  TellIfUnsaved(WriteEntries(MainSettings(), kHotlist, hotlist));
}

}  // namespace

void ShowHotlistMenu(TZARVANE& window, MenuPlace where) {
  const Side side = where == kBelowRightPath ? kRight : where == kBelowLeftPath ? kLeft : ActivePanel();
  window.FocusPanel(side);
  const Location place = Panel(side).location;
  const UserEntries entries = ReadEntries(MainSettings(), kHotlist);
  const int marked = FindInHotlist(entries, place);
  QMenu menu(&window);
  const UserMenu hotlist = MakeUserMenu(entries, CommandNames::Load());
  Fill(menu, hotlist.items, marked ? marked : kAdd);
  if (!hotlist.items.empty()) menu.addSeparator();
  QAction* toggle =
      menu.addAction(ToQt(LoadLangString(marked ? text::kRemoveCurrentFolder : text::kAddCurrentFolder)));
  toggle->setData(marked ? kRemove : kAdd);
  toggle->setEnabled(place.Kind() != PlaceKind::None);
  if (!(CurrentSettings()->restrictInterface & kNoHotlistEditing))
    menu.addAction(ToQt(LoadLangString(text::kConfigure)))->setData(kConfigure);
  const QAction* chosen = menu.exec(PointFor(window, side, where));
  if (!chosen) return;
  const int entry = chosen->data().toInt();
  if (entry == kAdd) {
    AddPlace(window, place);
  } else if (entry == kRemove) {
    RemovePlace(place);
  } else if (entry == kConfigure) {
    EditDirMenu(&window);
  } else {
    RunUserEntry(entries, entry, HeldKeys(QApplication::keyboardModifiers()), true);
  }
}
