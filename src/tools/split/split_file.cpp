#include "tools/split/split_file.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "foundation/files/checksums.h"
#include "foundation/files/drives.h"
#include "foundation/files/look_up.h"
#include "foundation/files/make_and_erase.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/drives/volumes.h"
#include "platform/files/changing.h"
#include "platform/files/file.h"
#include "platform/files/folders.h"
#include "platform/paths.h"
#include "tools/split/erase_disk.h"
#include "tools/split/split_info.h"

namespace tools {

namespace {

constexpr std::uint64_t kSector = 512, kSmallestPart = 10, kLargestOnFat = (4ull << 30) - kSector;
constexpr int kMostParts = 999;

// What a volume takes under one name.
struct Room {
  std::uint64_t free = kAsMuchAsFits;  // a volume that does not tell has enough
  std::uint64_t ofOldFile = 0, largestFile = kAsMuchAsFits;
  std::uint64_t All() const { return free + ofOldFile; }
};

Room RoomFor(const std::string& path) {
  Room room;
  Volume volume;
  if (VolumeOf(FolderOf(path), volume) != 0 || volume.total == 0) return room;
  room.free = volume.free / kSector * kSector;
  if (volume.system == "vfat" || volume.system == "msdos") room.largestFile = kLargestOnFat;
  if (Entry old; Stat(path, old) == 0 && !old.link && old.hardLinks == 1)
    room.ofOldFile = ClusteredSize(old.size, std::max(volume.cluster, kSector));
  return room;
}

class Splitter {
 public:
  Splitter(const SplitRequest& request, OperationHost& host, Progress& progress)
      : request_(request),
        host_(host),
        progress_(progress),
        partSize_(std::max(request.bytesPerFile, kSmallestPart)) {}

  ToolResult Run() {
    result_.name = request_.input;
    result_.code = Split();
    return result_;
  }

 private:
  int Split() {
    if (input_.Open(request_.input, Access::Read) != 0 || input_.Stat(source_) != 0) return kNoInput;
    if (request_.folder.empty()) return kNoOutput;
    if (!IsDirectory(request_.folder)) return kNoFolder;
    path_ = AddBackslash(request_.folder) + PartName(1);
    if (!EraseDisk()) return kNotErased;
    if (EstimatedParts() > kMostParts) return kTooManyParts;

    int code = kSucceeded;
    for (int number = 1; code == kSucceeded && (number == 1 || done_ < source_.size); ++number)
      code = number > kMostParts ? static_cast<int>(kTooManyParts) : WritePart(number);
    if (code != kSucceeded && progress_.GoOn()) return code;
    // Also after Cancel: the description tells that the set is not whole.
    const int described = WriteDescription();
    return code != kSucceeded ? code : described;
  }

  std::string PartName(int number) const {
    return std::string(BaseOf(NameOf(request_.input))) + FillPlaceholders(".%03i", {number});
  }
  std::string Folder() const { return std::string(FolderOf(path_)); }

  double EstimatedParts() const {
    const Room room = RoomFor(path_);
    std::uint64_t size = std::min(partSize_, room.largestFile);
    if (IsRemovable(Folder()) && room.All() > 0) size = std::min(size, room.All());
    return std::round(static_cast<double>(source_.size + size - 1) / size);
  }

  int WritePart(int number) {
    std::uint64_t size = std::min(partSize_, source_.size - done_);
    path_ = Folder() + PartName(number);
    if (number > 1)
      if (const int code = ChangeDiskUnlessRoom(cutByLimit_ ? kSector : size)) return code;
    std::optional<OutputFile> part;
    if (const int code = Create(part, size)) return code;
    progress_.Names(request_.input, path_);
    if (part->Reserve(size) == io::kDiskFull) return kWriteError;
    for (std::uint64_t left = size; left > 0;) {
      if (!progress_.GoOn()) return kStopped;
      std::size_t count = 0;
      if (input_.Read(block_.data(), std::min<std::uint64_t>(left, block_.size()), count) != 0 || count == 0)
        return kReadError;
      const std::string_view bytes(block_.data(), count);
      part->Write(bytes);
      if (part->Failed()) return kWriteError;
      crc_ = Crc32(bytes, crc_);
      left -= count;
      ShowPercent(progress_, done_ += count, source_.size);
    }
    if (SavedSince(request_.input, source_)) return kReadError;
    written_[std::string(NameOf(path_))] = size;
    return Commit(*part);
  }

