// How the work on one entry ended: copied, moved, deleted or renamed, here, on a server or in a plug-in.
#pragma once

enum CopyResult : int {
  kDone,
  kSkipped,  // by an answer or a filter; the entry stays where it was, the operation goes on
  kFailed,   // only on servers and in plug-ins: the user has not been told yet, whoever called does that
  kStopped,  // with the whole operation, by the user or after an error that he was told
};
inline bool Stops(CopyResult result) {
  return result == kStopped;
}
