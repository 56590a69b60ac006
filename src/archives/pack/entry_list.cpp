#include "archives/pack/entry_list.h"

#include <algorithm>
#include <unordered_set>

#include "fileops/job/overwrite.h"
#include "foundation/files/entry_target.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/entry.h"

namespace archives {
namespace {

// Whether the item is one of these folders, or lies in one.
bool LiesIn(const ListItem& item, const std::unordered_set<std::string_view>& folders) {
  const std::string_view name = item.name;
  for (std::size_t end = name.find('\\'); end != name.npos; end = name.find('\\', end + 1))
    if (folders.contains(name.substr(0, end))) return true;
  return item.folder && folders.contains(name);
}

// How panels will show a name once it is stored.
std::string AsListed(std::string_view name) {
  return CleanEntryName(HostName(name), false);
}

FileFacts FactsOf(const Source& source) {
  return FactsAt(source.entry.modified, source.Size());
}

}  // namespace

void EntryList::AddOld(const ArchiveEntry& entry, int number) {
  if (!entry.name.empty()) {
    (entry.IsFolder() ? folders_ : files_)[entry.name] = byLocator_[entry.locator] = items_.size();
    sorted_.insert(entry.IsFolder() ? entry.name + '\\' : entry.name);
  }
  items_.push_back({.name = entry.name,
                    .folder = entry.IsFolder(),
                    .old = number,
                    .locator = entry.locator,
                    .size = entry.size,
                    .date = {entry.time, entry.exactTime.value_or(0)}});
}

PackError EntryList::Add(std::span<Source> sources, Operation& operation) {
  for (Source& source : sources) {
    if (!operation.progress->GoOn()) return pack::kAborted;
    if (!source.IsFolder()) {
      if (PackError error = AddFile(source, operation)) return error;
    } else if (std::string name = AsListed(source.name); name.empty() || Find(name, true)) {
      source.packed = true;
    } else if (PackError error = AddNew(std::move(name), source, operation.host)) {
      return error;
    }
  }
  return 0;
}

void EntryList::ClearWay(std::span<const Source> sources) {
  for (const Source& source : sources) {
    const std::string name = AsListed(source.name);
    if (name.empty() || source.IsFolder() || FindClash(name, false) != name) continue;
    const std::vector<ListItem*> below = Below(name);
    if (!std::ranges::all_of(below, &ListItem::folder)) continue;
    for (ListItem* folder : below) {
      folders_.erase(folder->name);
      sorted_.erase(folder->name + '\\');
      folder->removed = changed_ = true;
    }
  }
}

PackError EntryList::AddFile(Source& source, Operation& operation) {
  std::string name = AsListed(source.name);
  if (name.empty()) return pack::kCannotRename;
  ListItem* found = Find(name, false);
  if (!found) return AddNew(std::move(name), source, operation.host);

  const FileFacts there =
      found->source
          ? FactsOf(*found->source)
          : FileFacts{.date = found->date.local, .size = found->size, .exactTime = found->date.exact};
  const OverwriteAnswer answer = operation.flags & overwrite::kAll
                                     ? kOverwrite
                                     : AskOverwrite(operation.host, source.path, source.name, operation.flags,
                                                    {.source = FactsOf(source), .target = there});
  if (answer == kSkip) return 0;
  if (answer == kEscape || answer == kCancelAll) return pack::kAborted;
  if (answer == kNewName) {
    source.name = ResolveInnerName(source.name);
    return AddFile(source, operation);
  }
  if (answer == kOverwriteAll) operation.flags |= overwrite::kAll;
  found->source = &source;
  changed_ = true;
  return 0;
}

// No program could unpack both a file and a folder of one name.
PackError EntryList::AddNew(std::string name, Source& source, OperationHost& host) {
  if (const std::string_view clash = FindClash(name, source.IsFolder()); !clash.empty())
    return Refuse(host, FormatText(text::kFileAndFolderOfOneName, ShortPath(clash)));
  return Append(std::move(name), source), 0;
}

// The part of the name that would be both. Folders count also when only their entries name them.
std::string_view EntryList::FindClash(const std::string& name, bool folder) const {
  const std::string path = name + '\\';
  for (std::size_t end = path.find('\\'); end != path.npos; end = path.find('\\', end + 1))
    if (files_.contains(path.substr(0, end))) return std::string_view(name).substr(0, end);
  const auto below = sorted_.lower_bound(path);
  return !folder && below != sorted_.end() && below->starts_with(path) ? name : std::string_view();
}

void EntryList::Append(std::string name, Source& source) {
  sorted_.insert(source.IsFolder() ? name + '\\' : name);
  (source.IsFolder() ? folders_ : files_)[name] = items_.size();
  items_.push_back({.name = std::move(name), .folder = source.IsFolder(), .source = &source});
  changed_ = true;
}

PackError EntryList::Replace(const FileData& entry, Source& source, OperationHost& host) {
  source.name = entry.Name;
  ListItem* item = FindListed(entry);
  if (!item) return AddNew(entry.Name, source, host);
  item->source = &source;
  item->keepsName = changed_ = true;
  return 0;
}

PackError EntryList::Delete(std::span<const FileData> entries) {
  const auto remove = [&](ListItem& item) { item.removed = changed_ = true; };
  std::unordered_set<std::string_view> folders;
  for (const FileData& entry : entries) {
    if (entry.IsDir())
      folders.insert(DelBackslash(entry.Name));
    else if (ListItem* item = FindListed(entry))
      remove(*item);
  }
  for (ListItem& item : items_)
    if (LiesIn(item, folders)) remove(item);
  return changed_ ? 0 : pack::kNoFiles;
}

PackError EntryList::Rename(const FileData& entry, std::string_view newName) {
  const std::string_view oldName = DelBackslash(entry.Name);
  const std::string stored = ResolveInnerName(newName), name = AsListed(stored);
  std::vector<ListItem*> renamed = entry.IsDir() ? Below(oldName) : std::vector{FindListed(entry)};
  if (name.empty() || renamed.empty() || !renamed[0]) return pack::kCannotRename;
  if (name == oldName) return 0;
  if (IsTaken(name)) return pack::kCannotRename;
  for (ListItem* item : renamed)
    item->newName = entry.IsDir() ? stored + item->name.substr(oldName.size()) : stored;
  changed_ = true;
  return 0;
}

std::optional<FileTime> EntryList::NewestTime() const {
  std::optional<FileTime> newest;
  for (const ListItem& item : items_) {
    if (item.folder || item.removed || item.name.empty() || (!item.source && item.old < 0)) continue;
    const FileTime time = item.source       ? item.source->entry.modified
                          : item.date.exact ? item.date.exact
                                            : PackedToFileTime(item.date.local);
    newest = std::max<std::optional<FileTime>>(newest, time);
  }
  return newest;
}

ListItem* EntryList::Find(const std::string& name, bool folder) {
  const auto& index = folder ? folders_ : files_;
  const auto found = index.find(name);
  return found == index.end() ? nullptr : &items_[found->second];
}

// By its exact name. The listing may be old: the locator counts only when the name agrees.
ListItem* EntryList::FindListed(const FileData& file) {
  const auto located = byLocator_.find(file.Seq);
  if (located != byLocator_.end())
    if (ListItem& item = items_[located->second]; item.name == file.Name && !item.folder) return &item;
  return Find(file.Name, false);
}

std::vector<ListItem*> EntryList::Below(std::string_view folder) {
  std::vector<ListItem*> below;
  for (ListItem& item : items_)
    if ((item.folder && item.name == folder) || IsInsideFolder(item.name, folder)) below.push_back(&item);
  return below;
}

// By an entry, by a folder that holds one, or because a file stands where one of its folders would.
bool EntryList::IsTaken(std::string_view name) const {
  return std::ranges::any_of(items_, [&](const ListItem& item) {
    return !item.name.empty() && (item.name == name || IsInsideFolder(item.name, name) ||
                                  (!item.folder && IsInsideFolder(name, item.name)));
  });
}

}  // namespace archives