  int WriteDescription() {
    const std::string text = WriteSplitInfo(NameOf(request_.input), source_.size, crc_);
    path_ = Folder() + SplitInfoName(NameOf(request_.input));
    std::uint64_t size = text.size();
    if (const int code = ChangeDiskUnlessRoom(size)) return code;
    std::optional<OutputFile> file;
    if (const int code = Create(file, size)) return code;
    file->Write(text);
    return Commit(*file);
  }

  // A removable disk may be taken out at the next question, so nothing waits in memory.
  int Commit(OutputFile& file) {
    if (file.Commit() != 0) return kWriteError;
    result_.folders.insert(Folder());
    return IsRemovable(Folder()) && FlushVolume(Folder()) != 0 ? kWriteError : kSucceeded;
  }

  int ChangeDiskUnlessRoom(std::uint64_t size) {
    if (!IsRemovable(Folder()) || RoomFor(path_).All() >= size) return kSucceeded;
    do {
      if (!AskLocation(text::kInsertNextDisk)) return kStopped;
      while (!EraseDisk())
        if (!AskLocation(text::kTargetFilesNotDeleted)) return kNotErased;
    } while (!IsDirectory(Folder()) || RoomFor(path_).All() == 0);
    return kSucceeded;
  }

  // False: the split cannot go on here. A folder with a part of this run is left as it is.
  bool EraseDisk() {
    if (!request_.eraseTarget || !IsRemovable(Folder())) return true;
    bool holdsInput = IsInside(FolderOf(request_.input), Folder());
    if (holdsInput) return false;
    const auto isProtected = [&](const Entry& file) {
      holdsInput = file.volume == source_.volume && file.inode == source_.inode;
      const auto part = written_.find(file.name);  // by name: files on FAT have no lasting numbers
      return holdsInput || (part != written_.end() && part->second == file.size);
    };
    const Erased erased = EraseTargetDisk(Folder(), isProtected, host_, progress_);
    if (written_.empty() || erased != Erased::Protected) result_.folders.insert(Folder());
    return erased != Erased::Stop && !holdsInput;
  }

  bool AskLocation(int prompt) {
    const std::string before = path_;
    const TextQuestion question{
        .caption = LoadLangString(text::kSplit), .prompt = LoadLangString(prompt), .tree = true};
    if (!AskForPath(host_, question, path_)) return false;
    if (path_ == before) return true;
    if (IsDirectory(path_)) path_ = AddBackslash(path_).append(NameOf(before));
    (void)ForceCreateDir(Folder());  // a folder that is still missing brings the question again
    return true;
  }

  bool MayOverwrite() {
    host_.Beep(BeepKind::Default);
    return host_.Box({.text = FormatText(text::kTargetExists, DisplayName(path_)),
                      .caption = LoadLangString(text::kSplit),
                      .buttons = BoxButtons::YesNo,
                      .icon = BoxIcon::Question}) == kYes;
  }

  // `size` becomes what fits.
  int Create(std::optional<OutputFile>& file, std::uint64_t& size) {
    for (;;) {
      const PathKind kind = GetPathKind(path_);
      const bool taken = kind == PathKind::Folder || SameFile(path_, request_.input);
      if (!taken && kind == PathKind::File) {
        Entry asked;
        const bool known = StatItself(path_, asked) == 0;
        if (!MayOverwrite()) return kStopped;
        if (!known || ChangedSince(path_, asked)) continue;
      }
      if (!taken && file.emplace().Create(path_, kind == PathKind::File) == 0) break;
      file.reset();
      if (!AskLocation(taken ? text::kCannotCreateChangeName : text::kInsertNextDisk)) return kStopped;
    }
    const Room room = RoomFor(path_);
    if (size > 0 && room.All() == 0) return kWriteError;
    size = std::min({size, room.All(), room.largestFile});
    cutByLimit_ = size == room.largestFile;
    return size > room.free && Remove(path_, true) != 0 ? kWriteError : kSucceeded;
  }

  const SplitRequest& request_;
  OperationHost& host_;
  Progress& progress_;
  const std::uint64_t partSize_;
  File input_;
  Entry source_;
  std::string path_;  // of the file that is written now
  std::string block_ = std::string(kBlockSize, '\0');
  std::map<std::string, std::uint64_t> written_;  // names and sizes of the parts
  std::uint64_t done_ = 0;
  std::uint32_t crc_ = 0;
  bool cutByLimit_ = false;  // the last part ended at the largest size of a file, not at the end of its disk
  ToolResult result_;
};

}  // namespace

ToolResult SplitFile(const SplitRequest& request, OperationHost& host, Progress& progress) {
  return Splitter(request, host, progress).Run();
}

}  // namespace tools
