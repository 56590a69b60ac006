#include "fileops/count_tree.h"

#include "foundation/files/drives.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/drives/volumes.h"
#include "platform/files/entry.h"

namespace {

void AddFile(std::int64_t size, std::int64_t allocated, const CountOptions& options, TreeSum& sum) {
  ++sum.files;
  sum.size += size;
  // Packed or with holes: less is taken than the size says.
  const std::int64_t used = ClusteredSize(size, options.sourceCluster);
  sum.usedOnSource += allocated < size ? allocated : used;
  sum.neededOnTarget += ClusteredSize(size, options.targetCluster);
}

}  // namespace

bool CountDirTree(std::string_view folder, const CountOptions& options, TreeSum& sum) {
  const bool namesOnly = options.filesOnly && (!options.filter || options.filter->TakesAll());
  TreeWalk walk(folder, {.stop = options.stop, .namesOnly = namesOnly});
  while (const TreeStep* step = walk.Next()) {
    if (step->kind == TreeStep::Folder && step->depth > 0) {
      if (options.oneLevel)
        walk.SkipFolder();
      else
        ++sum.folders;
    }
    if (step->kind != TreeStep::File) continue;
    const Entry& entry = step->entry;
    if (options.filter && !options.filter->Takes(entry, step->path)) continue;
    if (entry.link && entry.IsFolder())
      ++sum.folders;
    else if (entry.link)
      AddFile(0, 0, options, sum);
    else
      AddFile(static_cast<std::int64_t>(entry.size), static_cast<std::int64_t>(entry.allocated), options,
              sum);
  }
  return !walk.Stopped();
}

bool CountEntries(std::string_view folder, const std::vector<FileData>& entries, const CountOptions& options,
                  TreeSum& sum, std::vector<std::int64_t>* known) {
  if (known) known->assign(entries.size(), -1);
  for (std::size_t i = 0; i < entries.size(); ++i) {
    const FileData& entry = entries[i];
    if (entry.IsParent()) continue;
    const std::string path = AddBackslash(folder) + entry.Name;
    const bool link = entry.Flags & flag::kLink;
    if (!entry.IsDir()) {
      if (options.filter && !options.filter->Takes(entry, path)) continue;
      Entry look;
      const bool looked = !options.filesOnly && options.sourceCluster > 0 && Stat(path, look) == 0;
      const std::int64_t size = link ? 0 : entry.SizeForSum();
      AddFile(size, looked && !link ? static_cast<std::int64_t>(look.allocated) : size, options, sum);
      continue;
    }
    ++sum.folders;
    if (link) continue;
    const std::int64_t before = sum.size;
    if (!CountDirTree(path, options, sum)) return false;
    const bool complete =
        !options.filesOnly && !options.oneLevel && (!options.filter || options.filter->TakesAll());
    if (known && complete) (*known)[i] = sum.size - before;
  }
  return true;
}

std::string FormatOccupiedSpaceText(const TreeSum& sum, std::int64_t sourceCluster,
                                    std::int64_t targetCluster) {
  const std::string size = Int64ToStrSep(sum.size), files = Int64ToStrSep(sum.files);
  std::string text = sum.folders > 0
                         ? FormatText(text::kSpaceOfFolders, size, files, Int64ToStrSep(sum.folders))
                         : FormatText(text::kSpaceOfFiles, size, files);
  if (sourceCluster > 0)
    text += FormatText(text::kSpaceOnSource, Int64ToStrSep(sum.usedOnSource), Int64ToStrSep(sourceCluster));
  else if (targetCluster > 0)
    text += "\r\r";
  if (targetCluster > 0)
    text += FormatText(text::kSpaceOnTarget, Int64ToStrSep(sum.neededOnTarget), Int64ToStrSep(targetCluster));
  return text;
}

std::string DriveSpaceText(std::string_view path) {
  Volume volume;
  if (VolumeOf(path, volume) != 0) return {};
  const std::string kilo = " " + LoadLangString(text::kKiloLetter);
  return "\r\n" + volume.root + " :  " + Int64ToStrSep(static_cast<std::int64_t>(volume.free / 1024)) + kilo +
         LoadLangString(text::kOf) + Int64ToStrSep(static_cast<std::int64_t>(volume.total / 1024)) + kilo +
         LoadLangString(text::kFree);
}
