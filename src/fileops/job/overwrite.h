// The questions of every operation that can replace or delete a file. They take and change the flags of
// overwrite:: (operation.h), so that "all" counts for the rest of the operation.
//
//   switch (AskOverwrite(host, source, target, operation.flags)) { case kOverwrite: ... case kNewName: ... }
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "fileops/job/operation.h"
#include "foundation/text/dos_time.h"

std::uint32_t GetOverwriteFlags();  // for the questions that the user has turned off in the options

// Answers of AskOverwrite: the numbers of its buttons. "All older" and "Skip all" come back as kOverwrite or
// kSkip.
enum OverwriteAnswer : int {
  kEscape = 2,  // the question was closed: the same as kCancelAll
  kOverwrite = 101,
  kOverwriteAll = 102,
  kSkip = 103,
  kCancelAll = 104,
  kNewName = 107,  // `target` holds it; the caller begins again with that name
  kAppend = 108,   // or resume
};

// What the user typed as a new name: a whole path, a path on the same drive, or a name in the same folder.
std::string WithTypedName(std::string_view path, std::string_view typed);

// What the question shows of a file. It is read from the disk, but of an entry on a server or in an archive
// the caller gives it.
struct FileFacts {
  DosTime date = 0;
  std::int64_t size = 0;
  std::uint64_t version = 0;  // of a program: four numbers of 16 bits
  FileTime exactTime = 0;     // 0: only the date is known
};
inline FileFacts FactsAt(FileTime time, std::int64_t size) {
  return {.date = FileTimeToPacked(time), .size = size, .exactTime = time};
}
struct OverwriteOptions {
  bool offerRename = true, offerAppend = false;
  bool offerResume = false;                           // in place of "Append"
  std::optional<FileFacts> source = {}, target = {};  // without a date it is neither older nor newer
  std::string (*withNewName)(std::string_view path, std::string_view typed) = WithTypedName;
  std::string_view targetReach = {};  // the target's path through its open folder (HeldPath::Reach)
};
OverwriteAnswer AskOverwrite(OperationHost& host, std::string_view source, std::string& target,
                             std::uint32_t& flags, const OverwriteOptions& options = {});

// Whether a protected file may be replaced or deleted: kDone, kSkipped or kStopped. Asks only what `flags`
// leave open.
CopyResult AskOverwriteProtected(OperationHost& host, std::string_view path, std::uint8_t attributes,
                                 std::uint32_t& flags);
CopyResult AskDeleteProtected(OperationHost& host, std::string_view path, std::uint8_t attributes,
                              std::uint32_t& flags);
bool IsProtected(const Entry& entry, std::uint32_t flags);  // AskDeleteProtected would ask
bool AskNewFileName(OperationHost& host, std::string& path,
                    decltype(&WithTypedName) withName = WithTypedName);  // false when cancelled

std::string SkipAllButton();
std::string RetryButtons();                       // Skip, Retry, Skip all, Abort
std::string NextCopyName(std::string_view path);  // a.txt, a(2).txt, a(3).txt
bool IsSourceNewer(const FileFacts& source, const FileFacts& target);
