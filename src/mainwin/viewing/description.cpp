#include "mainwin/viewing/description.h"

#include <algorithm>

#include "archives/detection.h"
#include "archives/table_of_contents.h"
#include "foundation/text/path_text.h"
#include "platform/ascii.h"

namespace {

constexpr int kBest = 1, kNone = 6;
constexpr std::int64_t kTooLarge = 32768;

int Priority(std::string_view name) {
  const auto holds = [&](const char* small, const char* capitals) {
    return name.find(small) != name.npos || name.find(capitals) != name.npos;
  };
  if (SameNoCase(name, "file_id.diz")) return kBest;
  if (StartsWithNoCase(name, "read") && !holds(".com", ".COM")) return 2;
  return holds(".nfo", ".NFO") ? 3 : holds(".txt", ".TXT") ? 4 : holds(".doc", ".DOC") ? 5 : kNone;
}

}  // namespace

const archives::ArchiveEntry* ChooseDescription(std::span<const archives::ArchiveEntry> entries) {
  const archives::ArchiveEntry* chosen = nullptr;
  int best = kNone;
  for (const archives::ArchiveEntry& entry : entries) {
    if (entry.IsFolder() || entry.size < 0 || entry.size >= kTooLarge) continue;
    const int priority = Priority(NameOf(entry.name));
    if (priority >= best && priority != kBest) continue;
    chosen = &entry;
    best = priority;
  }
  return chosen;
}

LocalContents FetchDescription(const std::string& file, Progress& progress) {
  using namespace archives;
  constexpr int kDescribed[] = {kZip, kArj, kLha, kGz, kTar};
  const int type = GetArchiveType(file);
  if (std::ranges::count(kDescribed, type) == 0) return {};
  const Contents table = ContentsOfArchive(file, {.type = type, .progress = &progress});
  const ArchiveEntry* description = table && progress.GoOn() ? ChooseDescription(table->Entries()) : nullptr;
  if (!description) return {};
  const FileData entry = description->AsFileData();
  return ContentsOf(InArchive(file, "", type), {&entry, 1}, progress, nullptr);
}
