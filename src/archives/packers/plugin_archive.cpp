#include "archives/packers/plugin_archive.h"

#include <utility>

#include "archives/bytes.h"
#include "archives/packers/packer_plugin_host.h"
#include "archives/packers/plugin_registry.h"
#include "foundation/files/work_folder.h"
#include "foundation/text/path_text.h"
#include "platform/files/changing.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace archives {
namespace {

Result ResultOf(std::int32_t answer) {
  switch (answer) {
    case PACKER_OK:
    case PACKER_END_OF_ARCHIVE:
      return Result::Ok;
    case PACKER_BAD_DATA:
      return Result::BadCrc;
    case PACKER_CREATE_ERROR:
    case PACKER_WRITE_ERROR:
      return Result::CannotWrite;
    case PACKER_OPEN_ERROR:
    case PACKER_CLOSE_ERROR:
    case PACKER_READ_ERROR:
      return Result::CannotRead;
    case PACKER_ABORTED:
      return Result::Aborted;
    default:
      return Result::Damaged;
  }
}

// One pass through the entries, with a handle of its own. All but its end happens inside PluginCall::Make.
class Pass {
 public:
  Pass(PackerPlugin& plugin, const std::string& path, std::int32_t mode)
      : plugin_(plugin), path_(HostPath(path)), data_{.archive = path_.c_str(), .mode = mode} {}
  Pass(const Pass&) = delete;
  ~Pass() {
    if (!handle_) return;
    PluginCall(plugin_).Make(PACKER_CLOSE_ERROR, [&] { return plugin_.CloseArchive(handle_); });
  }

  std::int64_t NextOrdinal() const { return next_; }

  std::int32_t ReadHeader(PackerHeader& header) {
    if (!opened_) {
      handle_ = plugin_.OpenArchive(&data_);
      opened_ = true;
      if (data_.result == PACKER_OK) plugin_.SetCallbacks(handle_);
    }
    if (data_.result != PACKER_OK)
      return data_.result == PACKER_END_OF_ARCHIVE ? PACKER_BAD_ARCHIVE : data_.result;
    header = {};
    ++next_;
    return plugin_.ReadHeader(handle_, &header);
  }

  std::int32_t Process(std::int32_t operation, const char* file = nullptr) {
    return plugin_.ProcessFile(handle_, operation, nullptr, file);
  }

 private:
  PackerPlugin& plugin_;
  const std::string path_;
  PackerOpenData data_;
  PackerHandle handle_ = nullptr;
  bool opened_ = false;
  std::int64_t next_ = 0;
};

class PluginArchive : public Archive {
 public:
  using Archive::Archive;

 private:
  Step Read(ArchiveEntry& entry) override {
    if (!plugin_) return Step::BrokeOff;
    if (!listing_) listing_.emplace(*plugin_, source_.path, PACKER_OPEN_LIST);
    Progress* progress = source_.how.progress;
    PluginCall call(*plugin_, {.host = source_.how.host, .reached = [progress](std::string_view, int) {
                                 return !progress || progress->GoOn();
                               }});
    return call.Make(Step::BrokeOff, [&] { return ReadNext(entry); });
  }

  Step ReadNext(ArchiveEntry& entry) {
    entry.locator = listing_->NextOrdinal();
    PackerHeader header;
    if (const std::int32_t answer = listing_->ReadHeader(header))
      return answer == PACKER_END_OF_ARCHIVE ? Step::Ended : Step::BrokeOff;
    Fill(entry, header);
    return ResultOf(listing_->Process(PACKER_SKIP)) == Result::Ok ? Step::Entry : Step::BrokeOff;
  }

  void Fill(ArchiveEntry& entry, const PackerHeader& header) const {
    const std::string_view name = UpToNul({header.name, PACKER_NAME_SIZE - 1});
    entry.SetName(name, kHostDos, IsUtf8(name));
    if (header.attributes & PACKER_ATTRIBUTE_FOLDER) entry.kind = EntryKind::Folder;
    const bool lacksExtension = !entry.name.empty() && NameOf(entry.name).find('.') == std::string_view::npos;
    if (IsTarPlugin(Type()) && !entry.IsFolder() && lacksExtension) entry.name += ".tar";
    entry.size = entry.IsFolder() ? 0 : header.size;
    entry.packedSize = entry.IsFolder() ? 0 : header.packedSize;
    entry.time = header.time;
    entry.attr = header.attributes & ~attr::kLabel & 0x3F;
  }

  // The plug-in writes into a work folder only, so what fails leaves no trace at the target.
  Result Decode(const ArchiveEntry& entry, Sink& sink) override {
    if (!plugin_) return Result::Unsupported;
    if (sink.Keeps() && work_.Path().empty() && (work_ = WorkFolder::Create()).Path().empty())
      return Result::CannotWrite;
    if (!extracting_ || extracting_->NextOrdinal() > entry.locator)
      extracting_.emplace(*plugin_, source_.path, PACKER_OPEN_EXTRACT);
    const std::string file = sink.Keeps() ? work_.Path() + "\\entry" : "";
    Result result = ExtractNext(entry, file, sink);
    if (result != Result::Ok) extracting_.reset();
    if (file.empty()) return result;
    if (result == Result::Ok) result = PassFile(file, sink);
    (void)Remove(file, true);
    return result;
  }

  // Without a file the entry is tested.
  Result ExtractNext(const ArchiveEntry& wanted, const std::string& file, Sink& sink) {
    const auto reached = [&](std::string_view, int percent) {
      return sink.Reached(percent, 100) == Result::Ok;
    };
    PluginCall call(*plugin_, {.host = source_.how.host, .expected = wanted.size, .reached = reached});
    return call.Make(Result::Damaged, [&] { return GoAndExtract(wanted, file); });
  }

  Result GoAndExtract(const ArchiveEntry& wanted, const std::string& file) {
    PackerHeader header;
    for (;;) {
      if (const std::int32_t answer = extracting_->ReadHeader(header))
        return answer == PACKER_BAD_DATA || answer == PACKER_BAD_ARCHIVE ? Result::Damaged
                                                                         : Result::CannotRead;
      if (extracting_->NextOrdinal() > wanted.locator) break;
      if (const Result skipped = ResultOf(extracting_->Process(PACKER_SKIP)); skipped != Result::Ok)
        return skipped;
    }
    ArchiveEntry found;
    Fill(found, header);
    if (found.name != wanted.name) return Result::CannotRead;
    return ResultOf(file.empty() ? extracting_->Process(PACKER_TEST)
                                 : extracting_->Process(PACKER_EXTRACT, HostPath(file).c_str()));
  }

  const std::shared_ptr<PackerPlugin> plugin_ = GetPackerPlugin(Type());
  std::optional<Pass> listing_, extracting_;
  WorkFolder work_;
};

}  // namespace

std::unique_ptr<Archive> OpenPluginArchive(ArchiveFile source) {
  return std::make_unique<PluginArchive>(std::move(source));
}

}  // namespace archives
