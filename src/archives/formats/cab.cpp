// Cabinets, through libmspack. It reads and writes through our functions; what it takes for the name of a
// file is the address of a Stream.
#include <mspack.h>

#include <cstdlib>
#include <cstring>
#include <deque>
#include <functional>
#include <map>
#include <set>
#include <tuple>

#include <utility>
#include "archives/bytes.h"
#include "archives/formats/readers.h"
#include "archives/formats/volumes.h"
#include "foundation/files/entry_target.h"
#include "foundation/text/charset.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/file.h"
#include "platform/unicode.h"

namespace archives {
namespace {

// The member that is being decoded.
struct Transfer {
  Sink* sink = nullptr;
  std::int64_t size = 0, written = 0, read = 0;
  Result result = Result::Ok;  // what the sink has answered
};

using FileGetter = std::function<const File*()>;  // null: its disk was refused

struct Stream {
  Transfer& transfer;
  FileGetter file = {};  // none: the member
  const char* Name() const { return reinterpret_cast<const char*>(this); }
};

struct Handle : mspack_file {
  const Stream* stream;
  off_t position = 0;
};

// libmspack hands on the null of a file that it has closed, when a damaged folder has run out of cabinets.
int ReadStream(mspack_file* file, void* to, int count) {
  if (!file) return -1;
  constexpr std::int64_t kLongSkip = 1 << 18;
  Handle& handle = *static_cast<Handle*>(file);
  Transfer& transfer = handle.stream->transfer;
  if (transfer.sink && transfer.written == 0 && (transfer.read += count) > kLongSkip)
    transfer.result = transfer.sink->Seeking();
  const File* cabinet = transfer.result == Result::Aborted ? nullptr : handle.stream->file();
  std::size_t done = 0;
  if (!cabinet || cabinet->ReadAt(handle.position, to, count, done) != 0) return -1;
  handle.position += done;
  return static_cast<int>(done);
}

// After a write error the member is still decoded to its end, for the sake of those behind it.
int WriteStream(mspack_file* file, void* from, int count) {
  if (!file) return -1;
  Transfer& transfer = static_cast<Handle*>(file)->stream->transfer;
  transfer.written += count;
  if (transfer.result == Result::Ok)
    transfer.result = transfer.sink->Write({static_cast<char*>(from), static_cast<std::size_t>(count)});
  if (transfer.sink->Reached(transfer.written, transfer.size) != Result::Ok)
    transfer.result = Result::Aborted;
  return transfer.result == Result::Aborted ? -1 : count;
}

int SeekStream(mspack_file* file, off_t offset, int from) {
  if (!file) return -1;
  Handle& handle = *static_cast<Handle*>(file);
  if (from == MSPACK_SYS_SEEK_CUR) offset += handle.position;
  if (from == MSPACK_SYS_SEEK_END) {
    const File* cabinet = handle.stream->file();
    offset = cabinet ? offset + static_cast<off_t>(cabinet->Size()) : -1;
  }
  handle.position = offset;
  return offset < 0 ? -1 : 0;
}

void IgnoreMessage(mspack_file*, const char*, ...) {}

mspack_system streams = {
    .open = [](mspack_system*, const char* name, int) -> mspack_file* {
      return new Handle{{}, reinterpret_cast<const Stream*>(name)};
    },
    .close = [](mspack_file* file) { delete static_cast<Handle*>(file); },
    .read = ReadStream,
    .write = WriteStream,
    .seek = SeekStream,
    .tell = [](mspack_file* file) { return file ? static_cast<Handle*>(file)->position : -1; },
    .message = IgnoreMessage,
    .alloc = [](mspack_system*, std::size_t size) { return std::calloc(1, size); },
    .free = std::free,
    .copy = [](void* from, void* to, std::size_t size) { std::memcpy(to, from, size); }};

// One cabinet, and those of its set that were joined to it.
class Cabinets {
 public:
  explicit Cabinets(const FileGetter& file) {
    const char* name = streams_.emplace_back(transfer_, file).Name();
    if (!library_) return;
    own_ =
        BytesAt(*file(), 0, 4) == "MSCF" ? library_->open(library_, name) : library_->search(library_, name);
    first_ = last_ = own_;
  }
  ~Cabinets() {
    if (own_) library_->close(library_, own_);
    if (library_) mspack_destroy_cab_decompressor(library_);
  }
  Cabinets(const Cabinets&) = delete;

  mscabd_cabinet* Own() const { return own_; }  // null: it is none
  mscabd_cabinet& End(bool next) const { return next ? *last_ : *first_; }

  bool Join(const FileGetter& file, bool next) {
    const Stream& stream = streams_.emplace_back(transfer_, file);
    mscabd_cabinet* other = library_->open(library_, stream.Name());
    if (!other) return false;
    mscabd_cabinet*& end = next ? last_ : first_;
    const bool fits = other->set_id == end->set_id && other->set_index == end->set_index + (next ? 1 : -1);
    if (!fits || (next ? library_->append : library_->prepend)(library_, end, other) != MSPACK_ERR_OK) {
      library_->close(library_, other);
      return false;
    }
    end = other;
    return true;
  }

