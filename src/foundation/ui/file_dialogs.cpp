#include "foundation/ui/file_dialogs.h"

#include <QFileDialog>

#include "foundation/path_text.h"
#include "foundation/ui/qt_text.h"
#include "platform/paths.h"

namespace {
bool Run(QFileDialog& dialog, std::string& path, std::string_view mask, std::string_view title) {
  dialog.setWindowModality(Qt::WindowModal);
  if (!title.empty()) dialog.setWindowTitle(ToQt(title));
  dialog.setNameFilters(DialogFilters(mask));
  if (dialog.exec() != QDialog::Accepted || dialog.selectedFiles().isEmpty()) return false;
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

bool ShowOpenDialog(QWidget* owner, std::string& path, std::string_view mask, std::string_view title) {
  QFileDialog dialog(owner);
  dialog.setFileMode(QFileDialog::ExistingFile);
  dialog.setDirectory(ToQt(HostPath(CurrentDir())));
  return Run(dialog, path, mask, title);
}

bool ShowSaveDialog(QWidget* owner, std::string& path, std::string_view mask, std::string_view title) {
  QFileDialog dialog(owner);
  dialog.setAcceptMode(QFileDialog::AcceptSave);
  std::string_view folder = FolderOf(path);
  dialog.setDirectory(ToQt(HostPath(folder.empty() ? CurrentDir() : std::string(folder))));
  dialog.selectFile(ToQt(NameToHost(NameOf(path))));
  if (mask != "*.*" && mask.find('.') != mask.npos) dialog.setDefaultSuffix(ToQt(StrAfterLast(mask, '.')));
  return Run(dialog, path, mask, title);
}
