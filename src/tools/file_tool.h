// What split, combine, encode, decode and the checksums share: their results, and how they write files.
#pragma once

#include <cstdint>
#include <functional>
#include <set>
#include <string>
#include <string_view>

#include "fileops/guards/seen_folders.h"
#include "foundation/work/operation_host.h"
#include "foundation/work/progress.h"
#include "platform/files/new_file.h"

namespace tools {

constexpr std::size_t kBlockSize = 256 << 10;

// From 7 on each tool has codes of its own.
enum ToolCode : int {
  kSucceeded = 0,
  kNoInput = 1,
  kNoOutput = 2,
  kReadError = 3,
  kWriteError = 4,
  kNoFolder = 5,
  kStopped = 6,
};

struct ToolResult {
  int code = kSucceeded;
  std::string name = {};               // of the file that the message about it names
  std::set<std::string> folders = {};  // that were written to
};

// Somebody has saved an input since it was opened, so the rest of it belongs to another version.
bool SavedSince(std::string_view path, const Entry& opened);

// A file that is absent until it is complete.
class OutputFile {
 public:
  // `replaces`: the user has agreed that it takes the place of the file with that name.
  [[nodiscard]] IoError Create(std::string path, bool replaces);
  const std::string& Path() const { return path_; }
  [[nodiscard]] IoError Reserve(std::uint64_t bytes) { return file_.Contents().Reserve(bytes); }

  // Small pieces are collected. The first error stays, and Commit returns it.
  void Write(std::string_view bytes);
  bool Failed() const { return error_ != 0; }

  [[nodiscard]] IoError Commit();  // an old file that has changed since Create stays, as by CommitDamaged
  [[nodiscard]] IoError CommitDamaged();  // never replaces: takes a free name instead

 private:
  void WriteThrough(std::string_view bytes);
  void WriteCollected();
  void PrepareReplacing();
  IoError Finish();
  IoError GiveFreeName();

  NewFile file_;
  std::string path_, collected_;
  bool replaces_ = false;
  Entry old_;  // what it replaces
  IoError error_ = 0;
};

// Asks until `take` succeeds with a name that is free or may be overwritten. A file for which `isInput` holds
// is never offered for overwriting. False: the user gave up, or the folder is another one by now.
struct OutputName {
  SeenFolders& folders;  // of the whole run
  std::string path;
  std::string caption = "Zarvane";
  std::function<bool(const std::string& path)> isInput;
  std::function<IoError(const std::string& path, bool replaces)> take;
};
bool SettleOutputName(OperationHost& host, OutputName name);

// A question for another path; what is typed counts from the folder of the old one. False: cancelled.
bool AskForPath(OperationHost& host, TextQuestion question, std::string& path);

void ShowPercent(Progress& progress, std::uint64_t done, std::uint64_t all);

std::string_view BaseOf(std::string_view name);  // without its extension; a leading dot begins none

// Names of files as they stand inside other files.
std::string NameForContents(std::string_view name);
std::string NameFromContents(std::string_view bytes);  // its last part only; "": that is no name

}  // namespace tools
