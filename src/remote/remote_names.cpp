#include "remote/remote_names.h"

#include <algorithm>

#include "foundation/text/path_text.h"
#include "platform/ascii.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace remote {
namespace {

std::string EachPart(std::string_view path, std::string (*map)(std::string_view)) {
  std::string mapped;
  for (std::size_t slash; (slash = path.find('/')) != path.npos; path.remove_prefix(slash + 1))
    mapped += map(path.substr(0, slash)) + '/';
  return mapped + map(path);
}

std::string KeyOf(std::string_view name) {
  return FoldCase(PathFromServer(Trimmed(PathToServer(name))));
}

}  // namespace

std::string PathFromServer(std::string_view bytes) {
  return EachPart(bytes, NameFromHost);
}

std::string PathToServer(std::string_view path) {
  return EachPart(path, NameToHost);
}

bool SameRemotePath(std::string_view a, std::string_view b) {
  return AddSlash(PathToServer(a)) == AddSlash(PathToServer(b));
}

bool LiesBelow(std::string_view path, std::string_view directory) {
  return !SameRemotePath(path, directory) &&
         PathToServer(path).starts_with(AddSlash(PathToServer(directory)));
}

bool StartsWithSlash(std::string_view path) {
  return path.starts_with('/') || PathToServer(path).starts_with('\\');
}

bool FitsInOneLine(std::string_view bytes) {
  return bytes.find_first_of(std::string_view("\r\n\0", 3)) == bytes.npos;
}

NameList::Match NameList::Find(std::string_view name, std::string* listed) const {
  const std::string spelt = PathFromServer(PathToServer(name));
  const auto equal = byFoldedName_.find(KeyOf(spelt));
  if (equal == byFoldedName_.end()) return Match::None;
  const bool exact = std::ranges::count(equal->second, spelt);
  if (listed) *listed = exact ? spelt : equal->second.front();
  return exact ? Match::Exact : Match::OtherCase;
}

void NameList::Insert(std::string_view name) {
  std::string spelt = PathFromServer(PathToServer(name));
  auto& equal = byFoldedName_[KeyOf(spelt)];
  if (!std::ranges::count(equal, spelt)) equal.push_back(std::move(spelt));
}

void NameList::Remove(std::string_view name) {
  const std::string spelt = PathFromServer(PathToServer(name));
  const auto equal = byFoldedName_.find(KeyOf(spelt));
  if (equal == byFoldedName_.end()) return;
  std::erase(equal->second, spelt);
  if (equal->second.empty()) byFoldedName_.erase(equal);
}

}  // namespace remote
