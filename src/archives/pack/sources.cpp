#include "archives/pack/sources.h"

#include <algorithm>
#include <memory>
#include <ranges>
#include <set>

#include "fileops/job/overwrite.h"
#include "fileops/question_buttons.h"
#include "foundation/files/entry_target.h"
#include "foundation/files/look_up.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/tree/tree_cache.h"
#include "platform/files/changing.h"
#include "platform/files/file.h"
#include "platform/files/links.h"
#include "platform/files/open_folder.h"
#include "platform/files/replacing.h"
#include "platform/paths.h"

namespace archives {
namespace {

constexpr std::size_t kReadPiece = 256 << 10;

// What to do about a file or folder that cannot be read. 0: try again.
PackError AskUnreadable(Operation& operation, std::string_view path) {
  using Button = buttons::SkipRetrySkipAll;
  if (operation.flags & overwrite::kSkipUnreadable) return pack::kSkipped;
  operation.host.Beep(BeepKind::Warning);
  const int answer =
      operation.host.Ask({.text = LoadLangString(text::kCannotOpenForReading) + "\r\r" + ShortPath(path),
                          .caption = "ZIP",
                          .buttons = RetryButtons()});
  if (answer == Button::kSkipAll) operation.flags |= overwrite::kSkipUnreadable;
  if (answer == Button::kRetry) return 0;
  return answer == Button::kSkip || answer == Button::kSkipAll ? pack::kSkipped : pack::kAborted;
}

// The share of a network path counts as a folder.
std::string_view WithoutRoot(std::string_view name) {
  if (IsUncPath(name)) return name.substr(std::min(name.find('\\', 2), name.size()));
  return IsAbsolutePath(name) ? name.substr(2) : name;
}

std::pair<std::uint64_t, std::uint64_t> IdentityOf(const OpenFolder* folder) {
  Entry entry;
  if (!folder || folder->Stat(entry) != 0) return {};
  return {entry.volume, entry.inode};
}

// Finds one entry of a request and what lies below it.
class SourceScan {
 public:
  SourceScan(const PackRequest& request, std::string_view name, Operation& operation)
      : request_(request),
        operation_(operation),
        top_(FullPath((IsAbsolutePath(name) ? "" : AddBackslash(request.sourceFolder)) + std::string(name))),
        topName_(ResolveInnerName(WithoutRoot(name))) {}

  PackError AddTo(std::vector<Source>& sources) {
    const std::size_t before = sources.size();
    Ending ending;
    while ((ending = Walk(sources)) == Ending::Again) sources.resize(before);
    return ending == Ending::Aborted || !operation_.progress->GoOn() ? pack::kAborted : 0;
  }

 private:
  enum class Ending { Complete, Again, Aborted };

  Ending Walk(std::vector<Source>& sources) {
    // Where another folder has taken the place of the chosen one, the walk finds nothing.
    const std::optional<HeldPath> top =
        request_.seen ? request_.seen->HoldUnlessSwapped(top_) : HeldPath(top_);
    for (TreeWalk walk(top.value_or(HeldPath(top_, std::make_shared<OpenFolder>())),
                       {.stop = operation_.progress->StopToken()});
         const TreeStep* step = walk.Next();) {
      if (step->kind == TreeStep::FolderEnd) continue;
      if (step->kind == TreeStep::Folder && step->depth > 0 && !request_.recurse) {
        walk.SkipFolder();
        continue;
      }
      if (step->kind != TreeStep::Failed && Take(*step, sources)) continue;
      if (skipped_.contains(step->path)) continue;
      const PackError answer = AskUnreadable(operation_, step->path);
      if (answer != pack::kSkipped) return answer == pack::kAborted ? Ending::Aborted : Ending::Again;
      skipped_.insert(step->path);
    }
    return Ending::Complete;
  }

