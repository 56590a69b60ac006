#include "mainwin/viewing/ui/quick_view.h"

#include <QApplication>
#include <QPointer>

#include "foundation/controls/key_state.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialog.h"
#include "mainwin/timers.h"
#include "mainwin/ui/main_window.h"
#include "mainwin/viewing/covered_panel.h"
#include "mainwin/viewing/description.h"
#include "mainwin/viewing/view_entries.h"
#include "panels/model/shell_place.h"
#include "panels/result_list.h"
#include "panels/tabs/folder_tabs.h"
#include "platform/paths.h"
#include "viewer/ui/zivuri.h"

namespace {

constexpr int kInFolders = 15, kElsewhere = 500;  // milliseconds for which the cursor must rest

}  // namespace

bool QuickView::Target::operator==(const Target& other) const {
  return path == other.path && entry.DateTime == other.entry.DateTime &&
         (entry.IsDir() || entry.Size == other.entry.Size);
}

QuickView::QuickView(TZARVANE& window) : window_(window), fetching_(&window) {
  for (const Side side : kSides) {
    window.Panels[side]->OnList.Add([this, side, alive = QPointer(this)] {
      if (alive && pane_ && side == feeding_) CursorMayHaveMoved();
    });
    Tabs(side).changed.Add([this, side, alive = QPointer(this)] {
      if (alive && side != feeding_ && Tabs(side).current != coveredTab_) Close();
    });
  }
  Timers().SetAction(WindowTimer::QuickView, [this] {
    const bool inUse = DialogIsOpenOver(&window_) || QApplication::activePopupWidget() || Awaiting();
    inUse || Keys().HoldsCursorKey() ? UpdateSoon() : Update();
  });
  connect(qApp, &QApplication::focusChanged, this, [this] {
    if (pane_) window_.ShowActive();
  });
}

void QuickView::Open(Side feeding) {
  Close();
  feeding_ = feeding;
  coveredTab_ = Tabs(Other(feeding)).current;
  window_.FocusPanel(feeding);
  SetActivePanel(feeding);
  pane_ = new viewer::TZivuri(true);
  pane_->OnChange = [this] { ShowCaption(); };
  pane_->OnOwnerAction = [this](viewer::Action action) { Run(action); };
  window_.Panels[Other(feeding)]->SetCover(pane_);
  SetCoveredSide(Other(feeding), [this] { Close(); });
  window_.LayOut();
  window_.ShowActive();
  wanted_ = UnderCursor();
  Update();
}

void QuickView::Close() {
  if (!pane_) return;
  Timers().Stop(WindowTimer::QuickView);
  fetching_.Cancel();
  if (window_.Panels[Other(feeding_)]->CoverHasFocus()) window_.FocusPanel(feeding_);
  pane_->Shut();
  SetCoveredSide(std::nullopt);
  window_.Panels[Other(feeding_)]->SetCover(nullptr);
  std::exchange(pane_, nullptr)->deleteLater();
  shown_.reset();
  window_.LayOut();
  window_.ShowActive();
}

QuickView::Target QuickView::UnderCursor() const {
  const PanelState& panel = Panel(feeding_);
  const tfileitem* item = panel.CursorItem();
  if (!item) return {};
  if (panel.view == PanelView::Tree)
    return {AddBackslash(panel.AppendTreeCursorDir(panel.GetPanelDir())), *item};
  if (item->IsParent()) return {panel.GetPanelFullPath(), *item};
  const std::string path = PathOfEntry(panel, *item);
  return {item->IsDir() ? AddBackslash(path) : path, WithRealPath(*item)};
}

void QuickView::CursorMayHaveMoved() {
  const Target target = UnderCursor();
  const bool moved = target != wanted_;
  wanted_ = target;
  if (moved) UpdateSoon();
}

void QuickView::UpdateSoon() {
  Timers().Start(WindowTimer::QuickView,
                 PlaceOfEntries(Panel(feeding_)).Kind() == PlaceKind::Folder ? kInFolders : kElsewhere);
}

void QuickView::Update() {
  if (!pane_ || shown_ == wanted_) return;
  shown_ = wanted_;
  name_ = wanted_.entry.Name;
  fetching_.Cancel();
  pane_->CloseContent();
  const Location place = PlaceOfEntries(Panel(feeding_));
  if (wanted_.path.empty()) return;
  if (!wanted_.entry.IsDir())
    fetching_.Start(
        [place, entry = wanted_.entry](Progress& progress) {
          return ContentsOf(place, {&entry, 1}, progress, nullptr);
        },
        [this](LocalContents contents) { Show(std::move(contents)); });
  else if (place.Kind() == PlaceKind::Folder || (wanted_.entry.Flags & flag::kHasPath))
    pane_->LoadFile({wanted_.path});
  else
    pane_->ShowSign("");
}

// An archive shows its own bytes until its description has come.
void QuickView::Show(LocalContents contents) {
  if (!contents.supported)
    return pane_->ShowSign(ReplaceChar(LoadLangString(text::kFileOnServer), '\r', "\n"));
  if (contents.files.empty()) return pane_->ShowSign("");
  const std::string path = contents.files.front().path;
  if (contents.copies.Path().empty())
    fetching_.Start([path](Progress& progress) { return FetchDescription(path, progress); },
                    [this](LocalContents description) {
                      if (description.files.empty()) return;
                      name_ += "/" + std::string(NameOf(description.files.front().path));
                      pane_->LoadFile({description.files.front().path}, std::move(description.copies));
                    });
  if (pane_->Path().empty()) pane_->LoadFile({path}, std::move(contents.copies));
}

void QuickView::ShowCaption() {
  if (!pane_) return;
  const std::string plugin = pane_->PluginName();
  window_.Panels[Other(feeding_)]->SetCoverCaption(DisplayName(name_) +
                                                   (plugin.empty() ? "" : " - " + plugin));
}

void QuickView::Run(viewer::Action action) {
  ListState& rows = Panel(feeding_).rows;
  if (action == viewer::Action::PanelDown) rows.SetCursor(rows.Cursor() + 1);
  if (action == viewer::Action::PanelUp) rows.SetCursor(rows.Cursor() - 1);
}
