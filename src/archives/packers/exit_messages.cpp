#include "archives/packers/exit_messages.h"

#include <algorithm>
#include <vector>

#include "archives/pack/pack_error.h"
#include "foundation/texts.h"

namespace archives {
namespace {

enum Text {
  kBadName = 608,
  kBadArchive,
  kNoMemory,
  kNoFiles,
  kNotFound,
  kDiskFull,
  kReadOnly,
  kBadParameters,
  kTooManyOpen,
  kCannotOpen,
  kUserAbort,
  kPossibleCrcError,
  kUnpackingFailed,
  kPackingFailed,
  kCrcError,
  kEnvelopeError,
  kReadError,
  kWriteError,
  kTooManyFiles,
  kCannotRead = 1125,
  kPluginCaption = 1350,
};

struct Meaning {
  Text text;
  std::vector<int> codes;
};
struct Packer {
  std::string caption;
  std::vector<Meaning> meanings;
};

// clang-format off
Packer PackerOf(int type, Direction direction) {
  if (type == kZip && direction == Direction::Packing)
    return {"zip", {{kBadName, {1}}, {kBadArchive, {2, 3}}, {kNoMemory, {4, 5, 6, 7, 8, 9, 10, 11}},
                    {kNoFiles, {12}}, {kNotFound, {13}}, {kDiskFull, {14}}, {kReadOnly, {15}},
                    {kBadParameters, {16}}, {kTooManyOpen, {17}}, {kCannotOpen, {18}}, {kUserAbort, {255}}}};
  if (type == kZip)
    return {"UNZIP", {{kPossibleCrcError, {1}}, {kBadArchive, {2, 3, 51}}, {kNoMemory, {4, 5, 6, 7, 8}},
                      {kNotFound, {9}}, {kBadParameters, {10}}, {kNoFiles, {11}}, {kDiskFull, {50}},
                      {kUserAbort, {255}}}};
  if (type == kArj)
    return {"arj", {{kNotFound, {1}}, {kCrcError, {3}}, {kEnvelopeError, {4}}, {kDiskFull, {5}},
                    {kCannotOpen, {6}}, {kBadParameters, {7}}, {kNoMemory, {8}}}};
  if (type == kLha) return {"lha", {{kUserAbort, {2}}, {kDiskFull, {3}}}};
  if (type == kRar)
    return {"rar", {{kCrcError, {3}}, {kCannotOpen, {4, 6}}, {kDiskFull, {5}}, {kBadParameters, {7}},
                    {kNoMemory, {8}}, {kUserAbort, {255}}}};
  if (type == kUc2)
    return {"uc2", {{kNoFiles, {20}}, {kUserAbort, {25, 100, 170}}, {kNotFound, {80, 130}},
                    {kBadParameters, {120, 123, 140}}, {kCannotOpen, {135, 175}},
                    {kNoMemory, {160, 163, 165}}, {kBadArchive, {200}}}};
  if (type == kAce)
    return {"ace", {{kNoMemory, {1}}, {kBadParameters, {2, 8}}, {kNotFound, {3}}, {kDiskFull, {4}},
                    {kCannotOpen, {5}}, {kCannotRead, {6}}, {kCrcError, {9}}, {kUserAbort, {255}}}};
  if (!IsPluginType(type)) return {"Packer", {}};
  return {LoadLangString(kPluginCaption),
          {{kCrcError, {12}}, {kBadArchive, {13, 14}}, {kCannotOpen, {15, 16}}, {kReadError, {18}},
           {kWriteError, {19}}, {kUserAbort, {21}}, {kNoFiles, {22}}, {kTooManyFiles, {23}},
           {kNoMemory, {10, 11, 20}}}};
}
// clang-format on

}  // namespace

bool ShowPackerExitMessage(OperationHost& host, int type, Direction direction, int code) {
  if (code == 0) return true;
  const Packer packer = PackerOf(type, direction);
  Text text = direction == Direction::Packing ? kPackingFailed : kUnpackingFailed;
  for (const Meaning& meaning : packer.meanings)
    if (std::ranges::count(meaning.codes, code)) text = meaning.text;
  Refuse(host, LoadLangString(text), packer.caption);
  return text == kPossibleCrcError;
}

}  // namespace archives
