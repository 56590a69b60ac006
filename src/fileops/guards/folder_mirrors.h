// One folder can have two paths with nothing in common: a mirror of it is mounted elsewhere, by bindfs or as
// a share of this very machine. A file must not be copied onto itself through one. Where device and inode
// cannot tell, a hidden mark is put into the one folder and looked for in the other.
#pragma once

#include <map>
#include <stop_token>
#include <string>
#include <string_view>
#include <utility>

#include "commands/operation_kind.h"

struct Entry;
struct Operation;

// FUSE and network volumes may show remembered sizes and dates for minutes. Reading the last byte makes them
// look. True: the file is not as `seen`. Costs nothing on other volumes.
bool IsStale(Operation& operation, std::string_view file, const Entry& seen);

class FolderMirrors {
 public:
  explicit FolderMirrors(const OperationKind& kind) : kind_(kind) {}

  enum Verdict {
    Different,  // also when a write-protected folder took no mark: BecameOne tests that again
    Same,
    Unknown,  // they look alike, but no mark fits on the volume, although the target could be replaced
  };
  // Whether two existing entries are one under two such paths. A pair of folders is tested once.
  Verdict Compare(std::string_view source, std::string_view target);
  bool MayBeOne(std::string_view source, std::string_view target) {
    return Compare(source, target) != Different;
  }
  // The same test after a question: the user may have lifted a write protection that prevented the first one.
  bool BecameOne(std::string_view source, std::string_view target) { return MayBeOne(source, target); }

 private:
  const OperationKind& kind_;
  std::map<std::pair<std::string, std::string>, bool> same_;  // by the paths of both folders
};

enum class Nesting { Apart, Same, Inside };
// Where the folder `target`, which need not exist, lies to the tree `source`, also through a mirror.
Nesting NestingByMirror(std::string_view source, std::string_view target, std::stop_token stop);
