#include "foundation/controls/input_rules.h"

namespace {

struct NameParts {
  std::string_view folder, name, extension;  // the first with its final separator, the last with its dot
};

NameParts SplitName(std::string_view path) {
  std::size_t name = path.find_last_of("\\:") + 1;  // npos + 1 is 0
  std::size_t dot = path.rfind('.');
  if (dot == std::string_view::npos || dot < name) dot = path.size();
  return {path.substr(0, name), path.substr(name, dot - name), path.substr(dot)};
}

}  // namespace

std::string OneForEach(std::string_view path, bool on, std::string& nameTemplate) {
  NameParts parts = SplitName(path);
  std::string name = nameTemplate;
  if (on) {
    nameTemplate = parts.name;
    name = "*";
  }
  return std::string(parts.folder) + name + std::string(parts.extension);
}

std::string ChecksumType(std::string_view path, bool md5) {
  NameParts parts = SplitName(path);
  if (parts.extension.empty()) return std::string(path);
  return std::string(parts.folder) + std::string(parts.name) + (md5 ? ".md5" : ".sfv");
}

TreeStart StartOfTree(std::string_view typed, bool isFolder) {
  if (isFolder) return {std::string(typed), ""};
  std::size_t end = typed.rfind('\\');
  if (end == std::string_view::npos) return {"", std::string(typed)};
  return {std::string(typed.substr(0, end)), std::string(typed.substr(end + 1))};
}

std::string UnderFolder(std::string_view folder, std::string_view name) {
  std::string path(folder);
  if (!path.ends_with('\\')) path += '\\';
  return path.append(name);
}

int ChooseCopyOption(int flags, int entry) {
  flags &= ~kNoOptionChosen;
  if (entry != kAlsoProtected) return (flags & ~kCopyModes) | entry;
  bool all = (flags & kProtectedFiles) == kProtectedFiles;
  return all ? flags & ~kProtectedFiles : flags | kProtectedFiles;
}
