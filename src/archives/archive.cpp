#include "archives/archive.h"

#include "archives/formats/formats.h"
#include "archives/packers/plugin_archive.h"
#include "foundation/text/path_text.h"
#include "platform/files/file.h"

namespace archives {

Step Archive::Next(ArchiveEntry& entry) {
  while (last_ == Step::Entry) {
    entry = {};
    last_ = Read(entry);
    if (last_ != Step::Entry) break;
    entry.number = count_++;
    if (entry.name.empty()) continue;
    entry.attr = entry.IsFolder() ? entry.attr | attr::kFolder : entry.attr & ~attr::kFolder;
    if (CanDecode(entry)) entry.flags |= flag::kUnpackable;
    break;
  }
  return last_;
}

Result Archive::Extract(const ArchiveEntry& entry, Sink& sink) {
  if (entry.IsFolder() || !entry.link.empty()) return Result::Ok;
  if (!(entry.flags & flag::kUnpackable)) return Result::Unsupported;
  if ((entry.flags & flag::kEncrypted) && password_.empty()) return Result::Encrypted;
  return Decode(entry, sink);
}

std::unique_ptr<Archive> OpenArchive(std::string_view path, const OpenHow& how) {
  ArchiveFile source{.path = std::string(DelBackslash(path)), .how = how};
  if (source.file.Open(source.path, Access::Read) != 0) return nullptr;
  source.detected = DetectArchiveType(source.file, source.path);
  if (source.detected.type == kNoArchive) source.detected.type = how.type;
  if (IsPluginType(source.detected.type)) return OpenPluginArchive(std::move(source));
  const ArchiveFormat* format = FindFormat(source.detected.type);
  return format ? format->read(std::move(source)) : nullptr;
}

}  // namespace archives
