// One folder can have two paths with nothing in common: a bind mount, bindfs, a share of this very machine.
// Where device and inode cannot tell, a hidden mark is put into the one and looked for in the other.
#pragma once

#include <map>
#include <stop_token>
#include <string>
#include <string_view>
#include <utility>

#include "commands/operation_kind.h"

struct Entry;
struct Operation;

// A view may answer a look from its memory for minutes, but to read the end of a file it must go to the real
// one. Then it either knows better at the next look, or fails: true. Costs nothing on other volumes.
bool ViewIsStale(Operation& operation, std::string_view file, const Entry& seen);

class FolderViews {
 public:
  explicit FolderViews(const OperationKind& kind) : kind_(kind) {}

  // Unsure: they look alike, and no mark can tell although the target could be replaced (a full
  // volume). A write-protected target counts as Two, so ask again after every question.
  enum Verdict { Two, One, Unsure };
  // Whether two existing entries are one under two such paths. A pair of folders is tried once.
  Verdict Compare(std::string_view source, std::string_view target);
  bool MayBeOne(std::string_view source, std::string_view target) { return Compare(source, target) != Two; }
  // Whether two paths are one entry could not be tested while the folder was write-protected: test again.
  bool BecameOne(std::string_view source, std::string_view target) { return MayBeOne(source, target); }

 private:
  const OperationKind& kind_;
  std::map<std::pair<std::string, std::string>, bool> same_;
};

enum class Nesting { Apart, Same, Inside };
// How the folder `target`, which need not exist, lies to the tree `source` through such a view.
Nesting NestingByView(std::string_view source, std::string_view target, std::stop_token stop);
