// What split, combine, encode, decode and the checksums share: their results, and how they write files.
//
//   OutputFile output;
//   const auto take = [&](const std::string& path, bool replaces) { return output.Create(path, replaces); };
//   if (!AskForOutputName(host, {.folders = seen, .path = path, .isInput = isInput, .take = take}))
//     return kStopped;
//   output.Write(bytes);
//   if (output.Commit()) return kWriteError;  // before this call an old file of that name is untouched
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

// Argument of cm_CombineFiles and cm_VerifyChecksums: Enter means the file under the cursor, whatever is
// selected.
constexpr int kFileUnderCursor = 1;

// From 7 on each tool has codes of its own.
enum ToolCode : int {
  kSucceeded = 0,
  kNoInput = 1,   // the input cannot be opened
  kNoOutput = 2,  // no output file can be created
  kReadError = 3,
  kWriteError = 4,
  kNoFolder = 5,  // the target folder does not exist
  kStopped = 6,   // by the user: in the progress window or in a question
};

struct ToolResult {
  int code = kSucceeded;
  std::string name = {};               // of the file that the message about it names
  std::set<std::string> folders = {};  // that were written to
};

// Whether another program has saved an input since it was opened: what is read from then on is of another
// version.
bool SavedSince(std::string_view path, const Entry& opened);

// A file that is absent until it is complete.
class OutputFile {
 public:
  // `replaces`: the user has agreed that it takes the place of the file with that name.
  [[nodiscard]] IoError Create(std::string path, bool replaces);
  const std::string& Path() const { return path_; }
  [[nodiscard]] IoError Reserve(std::uint64_t bytes) { return file_.Contents().Reserve(bytes); }

  // Collects small pieces. After an error the rest is ignored, and Commit returns that error.
  void Write(std::string_view bytes);
  bool Failed() const { return error_ != 0; }

  // Gives the file its name. When it should replace a file that has changed since Create, it gets a free name
  // instead.
  [[nodiscard]] IoError Commit();
  [[nodiscard]] IoError CommitDamaged();  // for contents that are known to be wrong: never replaces a file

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

// Calls `take` with the path when it is free, else asks for another name or whether the file may be replaced,
// until `take` succeeds. A file for which `isInput` is true is never offered for replacing. False: the user
// has cancelled, or was told that the folder is another one by now.
struct OutputName {
  SeenFolders& folders;  // one for all files of a run
  std::string path;
  std::string caption = "Zarvane";
  std::function<bool(const std::string& path)> isInput;
  std::function<IoError(const std::string& path, bool replaces)> take;
};
bool AskForOutputName(OperationHost& host, OutputName name);

// A question for another path; what is typed counts from the folder of the old one. False: cancelled.
bool AskForPath(OperationHost& host, TextQuestion question, std::string& path);

void ShowPercent(Progress& progress, std::uint64_t done, std::uint64_t all);

std::string_view BaseOf(std::string_view name);  // without its extension; a leading dot begins none

// A file's name as encoded files and split descriptions hold it, and back.
std::string NameForContents(std::string_view name);
std::string NameFromContents(std::string_view bytes);  // without folders; "": these bytes are no name

}  // namespace tools
