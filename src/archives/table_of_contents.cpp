#include "archives/table_of_contents.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "foundation/files/entry_target.h"
#include "foundation/text/charset.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/files/entry.h"
#include "platform/unicode.h"

namespace archives {
namespace {

std::string_view ParentOf(std::string_view name) {
  const std::size_t end = name.rfind('\\');
  return name.substr(0, end == name.npos ? 0 : end);
}

// Nothing: it leads out of the archive.
std::optional<std::string> LinkedName(const ArchiveEntry& link, std::string_view text) {
  const bool symbolic = link.kind == EntryKind::SymbolicLink;
  if (symbolic && text.starts_with('/')) return std::nullopt;
  std::string name(symbolic ? ParentOf(link.name) : "");
  const std::string decoded = ArchiveNameToText(kHostUnix, text, false);
  for (const std::string_view part : Split(decoded, '/')) {
    if (part == ".." && name.empty()) return std::nullopt;
    if (part == "..") name.resize(ParentOf(name).size());
    const std::string clean = CleanEntryName(part, false);
    if (!clean.empty()) name += (name.empty() ? "" : "\\") + clean;
  }
  return name;
}

// The tables that are in use, by the identity of their archive. They are not kept alive here.
class KnownTables {
 public:
  // The last part is the name: the entry of a GZ file may be named after it.
  using Identity = std::tuple<std::uint64_t, std::uint64_t, std::uint64_t, FileTime, int, std::string>;

  static KnownTables& All() {
    static KnownTables& known = *new KnownTables;  // a worker may outlive the end of main
    return known;
  }
  Contents Find(const Identity& identity) {
    const std::lock_guard lock(mutex_);
    const auto found = tables_.find(identity);
    return found == tables_.end() ? nullptr : found->second.lock();
  }
  void Add(const Identity& identity, const Contents& contents) {
    const std::lock_guard lock(mutex_);
    std::erase_if(tables_, [](const auto& table) { return table.second.expired(); });
    tables_[identity] = contents;
  }
  void Forget(const Entry& file) {
    const std::lock_guard lock(mutex_);
    std::erase_if(tables_, [&](const auto& table) {
      return std::get<0>(table.first) == file.volume && std::get<1>(table.first) == file.inode;
    });
  }

