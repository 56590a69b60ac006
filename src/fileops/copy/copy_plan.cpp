#include "fileops/copy/copy_plan.h"

#include <algorithm>

#include "fileops/count_tree.h"
#include "fileops/job/typed_names.h"
#include "foundation/files/drives.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"
#include "platform/files/entry.h"
#include "platform/files/folders.h"
#include "platform/files/links.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

constexpr char kAllNames[] = "*.*", kWildcards[] = "*?";

int PromptOf(OperationKind kind, bool one) {
  switch (kind) {
    case OperationKind::Copy:
      return one ? text::kCopyOneTo : text::kCopySeveralTo;
    case OperationKind::Move:
      return one ? text::kMoveOneTo : text::kMoveSeveralTo;
    case OperationKind::Link:
      return one ? text::kCreateShortcutAs : text::kCreateShortcutsIn;
  }
  return text::kCopyOneTo;
}

std::string ShortName(std::string_view name) {
  constexpr std::size_t kMost = 25;
  const std::string shown = DisplayName(name);
  std::size_t end = 0;
  for (std::size_t characters = 0; end < shown.size() && characters < kMost; ++characters)
    NextCharacter(shown, end);
  return end < shown.size() ? shown.substr(0, end) + "..." : shown;
}

// With or without a separator behind it.
bool NamesDrive(std::string_view typed) {
  const char letter = typed.empty() ? '\0' : LowerAscii(typed[0]);
  return typed.size() > 1 && typed[1] == ':' && letter >= 'a' && letter <= 'z';
}

// Where names without a path belong.
std::string StartFolder(const PanelEntries& taken) {
  if (taken.entries.size() == 1 || taken.folder.empty()) return std::string(FolderOf(taken.PathOf(0)));
  return taken.folder;
}

bool IsTheEntryItself(std::string_view path, const PanelEntries& taken) {
  return taken.entries.size() == 1 && SameEntry(path, taken.PathOf(0));
}

CopyDestination Refused(int text, const std::string& path) {
  std::string refusal = FormatText(text, ShortPath(path));
  if (!PathExists(path))
    refusal += "\r\r" + FormatText(text::kMakeFolderFirst, ShortName(NameOf(DelBackslash(path))));
  return {.folder = {}, .mask = {}, .refusal = refusal};
}

bool SameVolume(std::string_view a, std::string_view b) {
  Volume one, other;
  return VolumeOf(a, one) == 0 && VolumeOf(b, other) == 0 && one.id == other.id;
}

}  // namespace

TargetProposal ProposeTarget(OperationKind kind, const std::vector<FileData>& entries,
                             std::string_view folder) {
  const bool one = entries.size() == 1 && !(entries[0].IsDir() && !folder.empty());
  std::string target = AddBackslash(folder) + (one ? std::string(entries[0].LastPart()) : kAllNames);
  const std::string prompt = one ? FormatText(PromptOf(kind, true), ShortName(entries[0].LastPart()))
                                 : FormatText(PromptOf(kind, false), entries.size());
  return {prompt, target};
}

std::string ExpandTargetPath(std::string_view typed, const PanelEntries& taken) {
  typed.remove_prefix(std::min(typed.find_first_not_of(' '), typed.size()));
  std::string text(typed);
  if (NamesDrive(text) && text.find_first_of("\\/") != 2) text.insert(2, "\\");
  const std::size_t name = text.find_last_of("\\/") + 1;  // npos + 1 is 0
  const bool isMask = text.find_first_of(kWildcards, name) != text.npos;
  std::string path = SpellTypedNames(isMask ? text.substr(0, name) : text);
  if (isMask) path = AddBackslash(path) + WithAllCharacters(text.substr(name), kWildcards);
  if (HasDrive(path) || IsUncPath(path)) return path;
  if (path.starts_with('\\')) return AddBackslash(CutToRoot(StartFolder(taken))) + path.substr(1);
  return StartFolder(taken) + path;
}

bool NamesFolder(const std::string& path, std::string_view entry) {
  Entry there;
  const bool link = StatItself(path, there) == 0 && there.link;
  return IsDirectory(path) && !(link && (NameOf(path) == entry || IsLinkOfAnotherUser(path)));
}

CopyDestination FindDestination(std::string_view typed, const PanelEntries& taken) {
  if (SameNoCase(typed, "nul")) return {.folder = "c:\\", .mask = "nul"};
  const std::string path = ExpandTargetPath(typed, taken);
  const std::string_view name = NameOf(path);
  const bool isMask = name.find_first_of(kWildcards) != name.npos;
  if (!isMask && !name.empty()) {
    const std::string full = FullPath(path);
    const bool isNewName = taken.entries.size() == 1 && !NamesFolder(full, taken.entries[0].LastPart());
    if (IsDirectory(full) && !isNewName && !IsTheEntryItself(full, taken)) return {.folder = full};
    if (taken.entries.size() > 1) return Refused(text::kSeveralToOneFile, full);
  }
  std::string folder = FullPath(FolderOf(path));
  if (!IsDirectory(folder)) return Refused(text::kInvalidTargetPath, folder);

  // Entries of several folders get their new names where they are.
  const bool nameOnly =
      typed.find_first_of("\\/") == typed.npos && !typed.starts_with('~') && !NamesDrive(typed);
  const auto isDeeper = [](const FileData& entry) { return entry.Name.find('\\') != entry.Name.npos; };
  if (nameOnly && std::ranges::any_of(taken.entries, isDeeper)) folder.clear();
  return {.folder = folder, .mask = name.empty() ? kAllNames : std::string(name)};
}

CopySum SumBeforeCopy(OperationKind kind, const PanelEntries& taken, std::string_view folder,
                      std::string_view filterText, std::stop_token stop) {
  const std::string source = StartFolder(taken);
  const std::string target(folder.empty() ? std::string_view(source) : folder);
  const bool needsSpace =
      kind == OperationKind::Copy || (kind == OperationKind::Move && !SameVolume(source, target));
  if (!CurrentSettings()->countMarked || !needsSpace) return {};

  // Folders whose size is known already need no second count.
  const EntryFilter filter(filterText);
  std::vector<FileData> toCount;
  std::vector<std::size_t> places;
  CopySum sum{.bytes = 0, .severalFiles = false, .fits = true, .folderSizes = {}};
  sum.folderSizes.assign(taken.entries.size(), -1);
  int files = 0;
  for (std::size_t i = 0; i < taken.entries.size(); ++i) {
    const FileData& entry = taken.entries[i];
    if (entry.IsDir() && entry.Size > 0 && filter.TakesAll()) {
      sum.bytes += entry.Size;
      files += 2;
    } else {
      toCount.push_back(entry);
      places.push_back(i);
    }
  }
  TreeSum counted;
  std::vector<std::int64_t> known;
  if (!CountEntries(taken.folder, toCount, {.filter = &filter, .stop = stop}, counted, &known)) return {};
  for (std::size_t i = 0; i < places.size(); ++i) sum.folderSizes[places[i]] = known[i];
  sum.bytes += counted.size;
  sum.severalFiles = files + counted.files > 1;
  sum.fits = static_cast<std::uint64_t>(sum.bytes) <= GetDiskFree(target);
  return sum;
}
