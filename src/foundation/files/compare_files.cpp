#include "foundation/files/compare_files.h"

#include "foundation/text/short_text.h"
#include "platform/files/file.h"

#include <algorithm>
#include <cstring>
#include <string>

namespace {
constexpr std::size_t kBlock = 1 << 20, kLook = 32 * 1024;

struct Side {
  File file;
  std::string buffer = std::string(kBlock, '\0');
  std::size_t read = 0;
  bool failed = false;

  void Next() { failed = file.Read(buffer.data(), kBlock, read) != 0; }
  std::string_view Bytes() const { return {buffer.data(), read}; }
  bool Binary() const {
    for (std::size_t at = 0; at < read; at += kLook)
      if (IsBinaryBuf(Bytes().substr(at, kLook))) return true;
    return false;
  }
};

ContentMarks MarksOf(std::string_view a, std::string_view b) {
  auto big = [](std::string_view bytes) { return bytes.starts_with("\xFE\xFF"); };
  auto marked = [&](std::string_view bytes) { return big(bytes) || bytes.starts_with("\xFF\xFE"); };
  return {marked(a) && marked(b), big(a), big(b)};
}
}  // namespace

FilesCompared CompareFilesPlainly(std::string_view first, std::string_view second,
                                  const std::stop_token& stop) {
  constexpr std::size_t kPiece = 128 * 1024;  // both stay in the processor's cache
  thread_local std::string buffer(2 * kPiece, '\0');
  char *const ofFirst = buffer.data(), *const ofSecond = ofFirst + kPiece;
  File a, b;
  if (a.Open(first, Access::Read)) return FilesCompared::FirstNotRead;
  if (b.Open(second, Access::Read)) return FilesCompared::SecondNotRead;
  while (!stop.stop_requested()) {
    std::size_t readA = 0, readB = 0;
    if (a.Read(ofFirst, kPiece, readA)) return FilesCompared::FirstNotRead;
    if (b.Read(ofSecond, kPiece, readB)) return FilesCompared::SecondNotRead;
    if (readA != readB || std::memcmp(ofFirst, ofSecond, readA) != 0) return FilesCompared::Different;
    if (readA < kPiece) return FilesCompared::Equal;
  }
  return FilesCompared::Stopped;
}

FilesCompared CompareFileContents(std::string_view first, std::string_view second, ContentMarks* marks,
                                  std::stop_token stop, const std::function<void(int percent)>& percent) {
  Side a, b;
  if (a.file.Open(first, Access::Read)) return FilesCompared::FirstNotRead;
  if (b.file.Open(second, Access::Read)) return FilesCompared::SecondNotRead;
  std::uint64_t base = std::min(a.file.Size(), b.file.Size()), done = 0;
  bool equal = a.file.Size() == b.file.Size(), binary = false;
  ContentMarks found;

  // Goes on behind the first difference until it is known whether the files are binary.
  do {
    if (stop.stop_requested()) return FilesCompared::Stopped;
    a.Next();
    b.Next();
    if (done == 0) found = MarksOf(a.Bytes(), b.Bytes());
    bool same = !a.failed && !b.failed && a.Bytes() == b.Bytes();
    equal = equal && same;
    if (!found.bothUtf16 && !binary) binary = a.Binary() || (!same && b.Binary());
    done += a.read;
    if (percent) percent(base ? static_cast<int>(std::min<std::uint64_t>(100, done * 100 / base)) : 0);
  } while ((equal || !(binary || found.bothUtf16)) && (a.read == kBlock || b.read == kBlock));

  if (marks) *marks = found;
  if (equal) return FilesCompared::Equal;
  return binary ? FilesCompared::DifferentBinary : FilesCompared::Different;
}
