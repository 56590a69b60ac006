// How the pane gets from a path to a view: open the file, offer it to the plug-ins, prepare what shows it.
#include <QApplication>
#include <QScopedValueRollback>
#include <chrono>
#include <thread>

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/gui_host.h"
#include "foundation/ui/message_box.h"
#include "platform/paths.h"
#include "viewer/plugins/ui/plugin_view.h"
#include "viewer/ui/zivuri.h"
#include "viewer/views/ui/media_view.h"
#include "viewer/views/ui/picture_view.h"
#include "viewer/views/ui/rich_view.h"
#include "viewer/views/ui/text_view.h"

namespace viewer {
namespace {

constexpr Position kMostRichText = 512 << 20;
// So long must the cursor of a panel stand on a sound or film before the quick view plays it. Qt 6.4 can
// lock itself for good in QMediaPlayer::setSource when one player follows the other at once.
constexpr std::chrono::milliseconds kRest{300};

}  // namespace

// Runs a slow step in a worker. A window waits for it. The quick view calls `done` later, unless it has got
// another file by then.
template <class Job, class Done>
void TZivuri::Work(Job job, Done done) {
  if (quickView_) return loading_.Start(std::move(job), std::move(done));
  auto result = [&] {
    const QScopedValueRollback busy(busy_, true);
    return AwaitOrLeave(isVisible() ? this : MainWindow(), std::move(job));
  }();
  result ? done(std::move(*result)) : ShowFixed("...");
}

bool TZivuri::LoadFile(std::vector<std::string> files, WorkFolder copies,
                       const std::vector<std::string>& neighbours) {
  CloseContent();
  files_ = std::move(files);
  chosen_ = files_.size();
  files_.insert(files_.end(), neighbours.begin(), neighbours.end());
  copies_ = std::move(copies);
  Load({});
  return showsFile_;
}

void TZivuri::ShowSign(std::string text) {
  CloseContent();
  ShowFixed(std::move(text));
}

void TZivuri::CloseContent() {
  loading_.Cancel();
  files_.clear();
  index_ = 0;
  showsFile_ = false;
  Show(new View(this));
  copies_ = {};
}

void TZivuri::Load(const Wish& wish) {
  if (files_.empty()) return;
  showsFile_ = false;
  Show(new View(this));
  Work([path = Path()](Progress&) { return std::make_shared<const OpenedFile>(OpenFile(path)); },
       [this, wish](const Opened& file) { Choose(file, wish); });
}

void TZivuri::Choose(const Opened& file, const Wish& wish) {
  const bool force = wish.mode == ViewMode::Picture;
  if (wish.mode && !force) return file->Failed() ? ShowFailure(*file) : ShowText(file, wish);
  const ViewMode mode = wish.mode.value_or(display_.mode);
  Options options = options_;
  options.rtf |= force;
  const FileKind kind = KindOfFile(*file, options, mode);
  const bool offered = (options.bmpStartup || mode == ViewMode::Picture) && (!file->missing || file->folder);
  if (offered && ShowInPlugin(*file, kind, force)) return;
  if (file->Failed()) return ShowFailure(*file);
  if (force) display_.mode = mode;
  switch (kind) {
    case FileKind::Picture:
      return ShowPicture(file);
    case FileKind::Media:
      return ShowMedia(file);
    case FileKind::RichText:
      return ShowRichText(file);
    case FileKind::Text:
      return ShowText(file, {.anchor = wish.anchor});
  }
}

bool TZivuri::ShowInPlugin(const OpenedFile& file, FileKind kind, bool force) {
  const QScopedValueRollback busy(busy_, true);
  const QPointer focus = window()->focusWidget();
  GuiHost host(isVisible() ? this : MainWindow());
  const PluginOffer offer{kind == FileKind::Picture || kind == FileKind::Media, force, pluginIndex_};
  pluginIndex_ = OfferToPlugins(file, offer, host, [&](const Plugin& plugin) {
    auto* view = new PluginView(this, plugin, CurrentLook());
    Connect(*view);
    view->OnLook = [this](const Look& look) {
      std::tie(display_.font, wrap_, fit_) = std::tie(look.font, look.wrap, look.fit);
    };
    view->OnFailure = [this, view = QPointer<View>(view), name = plugin.name](const std::string& what) {
      QTimer::singleShot(0, this, [=, this] { TakeOver(view, name, what); });
    };
    percent_ = -1;
    const bool taken = view->Load(file.path, force);
    if (focus) focus->setFocus();  // whatever the plug-in did with it
    if (!taken) {
      view->Release();
      view->deleteLater();
      return false;
    }
    display_.mode = ViewMode::Picture;
    showsFile_ = true;
    Show(view);
    return true;
  });
  if (pluginIndex_ < 0) percent_ = 100;
  return pluginIndex_ >= 0;
}

// The plug-in that shows the file, or was to show it, has failed.
void TZivuri::TakeOver(const View* failed, const std::string& plugin, const std::string& what) {
  if (failed && failed == view_) Load({});
  Box(isVisible() ? this : MainWindow(), what, plugin, BoxButtons::Ok, BoxIcon::Error);
}

void TZivuri::ShowText(const Opened& file, const Wish& wish) {
  Work(
      [file, mode = wish.mode, options = options_, before = display_](Progress& progress) {
        Display display = mode ? before : ChooseTextDisplay(*file, options, before);
        display.mode = mode.value_or(display.mode);
        LoadedText text = LoadText(*file, display, options, progress.StopToken());
        if (display.mode == ViewMode::Html && !text.html) display.mode = ViewMode::Text;
        return std::pair(display, std::move(text));
      },
      [this, wish](std::pair<Display, LoadedText> loaded) {
        display_ = loaded.first;
        showsFile_ = true;
        TextView* view = MakeTextView(std::move(loaded.second), display_.mode);
        Show(view);
        if (wish.top) view->ShowFrom(wish.top);
        if (!wish.anchor.empty()) view->GotoAnchor(wish.anchor);
      });
}

void TZivuri::ShowPicture(const Opened& file) {
  const QSize room = fit_ ? size() * devicePixelRatioF() : QSize();
  Work([file, room](Progress&) { return DecodePicture(file->source, room); },
       [this, file](Picture picture) {
         if (picture.image.isNull()) return ShowText(file, {});
         display_.mode = ViewMode::Picture;
         showsFile_ = true;
         Show(new PictureView(this, file->source, std::move(picture)));
       });
}

void TZivuri::ShowMedia(const Opened& file) {
  Work(
      [file, waits = quickView_](Progress& progress) {
        if (waits) std::this_thread::sleep_for(kRest);
        return progress.GoOn() ? OpenMedia(file->source) : nullptr;
      },
      [this, file](std::unique_ptr<Media> media) {
        if (!media) return ShowText(file, {});
        auto* view = new MediaView(this, std::move(media));
        view->OnFailed = [this, file] { ShowText(file, {}); };
        view->OnFilm = OnFilm;
        view->OnLength = [this](const std::string& length) {
          length_ = length;
          OnChange();
        };
        display_.mode = ViewMode::Picture;
        showsFile_ = true;
        Show(view);
      });
}

void TZivuri::ShowRichText(const Opened& file) {
  if (file->size > kMostRichText) return ShowText(file, {});
  Work(
      [file](Progress& progress) -> std::optional<RichDocument> {
        SourceReader reader(file->source);
        RichDocument text(ParseRtf(reader.Read(0, file->size), progress.StopToken()), progress.StopToken());
        if (reader.Error() || !progress.GoOn()) return std::nullopt;
        return text;
      },
      [this, file](std::optional<RichDocument> text) {
        if (!text) return ShowText(file, {});
        display_.mode = ViewMode::Picture;
        showsFile_ = true;
        Show(new RichView(this, std::move(*text), options_.searchGoBack));
      });
}

void TZivuri::ShowFailure(const OpenedFile& file) {
  if (!quickView_) {
    ShowFixed("...");
    return TellFailure(file.missing  ? text::kNoSuchFile
                       : file.denied ? text::kAccessDeniedOnFile
                                     : text::kDiskReadError);
  }
  if (!file.folder) return ShowFixed("?");
  ShowFixed(DisplayName(file.path) + "\n\n...");
  Work([folder = file.path](Progress& progress) { return FolderSummary(folder, progress.StopToken()); },
       [this](std::string summary) { ShowFixed(std::move(summary)); });
}

void TZivuri::TellFailure(int reason) {
  const std::string name = DisplayName(NameOf(Path()));
  QWidget* over = isVisible() ? this : MainWindow();
  if (reason == text::kAccessDeniedOnFile)
    Box(over, FormatText(reason, name), "Zarvane", BoxButtons::Ok, BoxIcon::Warning);
  else
    TellAbout(over, reason, name, BoxIcon::Warning);
}

void TZivuri::ShowFixed(std::string text) {
  Show(MakeTextView(LoadedText::Fixed(std::move(text)), ViewMode::Utf8));
}

TextView* TZivuri::MakeTextView(LoadedText text, ViewMode mode) {
  auto* view = new TextView(this, std::move(text), mode, options_);
  view->OnLink = [this](const std::string& link) { FollowLink(link); };
  view->OnReadError = [this](IoError error) {
    const bool gone = error == io::kNotFound || error == io::kNoPath;
    if (!gone || !quickView_) TellFailure(gone ? text::kNoSuchFile : text::kDiskReadError);
  };
  return view;
}

void TZivuri::Connect(View& view) {
  view.OnPercent = [this](int percent) {
    if (std::exchange(percent_, percent) != percent) OnChange();
  };
  view.OnEnded = [this] {
    if (index_ + 1 < chosen_) Run(Action::NextFile);
  };
}

// The new view gets the keyboard only when the old one had it.
void TZivuri::Show(View* view) {
  View* old = std::exchange(view_, view);
  const bool focused = !quickView_ || isAncestorOf(window()->focusWidget());
  Connect(*view);
  view->Use(CurrentLook());
  view->setGeometry(rect());
  view->show();
  setFocusProxy(view);
  if (focused) view->setFocus();
  if (old->Can(Action::FullScreen)) OnFilm({});
  old->Release();
  old->hide();
  old->deleteLater();
  length_.clear();
  OnChange();
}

}  // namespace viewer
