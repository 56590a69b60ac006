#include "fileops/shell/ui/clipboard.h"

#include <QApplication>
#include <QClipboard>
#include <QHash>
#include <QMimeData>

#include "fileops/job/overwrite.h"
#include "fileops/job/ui/command_steps.h"
#include "fileops/shell/ui/transfers.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/message_box.h"
#include "panels/load.h"
#include "panels/model/shell_place.h"
#include "panels/result_list.h"

namespace shell {
namespace {

constexpr char kCopiedFilesType[] = "x-special/gnome-copied-files",
               kCutMarkType[] = "application/x-kde-cutselection", kTextType[] = "text/plain";

// Writes each form when it is first asked for.
class ClipboardFiles : public QMimeData {
 public:
  explicit ClipboardFiles(Carried files) : files_(std::move(files)) {}
  QStringList formats() const override { return {kUriListType, kCopiedFilesType, kCutMarkType, kTextType}; }

 protected:
  QVariant retrieveData(const QString& type, QMetaType) const override {
    if (!formats().contains(type)) return {};
    QByteArray& bytes = written_[type];
    if (bytes.isEmpty()) bytes = QByteArray::fromStdString(Write(type));
    return bytes;
  }

 private:
  std::string Write(const QString& type) const {
    if (type == kCutMarkType) return files_.cut ? "1" : "0";
    if (type == kTextType) return WritePlainPaths(files_.paths);
    return type == kUriListType ? WriteUriList(files_.paths) : WriteCopiedFiles(files_);
  }

  const Carried files_;
  mutable QHash<QString, QByteArray> written_;
};

void ForgetCut(const Carried& moved) {
  if (ReadCarried(QApplication::clipboard()->mimeData()) != moved) return;
  QApplication::clipboard()->setText({});  // takes the clipboard from whichever program holds it
}

}  // namespace

Carried ReadCarried(const QMimeData* data) {
  if (!data) return {};
  if (data->hasFormat(kCopiedFilesType)) {
    const Carried copied = ReadCopiedFiles(data->data(kCopiedFilesType).toStdString());
    if (!copied.paths.empty()) return copied;
  }
  Carried carried = ReadUriList(data->data(kUriListType).toStdString());
  carried.cut = data->data(kCutMarkType).startsWith('1');
  return carried;
}

bool TellForeign(QWidget* window, const Carried& files) {
  if (files.foreign)
    Warn(window, LoadLangString(files.paths.empty() ? text::kNoLocalFiles : text::kSomeNotLocal));
  return !files.foreign || !files.paths.empty();
}

std::vector<std::string> PathsForOthers(PanelState& panel) {
  const std::string folder = ShellNameOf(panel.location);
  if (!ListsLocalFiles(panel) && (folder.empty() || folder == shell_folder::kTrash)) return {};
  const PanelEntries taken = TakeEntries(panel);
  std::vector<std::string> paths;
  for (std::size_t i = 0; i < taken.entries.size(); ++i) paths.push_back(taken.PathOf(i));
  return paths;
}

std::string FolderTakingFiles(const PanelState& panel) {
  if (panel.listKind != PanelListKind::Location) return {};
  if (panel.location.Kind() != PlaceKind::Folder) return GetPanelShellDir(panel.location);
  return panel.AppendTreeCursorDir(panel.GetPanelPath());
}

void PutOnClipboard(Carried files) {
  if (files.paths.empty()) return QApplication::beep();
  QApplication::clipboard()->setMimeData(new ClipboardFiles(std::move(files)));
}

bool ClipboardHasFiles() {
  const QMimeData* data = QApplication::clipboard()->mimeData();
  return data && (data->hasFormat(kUriListType) || data->hasFormat(kCopiedFilesType));
}

void Paste(QWidget* window, Side side, const std::string& folder) {
  if (folder.empty()) return ShowNotSupported(PanelHost());
  const Carried files = ReadCarried(QApplication::clipboard()->mimeData());
  if (!TellForeign(window, files)) return;
  // A program that is busy for some seconds misses the toolkit's time limit.
  if (files.paths.empty() && files.url.empty() && ClipboardHasFiles())
    return Warn(window, LoadLangString(text::kFileListNotReceived));
  if (files.paths.empty()) return QApplication::beep();
  const auto ended = [files](bool all) {
    if (all && files.cut)
      QMetaObject::invokeMethod(
          qApp, [files] { ForgetCut(files); }, Qt::QueuedConnection);
  };
  BringEntries(
      window, {.kind = files.cut ? OperationKind::Move : OperationKind::Copy, .side = side, .target = folder},
      EntriesAt(window, files.paths), ended);
}

}  // namespace shell
