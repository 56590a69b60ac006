#include "foundation/ui/dialogs/file_dialogs.h"

#include <QFileDialog>
#include <QHeaderView>
#include <QLineEdit>
#include <QScreen>
#include <QTreeView>

#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/qt_text.h"
#include "foundation/work/operation_host.h"
#include "platform/paths.h"

namespace {

// Qt's own dialog cuts sizes and dates, in columns that are too narrow. The desktop's has no such list.
void ShowWholeDates(QFileDialog& dialog) {
  const auto* files = dialog.findChild<QTreeView*>("treeView");
  if (!files) return;
  constexpr int kName = 0, kSize = 1, kType = 2, kDate = 3, kCharacters = 120;
  files->header()->setSectionResizeMode(kName, QHeaderView::Stretch);
  for (const int column : {kSize, kType, kDate})
    files->header()->setSectionResizeMode(column, QHeaderView::ResizeToContents);
  const int wide = kCharacters * dialog.fontMetrics().averageCharWidth();
  dialog.resize(std::min(wide, dialog.screen()->availableSize().width()), dialog.height());
}

bool Run(QFileDialog& dialog, QWidget* owner, std::string& path, std::string_view mask,
         std::string_view title = {}) {
  // Qt gives only its own dialog this title, not the desktop's.
  const QString usual = QFileDialog::tr(dialog.acceptMode() == QFileDialog::AcceptSave ? "Save As" : "Open");
  dialog.setWindowTitle(title.empty() ? usual : ToQt(title));
  dialog.setNameFilters(DialogFilters(mask));
  dialog.setOption(QFileDialog::HideNameFilterDetails);  // the name is the masks already
  ShowWholeDates(dialog);
  if (ShowToolkitDialog(dialog, owner) != kOk || dialog.selectedFiles().isEmpty()) return false;
  path = ProgramPath(FromQt(dialog.selectedFiles().first()));
  return true;
}

}  // namespace

QStringList DialogFilters(std::string_view mask) {
  bool andAll = mask.starts_with('!');
  if (andAll) mask.remove_prefix(1);
  auto filter = [](std::string_view masks) {
    QString patterns = masks == "*.*" ? "*" : ToQt(masks).replace(';', ' ');
    return QString("%1 (%2)").arg(ToQt(masks), patterns);
  };
  QStringList filters{filter(mask)};
  if (andAll) filters << filter("*.*");
  return filters;
}

bool ShowOpenDialog(QWidget* owner, std::string& path, std::string_view mask, std::string_view title,
                    NewName newName) {
  QFileDialog dialog;
  dialog.setFileMode(newName == NewName::Allowed ? QFileDialog::AnyFile : QFileDialog::ExistingFile);
  const bool oneExtension = mask.starts_with("*.") && mask != "*.*" && mask.find(';') == mask.npos;
  if (oneExtension) dialog.setDefaultSuffix(ToQt(mask.substr(2)));
  dialog.setDirectory(ToQt(HostPath(IsAbsolutePath(path) ? std::string(FolderOf(path)) : CurrentDir())));
  return Run(dialog, owner, path, mask, title);
}

bool ShowSaveDialog(QWidget* owner, std::string& path, std::string_view mask) {
  QFileDialog dialog;
  dialog.setAcceptMode(QFileDialog::AcceptSave);
  std::string_view folder = FolderOf(path);
  dialog.setDirectory(ToQt(HostPath(folder.empty() ? CurrentDir() : std::string(folder))));
  dialog.selectFile(ToQt(NameToHost(NameOf(path))));
  if (mask != "*.*" && mask.find('.') != mask.npos) dialog.setDefaultSuffix(ToQt(StrAfterLast(mask, '.')));
  return Run(dialog, owner, path, mask);
}

bool BrowseFileIntoEdit(QLineEdit& line, std::string_view mask) {
  std::string path = TypedPath(LineText(line));
  // On an error the dialog opens in the current folder.
  if (path.find('\\') != path.npos) (void)SetCurrentDir(FolderOf(path));
  if (!ShowOpenDialog(line.window(), path, mask, LoadLangStringQuiet(text::kBrowse))) return false;
  SetLineText(line, path);
  return true;
}
