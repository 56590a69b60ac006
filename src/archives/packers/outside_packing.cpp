#include "archives/packers/outside_packing.h"

#include <algorithm>

#include "archives/pack/transaction.h"
#include "archives/packers/exit_messages.h"
#include "archives/packers/packer_run.h"
#include "archives/table_of_contents.h"
#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/entry.h"
#include "platform/paths.h"

namespace archives {
namespace {

Contents ListingOf(int type, const PackRequest& request, Operation& operation) {
  ForgetContents(request.archive);
  return ContentsOfArchive(request.archive, {type, &operation.host, operation.progress.get()});
}

// Debian's lha can end with 0 without having written anything. So it never moves: sources go only when its
// archive is another one than before and holds them.
PackError CheckWhatLhaPacked(const PackRequest& request, const std::optional<Entry>& before,
                             const std::string& folder, std::vector<Source>& sources, Operation& operation) {
  const PlacedArchive archive(request.archive);
  const bool written = archive.entry.IsPlainFile() && !(before && Unchanged(*before, archive.entry));
  const Contents contents = written ? ListingOf(kLha, request, operation) : nullptr;
  for (Source& source : sources) {
    const ArchiveEntry* entry = contents ? contents->FindFile(NameBelow(folder, source)) : nullptr;
    source.packed = source.IsFolder() || (entry && (source.entry.link || entry->size == source.Size()));
  }
  if (!contents || !contents->Complete() || !std::ranges::all_of(sources, &Source::packed))
    return Refuse(operation.host, LoadLangString(text::kErrorPacking), "lha");
  if (request.action != PackAction::Move) return 0;
  if (FlushVolume(request.archive) != 0) return pack::kCannotWrite;
  return DeleteSources(sources, archive, operation);
}

}  // namespace

PackError PackOutside(int type, const PackRequest& request, Operation& operation) {
  if (!request.innerFolder.empty() && type != kRar && type != kUc2)
    return Refuse(operation.host, LoadLangString(text::kNotIntoSubfolderOfArchive));
  const PackerProgram program = PackerProgramFor(type, PackerVerb::Add);
  std::vector<Source> sources;
  if (PackError error = FindSourcesForOthers(request, operation, sources)) return error;
  if (!StoresLinks(program.dialect))
    std::erase_if(sources,
                  [](const Source& source) { return source.entry.link && IsDirectory(source.path); });

  std::optional<Entry> before;
  if (Entry old; Stat(request.archive, old) == 0) before = old;
  const bool isLha = program.dialect == Dialect::HostLha, moves = request.action == PackAction::Move;
  PackerTask task{.verb = moves && !isLha ? PackerVerb::Move : PackerVerb::Add,
                  .archive = request.archive,
                  .folder = CommonFolder(request, sources),
                  .innerFolder = HostName(request.innerFolder),
                  .options = request.options,
                  .password = request.password,
                  .withPaths = request.withPaths,
                  .selfExtracting = !before && HasExt(request.archive, "exe")};
  for (const Source& source : sources) {
    if (source.IsFolder() && !(request.withPaths && TakesFolderNames(program.dialect))) continue;
    task.names.push_back(HostName(NameBelow(task.folder, source)));
    task.hidden |= (source.entry.attr & (attr::kHidden | attr::kSystem)) != 0;
  }
  if (task.names.empty()) return pack::kNoFiles;
  if (PackError error = CheckArchiveFolder(request.archive, operation)) return error;
  if (PackError error = RunPacker(type, program, task, operation)) return error;
  if (isLha) return CheckWhatLhaPacked(request, before, task.folder, sources, operation);
  if (moves) RemoveEmptiedFolders(sources);
  return 0;
}

PackError DeleteOutside(int type, const PackRequest& request, Operation& operation) {
  const Contents contents = ListingOf(type, request, operation);
  if (!contents || !contents->Complete())
    return Refuse(operation.host, LoadLangString(text::kErrorInArchive));
  PackerTask task{.verb = PackerVerb::Delete,
                  .archive = request.archive,
                  .folder = std::string(FolderOf(request.archive))};
  const PackerProgram program = PackerProgramFor(type, task.verb);
  for (const ArchiveEntry* entry : contents->Selected(request.entries)) {
    const std::string name = NameForPacker(*entry);
    task.names.push_back(type == kZip ? name : std::string(DelPathDelim(name)));
  }
  return task.names.empty() ? pack::kNoFiles : RunPacker(type, program, task, operation);
}

// A backslash that is still in the clean name is a part of the name.
std::string NameForPacker(const ArchiveEntry& entry) {
  const bool ownBackslash = entry.name.find(NameFromHost("\\")) != entry.name.npos;
  return ownBackslash ? entry.stored : ReplaceChar(entry.stored, '\\', "/");
}

}  // namespace archives
