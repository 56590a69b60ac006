#include "archives/formats/volumes.h"

#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/file.h"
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

bool VolumeSet::Add(std::string path, std::string prompt) {
  if (!Open(path, std::move(prompt), other_)) return false;
  paths_.push_back(std::move(path));
  otherIndex_ = Last();
  return true;
}

const File* VolumeSet::At(std::size_t index) {
  File& file = index == 0 ? first_ : other_;
  if (file.IsOpen() && (index == 0 || index == otherIndex_)) return &file;
  if (!Open(paths_[index], LoadLangString(text::kInsertDiskContaining), file)) return nullptr;
  if (index > 0) otherIndex_ = index;
  return &file;
}

bool VolumeSet::Open(std::string& path, std::string prompt, File& file) {
  TextQuestion question{.caption = caption_, .prompt = std::move(prompt), .text = path};
  bool found = OpenVolume(nullptr, question, file);
  if (!found && host_) {
    first_ = File();
    other_ = File();
    found = OpenVolume(host_, question, file);
    if (!first_.IsOpen()) (void)first_.Open(paths_[0], Access::Read);  // when its disk has stayed
  }
  if (found) path = question.text;
  return found;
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
