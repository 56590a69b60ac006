#include "tools/compare/compare_request.h"

#include <future>

#include "tools/compare/binary_comparison.h"
#include "tools/compare/text_comparison.h"

namespace tools {

namespace {

CompareResult::Outcome WhyUnread(const std::string& path, CompareResult::Outcome missing,
                                 CompareResult::Outcome denied) {
  File file;
  const IoError error = file.Open(path, Access::Read);
  if (path.empty() || error == io::kNotFound || error == io::kNoPath) return missing;
  return error == io::kDenied ? denied : CompareResult::ReadError;
}

CompareResult CompareAsText(const CompareRequest& request, const ContentMarks& marks,
                            const std::stop_token& stop) {
  BySide<TextComparison::Text> texts;
  const auto load = [&](Side side, bool bigEndian) {
    if (request.utf16) texts[side].units = bigEndian ? Units::Utf16BigEndian : Units::Utf16;
    return TextComparison::Load(request.paths[side], texts[side].bytes, stop);
  };
  auto right = std::async(std::launch::async, load, kRight, marks.secondBigEndian);
  for (const IoError error : {load(kLeft, marks.firstBigEndian), right.get()})
    if (error) return {error == io::kNoMemory ? CompareResult::TooLarge : CompareResult::ReadError};
  auto comparison = std::make_shared<TextComparison>(std::move(texts), request.rules, stop);
  if (stop.stop_requested()) return {CompareResult::Stopped};
  return {CompareResult::Different, std::move(comparison)};
}

CompareResult CompareAsBinary(const BySide<std::string>& paths) {
  BySide<File> files;
  for (const Side side : kSides)
    if (files[side].Open(paths[side], Access::Read) != 0) return {CompareResult::ReadError};
  return {CompareResult::Different, std::make_shared<BinaryComparison>(std::move(files))};
}

}  // namespace

CompareResult CompareFiles(const CompareRequest& request, const std::stop_token& stop) {
  ComparedBytes bytes = request.known.value_or(ComparedBytes());
  if (!request.known)
    bytes.result = CompareFileContents(request.paths[kLeft], request.paths[kRight], &bytes.marks, stop);
  switch (bytes.result) {
    case FilesCompared::Equal:
      return {CompareResult::Identical};
    case FilesCompared::Stopped:
      return {CompareResult::Stopped};
    case FilesCompared::FirstNotRead:
      return {WhyUnread(request.paths[kLeft], CompareResult::LeftMissing, CompareResult::LeftDenied)};
    case FilesCompared::SecondNotRead:
      return {WhyUnread(request.paths[kRight], CompareResult::RightMissing, CompareResult::RightDenied)};
    case FilesCompared::Different:
    case FilesCompared::DifferentBinary:
      break;
  }
  try {
    return request.binary ? CompareAsBinary(request.paths) : CompareAsText(request, bytes.marks, stop);
  } catch (const std::bad_alloc&) {
    return {CompareResult::TooLarge};
  }
}

BySide<FileStamp> GetFileStamps(const BySide<std::string>& paths) {
  BySide<FileStamp> stamps;
  for (const Side side : kSides)
    if (Entry entry; Stat(paths[side], entry) == 0) stamps[side] = {entry.size, entry.inode, entry.modified};
  return stamps;
}

}  // namespace tools
