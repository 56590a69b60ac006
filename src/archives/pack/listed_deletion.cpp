#include "archives/pack/listed_deletion.h"

#include <algorithm>

#include "archives/pack/held_archive.h"
#include "archives/pack/pack.h"
#include "archives/pack/pack_error.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"

namespace archives {
namespace {

struct Compared {
  std::vector<FileData> same, changed;
};

void CompareFolder(const FileData& chosen, const TableOfContents& listed, const TableOfContents& now,
                   Compared& compared) {
  const TableOfContents::Folder* folder = now.FindFolder(chosen.Name);
  if (!folder) return compared.changed.push_back(chosen);
  Compared files;
  for (const ArchiveEntry* entry : now.Below(*folder))
    if (!entry->IsFolder())
      (listed.FindSame(*entry) ? files.same : files.changed).push_back(entry->AsFileData());
  if (files.changed.empty()) return compared.same.push_back(chosen);
  std::ranges::move(files.same, std::back_inserter(compared.same));
  std::ranges::move(files.changed, std::back_inserter(compared.changed));
}

Compared Compare(std::span<const FileData> chosen, const TableOfContents& listed,
                 const TableOfContents& now) {
  Compared compared;
  for (const FileData& each : chosen) {
    if (each.IsDir()) {
      CompareFolder(each, listed, now, compared);
      continue;
    }
    const ArchiveEntry* was = listed.FindFile(each.Name, each.Seq);
    const ArchiveEntry* is = was ? now.FindSame(*was) : nullptr;
    (is ? compared.same : compared.changed).push_back(is ? is->AsFileData() : each);
  }
  return compared;
}

}  // namespace

PackOutcome DeleteListed(PackRequest request, const TableOfContents& listed, Operation& operation) {
  Compared compared;
  {
    HeldArchive archive(request.archive, request.packer);
    if (const PackOutcome outcome = archive.Take(operation); outcome != PackOutcome::Done) return outcome;
    const Contents now = archive.Read(operation);
    if (!now) return ShowZipError(operation.host, pack::kCannotReadOld, request.archive, request.packer);
    compared = Compare(request.entries, listed, *now);
    request.entries = std::move(compared.same);
    request.held = &archive;
    if (!request.entries.empty())
      if (const PackOutcome outcome = PackFiles(request, operation); outcome != PackOutcome::Done)
        return outcome;
  }
  if (compared.changed.empty()) return PackOutcome::Done;
  Refuse(operation.host, FormatText(text::kArchiveChangedNotDeleted, FirstNames(compared.changed)));
  return PackOutcome::Failed;
}

std::string FirstNames(std::span<const FileData> entries) {
  constexpr std::size_t kMostNames = 5;
  std::string names;
  for (const FileData& entry : entries.first(std::min(entries.size(), kMostNames)))
    names += "\r\n" + ShortPath(entry.Name);
  return entries.size() > kMostNames ? names + "\r\n..." : names;
}

}  // namespace archives
