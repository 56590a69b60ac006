#include "mainwin/config/zip_nt.h"

#include "foundation/text/path_text.h"
#include "platform/files/contents.h"
#include "platform/files/new_file.h"

#include <algorithm>

namespace config {
namespace {

constexpr ZipNtBuild kBuilds[] = {
    {{61806008, 91136}, 3},   {{851901041, 112128}, 1},     {{590508765, 104448}, 2},
    {{754851725, 108032}, 2}, {{61811684, 91136}, 3, 7425}, {{851904583, 112128}, 1, 8352},
};

}  // namespace

IoError TakeFingerprint(std::string_view program, Fingerprint& print) {
  File file;
  if (const IoError error = file.Open(program, Access::Read)) return error;
  print = {};
  unsigned char block[1024];
  for (std::size_t got = sizeof block; got == sizeof block; print.size += got) {
    if (const IoError error = file.Read(block, sizeof block, got)) return error;
    for (std::uint32_t i = 0; i < got; ++i) print.check += block[i] * (i + 1);
  }
  return 0;
}

const ZipNtBuild* FindZipNtBuild(const Fingerprint& print) {
  const ZipNtBuild* found = std::ranges::find(kBuilds, print, &ZipNtBuild::print);
  return found == std::end(kBuilds) ? nullptr : found;
}

std::string PatchedCopyOf(std::string_view program) {
  return std::string(FolderOf(program)) + "qvanzip#.exe";
}

IoError PatchZipNt(std::string_view program, const ZipNtBuild& build) {
  const std::string path = PatchedCopyOf(program);
  Entry original;
  std::string bytes;
  if (const IoError error = Stat(program, original)) return error;
  if (const IoError error = ReadContents(program, bytes)) return error;
  if (bytes.size() != build.print.size || SameFile(program, path)) return io::kDenied;
  bytes[build.patchAt] = '\n';
  NewFile copy;
  if (const IoError error = copy.Create(FolderOf(program), original.mode & 0777)) return error;
  if (const IoError error = copy.Contents().Write(bytes.data(), bytes.size())) return error;
  if (const IoError error = copy.Finish(original.modified)) return error;
  return copy.Replace(path);
}

}  // namespace config
