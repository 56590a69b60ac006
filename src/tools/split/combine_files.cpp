#include "tools/split/combine_files.h"

#include "foundation/files/checksums.h"
#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/changing.h"
#include "platform/files/file.h"
#include "tools/part_names.h"
#include "tools/split/erase_disk.h"
#include "tools/split/split_info.h"

namespace tools {

namespace {

class Combiner {
 public:
  Combiner(const CombineRequest& request, OperationHost& host, Progress& progress)
      : host_(host),
        progress_(progress),
        folder_(AddBackslash(request.folder)),
        first_(request.input),
        base_(BaseOf(NameOf(first_))) {
    const std::string folder(FolderOf(first_));
    if (HasExt(first_, "crc")) first_ = FindFileIn(folder, base_ + ".001").value_or(folder + base_ + ".001");
    part_ = first_;
  }

  ToolResult Run() {
    result_.code = Combine();
    if (result_.name.empty()) result_.name = part_;
    return result_;
  }

 private:
  static PartFinder NewFinder() {
    return PartFinder({Counting::AtEnd, Counting::BeforeDot, Counting::Decimal});
  }

  int Combine() {
    if (File first; first.Open(first_, Access::Read) != 0) return kNoInput;
    if (folder_.empty()) return kNoOutput;
    if (!IsDirectory(folder_)) return kNoFolder;
    ReadDescription();
    const bool named = !info_.name.empty();
    if (named && !CreateNamed()) return kStopped;
    if (!named && !CreateUnnamed()) return kNoOutput;
    do {
      ReadDescription();
      if (const int code = AppendPart()) return code;
    } while ((!info_.size || written_ < *info_.size) && FindNextPart());

    const int code = Verdict();
    const bool damaged = code == kWrongCrc || code == kWrongSize;
    if ((damaged ? output_->CommitDamaged() : output_->Commit()) != 0) return kWriteError;
    NoteWritten(output_->Path());
    if (!damaged && !named && !info_.name.empty()) GiveLateName();
    return code;
  }

  int Verdict() const {
    if (info_.crc && *info_.crc != crc_) return kWrongCrc;
    if (info_.size && *info_.size != written_) return kWrongSize;
    if (info_.size && info_.crc) return kSucceeded;
    return kJoinedUnchecked;
  }

  // It may lie on a later disk.
  void ReadDescription() {
    if (info_.size) return;
    const auto path = FindFileIn(FolderOf(part_), base_ + ".crc");
    File file;
    std::size_t count = 0;
    if (!path || file.Open(*path, Access::Read) != 0 || file.Read(block_.data(), block_.size(), count) != 0)
      return;
    info_ = ReadSplitInfo({block_.data(), count});
    read_.push_back(*path);
  }

  // Also the parts that are still to come.
  bool IsInput(const std::string& path) const {
    for (const std::string& each : read_)
      if (SameFile(each, path)) return true;
    PartFinder finder = NewFinder();
    for (std::optional<std::string> part = first_; part; part = finder.Next(*part))
      if (SameFile(*part, path)) return true;
    return false;
  }

  bool AskForName(std::function<IoError(const std::string&, bool)> take) {
    return AskForOutputName(host_, {.folders = known_,
                                    .path = folder_ + info_.name,
                                    .caption = LoadLangString(text::kCombine),
                                    .isInput = [this](const std::string& path) { return IsInput(path); },
                                    .take = std::move(take)});
  }

  bool CreateNamed() {
    return AskForName(
        [this](const std::string& path, bool replaces) { return output_.emplace().Create(path, replaces); });
  }

  bool CreateUnnamed() {
    std::string path = folder_ + base_ + ".out";
    for (int number = 0; PathExists(path); ++number) {
      if (number == 100) return false;
      path = folder_ + base_ + FillPlaceholders(".o%02i", {number});
    }
    return output_.emplace().Create(path, false) == 0;
  }

  // After a refusal the file keeps the name that it has.
  void GiveLateName() {
    const std::string& now = output_->Path();
    if (now == folder_ + info_.name) return;
    AskForName([&](const std::string& path, bool replaces) {
      const IoError error = replaces ? Replace(now, path, true) : Rename(now, path);
      if (!error) NoteWritten(path);
      return error;
    });
  }

  void NoteWritten(const std::string& path) {
    result_.name = NameOf(path);
    result_.folders.emplace(FolderOf(path));
  }

  int AppendPart() {
    File file;
    Entry opened;
    if (file.Open(part_, Access::Read) != 0 || file.Stat(opened) != 0) return kNoInput;
    read_.push_back(part_);
    ++parts_;
    progress_.Names(part_, output_->Path());
    for (std::uint64_t done = 0;;) {
      ShowPercent(progress_, done, file.OpenedSize());
      if (!progress_.GoOn()) return kStopped;
      std::size_t count = 0;
      if (file.Read(block_.data(), block_.size(), count) != 0) return kReadError;
      if (count == 0) return done < opened.size || SavedSince(part_, opened) ? kReadError : kSucceeded;
      output_->Write({block_.data(), count});
      if (output_->Failed()) return kWriteError;
      crc_ = Crc32({block_.data(), count}, crc_);
      done += count;
      written_ += count;
    }
  }

  bool FindNextPart() {
    const bool mayAsk = parts_ < 2 || info_.size || IsRemovable(part_);
    for (;;) {
      if (const auto next = finder_.Next(part_)) {
        part_ = *next;
        return true;
      }
      std::string folder(FolderOf(part_));
      const TextQuestion question{.caption = LoadLangString(text::kCombine),
                                  .prompt = LoadLangString(text::kInsertNextDisk),
                                  .tree = true};
      if (!mayAsk || !AskForPath(host_, question, folder)) return false;
      folder = AddBackslash(folder);
      if (folder != FolderOf(part_)) parts_ = std::max(parts_ - 1, 0);
      part_ = folder.append(NameOf(part_));
    }
  }

  OperationHost& host_;
  Progress& progress_;
  const std::string folder_;
  std::string first_;
  const std::string base_;
  std::string part_;
  std::vector<std::string> read_;
  PartFinder finder_ = NewFinder();
  SplitInfo info_;
  std::optional<OutputFile> output_;
  SeenFolders known_;
  std::string block_ = std::string(kBlockSize, '\0');
  std::uint64_t written_ = 0;
  std::uint32_t crc_ = 0;
  int parts_ = 0;
  ToolResult result_;
};

}  // namespace

ToolResult CombineFiles(const CombineRequest& request, OperationHost& host, Progress& progress) {
  return Combiner(request, host, progress).Run();
}

}  // namespace tools