  bool Take(const TreeStep& step, std::vector<Source>& sources) {
    if (step.in != folder_) {
      folder_ = step.in;
      identity_ = IdentityOf(folder_.get());
    }
    Source source{.path = step.path, .name = NameFor(step), .entry = step.entry, .foundIn = identity_};
    if (step.entry.link && ReadLinkText(step.Held().Reach(), source.link, source.entry) != 0) return false;
    if (step.entry.link) source.entry.attr = attr::kArchive;
    sources.push_back(std::move(source));
    return true;
  }

  std::string NameFor(const TreeStep& step) const {
    const std::string inner = AddBackslash(request_.innerFolder);
    if (request_.withPaths) return ResolveInnerName(inner + topName_ + "\\" + step.path.substr(top_.size()));
    return step.kind == TreeStep::Folder ? "" : ResolveInnerName(inner + std::string(NameOf(step.path)));
  }

  const PackRequest& request_;
  Operation& operation_;
  const std::string top_, topName_;
  std::set<std::string> skipped_;
  std::shared_ptr<const OpenFolder> folder_;  // of the last step
  std::pair<std::uint64_t, std::uint64_t> identity_;
};

bool DeleteIfUnchanged(const Source& source) {
  const HeldPath file(source.path);
  Entry now;
  if (const IoError error = StatItself(file.Reach(), now))
    return error == io::kNotFound || error == io::kNoPath;
  return StillThere(file.Reach(), source.entry) && Remove(file.Reach()) == 0;
}

// Removes the folder of moved files. One that still holds skipped files stays, which is no error; so does
// another folder that has taken its place.
bool RemoveIfEmpty(const Source& source) {
  const HeldPath folder(source.path);
  Entry now;
  if (StatItself(folder.Reach(), now) != 0) return true;
  if (now.link || now.volume != source.entry.volume || now.inode != source.entry.inode) return false;
  const IoError error = RemoveDir(folder.Reach());
  if (error == 0) NoteDeletedDir(source.path);
  return error == 0 || error == io::kNotEmpty;
}

}  // namespace

// On a file the sticky bit is the program's own mark for stored attributes.
std::uint32_t Source::Mode() const {
  constexpr std::uint32_t kSticky = 01000;
  return entry.IsPlainFile() ? entry.mode & ~kSticky : entry.mode;
}

// A folder of the path may have become a link since. The user never chose the files behind that.
IoError Source::Open(File& file, Entry& opened) const {
  if (IoError error = file.OpenListed(path, opened)) return error;
  if (opened.volume == entry.volume && opened.inode == entry.inode) return 0;
  (void)file.Close();
  const HeldPath held(path);
  if (!held.Folder() || IdentityOf(held.Folder().get()) != foundIn) return io::kNoPath;
  return file.OpenListed(held.Name(), *held.Folder(), opened);
}

PackError FindSources(const PackRequest& request, Operation& operation, std::vector<Source>& sources) {
  for (std::size_t i = 0; i < request.entries.size(); ++i) {
    const std::size_t first = sources.size();
    if (PackError error = SourceScan(request, request.entries[i].Name, operation).AddTo(sources))
      return error;
    if (i < request.exactNames.size() && sources.size() > first) sources[first].name = request.exactNames[i];
  }
  // The archive itself is left out: it would hold its own old version, and double in size each time.
  if (Entry archive; Stat(request.archive, archive) == 0)
    std::erase_if(sources, [&](const Source& source) {
      const Entry& file = source.entry;
      return !file.link && file.volume == archive.volume && file.inode == archive.inode;
    });
  return 0;
}

PackError FindSourcesForOthers(const PackRequest& request, Operation& operation,
                               std::vector<Source>& sources) {
  if (PackError error = FindSources(request, operation, sources)) return error;
  const auto isSpecial = [](const Source& source) {
    return !source.IsFolder() && !source.entry.link && !source.entry.IsPlainFile();
  };
  File unused;
  for (Source& source : sources)
    if (isSpecial(source) && OpenSource(source, operation, unused) == pack::kAborted) return pack::kAborted;
  std::erase_if(sources, isSpecial);
  return 0;
}

std::string CommonFolder(const PackRequest& request, const std::vector<Source>& sources) {
  const std::string folder = request.sourceFolder.empty() ? "" : AddBackslash(FullPath(request.sourceFolder));
  const auto liesInIt = [&](const Source& source) { return source.path.starts_with(folder); };
  return !folder.empty() && std::ranges::all_of(sources, liesInIt) ? folder : ProgramPath("/");
}

std::string NameBelow(std::string_view commonFolder, const Source& source) {
  if (source.path.starts_with(commonFolder)) return source.path.substr(commonFolder.size());
  return CleanEntryName(HostPath(source.path), false);
}

PackError OpenSource(Source& source, Operation& operation, File& file) {
  Entry opened = source.entry;
  while (!source.entry.IsPlainFile() || source.Open(file, opened) != 0)
    if (PackError answer = AskUnreadable(operation, source.path)) return answer;
  source.entry = std::move(opened);
  return 0;
}

PackError ReadSource(const File& file, std::uint64_t most, PackMeter& meter,
                     const std::function<PackError(std::string_view)>& take) {
  const std::size_t room = std::min<std::uint64_t>(most, kReadPiece);
  const auto piece = std::make_unique_for_overwrite<char[]>(room);
  for (std::uint64_t done = 0; done < most;) {
    std::size_t now = 0;
    if (file.ReadAt(done, piece.get(), std::min<std::uint64_t>(room, most - done), now))
      return pack::kCannotReadSource;
    if (now == 0) break;
    if (PackError error = take({piece.get(), now})) return error;
    if (PackError error = meter.Reached(done += now)) return error;
  }
  return 0;
}

PlacedArchive::PlacedArchive(std::string_view archive) : path(BehindLinks(archive)) {
  (void)StatItself(path, entry);
}

bool PlacedArchive::StillThere(Operation& operation) const {
  return !IsStale(operation, path, entry) && ::StillThere(path, entry);
}

PackError DeleteSources(const std::vector<Source>& sources, const PlacedArchive& archive,
                        Operation& operation) {
  PackError result = 0;
  operation.progress->Names({}, {});
  for (const Source& source : sources | std::views::reverse) {
    if (!source.packed) continue;
    operation.progress->Text(LoadLangString(text::kDeleteAction) + " " + ShortPath(source.path));
    if (!operation.progress->GoOn()) return pack::kAborted;
    if (!source.IsFolder() && !archive.StillThere(operation))
      return Refuse(operation.host, FormatText(text::kCopyIsGone, ShortPath(source.path)));
    if (!(source.IsFolder() ? RemoveIfEmpty(source) : DeleteIfUnchanged(source))) result = pack::kSourcesStay;
  }
  return result;
}

void RemoveEmptiedFolders(const std::vector<Source>& sources) {
  for (const Source& source : sources | std::views::reverse)
    if (source.IsFolder()) RemoveIfEmpty(source);
}

std::string ResolveInnerName(std::string_view path) {
  if (path.size() > 2 && path[1] == ':' && (path[2] == '\\' || path[2] == '/')) path.remove_prefix(2);
  std::string name;
  while (!path.empty()) {
    const std::string_view part = path.substr(0, path.find_first_of("\\/"));
    path.remove_prefix(std::min(part.size() + 1, path.size()));
    if (part == "..")
      name.resize(name.rfind('\\') == name.npos ? 0 : name.rfind('\\'));
    else if (!part.empty() && part != ".")
      name.append(name.empty() ? "" : "\\").append(part);
  }
  return name;
}

std::string HostName(std::string_view innerName) {
  std::string host;
  for (const std::string_view part : Split(innerName, '\\')) host.append(NameToHost(part)).push_back('/');
  host.pop_back();
  return host;
}

}  // namespace archives