 private:
  std::mutex mutex_;
  std::map<Identity, std::weak_ptr<const TableOfContents>> tables_;
};

KnownTables::Identity IdentityOf(const Entry& file, int type, std::string_view path) {
  return {file.volume, file.inode, file.size, file.modified, type, std::string(NameOf(path))};
}

}  // namespace

std::size_t TableOfContents::KeyHash::operator()(const Key& key) const {
  return std::hash<std::string_view>()(key.name) + key.folder * 0x9E3779B97F4A7C15ull;
}

TableOfContents::TableOfContents(Archive& archive) : type_(archive.Type()), folders_(1) {
  constexpr std::size_t kLookEvery = 4096;
  Progress* const progress = archive.Source().how.progress;
  ArchiveEntry next;
  Step step;
  while ((step = archive.Next(next)) == Step::Entry) {
    entries_.push_back(std::move(next));
    if (progress && entries_.size() % kLookEvery == 0 && !progress->GoOn()) break;
  }
  complete_ = step == Step::Ended;
  headersEncrypted_ = archive.HeadersEncrypted();

  // Each "x\" in a name is a folder, which takes a hundred bytes here. Without this bound a small hostile
  // archive would fill the memory; no real one comes near it.
  const std::size_t mostFolders = 500'000 + 4 * entries_.size();
  int folder = 0;
  for (const ArchiveEntry& entry : entries_) {
    const std::string_view path = entry.IsFolder() ? entry.name : ParentOf(entry.name);
    if (path != folders_[folder].path) {
      if (folders_.size() + std::ranges::count(path, '\\') > mostFolders) {
        entries_.resize(&entry - entries_.data());
        complete_ = false;
        break;
      }
      folder = AddFolder(path, entry);
    }
    if (entry.IsFolder())
      folders_[folder].entry = &entry;
    else
      folders_[folder].files.push_back(&entry);
  }
}

int TableOfContents::AddFolder(std::string_view path, const ArchiveEntry& entry) {
  int folder = 0;
  for (std::size_t begin = 0; begin < path.size();) {
    const std::size_t end = std::min(path.find('\\', begin), path.size());
    const auto [found, isNew] =
        subfolders_.try_emplace({folder, path.substr(begin, end - begin)}, static_cast<int>(folders_.size()));
    if (isNew) {
      folders_[folder].folders.push_back(found->second);
      folders_.push_back({.path = path.substr(0, end), .first = &entry});
    }
    folder = found->second;
    begin = end + 1;
  }
  return folder;
}

const TableOfContents::Folder* TableOfContents::FindFolder(std::string_view path, Spelling spelling) const {
  int folder = 0;
  for (const std::string_view part : Split(path, '\\')) {
    if (part.empty()) continue;
    if (const auto exact = subfolders_.find({folder, part}); exact != subfolders_.end()) {
      folder = exact->second;
      continue;
    }
    if (spelling == Spelling::Exact) return nullptr;
    const std::vector<int>& others = folders_[folder].folders;
    const auto other = std::ranges::find(others, FoldCase(part),
                                         [&](int index) { return FoldCase(NameOf(folders_[index].path)); });
    if (other == others.end()) return nullptr;
    folder = *other;
  }
  return &folders_[folder];
}

std::span<const ArchiveEntry* const> TableOfContents::Named(std::string_view name) const {
  const auto nameOf = [](const ArchiveEntry* entry) { return std::string_view(entry->name); };
  std::call_once(sorted_, [&] {
    for (const ArchiveEntry& entry : entries_)
      if (!entry.IsFolder()) byName_.push_back(&entry);
    std::ranges::stable_sort(byName_, {}, nameOf);
  });
  const auto found = std::ranges::equal_range(byName_, name, {}, nameOf);
  return {found.begin(), found.end()};
}

const ArchiveEntry* TableOfContents::FindFile(std::string_view name, std::int64_t locator) const {
  const auto named = Named(name);
  if (named.empty()) return nullptr;
  const auto found = locator < 0 ? named.end() : std::ranges::find(named, locator, &ArchiveEntry::locator);
  return found == named.end() ? named.back() : *found;
}

const ArchiveEntry* TableOfContents::FindSame(const ArchiveEntry& entry) const {
  const auto facts = [](const ArchiveEntry& each) {
    return std::tie(each.kind, each.size, each.time, each.exactTime, each.crc, each.link);
  };
  const auto named = Named(entry.name);
  const auto same =
      std::ranges::find_if(named, [&](const ArchiveEntry* each) { return facts(*each) == facts(entry); });
  return same == named.end() ? nullptr : *same;
}

std::vector<const ArchiveEntry*> TableOfContents::Below(const Folder& folder) const {
  std::vector<const ArchiveEntry*> entries;
  for (std::vector<const Folder*> waiting = {&folder}; !waiting.empty();) {
    const Folder& next = *waiting.back();
    waiting.pop_back();
    if (next.entry) entries.push_back(next.entry);
    entries.insert(entries.end(), next.files.begin(), next.files.end());
    for (int index : next.folders) waiting.push_back(&folders_[index]);
  }
  return entries;
}

std::vector<const ArchiveEntry*> TableOfContents::Selected(std::span<const FileData> listed) const {
  std::vector<const ArchiveEntry*> selected;
  for (const FileData& each : listed) {
    if (const Folder* folder = each.IsDir() ? FindFolder(each.Name) : nullptr)
      std::ranges::copy(Below(*folder), std::back_inserter(selected));
    else if (const ArchiveEntry* file = each.IsDir() ? nullptr : FindFile(each.Name, each.Seq))
      selected.push_back(file);
  }
  std::ranges::sort(selected);
  selected.erase(std::unique(selected.begin(), selected.end()), selected.end());
  return selected;
}

const ArchiveEntry* TableOfContents::Resolve(const ArchiveEntry& link, std::string_view text) const {
  constexpr int kMostLinks = 40;
  const ArchiveEntry* entry = &link;
  for (int followed = 0; followed < kMostLinks; ++followed, text = entry->link) {
    const std::optional<std::string> name = LinkedName(*entry, text);
    auto named = Named(name.value_or(""));
    // A hard link means the file as it was at that place of the archive.
    if (entry->kind == EntryKind::HardLink)
      named = named.first(std::ranges::lower_bound(named, entry->number, {}, &ArchiveEntry::number) -
                          named.begin());
    if (named.empty()) return nullptr;
    entry = named.back();
    if (entry->kind == EntryKind::File) return entry;
  }
  return nullptr;
}

Contents ContentsOfArchive(Archive& archive) {
  const ArchiveFile& source = archive.Source();
  Entry file;
  if (source.how.wholeSet || source.file.Stat(file) != 0) return std::make_shared<TableOfContents>(archive);
  const KnownTables::Identity identity = IdentityOf(file, archive.Type(), source.path);
  if (Contents known = KnownTables::All().Find(identity)) return known;
  const auto contents = std::make_shared<const TableOfContents>(archive);
  // After a cancel or a refused volume the table is not shared: the next reader may get further.
  const bool cancelled = source.how.progress && source.how.progress->StopToken().stop_requested();
  if (contents->Complete() || (!cancelled && !contents->Entries().empty()))
    KnownTables::All().Add(identity, contents);
  return contents;
}

void ForgetContents(std::string_view path) {
  if (Entry file; Stat(path, file) == 0) KnownTables::All().Forget(file);
}

Contents ContentsOfArchive(std::string_view path, const OpenHow& how) {
  if (Entry file; !how.wholeSet && Stat(path, file) == 0)
    if (Contents known = KnownTables::All().Find(IdentityOf(file, how.type, path))) return known;
  const std::unique_ptr<Archive> archive = OpenArchive(path, how);
  return archive ? ContentsOfArchive(*archive) : nullptr;
}

}  // namespace archives
