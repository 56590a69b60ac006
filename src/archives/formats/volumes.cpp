#include "archives/formats/volumes.h"

#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "platform/files/folders.h"
#include "platform/paths.h"

namespace archives {

std::optional<std::string> FindVolume(std::string_view path) {
  const std::optional<std::string> name = FindName(FolderOf(path), NameOf(path));
  if (!name) return std::nullopt;
  return std::string(FolderOf(path)) + *name;
}

bool OpenVolume(OperationHost* host, TextQuestion& question, File& file) {
  const std::string name(NameOf(question.text));
  for (;;) {
    const std::optional<std::string> path = FindVolume(question.text);
    if (File found; path && found.Open(*path, Access::Read) == 0) {
      file = std::move(found);
      question.text = *path;
      return true;
    }
    if (!host) return false;
    host->Beep(BeepKind::Question);
    if (host->AskText(question) != kOk) return false;
    question.text = FullPath(TypedPath(question.text));
    if (IsDirectory(question.text)) question.text = AddBackslash(question.text) + name;
  }
}

std::string_view ExtensionOf(std::string_view path) {
  const std::string_view name = NameOf(path);
  return name.find('.') == name.npos ? std::string_view() : StrAfterLast(name, '.');
}

std::string WithExtension(std::string_view path, std::string_view extension) {
  path.remove_suffix(ExtensionOf(path).size());
  return std::string(path).append(path.ends_with('.') ? "" : ".").append(extension);
}

}  // namespace archives
