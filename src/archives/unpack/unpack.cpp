#include "archives/unpack/unpack.h"

#include <algorithm>
#include <functional>

#include "archives/packers/outside_unpacking.h"
#include "archives/unpack/entry_file.h"
#include "archives/unpack/unpack_run.h"
#include "archives/unpack/unpacker_choice.h"
#include "fileops/job/typed_names.h"
#include "foundation/text/mask_list.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"
#include "platform/paths.h"

namespace archives {
namespace {

using Wanted = std::vector<WantedEntry>;

Wanted ChosenEntries(const UnpackRequest& request, const TableOfContents& contents) {
  Wanted wanted;
  for (std::size_t i = 0; i < request.entries.size(); ++i) {
    const FileData& chosen = request.entries[i];
    if (chosen.IsParent()) continue;
    const TableOfContents::Folder* folder = chosen.IsDir() ? contents.FindFolder(chosen.Name) : nullptr;
    if (folder)
      for (const ArchiveEntry* entry : contents.Below(*folder)) wanted.push_back({entry, i});
    else
      wanted.push_back({chosen.IsDir() ? nullptr : contents.FindFile(chosen.Name, chosen.Seq), i});
  }
  std::ranges::stable_sort(wanted, {},
                           [](const WantedEntry& each) { return each.entry ? each.entry->number : -1; });
  return wanted;
}

Wanted MatchingEntries(const UnpackRequest& request, const TableOfContents& contents) {
  const MaskList masks(request.mask);
  const bool all = masks.TakesAllFiles();
  Wanted wanted;
  for (const ArchiveEntry& entry : contents.Entries())
    if (all || (!entry.IsFolder() && masks.Matches(NameOf(entry.name)))) wanted.push_back({&entry});
  return wanted;
}

UnpackFacts FactsOf(const UnpackRequest& request, const Archive& archive, const TableOfContents& contents,
                    const Wanted& wanted, bool whole) {
  UnpackFacts facts{.type = archive.Type(),
                    .wholeArchive = whole,
                    .hasOptions = !request.options.empty(),
                    .encrypted = contents.HeadersEncrypted(),
                    .volumes = archive.IsVolume()};
  for (const WantedEntry& each : wanted) {
    if (!each.entry || each.entry->IsFolder()) continue;
    facts.allDecodable &= (each.entry->flags & flag::kUnpackable) != 0;
    facts.encrypted |= (each.entry->flags & flag::kEncrypted) != 0;
  }
  // In a solid archive what lies in front is decoded too.
  const bool maybeSolid = facts.type == kRar || facts.type == kAce;
  const std::int64_t last = wanted.empty() || !wanted.back().entry ? -1 : wanted.back().entry->number;
  if (maybeSolid) {
    for (const ArchiveEntry& entry : contents.Entries()) {
      facts.encrypted |= entry.number < last && (entry.flags & flag::kEncrypted);
      facts.volumes |= (entry.flags & flag::kMultiVolume) != 0;
    }
  }
  LookAtPackers(facts);
  return facts;
}

UnpackResult TellBroken(const UnpackRequest& request, Operation& operation, int why = text::kErrorInArchive) {
  if (!operation.GoOn()) return {.outcome = UnpackResult::Cancelled};
  operation.host.Box({.text = LoadLangString(why),
                      .caption = DisplayName(NameOf(request.archive)),
                      .icon = BoxIcon::Warning});
  return {.outcome = UnpackResult::Failed};
}

std::vector<const ArchiveEntry*> EntriesOf(const Wanted& wanted) {
  std::vector<const ArchiveEntry*> entries;
  for (const WantedEntry& each : wanted)
    if (each.entry) entries.push_back(each.entry);
  return entries;
}

// `request` has the archive's type, and the password where one is needed.
UnpackResult UnpackOutside(const UnpackRequest& request, const TableOfContents& contents,
                           const Wanted& wanted, Operation& operation, EntryTargets& targets) {
  const std::vector<const ArchiveEntry*> entries = EntriesOf(wanted);
  if (entries.size() < wanted.size()) return TellBroken(request, operation);
  return {.outcome = UnpackWithOutsidePacker(request, contents, entries, operation, targets)};
}

// The format's own check, by the first entry that has one.
bool TakesPassword(Archive& archive, const std::string& password, const Wanted& wanted) {
  archive.SetPassword(password);
  for (const WantedEntry& each : wanted) {
    constexpr std::uint32_t kTold = flag::kEncrypted | flag::kUnpackable;
    if (!each.entry || (each.entry->flags & kTold) != kTold) continue;
    StringSink nothing(0);  // ends the decoding at once
    return archive.Extract(*each.entry, nothing) != Result::Encrypted;
  }
  return true;
}

// Once more after a mistyped one, or each entry would have a box of its own. `isRight` may respell it.
bool AskPassword(OperationHost& host, std::string& password, const std::function<bool()>& isRight) {
  for (int asked = 0; asked < 2; ++asked) {
    if (!AskArchivePassword(host, password, asked > 0)) return false;
    if (isRight()) break;
  }
  return true;
}

UnpackResult Unpack(UnpackRequest request, bool whole, Operation& operation, EntryTargets& targets,
                    EntryStates* states) {
  OpenHow how{.type = request.type, .host = &operation.host, .progress = operation.progress.get()};
  std::unique_ptr<Archive> archive = OpenArchive(request.archive, how);
  if (!archive) return TellBroken(request, operation);
  request.type = archive->Type();
  Contents contents = ContentsOfArchive(*archive);
  if (!operation.GoOn()) return {.outcome = UnpackResult::Cancelled};
  Wanted wanted = whole ? MatchingEntries(request, *contents) : ChosenEntries(request, *contents);

  const UnpackFacts facts = FactsOf(request, *archive, *contents, wanted, whole);
  const bool outside = ChooseUnpacker(facts) == Unpacker::Outside;
  const bool decrypts = outside ? !OptionsHavePassword(request.type, request.options) : request.type != kArj;
  const auto isRight = [&] {
    if (outside) return OutsidePackerTakesPassword(request, EntriesOf(wanted), *operation.progress);
    return archive->Type() != kZip || TakesPassword(*archive, request.password, wanted);
  };
  if (facts.encrypted && decrypts && request.password.empty()) {
    if (!AskPassword(operation.host, request.password, isRight)) return {.outcome = UnpackResult::Cancelled};
    if (outside && request.password.empty()) return TellBroken(request, operation, text::kPasswordRequired);
  }

  UnpackResult result;
  if (outside) {
    result = UnpackOutside(request, *contents, wanted, operation, targets);
    if (states && result.outcome == UnpackResult::Done)
      for (std::size_t i = 0; i < request.entries.size(); ++i) states->Set(i, EntryStates::Done);
  } else {
    how.wholeSet = whole && request.type == kRar && (facts.volumes || contents->HeadersEncrypted());
    if (how.wholeSet && !(archive = OpenArchive(request.archive, how))) return TellBroken(request, operation);
    archive->SetPassword(request.password);
    if (how.wholeSet) wanted = MatchingEntries(request, *(contents = ContentsOfArchive(*archive)));
    result = UnpackRun(request, *archive, *contents, operation, targets, states).Run(wanted);
    if (whole && !contents->Complete() && result.outcome != UnpackResult::Cancelled)
      result.outcome = TellBroken(request, operation).outcome;
  }
  result.password = request.password;
  result.contents = contents;
  return result;
}

// Cancels with the progress, and shows nothing.
class Watcher : public Sink {
 public:
  explicit Watcher(Progress& progress) : progress_(progress) {}
  Result Reached(std::int64_t, std::int64_t) override {
    return progress_.GoOn() ? Result::Ok : Result::Aborted;
  }

