#include "viewer/ui/zivuri.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <algorithm>
#include <tuple>

#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/keys.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_text.h"
#include "panels/refresh.h"
#include "platform/files/changing.h"
#include "platform/paths.h"
#include "platform/process/programs.h"
#include "viewer/formats/links.h"
#include "viewer/print/ui/print_dialog.h"
#include "viewer/saving.h"
#include "viewer/ui/config_dialogs.h"
#include "viewer/ui/search_dialog.h"
#include "viewer/views/ui/text_view.h"

namespace viewer {
namespace {

constexpr int kViewerHelp = 380;
constexpr char kFitKey[] = "ShrinkBitmap";

// Action lists the modes and the fonts in the order of ViewMode and FontKind.
template <class Kind>
std::optional<Kind> Among(Action action, Action first, Action last) {
  if (action < first || action > last) return std::nullopt;
  return static_cast<Kind>(static_cast<int>(action) - static_cast<int>(first) + 1);
}
std::optional<ViewMode> ModeOf(Action action) {
  return Among<ViewMode>(action, Action::Text, Action::Utf8);
}
std::optional<FontKind> FontOf(Action action) {
  return Among<FontKind>(action, Action::Ansi, Action::Variable);
}

}  // namespace

TZivuri::TZivuri(bool quickView, QWidget* parent)
    : QWidget(parent),
      quickView_(quickView),
      fit_(MainSettings().GetInt(kSection, kFitKey, 0)),
      view_(new View(this)) {
  setObjectName("TZivuri");
  setFocusProxy(view_);
}

void TZivuri::Shut() {
  CloseContent();
  if (fit_ != (MainSettings().GetInt(kSection, kFitKey, 0) != 0))
    std::ignore = MainSettings().Set(kSection, kFitKey, fit_ ? "1" : "0");
}

bool TZivuri::MayClose() {
  const bool may = !busy_ && !view_->Searching();
  view_->AbortSearch();
  return may;
}

TextView* TZivuri::Text() const {
  return dynamic_cast<TextView*>(view_);
}

bool TZivuri::Enabled(Action action) const {
  if (action == Action::Open) return copies_.Path().empty();
  if (action == Action::SaveAs) return showsFile_;
  if (action == Action::NextFile || action == Action::PreviousFile) return files_.size() > 1;
  const bool needsText = (action >= Action::Copy && action <= Action::FindNextReversed) || FontOf(action);
  if (needsText) return view_->Can(Action::Find);
  const bool ofView =
      action == Action::Print || action == Action::GoToPercent || action == Action::FullScreen;
  return !ofView || view_->Can(action);
}

std::optional<bool> TZivuri::Checked(Action action) const {
  if (const auto mode = ModeOf(action)) return mode == display_.mode;
  if (const auto font = FontOf(action)) return font == display_.font;
  if (action == Action::Wrap || action == Action::Fit) return action == Action::Wrap ? wrap_ : fit_;
  return std::nullopt;
}

void TZivuri::Run(Action action) {
  if (view_->Searching()) return view_->AbortSearch();
  if (busy_ || !Enabled(action)) return;
  if (action <= Action::Right) return view_->Scroll(action);
  if (const auto mode = ModeOf(action)) return SetMode(*mode);
  if (const auto font = FontOf(action)) return SetFont(*font);
  switch (action) {
    case Action::Open:
      return Open();
    case Action::SaveAs:
      return SaveAs();
    case Action::NextFile:
      return Step(1);
    case Action::PreviousFile:
      return Step(-1);
    case Action::Reload:
      return Reload();
    case Action::Print:
      return view_->Print(Path());
    case Action::PrintSetup:
      return void(ShowPrintConfig(this));
    case Action::Copy:
      return view_->Copy();
    case Action::SelectAll:
      return view_->SelectAll();
    case Action::Find:
    case Action::FindBackwards:
      return Find(action == Action::FindBackwards);
    case Action::FindNext:
    case Action::FindNextReversed:
      return FindNext(action == Action::FindNextReversed);
    case Action::GoToPercent:
      return AskPercent();
    case Action::Wrap:
    case Action::Fit:
      return Toggle(action);
    case Action::Configure:
      return Configure();
    case Action::Help:
      return ShowHelpTopic(kViewerHelp, window());
    default:
      return OnOwnerAction(action);
  }
}

// Events

void TZivuri::keyPressEvent(QKeyEvent* event) {
  const auto action =
      ActionOfKey(VirtualKey(*event), event->text().isEmpty() ? 0 : event->text()[0].unicode(),
                  HeldKeys(event->modifiers()), quickView_);
  if (!view_->Searching()) return action ? Run(*action) : event->ignore();
  // The keys that start a search may still be down.
  constexpr int kHarmless[] = {Qt::Key_F3,  Qt::Key_F5,    Qt::Key_F7,     Qt::Key_Tab,
                               Qt::Key_Alt, Qt::Key_Shift, Qt::Key_Control};
  if (std::ranges::count(kHarmless, event->key()) == 0) view_->AbortSearch();
}

void TZivuri::mousePressEvent(QMouseEvent* event) {
  if (event->button() == Qt::BackButton) Run(quickView_ ? Action::PanelUp : Action::PreviousFile);
  if (event->button() == Qt::ForwardButton) Run(quickView_ ? Action::PanelDown : Action::NextFile);
}

void TZivuri::contextMenuEvent(QContextMenuEvent* event) {
  auto* menu = new QMenu(this);
  menu->setAttribute(Qt::WA_DeleteOnClose);
  if (view_->HasSelection())
    connect(menu->addAction(ToQt(LoadLangString(text::kCopyAsText))), &QAction::triggered, this,
            [this] { Run(Action::Copy); });
  view_->AddToMenu(*menu, event->globalPos());
  menu->isEmpty() ? menu->deleteLater() : menu->popup(event->globalPos());
}

void TZivuri::resizeEvent(QResizeEvent*) {
  view_->setGeometry(rect());
}

void TZivuri::changeEvent(QEvent* event) {
  if (event->type() == QEvent::PaletteChange) ReadZivuriColors();
}

// Files

void TZivuri::Step(int by) {
  if (!files_.empty()) index_ = (index_ + files_.size() + by) % files_.size();
  Load({});
}

void TZivuri::Reload() {
  const TextView* text = showsFile_ ? Text() : nullptr;
  Load(text ? Wish{display_.mode, text->Top()} : Wish{});
}

void TZivuri::Open() {
  std::string path(FolderOf(Path()));
  if (ShowOpenDialog(this, path, "*.*")) LoadFile({path});
}

void TZivuri::SaveAs() {
  const Source source = Text() ? Text()->Shown() : Source{.path = Path()};
  const std::string path = Path();
  std::string target =
      FolderForSaving() + std::string(NameOf(path)) + (Mode() == ViewMode::Html ? ".txt" : "");
  if (!ShowSaveDialog(this, target, "*.*")) return;
  const Saved saved = AwaitOrLeave(this, [source, target](Progress& progress) {
                        return viewer::SaveAs(source, target, progress);
                      }).value_or(Saved::Stopped);
  if (saved == Saved::Done) return PlacesChanged({{.path = std::string(FolderOf(target))}});
  const int text = saved == Saved::ReadError    ? text::kReadError
                   : saved == Saved::WriteError ? text::kWriteError
                                                : text::kAbortedByUser;
  Box(this, LoadLangString(text), DisplayName(saved == Saved::ReadError ? path : target), BoxButtons::Ok,
      BoxIcon::Warning);
}

// The copies stay: pages that were unpacked together link to each other.
void TZivuri::FollowLink(const std::string& link) {
  const LinkKind kind = KindOfLink(link);
  if (kind != LinkKind::Local) {
    if (kind == LinkKind::Refused || OpenUrl(WebAddress(link))) QApplication::beep();
    return;
  }
  const auto target =
      AwaitOrLeave(this, [link, page = Path()](Progress&) { return ResolveLink(link, page); });
  if (!target || !Text()) return;
  if (!target->found) {
    TellAbout(this, text::kFileNotFound, DisplayName(target->path), BoxIcon::Warning);
    return;
  }
  if (target->path == Path())
    return target->anchor.empty() ? Text()->ShowFrom(0) : Text()->GotoAnchor(target->anchor);
  files_.resize(++index_);
  files_.push_back(target->path);
  Load({.anchor = target->anchor});
}

// The look

void TZivuri::SetMode(ViewMode mode) {
  if (!showsFile_) return Load({mode});
  const auto ownBytes = [](ViewMode each) { return each != ViewMode::Picture && each != ViewMode::Html; };
  if (display_.mode == ViewMode::Picture && mode != ViewMode::Picture) display_.autoMode = false;
  if (mode != ViewMode::Picture && mode != ViewMode::Html) display_.guessedUtf8 = false;
  if (!Text() || (mode != display_.mode && !(ownBytes(mode) && ownBytes(display_.mode)))) return Load({mode});
  display_.mode = mode;
  Text()->SetMode(mode);
}

void TZivuri::SetFont(FontKind font) {
  display_.font = font;
  view_->Use(CurrentLook());
}

void TZivuri::Toggle(Action action) {
  if (!view_->Can(action)) return QApplication::beep();
  if (action == Action::Wrap)
    ZivuriWrap() = wrap_ = !wrap_;
  else
    fit_ = !fit_;
  view_->Use(CurrentLook());
}

void TZivuri::Configure() {
  if (!ShowZivuriConfig(this)) return;
  options_ = ReadOptions();
  Load({});
}

// Finding

void TZivuri::Find(bool backwards) {
  SearchRequest request = LastSearch();
  request.backwards = backwards;
  if (!SearchTextDlg(this, "Zivuri", Text() && Mode() != ViewMode::Unicode, request) || request.text.empty())
    return;
  LastSearch() = request;
  backwards_ = request.backwards;
  view_->Find(request, false);
}

void TZivuri::FindNext(bool reversed) {
  SearchRequest request = LastSearch();
  if (request.text.empty()) {
    QApplication::beep();
    return Find(reversed);
  }
  request.backwards = backwards_ ^= reversed;
  view_->Find(request, true);
}

void TZivuri::AskPercent() {
  TextQuestion question{.caption = "Zivuri", .prompt = LoadLangString(text::kGoToPosition)};
  if (InputDialog(this, question) != kOk) return;
  if (const int percent = ParseInteger(question.text).value_or(-1); percent >= 0 && percent <= 100)
    view_->GoToPercent(percent);
}

}  // namespace viewer
