#include "archives/tar/tar_writer.h"

#include <memory>
#include <unordered_map>

#include "archives/bytes.h"
#include "archives/detection.h"
#include "archives/pack/archive_writer.h"
#include "archives/pack/gzip_writer.h"
#include "archives/packers/plugin_packing.h"
#include "archives/packers/plugin_registry.h"
#include "archives/tar/tar_header.h"
#include "archives/tar/tar_walk.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/clock.h"
#include "platform/files/file.h"
#include "platform/paths.h"

namespace archives {
namespace {

// x.tgz and x.tar.gz both hold x.tar.
std::string NameInsideTgz(std::string_view archive) {
  const std::string_view name = NameOf(archive), base = name.substr(0, name.rfind('.'));
  return NameToHost(base) + (HasExt(base, "tar") ? "" : ".tar");
}

// A wiped header looks like the end, and so does the seam of two archives. An update would drop the rest.
bool OnlyZerosFrom(const File& file, std::uint64_t position) {
  constexpr std::size_t kPiece = 1 << 20;
  for (std::string bytes; position < file.Size(); position += bytes.size()) {
    bytes = BytesAt(file, position, kPiece);
    if (bytes.empty() || bytes.find_first_not_of('\0') != bytes.npos) return false;
  }
  return true;
}

class TarWriter : public ArchiveWriter {
 public:
  TarWriter(const PackRequest& request, Operation& operation) : ArchiveWriter(request, operation) {}

 private:
  struct OldEntry {
    TarRecord record;
    // Of a hard link: the entry that it names, and the one that has the data. -1: there is none.
    int target = -1, origin = -1;
    bool kept = false;
    std::string holder = {};  // the name under which the new archive has this entry's data
  };

  PackError ReadOld(File& old) override {
    std::unordered_map<std::string, int> byName;
    TarWalk walk(old);
    TarRecord record;
    Step step;
    while ((step = walk.Next(record)) == Step::Entry) {
      const int number = old_.size();
      OldEntry& entry = old_.emplace_back(OldEntry{record});
      if (record.type == kTarHardLink) FindOrigin(entry, byName);
      if (record.listed) byName[record.entry.name] = number;
      list_.AddOld(record.listed ? record.entry : ArchiveEntry(), number);
    }
    return step == Step::Ended && OnlyZerosFrom(old, walk.Position()) ? 0 : pack::kOldDamaged;
  }

  void FindOrigin(OldEntry& link, const std::unordered_map<std::string, int>& earlier) const {
    ArchiveEntry named;
    named.SetName(link.record.entry.link, kHostUnix);
    const auto target = earlier.find(named.name);
    if (target == earlier.end()) return;
    link.target = target->second;
    link.origin = old_[link.target].record.type == kTarHardLink ? old_[link.target].origin : link.target;
  }

  bool Compresses() const override { return request_.packer == kTgz; }

  PackError Write() override {
    if (PackError error = transaction_.CreateNew()) return error;
    if (PackError error = StartCompressor()) return error;
    bool empty = true;
    for (ListItem& item : list_.Items()) {
      if (item.removed) continue;
      PackError error = item.source ? WriteSource(item) : pack::kSkipped;
      if (error == pack::kSkipped && item.old < 0) continue;
      if (error == pack::kSkipped) error = CopyOld(old_[item.old]);
      if (error) return error;
      empty = false;
    }
    // An emptied archive is known by its single block.
    if (PackError error = Out().Write(std::string((empty ? 1 : 2) * kTarBlock, '\0'))) return error;
    return Out().Finish();
  }

  PackError StartCompressor() {
    Progress& progress = *operation_.progress;
    if (request_.packer == kTar) return progress.Action("TAR:"), 0;
    if (request_.packer == kTgz) {
      progress.Action("TAR.GZ:");
      compressor_ = std::make_unique<GzipOutput>(file_, NameInsideTgz(request_.archive),
                                                 TimeForArchive().value_or(FileTimeNow()));
    } else {
      progress.Action("TAR." + GetPluginExtension(BasePlugin(request_.packer)) + ":");
      compressor_ = StartPluginCompressor(request_.packer, request_.archive, file_);
    }
    return compressor_ ? 0 : pack::kCompressorFailed;
  }

