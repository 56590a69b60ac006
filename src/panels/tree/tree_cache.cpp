#include "panels/tree/tree_cache.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <set>
#include <utility>

#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "panels/tree/folder_tree.h"
#include "platform/drives/volumes.h"
#include "platform/files/changing.h"
#include "platform/files/contents.h"
#include "platform/files/locks.h"
#include "platform/files/replacing.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

constexpr char kFileName[] = "treeinfo.qv";
constexpr std::size_t kLongestPath = 16384;    // no host has longer ones
constexpr std::uint64_t kLargest = 100 << 20;  // a million folders; what is bigger is no cache
constexpr int kLockWait = 5000;                // milliseconds

struct Note {
  std::string from, to;  // made: only `to`, deleted: only `from`
};
thread_local std::vector<Note> notes;
std::atomic<unsigned> version = 0;

// "" for places without a tree of their own: connections, plug-ins, and the letters of floppy drives.
std::string RootOf(std::string_view path) {
  if (!IsAbsolutePath(path) || IsPluginFsPath(path) || IsUncServer(path)) return {};
  std::string root = AddBackslash(CutToRoot(path));
  if (root[0] >= 'A' && root[0] <= 'Z') root[0] |= 0x20;
  return root[0] == 'a' || root[0] == 'b' ? "" : root;
}

std::string BelowRoot(std::string_view path, std::string_view root) {
  return std::string(DelBackslash(path.substr(std::min(root.size(), path.size()))));
}

// The cache file in the user's cache folder: ordinary users may not write to the root of a drive. The name
// holds the size of the volume, which tells discs apart that get the same letter.
std::string OwnFile(std::string_view root) {
  Volume volume;
  (void)VolumeOf(root, volume);
  std::string name = "tree";
  for (std::string_view part : Split(DelBackslash(root), '\\'))
    if (!part.empty()) name += "-" + std::string(part.substr(0, part.find(':')));
  char size[24];
  std::snprintf(size, sizeof size, "-%llx.qv", static_cast<unsigned long long>(volume.total));
  return KnownDir(Known::Cache) + "\\" + name + size;
}

// Where this user's cache of a drive may stand. The first one that is there counts.
std::vector<std::string> Files(const std::string& root) {
  std::vector<std::string> files = {OwnFile(root)};
  if (root != "c:\\") files.push_back(root + kFileName);
  return files;
}

class Lock {
 public:
  explicit Lock(const std::string& root)
      : error_(lock_.Take(root + kFileName, FileLock::Kind::Exclusive, kLockWait)) {}
  explicit operator bool() const { return !error_; }

 private:
  FileLock lock_;
  IoError error_;
};

bool IsPlainPath(std::string_view path) {
  if (path.empty() || path.size() > kLongestPath) return false;
  const std::vector<std::string_view> parts = Split(path, '\\');
  return std::none_of(parts.begin(), parts.end(),
                      [](std::string_view part) { return part.empty() || IsDotDir(part); });
}

std::optional<std::vector<std::string>> Read(const std::string& root) {
  std::string text;
  bool found = false;
  for (const std::string& file : Files(root))
    if (!found && IsOwnFile(file)) found = ReadContentsItself(file, text, kLargest) == 0;
  if (!found) return {};
  text = TextFromFile(text);
  std::vector<std::string> folders;
  for (std::string_view line : Split(text, '\n')) {
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (!line.starts_with('[')) continue;
    line = line.substr(1, line.size() - (line.ends_with(']') ? 2 : 1));
    if (IsPlainPath(line)) folders.emplace_back(line);
  }
  return folders;
}

void Delete(const std::string& root) {
  for (const std::string& file : Files(root)) (void)Remove(file, true);
}

// It names the user's private folders too, so nobody else may read it. Another user's stays.
bool WriteOnDrive(const std::string& file, std::string_view text) {
  if (IsOwnFile(file)) (void)Remove(file, true);  // an old one may have another mode
  Entry there;
  return StatItself(file, there) != 0 && ReplaceContentsItself(file, text, attr::kHidden, false, 0600) == 0;
}