  Result Extract(mscabd_file& file, Sink& sink) {
    transfer_ = {.sink = &sink, .size = file.length};
    const int error = library_->extract(library_, &file, Stream{transfer_}.Name());
    const Transfer ended = std::exchange(transfer_, {});
    // After an error libmspack would go on in the middle of the data with the next file. A new decompressor
    // begins at the start of the folder.
    if (mscab_decompressor* fresh = error ? mspack_create_cab_decompressor(&streams) : nullptr)
      mspack_destroy_cab_decompressor(std::exchange(library_, fresh));
    if (ended.result != Result::Ok) return ended.result;
    if (error == MSPACK_ERR_OK) return ended.written == ended.size ? Result::Ok : Result::Damaged;
    if (MSCABD_COMP_METHOD(file.folder->comp_type) > MSCAB_COMP_LZX) return Result::Unsupported;
    return error == MSPACK_ERR_READ ? Result::CannotRead : Result::Damaged;
  }

 private:
  mscab_decompressor* library_ = mspack_create_cab_decompressor(&streams);
  Transfer transfer_;
  std::deque<Stream> streams_;
  mscabd_cabinet *own_ = nullptr, *first_ = nullptr, *last_ = nullptr;
};

class CabArchive : public Archive {
 public:
  explicit CabArchive(ArchiveFile source) : Archive(std::move(source)) {
    if (!cabinets_.Own()) return;
    const mscabd_cabinet& own = *cabinets_.Own();
    cut_ = static_cast<std::uint64_t>(own.base_offset) + own.length > source_.file.Size();
    for (mscabd_file* file = cabinets_.Own()->files; file; file = file->next) {
      listed_.push_back(*file);
      names_.push_back(file->filename);
      files_.push_back(file);
    }
  }

 private:
  Step Read(ArchiveEntry& entry) override {
    if (!cabinets_.Own()) return Step::BrokeOff;
    if (next_ == listed_.size()) return cut_ ? Step::BrokeOff : Step::Ended;
    const mscabd_file& file = listed_[next_];
    const std::string& name = names_[next_];
    entry.SetName(file.attribs & MSCAB_ATTRIB_UTF_NAME ? name : ::Decode(name, AnsiCodePage()), kHostDos,
                  true);
    entry.locator = next_++;
    entry.size = file.length;
    entry.attr = file.attribs & (attr::kReadOnly | attr::kHidden | attr::kSystem | attr::kArchive);
    entry.time = static_cast<DosTime>(file.date_y - 1980) << 25 | file.date_m << 21 | file.date_d << 16 |
                 file.time_h << 11 | file.time_m << 5 | file.time_s / 2;
    return Step::Entry;
  }

  FileGetter Volume(std::size_t index) {
    return [this, index] { return volumes_.At(index); };
  }

  Result Decode(const ArchiveEntry& entry, Sink& sink) override {
    if (static_cast<std::size_t>(entry.locator) >= files_.size()) return Result::CannotRead;
    for (const bool next : {false, true})
      while (files_[entry.locator] && ReachesBeyond(*files_[entry.locator], next))
        if (!JoinNeighbour(next)) return Result::CannotRead;
    mscabd_file* file = files_[entry.locator];
    return file && file->folder ? cabinets_.Extract(*file, sink) : Result::Damaged;
  }

  // Whether the member's data may lie in part in a cabinet that is not joined yet.
  bool ReachesBeyond(const mscabd_file& file, bool next) const {
    constexpr std::uint64_t kBlock = 32768;
    const mscabd_cabinet& end = cabinets_.End(next);
    if (!file.folder) return false;
    if (!next) return end.prevname && file.folder == end.folders;
    return end.nextname && !file.folder->next &&
           kBlock + file.offset + file.length > file.folder->num_blocks * kBlock;
  }

  bool JoinNeighbour(bool next) {
    const mscabd_cabinet& end = cabinets_.End(next);
    const std::string name = CleanEntryName(TextFromFile(next ? end.nextname : end.prevname));
    const char* disk = next ? end.nextinfo : end.previnfo;
    const std::string prompt = FormatText(text::kInsertCabinet, TextFromFile(disk ? disk : ""));
    if (!volumes_.Add(folder_ + std::string(NameOf(name)), prompt) ||
        !cabinets_.Join(Volume(volumes_.Last()), next))
      return false;
    folder_ = FolderOf(volumes_.LastPath());
    FindFilesAgain();
    return true;
  }

  // Joining drops one record of each member that two cabinets share.
  void FindFilesAgain() {
    std::map<std::tuple<std::string_view, unsigned, unsigned>, mscabd_file*> joined;
    std::set<const mscabd_file*> alive;
    for (mscabd_file* file = cabinets_.Own()->files; file; file = file->next) {
      joined[{file->filename, file->offset, file->length}] = file;
      alive.insert(file);
    }
    for (std::size_t i = 0; i < files_.size(); ++i)
      if (!alive.contains(files_[i])) files_[i] = joined[{names_[i], listed_[i].offset, listed_[i].length}];
  }

  VolumeSet volumes_{source_.file, source_.path, source_.how.host, LoadLangString(text::kNextCabinet)};
  Cabinets cabinets_{Volume(0)};
  bool cut_ = false;
  std::string folder_{FolderOf(source_.path)};  // where the other cabinets lie
  // By running number:
  std::vector<mscabd_file> listed_;
  std::vector<std::string> names_;
  std::vector<mscabd_file*> files_;
  std::size_t next_ = 0;
};

}  // namespace

bool IsCabinetFile(const File& file) {
  return Cabinets([&] { return &file; }).Own() != nullptr;
}

std::unique_ptr<Archive> ReadCab(ArchiveFile source) {
  return std::make_unique<CabArchive>(std::move(source));
}

}  // namespace archives