 private:
  Progress& progress_;
};

// A link gives the file that it stands for, or a line of text.
Result WriteToLookAt(Archive& archive, const TableOfContents& contents, const ArchiveEntry& entry,
                     const std::string& path, Progress& progress) {
  const ArchiveEntry* data = &entry;
  StringSink link(kLongestLinkText);
  if (entry.kind != EntryKind::File) {
    if (const Result result = archive.Extract(entry, link); result != Result::Ok) return result;
    data = contents.Resolve(entry, link.text += entry.link);
  }
  Watcher watcher(progress);
  EntryFile file(watcher);
  Result result = file.Create(FolderOf(path), data ? *data : entry, true);
  if (result == Result::Ok) result = data ? archive.Extract(*data, file) : file.Write(LinkLine(link.text));
  if (result == Result::Ok) result = file.Finish(data ? *data : entry);
  return result == Result::Ok && file.Unnamed().GiveName(path) != 0 ? Result::CannotWrite : result;
}

}  // namespace

std::string_view UnpackRequest::NameInTarget(std::string_view entry) const {
  if (!withPaths) return NameOf(entry);
  return IsInsideFolder(entry, shownFolder) ? entry.substr(shownFolder.size() + 1) : entry;
}

UnpackResult UnpackFiles(const UnpackRequest& request, Operation& operation, EntryStates* states) {
  EntryTargets targets(&operation.host);
  return Unpack(request, false, operation, targets, states);
}

UnpackResult UnpackArchive(const UnpackRequest& request, Operation& operation, EntryTargets* targets) {
  EntryTargets own(&operation.host);
  return Unpack(request, true, operation, targets ? *targets : own, nullptr);
}

ExtractedFile ExtractArchiveFileToTemp(std::string_view archive, std::string_view name, std::int64_t locator,
                                       Progress& progress) {
  const std::unique_ptr<Archive> open = OpenArchive(archive, {.progress = &progress});
  const Contents contents = open ? ContentsOfArchive(*open) : nullptr;
  const ArchiveEntry* entry = contents ? contents->FindFile(name, locator) : nullptr;
  if (!entry) return {.result = progress.GoOn() ? Result::CannotRead : Result::Aborted};
  WorkFolder folder = WorkFolder::Create();
  if (folder.Path().empty()) return {.result = Result::CannotWrite};
  std::string path = folder.Path() + '\\' + std::string(NameOf(entry->name));
  const Result result = WriteToLookAt(*open, *contents, *entry, path, progress);
  if (result != Result::Ok) return {.result = result};
  return {result, std::move(path), std::move(folder)};
}

std::string NormaliseUnpackTarget(std::string_view typed, std::string_view archiveFolder) {
  typed.remove_prefix(std::min(typed.find_first_not_of(' '), typed.size()));
  if (typed == ".." || typed.starts_with("..\\") || typed.starts_with("../"))
    typed.remove_prefix(std::min<std::size_t>(typed.size(), 3));
  std::string path(typed);
  if (path.size() >= 2 && path[1] == ':' && !IsDigit(path[0])) path.insert(2, "\\");
  path = SpellTypedNames(path);
  if (!IsAbsolutePath(path))
    path.insert(0, AddBackslash(path.starts_with('\\') ? CutToRoot(archiveFolder) : archiveFolder));
  return AddBackslash(FullPath(path));
}

}  // namespace archives
