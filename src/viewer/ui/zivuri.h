// The viewer's pane: shows one file of a list in the view that suits it, and carries out what the user asks.
// A window holds it, or the quick view:
//   pane.OnChange = [&] { ShowTitle(pane.Path()); };  // first, because LoadFile calls it
//   pane.LoadFile({path});  // and Shut() before the pane goes
#pragma once

#include <QWidget>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "foundation/files/work_folder.h"
#include "foundation/ui/background_job.h"
#include "viewer/loading.h"
#include "viewer/views/ui/view.h"

namespace viewer {

class TextView;

class TZivuri : public QWidget {
 public:
  // A quick view never waits for a file, and shows a sign where a window shows a box.
  explicit TZivuri(bool quickView, QWidget* parent = nullptr);

  std::function<void()> OnChange = [] {};  // the shown file, its percentage or its length has changed
  std::function<void(Action)> OnOwnerAction = [](Action) {};
  // A film wants this size. An invalid size: the film has gone.
  std::function<void(const QSize&)> OnFilm = [](const QSize&) {};

  // Full paths; a folder ends in a backslash. The pane keeps `copies` until it gets other files. "Next file"
  // leads to `neighbours` behind the last file, but the end of a film does not. False: the first file could
  // not be opened.
  bool LoadFile(std::vector<std::string> files, WorkFolder copies = {},
                const std::vector<std::string>& neighbours = {});
  void ShowSign(std::string text);  // such as "?", in place of a file
  void CloseContent();
  void Shut();  // stops what runs, deletes the copies and saves the menu's switches

  void Run(Action action);
  bool Enabled(Action action) const;
  std::optional<bool> Checked(Action action) const;
  bool MayClose();  // false while a file is opened or a search runs; stops that search

  std::string Path() const { return files_.empty() ? "" : files_[index_]; }
  std::string PluginName() const { return view_->Name(); }
  const std::string& Length() const { return length_; }  // of a sound or film: "3:05"
  int Percent() const { return percent_; }               // as View::OnPercent tells it
  ViewMode Mode() const { return display_.mode; }
  View& CurrentView() const { return *view_; }
  TextView* Text() const;  // null when another kind of view shows the file

 protected:
  void keyPressEvent(QKeyEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void changeEvent(QEvent* event) override;

 private:
  struct Wish {
    std::optional<ViewMode> mode = {};  // std::nullopt: chosen by the contents
    Position top = 0;
    std::string anchor = {};
  };
  using Opened = std::shared_ptr<const OpenedFile>;

  // zivuri_loading.cpp
  template <class Job, class Done>
  void Work(Job job, Done done);
  void Load(const Wish& wish);
  void Choose(const Opened& file, const Wish& wish);
  bool ShowInPlugin(const OpenedFile& file, FileKind kind, bool force);
  void TakeOver(const View* failed, const std::string& plugin, const std::string& what);
  void ShowText(const Opened& file, const Wish& wish);
  void ShowPicture(const Opened& file);
  void ShowMedia(const Opened& file);
  void ShowRichText(const Opened& file);
  void ShowFailure(const OpenedFile& file);
  void ShowFixed(std::string text);
  TextView* MakeTextView(LoadedText text, ViewMode mode);
  void Connect(View& view);
  void Show(View* view);
  void TellFailure(int reason);

  // zivuri.cpp
  Look CurrentLook() const { return {display_.font, wrap_, fit_}; }
  void Step(int by);
  void SetMode(ViewMode mode);
  void SetFont(FontKind font);
  void Toggle(Action action);
  void Reload();
  void Open();
  void SaveAs();
  void Find(bool backwards);
  void FindNext(bool reversed);
  void AskPercent();
  void Configure();
  void FollowLink(const std::string& link);

  const bool quickView_;
  std::vector<std::string> files_;
  std::size_t index_ = 0, chosen_ = 0;  // so many of the files are no neighbours
  WorkFolder copies_;

  Options options_ = ReadOptions();
  Display display_ = DisplayAtStart(options_);
  bool wrap_ = ZivuriWrap(), fit_;
  bool backwards_ = false;  // of the last search
  int pluginIndex_ = -1;    // the plug-in that showed the last file; -1: none did

  View* view_;
  bool showsFile_ = false;  // and no sign or summary
  bool busy_ = false;       // a window awaits a file, or a plug-in loads one
  int percent_ = 100;
  std::string length_;
  BackgroundJob loading_{this};
};

}  // namespace viewer
