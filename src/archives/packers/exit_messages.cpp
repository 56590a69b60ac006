#include "archives/packers/exit_messages.h"

#include <algorithm>
#include <vector>

#include "archives/pack/pack_error.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"

namespace archives {
namespace {

struct Meaning {
  int text;
  std::vector<int> codes;
};
struct Packer {
  std::string caption;
  std::vector<Meaning> meanings;
};

// clang-format off
Packer PackerOf(int type, Direction direction) {
  if (type == kZip && direction == Direction::Packing)
    return {"zip", {{text::kInvalidFileName, {1}}, {text::kErrorInArchive, {2, 3}},
                    {text::kNoMemoryForArchive, {4, 5, 6, 7, 8, 9, 10, 11}}, {text::kNoFilesFound, {12}},
                    {text::kFileNotFound, {13}}, {text::kErrorWritingDiskFull, {14}},
                    {text::kArchiveReadOnly, {15}}, {text::kWrongParameters, {16}},
                    {text::kTooManyOpenFiles, {17}}, {text::kCannotOpenFile, {18}},
                    {text::kAbortedByUser, {255}}}};
  if (type == kZip)
    return {"UNZIP", {{text::kPossibleCrcError, {1}}, {text::kErrorInArchive, {2, 3, 51}},
                      {text::kNoMemoryForArchive, {4, 5, 6, 7, 8}}, {text::kFileNotFound, {9}},
                      {text::kWrongParameters, {10}}, {text::kNoFilesFound, {11}},
                      {text::kErrorWritingDiskFull, {50}}, {text::kAbortedByUser, {255}}}};
  if (type == kArj)
    return {"arj", {{text::kFileNotFound, {1}}, {text::kArchiveCrcError, {3}}, {text::kEnvelopeError, {4}},
                    {text::kErrorWritingDiskFull, {5}}, {text::kCannotOpenFile, {6}},
                    {text::kWrongParameters, {7}}, {text::kNoMemoryForArchive, {8}}}};
  if (type == kLha) return {"lha", {{text::kAbortedByUser, {2}}, {text::kErrorWritingDiskFull, {3}}}};
  if (type == kRar)
    return {"rar", {{text::kArchiveCrcError, {3}}, {text::kCannotOpenFile, {4, 6}},
                    {text::kErrorWritingDiskFull, {5}}, {text::kWrongParameters, {7}},
                    {text::kNoMemoryForArchive, {8}}, {text::kAbortedByUser, {255}}}};
  if (type == kUc2)
    return {"uc2", {{text::kNoFilesFound, {20}}, {text::kAbortedByUser, {25, 100, 170}},
                    {text::kFileNotFound, {80, 130}}, {text::kWrongParameters, {120, 123, 140}},
                    {text::kCannotOpenFile, {135, 175}}, {text::kNoMemoryForArchive, {160, 163, 165}},
                    {text::kErrorInArchive, {200}}}};
  if (type == kAce)
    return {"ace", {{text::kNoMemoryForArchive, {1}}, {text::kWrongParameters, {2, 8}},
                    {text::kFileNotFound, {3}}, {text::kErrorWritingDiskFull, {4}},
                    {text::kCannotOpenFile, {5}}, {text::kCannotReadFile, {6}},
                    {text::kArchiveCrcError, {9}}, {text::kAbortedByUser, {255}}}};
  if (!IsPluginType(type)) return {"Packer", {}};
  return {LoadLangString(text::kPlugin),
          {{text::kArchiveCrcError, {12}}, {text::kErrorInArchive, {13, 14}},
           {text::kCannotOpenFile, {15, 16}}, {text::kReadError, {18}}, {text::kWriteError, {19}},
           {text::kAbortedByUser, {21}}, {text::kNoFilesFound, {22}}, {text::kTooManyFiles, {23}},
           {text::kNoMemoryForArchive, {10, 11, 20}}}};
}
// clang-format on

}  // namespace

bool ShowPackerExitMessage(OperationHost& host, int type, Direction direction, int code) {
  if (code == 0) return true;
  const Packer packer = PackerOf(type, direction);
  int text = direction == Direction::Packing ? text::kErrorPacking : text::kErrorUnpacking;
  for (const Meaning& meaning : packer.meanings)
    if (std::ranges::count(meaning.codes, code)) text = meaning.text;
  if (direction == Direction::Decrypting && (text == text::kArchiveCrcError || text == text::kErrorUnpacking))
    text = text::kWrongPasswordOrDamaged;
  Refuse(host, LoadLangString(text), packer.caption);
  return text == text::kPossibleCrcError;
}

}  // namespace archives
