#include "remote/queue/list_file.h"

#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/clock.h"
#include "platform/files/file.h"
#include "platform/paths.h"

namespace remote {
namespace {

constexpr std::string_view kDoneMark = "OK-", kByteOrderMark = "\xEF\xBB\xBF";
constexpr char kSection[] = "Configuration", kKey[] = "listname";

IoError ReadAll(const File& file, std::uint64_t size, std::string& bytes) {
  bytes.resize(size);
  std::size_t done = 0;
  const IoError error = file.ReadAt(0, bytes.data(), bytes.size(), done);
  bytes.resize(done);
  return error;
}

// Parts of `bytes`, without leading blanks and line ends.
std::vector<std::string_view> LinesOf(std::string_view bytes) {
  if (bytes.starts_with(kByteOrderMark)) bytes.remove_prefix(kByteOrderMark.size());
  std::vector<std::string_view> lines = Split(bytes, '\n');
  for (std::string_view& line : lines) {
    line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
  }
  return lines;
}

}  // namespace

IoError ListFile::TakeNew(std::vector<QueueEntry>& entries) {
  File file;
  const IoError error = file.Open(path_, Access::Read);
  return error ? error : Refresh(file, entries);
}

IoError ListFile::Refresh(const File& file, std::vector<QueueEntry>& entries) {
  Entry now;
  if (const IoError error = file.Stat(now); error || Unchanged(known_, now)) return error;
  std::string bytes;
  if (const IoError error = ReadAll(file, now.size, bytes)) return error;
  known_ = now;
  for (auto& [text, equal] : lines_) equal.offsets.clear();
  for (const std::string_view line : LinesOf(bytes)) {
    std::optional<QueueEntry> entry = EntryOfLine(line);
    if (!entry) continue;
    Equal& equal = lines_[entry->line];
    equal.offsets.push_back(line.data() - bytes.data());
    if (equal.offsets.size() <= equal.givenOut) continue;
    ++equal.givenOut;
    entries.push_back(std::move(*entry));
  }
  for (auto& [text, equal] : lines_) std::ranges::reverse(equal.offsets);
  return 0;
}

bool ListFile::StillHolds(const std::string& line, std::vector<QueueEntry>& added) {
  if (TakeNew(added)) return true;  // an editor may be replacing it just now
  Equal& equal = lines_[line];
  if (equal.offsets.size() >= equal.givenOut) return true;
  --equal.givenOut;
  return false;
}

void ListFile::MarkListLineDone(const std::string& line, std::vector<QueueEntry>& added) {
  constexpr int kOnceMoreAfter = 250;
  File file;  // opened anew each time: editors replace it
  if (file.Open(path_, Access::Both) && (!Sleep(kOnceMoreAfter) || file.Open(path_, Access::Both))) return;
  if (Refresh(file, added)) return;
  Equal& equal = lines_[line];
  if (equal.offsets.empty() || line.size() < kDoneMark.size()) return;
  if (file.Seek(equal.offsets.back()) || file.Write(kDoneMark.data(), kDoneMark.size())) return;
  equal.offsets.pop_back();
  --equal.givenOut;
  if (Entry now; file.Stat(now) == 0) known_.modified = now.modified;  // another size still shows
}

IoError AppendToList(const std::string& path, int firewall, const std::vector<QueueEntry>& entries) {
  File file;
  IoError error = file.Open(path, Access::Both);
  if (error == io::kNotFound)
    error = file.Open(path, Access::Both, How::CreateNew, 0600);  // users add passwords
  std::string old;
  if (error || (error = ReadAll(file, file.Size(), old))) return error;

  const auto namesFirewall = [](std::string_view line) { return StartsWithNoCase(line, "firewall:"); };
  std::string block = old.empty() ? "" : "\r\n";
  if (firewall != 0 || DefaultFirewall() != 0 || std::ranges::any_of(LinesOf(old), namesFirewall))
    block += LineOf({QueueEntry::Firewall, std::to_string(firewall)}) + "\r\n";
  for (const QueueEntry& entry : entries) block += LineOf(entry) + "\r\n";
  if (!(error = file.Seek(old.size())) && !(error = file.Write(block.data(), block.size())))
    return file.Close();
  (void)file.SetSize(old.size());  // the first error is the one to tell
  return error;
}

std::string ListFileName() {
  const std::string stored = TypedPath(MainSettings().Get(kSection, kKey));
  return stored.empty() ? KnownDir(Known::Settings) + "\\ftplist.txt" : stored;
}

void SetListFileName(const std::string& path) {
  (void)MainSettings().Set(kSection, kKey, path);  // only a convenience
}

}  // namespace remote
