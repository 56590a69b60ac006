// How an entry gets to its target name: as a new one, or in place of what stands there. The user is asked
// first, and right before the deed the target is looked at once more, since a question can stay open for
// minutes.
//
//   AskAboutTarget(operation, source, entry, target, place, false);
//   if (place.action == TargetPlace::Replace) error = ChangeTarget(operation, held, place, replace);
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "fileops/copy/file_questions.h"
#include "platform/files/changing.h"

struct TargetPlace {
  enum Action {
    Create,  // nothing stands there
    Replace,
    Append,
    LeaveAsIs,  // source and target are one entry, and a move is done
  };
  Action action = Create;
  Entry old;                              // what stands there, unless Create; of a link the link itself
  std::optional<std::int64_t> checkedMs;  // when a caching volume last confirmed `old`
  bool answered = false;                  // by the user, or by what he has answered "for all"
};
// Asks what to do with the entry that has the target's name; `target` may get another name. Call it again
// with the same `place` when the target has changed since the answer; "Overwrite all" does not count then.
Ending AskAboutTarget(Operation& operation, std::string_view source, const Entry& entry, std::string& target,
                      TargetPlace& place, bool offerAppend);
// Runs what replaces or deletes the old target. When something else stands there by now, it does not, and the
// user must be asked again: io::kAlreadyExists. `sourceName` is that of an entry which the deed moves.
IoError ChangeTarget(Operation& operation, const HeldPath& target, const TargetPlace& place,
                     const std::function<IoError()>& deed, std::string_view sourceName = {});
