#include "fileops/shell/ui/drag_source.h"

#include <QApplication>
#include <QDrag>
#include <QMimeData>
#include <QTimer>
#include <QWidget>
#include <QWindow>
#include <set>

#include "fileops/job/panel_entries.h"
#include "fileops/job/ui/command_steps.h"
#include "fileops/shell/ui/clipboard.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/message_box.h"
#include "panels/model/shell_place.h"
#include "panels/place_provider.h"
#include "panels/refresh.h"
#include "panels/result_list.h"
#include "platform/paths.h"

namespace shell {
namespace {

using Paths = std::vector<std::string>;
std::vector<WorkFolder> draggedCopies;

// Makes the list when it is first asked for.
class DraggedFiles : public QMimeData {
 public:
  explicit DraggedFiles(std::function<Paths()> paths) : paths_(std::move(paths)) {}
  QStringList formats() const override { return {kUriListType}; }

 protected:
  QVariant retrieveData(const QString& type, QMetaType) const override {
    if (type != kUriListType) return {};
    if (const auto paths = std::exchange(paths_, {}))
      list_ = QByteArray::fromStdString(WriteUriList(paths()));
    return list_;
  }

 private:
  mutable std::function<Paths()> paths_;
  mutable QByteArray list_;
};

// Names what another program did not get. Most programs fetch the files only after the drag has ended, but
// during a drag nobody could answer the box.
class LeftOut {
 public:
  explicit LeftOut(QWidget* window) : window_(window) {}
  void Add(const std::string& names) {
    names_ += names;
    TellAfterDrag();
  }
  void DragHasEnded() {
    dragging_ = false;
    TellAfterDrag();
  }

 private:
  void TellAfterDrag() {
    if (!dragging_ && !names_.empty())
      QTimer::singleShot(0, window_, [window = window_, names = std::exchange(names_, {})] {
        Warn(window, LoadLangString(text::kNotUnpackedForOthers) + names);
      });
  }

  QWidget* const window_;
  bool dragging_ = true;
  std::string names_;
};

class ReturnWatch : public QObject {
 public:
  bool returned = false;

 protected:
  bool eventFilter(QObject*, QEvent* event) override {
    const QEvent::Type type = event->type();
    if (type != QEvent::DragEnter && type != QEvent::DragMove && type != QEvent::Drop) return false;
    if (type != QEvent::Drop && !std::exchange(returned, true)) QTimer::singleShot(0, this, QDrag::cancel);
    event->ignore();
    return true;
  }
};

// Without questions: none could be answered while the drag holds the pointer. Entries of one name go into
// different folders.
Paths Unpack(QWidget* window, const Location& archive, std::vector<FileData> entries, std::string& missing) {
  Paths paths;
  while (!entries.empty()) {
    std::set<std::string> names;
    std::vector<FileData> round, later;
    for (FileData& entry : entries)
      (names.emplace(entry.LastPart()).second ? round : later).push_back(std::move(entry));
    entries = std::move(later);
    LocalContents contents =
        Await(window, [&](Progress& progress) { return ContentsOf(archive, round, progress, nullptr); });
    for (const LocalFile& file : contents.files) {
      if (!file.complete) continue;
      paths.push_back(file.path);
      names.erase(std::string(NameOf(file.path)));
    }
    for (const std::string& name : names) missing += "\r" + DisplayName(name);
    draggedCopies.push_back(std::move(contents.copies));
  }
  return paths;
}

}  // namespace

bool CanDragOut(const PanelState& panel) {
  const std::string folder = ShellNameOf(panel.location);
  return ListsLocalFiles(panel) || panel.location.IsArchive() ||
         (!folder.empty() && folder != shell_folder::kTrash);
}

bool StartPanelDrag(QWidget& window, Side side, bool keysAskForMove) {
  PanelState& panel = Panel(side);
  Qt::DropActions allowed = Qt::CopyAction;
  const auto leftOut = std::make_shared<LeftOut>(&window);
  std::function<Paths()> paths;
  if (panel.location.IsArchive() && !ListsLocalFiles(panel)) {
    std::vector<FileData> files = TakeEntries(panel).entries;
    std::string folders;
    std::erase_if(files, [&](const FileData& entry) {
      if (entry.IsDir()) folders += "\r" + DisplayName(entry.LastPart());
      return entry.IsDir();
    });
    if (files.empty() && folders.empty()) return false;
    paths = [=, over = &window, archive = panel.location] {
      std::string missing = folders;
      Paths unpacked = Unpack(over, archive, files, missing);
      leftOut->Add(missing);
      return unpacked;
    };
  } else {
    const Paths local = PathsForOthers(panel);
    if (local.empty()) return false;
    allowed |= Qt::LinkAction;
    if (keysAskForMove || !MayLieOnRemovable(local)) allowed |= Qt::MoveAction;
    paths = [local] { return local; };
  }

  auto* drag = new QDrag(&window);
  drag->setMimeData(new DraggedFiles(std::move(paths)));
  ReturnWatch watch;
  if (!OnWayland()) window.windowHandle()->installEventFilter(&watch);
  const Qt::DropAction done = drag->exec(allowed, Qt::CopyAction);
  window.windowHandle()->removeEventFilter(&watch);
  if (watch.returned) return true;
  leftOut->DragHasEnded();
  constexpr int kTimeToMoveMs = 500;
  if (done != Qt::IgnoreAction) QTimer::singleShot(kTimeToMoveMs, &window, [] { PlacesChanged(); });
  return false;
}

void WipeDraggedCopies() {
  draggedCopies.clear();
}

}  // namespace shell
