// How an entry gets to its target name: as a new one, or in place of what stands there. Settled with the user
// first, and looked at once more right before the deed, since a question can stay open for minutes.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "fileops/copy/file_questions.h"

struct TargetPlace {
  enum Way { New, Replace, Append, Same } way = New;
  Entry old;                              // what stands there, unless New; of a link the link itself
  std::optional<std::int64_t> checkedMs;  // when a view last confirmed `old`, if the answer depends on it
  bool settled = false;                   // the user has answered
};
// Looks what stands under the target's name and asks what to do with it, perhaps under another name. Same:
// source and target are one entry, and a move is done. A place is settled once more when something has
// changed since: then "Overwrite all" does not count.
Ending SettleTarget(Operation& operation, std::string_view source, const Entry& entry, std::string& target,
                    TargetPlace& place, bool offerAppend);
// Runs what replaces or deletes the old target, unless something else stands there by now:
// io::kAlreadyExists, and it must be settled anew. `sourceName` is that of an entry which the deed moves.
IoError ChangeTarget(Operation& operation, const HeldPath& target, const TargetPlace& place,
                     const std::function<IoError()>& deed, std::string_view sourceName = {});
