// The questions of every operation that can replace a file. They take and change the flags of overwrite::
// (operation.h), so that "all" counts for the rest of the operation.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "fileops/operation.h"
#include "foundation/text/dos_time.h"

std::uint32_t GetOverwriteFlags();  // what the user's settings never ask about

// Answers of AskOverwrite. "All older" and "skip all" come back as kOverwrite or kSkip.
enum OverwriteAnswer : int {
  kEscape = 2,
  kOverwrite = 101,
  kOverwriteAll = 102,
  kSkip = 103,
  kCancelAll = 104,
  kNewName = 107,  // `target` holds it; the caller begins again with that name
  kAppend = 108,   // or resume
};

// What the user typed as a new name: a whole path, a path on the same drive, or a name in the same folder.
std::string WithTypedName(std::string_view path, std::string_view typed);

// Of entries that are no local files the caller knows it; else it is read from the disk.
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
  std::optional<FileFacts> source = {}, target = {};  // one without a date is never the older or the newer
  std::string (*withNewName)(std::string_view path, std::string_view typed) = WithTypedName;
  std::string_view targetReach = {};  // the way to the target through its open folder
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
enum class Retry { Skip, Again, Abort };
Retry AskUnwritten(OperationHost& host, std::string_view path, IoError error);
bool AskNewFileName(OperationHost& host, std::string& path,
                    decltype(&WithTypedName) withName = WithTypedName);  // false when cancelled

std::string RetryButtons();                       // Skip, Retry, Skip all, Abort
std::string NextCopyName(std::string_view path);  // a.txt, a(2).txt, a(3).txt
bool IsSourceNewer(const FileFacts& source, const FileFacts& target);
