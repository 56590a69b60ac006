#include <utility>
#include "archives/bytes.h"
#include "archives/decoders/decoders.h"
#include "archives/formats/readers.h"
#include "archives/formats/volumes.h"
#include "foundation/text/path_text.h"
#include "platform/ascii.h"
#include "platform/files/entry.h"
#include "platform/paths.h"

namespace archives {
namespace {

constexpr std::int64_t kTrailerSize = 8;
constexpr int kDeflate = 8;

std::string Take(Input& input, std::size_t count) {
  std::string bytes;
  for (int byte; bytes.size() < count && (byte = input.Byte()) >= 0;) bytes += static_cast<char>(byte);
  return bytes;
}

// Up to the NUL; of a path only the last part is kept.
std::string TakeText(Input& input) {
  constexpr std::size_t kLongerThanAnyName = 1 << 16;
  std::string text;
  for (int byte; (byte = input.Byte()) > 0;) {
    if (byte == '/' || byte == '\\')
      text.clear();
    else if (text.size() < kLongerThanAnyName)
      text += static_cast<char>(byte);
  }
  return text;
}

struct Header {
  std::uint32_t time = 0;
  std::string name;
};

// Nothing: no member begins here. A header that is cut off shows when its data are read.
std::optional<Header> ReadHeader(Input& input) {
  constexpr int kHeaderCrc = 2, kExtra = 4, kName = 8, kComment = 16;
  const std::string fixed = Take(input, 10);
  if (!fixed.starts_with("\x1F\x8B\x08")) return std::nullopt;
  Header header{.time = U32(fixed, 4)};
  const int flags = U8(fixed, 3);
  if (flags & kExtra) Take(input, U16(Take(input, 2), 0));
  if (flags & kName) header.name = TakeText(input);
  if (flags & kComment) TakeText(input);
  if (flags & kHeaderCrc) Take(input, 2);
  return header;
}

std::string NameFromArchive(std::string_view path) {
  const std::string_view name = NameOf(path), extension = ExtensionOf(name);
  if (SameNoCase(extension, "tgz")) return NameToHost(WithExtension(name, "tar"));
  const std::string_view base = extension.empty() ? name : name.substr(0, name.size() - extension.size() - 1);
  return NameToHost(base.empty() || IsDotDir(base) ? name : base);
}

// One entry, however many members its data have.
class GzArchive : public Archive {
 public:
  using Archive::Archive;

 private:
  std::int64_t Size() const { return static_cast<std::int64_t>(source_.file.Size()); }

  Step Read(ArchiveEntry& entry) override {
    if (std::exchange(listed_, true)) return Step::Ended;
    Sink nobody;
    Input input(source_.file, 0, Size(), nobody);
    const std::optional<Header> header = ReadHeader(input);
    entry.packedSize = Size() - input.Used() - kTrailerSize;
    Entry file;
    if (!header || entry.packedSize < 0 || source_.file.Stat(file) != 0) return Step::BrokeOff;
    entry.SetName(header->name, kHostUnix);
    if (entry.name.empty()) entry.SetName(NameFromArchive(source_.path), kHostUnix);
    entry.size = U32(BytesAt(source_.file, Size() - 4, 4), 0);  // of the last member, and it wraps at 4 GB
    entry.SetUnixTime(header->time ? header->time : file.modified / 1'000'000'000);
    entry.method = kDeflate;
    entry.attr = attr::kArchive;
    return Step::Entry;
  }

  Result Decode(const ArchiveEntry&, Sink& sink) override {
    Input input(source_.file, 0, Size(), sink);
    if (!ReadHeader(input)) return input.Failure(Result::Damaged);
    do {
      CheckedSink checked(sink, kSizeUnknown);
      if (const Result result = Inflate(input, checked); result != Result::Ok) return result;
      const std::string trailer = Take(input, kTrailerSize);
      if (trailer.size() < kTrailerSize) return input.Failure(Result::CannotRead);
      if (checked.Crc() != U32(trailer, 0)) return Result::BadCrc;
    } while (ReadHeader(input));
    return input.Failure(Result::Ok);
  }

  bool listed_ = false;
};

}  // namespace

std::unique_ptr<Archive> ReadGz(ArchiveFile source) {
  return std::make_unique<GzArchive>(std::move(source));
}

}  // namespace archives
