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

// Some servers ignore case, Macs spell accents apart from their letters, and Windows drops final dots and
// blanks. Listings lose the blanks at both ends.
std::string KeyOfOneName(std::string_view name) {
  std::string bytes = NameToHost(name);
  bytes.erase(bytes.find_last_not_of(". ") + 1);
  return FoldCase(Decomposed(NameFromHost(Trimmed(bytes))));
}

std::vector<std::string> WordsOf(std::string_view bytes) {
  std::vector<std::string> words;
  while (!bytes.empty()) {
    const std::string_view word = bytes.substr(0, bytes.find_first_of(" \t;,|/\""));
    if (!word.empty()) words.push_back(FoldCase(NameFromHost(word)));
    bytes.remove_prefix(std::min(word.size() + 1, bytes.size()));
  }
  return words;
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

std::string RemoteKey(std::string_view path) {
  return EachPart(path, KeyOfOneName);
}

bool SameButForCase(std::string_view name, std::string_view other) {
  return RemoteKey(name) == RemoteKey(other);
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

bool IsHeadingOrSum(std::string_view line) {
  line = Trimmed(line);
  const auto begins = [&](std::string_view words) { return StartsWithNoCase(line, words); };
  return line.empty() || (begins("total ") && WordsOf(line).size() == 2) || begins("total of ") ||
         begins("grand total of ") || (begins("directory ") && line.ends_with(']'));
}

NameList::Match NameList::Find(std::string_view name) const {
  const std::string spelt = PathFromServer(PathToServer(name));
  const auto equal = byFoldedName_.find(RemoteKey(spelt));
  if (equal == byFoldedName_.end()) return MayBeUnread(name) ? Match::Exact : Match::None;
  return std::ranges::count(equal->second, spelt) ? Match::Exact : Match::OtherCase;
}

void NameList::Insert(std::string_view name, const ListedFile& file) {
  std::string spelt = PathFromServer(PathToServer(name));
  files_[spelt] = file;
  auto& equal = byFoldedName_[RemoteKey(spelt)];
  if (!std::ranges::count(equal, spelt)) equal.push_back(std::move(spelt));
}

ListedFile NameList::FileOf(std::string_view name) const {
  const auto found = files_.find(PathFromServer(PathToServer(name)));
  return found == files_.end() ? ListedFile() : found->second;
}

void NameList::InsertUnread(std::string_view line) {
  if (IsHeadingOrSum(line)) return;
  for (std::string& word : WordsOf(line)) unreadWords_.insert(std::move(word));
}

bool NameList::MayBeUnread(std::string_view name) const {
  const auto unread = [&](const std::string& word) { return unreadWords_.contains(word); };
  return !unreadWords_.empty() && std::ranges::all_of(WordsOf(PathToServer(name)), unread);
}

void NameList::Remove(std::string_view name) {
  const std::string spelt = PathFromServer(PathToServer(name));
  const auto equal = byFoldedName_.find(RemoteKey(spelt));
  if (equal == byFoldedName_.end()) return;
  std::erase(equal->second, spelt);
  if (equal->second.empty()) byFoldedName_.erase(equal);
}

}  // namespace remote