  PackOutput& Out() { return compressor_ ? *compressor_ : file_; }

  PackError WriteHeader(const TarHeader& header) {
    const auto blocks = TarHeaderBlocks(header, longRecords_);
    return blocks ? Out().Write(*blocks) : pack::kDoesNotFit;
  }

  PackError WriteSource(ListItem& item) {
    if (PackError error = file_.CopyWaitingRange()) return error;
    Source& source = *item.source;
    File file;
    if (PackError error = BeginSource(item, file)) return error;
    TarHeader header{.name = HostName(source.name) + (source.IsFolder() ? "/" : ""),
                     .link = source.link,
                     .type = source.IsFolder()   ? kTarFolder
                             : source.entry.link ? kTarSymbolicLink
                                                 : kTarFile,
                     .mode = source.Mode(),
                     .size = static_cast<std::uint64_t>(source.Size()),
                     .time = source.entry.modified};
    if (item.keepsName) {
      OldEntry& edited = old_[item.old];
      const TarHeader old = HeaderOf(edited.record);
      edited.kept = true;  // its hard links share the new data
      header.name = edited.holder = old.name;
      header.ownerFrom = old.ownerFrom;
      header.mode = old.mode;
    }
    if (PackError error = WriteHeader(header)) return error;
    std::uint64_t done = 0;
    const auto take = [&](std::string_view piece) { return done += piece.size(), Out().Write(piece); };
    if (PackError error = ReadSource(file, header.size, meter_, take)) return error;
    if (done < header.size) return pack::kCannotReadSource;
    source.packed = true;
    return Out().Write(TarPadding(done));
  }

  TarHeader HeaderOf(const TarRecord& record) {
    return {.name = record.name,
            .link = record.entry.link,
            .type = record.type,
            .mode = record.entry.mode,
            .time = record.entry.exactTime.value_or(0),
            .ownerFrom = BytesAt(*transaction_.Old(), record.entry.locator, kTarBlock)};
  }

  PackError CopyOld(OldEntry& entry) {
    if (entry.origin >= 0 && !old_[entry.target].kept) return WriteOrphan(entry);
    entry.kept = true;
    entry.holder = entry.record.name;
    return file_.Copy(*transaction_.Old(), entry.record.begin, entry.record.end - entry.record.begin);
  }

  // A hard link whose target is gone. The first of them takes over the data, and the others point to it.
  PackError WriteOrphan(OldEntry& link) {
    OldEntry& origin = old_[link.origin];
    TarHeader header = HeaderOf(link.record);
    link.kept = true;
    if (!origin.holder.empty()) {
      header.link = origin.holder;
      return WriteHeader(header);
    }
    if (origin.record.entry.method == kTarSparse) return pack::kOldDamaged;
    origin.holder = header.name;
    header.type = origin.record.type;
    header.link = origin.record.entry.link;
    const std::int64_t data = origin.record.entry.locator + kTarBlock;
    header.size = origin.record.end > data ? origin.record.entry.size : 0;
    if (PackError error = WriteHeader(header)) return error;
    return file_.Copy(*transaction_.Old(), data, origin.record.end - data);
  }

  const bool longRecords_ = MainSettings().GetInt("Packer", "LinuxCompatible", 1) != 0;
  std::vector<OldEntry> old_;
  FileOutput file_{transaction_.New(), meter_};
  std::unique_ptr<PackOutput> compressor_;
};

}  // namespace

PackError UpdateTarArchive(const PackRequest& request, Operation& operation) {
  if (PathExists(request.archive) && (request.packer != kTar || GetArchiveType(request.archive) == kGz))
    return Refuse(operation.host, LoadLangString(text::kCannotModifyTgz), ShortPath(request.archive));
  return TarWriter(request, operation).Update();
}

}  // namespace archives