// A cache that cannot be written is deleted: an old one would hide folders. Others may have planted a link on
// their drive.
template <class Folders>
void Write(const std::string& root, const Folders& folders) {
  std::string text;
  for (const std::string& folder : folders) text += "[" + folder + "]\r\n";
  const std::vector<std::string> files = Files(root);
  const std::string& own = files.front();
  if (files.size() > 1 && !text.empty() && WriteOnDrive(files[1], text)) {
    (void)Remove(own, true);
  } else if (text.empty() || ReplaceContents(own, text, 0600) != 0) {
    Delete(root);
  }
}

using FolderSet = std::set<std::string, std::less<>>;

// Removes a folder and all that is below it from the set, and returns them.
std::vector<std::string> TakeOut(FolderSet& folders, const std::string& folder) {
  std::vector<std::string> taken;
  if (folders.erase(folder)) taken.push_back(folder);
  const auto begin = folders.lower_bound(folder + "\\"), end = folders.lower_bound(folder + "]");
  taken.insert(taken.end(), begin, end);
  folders.erase(begin, end);
  return taken;
}

void Apply(FolderSet& folders, const std::string& from, const std::string& to) {
  std::vector<std::string> moved;
  if (!from.empty()) moved = TakeOut(folders, from);
  if (to.empty()) return;
  folders.insert(to);
  for (const std::string& folder : moved) folders.insert(to + folder.substr(from.size()));
}

void Update(const std::string& root, const std::vector<Note>& changes) {
  const Lock lock(root);
  std::optional<std::vector<std::string>> folders = lock ? Read(root) : std::nullopt;
  if (!folders) return lock ? void() : Delete(root);
  FolderSet all(std::make_move_iterator(folders->begin()), std::make_move_iterator(folders->end()));
  for (const Note& change : changes) Apply(all, BelowRoot(change.from, root), BelowRoot(change.to, root));
  Write(root, all);
}

}  // namespace

void NoteCreatedDir(std::string_view path) {
  notes.push_back({.from = {}, .to = FullPath(path)});
}

void NoteDeletedDir(std::string_view path) {
  notes.push_back({.from = FullPath(path), .to = {}});
}

void NoteRenamedDir(std::string_view from, std::string_view to) {
  std::string source = FullPath(from), target = FullPath(to);
  if (RootOf(source) == RootOf(target)) {
    notes.push_back({std::move(source), std::move(target)});
  } else {  // what came along is known to the other drive only
    NoteDeletedDir(source);
    DeleteTreeCache(target);
  }
}

void UpdateTreeCaches() {
  if (notes.empty()) return;
  std::vector<Note> left = std::exchange(notes, {});
  while (!left.empty()) {
    const auto rootOf = [](const Note& note) { return RootOf(note.to.empty() ? note.from : note.to); };
    const std::string root = rootOf(left.front());
    const auto others = std::stable_partition(left.begin(), left.end(),
                                              [&](const Note& note) { return rootOf(note) == root; });
    if (!root.empty()) Update(root, {left.begin(), others});
    left.erase(left.begin(), others);
  }
  ++version;
}

std::optional<std::vector<std::string>> LoadTreeCache(std::string_view path) {
  const std::string root = RootOf(path);
  std::optional<std::vector<std::string>> folders;
  if (!root.empty()) folders = Read(root);
  if (folders) folders = InTreeOrder(std::move(*folders));
  return folders;
}

void SaveTreeCache(std::string_view path, const std::vector<std::string>& folders) {
  const std::string root = RootOf(path);
  if (root.empty()) return;
  const Lock lock(root);
  lock ? Write(root, folders) : Delete(root);
}

void DeleteTreeCache(std::string_view path) {
  if (const std::string root = RootOf(path); !root.empty()) Delete(root);
  ++version;
}

unsigned TreeCacheVersion() {
  return version;
}
