#include "archives/detection.h"

#include <algorithm>

#include "archives/bytes.h"
#include "archives/formats/readers.h"
#include "archives/packers/plugin_registry.h"
#include "archives/tar/tar_walk.h"
#include "archives/zip/zip_directory.h"
#include "foundation/text/path_text.h"
#include "platform/files/file.h"

namespace archives {
namespace {

constexpr std::size_t kHead = 1536, kShortest = 11;
constexpr auto kNowhere = std::string_view::npos;

bool HasAt(std::string_view bytes, std::size_t at, std::string_view mark) {
  return Slice(bytes, at).starts_with(mark);
}

Detection Zip(const File& file, bool spanningMarker) {
  const std::optional<ZipEnd> end = FindZipEnd(file);
  return {.type = kZip, .volume = end ? end->disk != 0 : spanningMarker};
}

Detection Found(int type, std::size_t offset) {
  return {.type = type, .offset = static_cast<std::int64_t>(offset)};
}

// What stands right behind the image of a DOS program.
Detection BehindDosImage(const File& file, std::string_view head) {
  const std::int64_t end = U16(head, 4) * 512 + (U16(head, 2) ? U16(head, 2) - 512 : 0);
  if (end <= 0) return {};
  const std::string bytes = BytesAt(file, end, kHead);
  if (HasAt(bytes, 0, kZipLocalMark) || HasAt(bytes, 1, kZipLocalMark)) return Zip(file, false);
  for (int skipped : {0, 2})
    if (HasAt(bytes, skipped, kArjMark)) return Found(kArj, end + skipped);
  if (LhaHeaderValid(bytes)) return Found(kLha, end);
  if (HasAt(bytes, kAceMarkAt, kAceMark)) return Found(kAce, end);
  if (HasAt(bytes, 0, kRarMark)) return Found(kRar, end);
  if (LhaHeaderValid(Slice(bytes, 1))) return Found(kLha, end + 1);
  if (const std::size_t at = bytes.find(kArjMark); at <= 32) return Found(kArj, end + at);
  return {};
}

// Where the first header begins that has `mark` at the given offset.
std::size_t FindHeader(std::string_view bytes, std::string_view mark, std::size_t markAt,
                       bool (*valid)(std::string_view) = nullptr) {
  for (std::size_t at = bytes.find(mark, markAt); at != kNowhere; at = bytes.find(mark, at + 1))
    if (!valid || valid(bytes.substr(at - markAt))) return at - markAt;
  return kNowhere;
}

// A later kind wins over an earlier one, unless an LHA header stands in front of it.
Detection FindInProgram(std::string_view bytes) {
  const std::size_t lha = FindHeader(bytes, "-l", 2, LhaHeaderValid);
  for (const auto& [type, at] : {std::pair(kAce, FindHeader(bytes, kAceMark, kAceMarkAt)),
                                 std::pair(kArj, FindHeader(bytes, kArjMark, 0, ArjHeaderValid)),
                                 std::pair(kRar, FindHeader(bytes, kRarMark, 0))})
    if (at < lha) return Found(type, at);
  return lha == kNowhere ? Detection() : Found(kLha, lha);
}

Detection ScanSelfExtractor(const File& file, std::string_view head) {
  constexpr std::size_t kTail = 16384, kFirstPass = 62888, kBothPasses = 123164;
  const Detection behind = BehindDosImage(file, head);
  const bool windowsProgram = U16(head, 24) >= 40;
  if (behind.type != kNoArchive || !windowsProgram) return behind;
  const std::optional<ZipEnd> end = FindZipEnd(file);
  if (end && file.Size() - end->position <= kTail) return Zip(file, false);
  if (IsCabinetFile(file)) return {.type = kCab};
  const std::string bytes = BytesAt(file, 0, kBothPasses);
  const Detection early = FindInProgram(Slice(bytes, 0, kFirstPass));
  return early.type != kNoArchive ? early : FindInProgram(bytes);
}

bool IsTar(std::string_view head) {
  const std::string_view block = Slice(head, 0, kTarBlock);
  return TarHeaderValid(block) && (head.size() == kTarBlock || block.find_first_not_of('\0') != kNowhere);
}

// The formats that no plug-in takes over. Nothing: it is none of them.
std::optional<Detection> BeforePlugins(const File& file, std::string_view head) {
  constexpr int kArjMainHeader = 2, kArjVolume = 4;
  if (head.size() < kShortest) return std::nullopt;
  if (head.starts_with(kZipLocalMark) || head.starts_with("PK00")) return Zip(file, false);
  if (head.starts_with(kZipDescriptorMark)) return Zip(file, true);
  if (head.starts_with(kArjMark) && U8(head, 10) == kArjMainHeader)
    return Detection{.type = kArj, .volume = (U8(head, 8) & kArjVolume) != 0};
  if (LhaHeaderValid(head)) return Found(kLha, 0);
  if (!head.starts_with("-com-")) return std::nullopt;
  const std::size_t comment = head.find('\0');
  return comment != kNowhere && LhaHeaderValid(Slice(head, comment + 1)) ? Found(kLha, comment + 1)
                                                                         : Detection();
}

Detection AfterPlugins(const File& file, std::string_view head, std::string_view path) {
  if (head.size() >= kShortest && head.starts_with(kRarMark)) return {.type = kRar};
  if (head.size() > 4 && head.starts_with("UC2\x1A")) return {.type = kUc2};
  if (head.size() > 2 && head.starts_with("\x1F\x8B")) return {.type = kGz};
  if (IsTar(head)) return {.type = kTar};
  if (HasAt(head, kAceMarkAt, kAceMark)) return {.type = kAce};
  if (head.size() > 4 && head.starts_with("MSCF")) return {.type = kCab};
  if (head.size() > 2 && head.starts_with("MZ")) return ScanSelfExtractor(file, head);
  const bool behindScript = head.starts_with("#!") && HasExt(path, "exe") && FindZipEnd(file);
  return HasExt(path, "zip") || behindScript ? Zip(file, false) : Detection();
}

}  // namespace

Detection DetectArchiveType(const File& file, std::string_view path) {
  const std::string head = BytesAt(file, 0, kHead);
  if (const std::optional<Detection> found = BeforePlugins(file, head)) return *found;
  if (const int plugin = GetPluginTypeOfFile(path)) return {.type = plugin};
  const Detection found = AfterPlugins(file, head, path);
  return found.type != kNoArchive ? found : Detection{.type = DetectPluginArchive(path)};
}

Detection DetectArchiveType(std::string_view path) {
  path = DelBackslash(path);
  File file;
  if (path.ends_with(':') || file.Open(path, Access::Read) != 0) return {};
  return DetectArchiveType(file, path);
}

int GetArchiveType(std::string_view path) {
  return DetectArchiveType(path).type;
}

bool IsMultiVolumeArchive(std::string_view path) {
  return DetectArchiveType(path).volume;
}

}  // namespace archives
