// Files that are complete or absent, temporary files, and the hidden names that such files have meanwhile.
//
//   NewFile fresh;
//   if (IoError error = fresh.Create(folder, 0666)) return error;
//   ... fresh.Contents().Write(...) ...
//   if (IoError error = fresh.Finish(modified)) return error;
//   return fresh.GiveName(path);  // or Replace(path)
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/files/file.h"

// A file that gets its name only when it is complete. Until then it has none (O_TMPFILE) or, on volumes
// without that, a hidden one in the same folder. So when the program is killed, no half-written file has a
// user's name.
class NewFile {
 public:
  NewFile() = default;
  NewFile(const NewFile&) = delete;
  ~NewFile();  // without a name it is deleted
  // For a place in `folder`; `mode` less the umask.
  [[nodiscard]] IoError Create(std::string_view folder, std::uint32_t mode);
  File& Contents() { return file_; }
  // For calls that change rights and attributes, before Finish. It leads to this very file, also when
  // somebody has put a link in place of its hidden name.
  std::string Path() const { return file_.Reach(hidden_); }
  // Sets the time, after all else: some volumes change it when they close a file. Reports late write errors.
  [[nodiscard]] IoError Finish(FileTime modified);
  void Discard();                                         // deletes what was written so far
  [[nodiscard]] IoError GiveName(std::string_view path);  // io::kFileExists for an existing one
  // Takes the place of a file or link in one step, also of a write-protected one.
  [[nodiscard]] IoError Replace(std::string_view path);

 private:
  File file_;
  std::string folder_;
  std::string hidden_;  // its path while it has a hidden name
};

// A new file that nobody else can name or read (0600). Deleted with its owner unless Keep() hands it on.
class TempFile {
 public:
  TempFile() = default;
  TempFile(TempFile&& other) noexcept;
  TempFile& operator=(TempFile&& other) noexcept;
  ~TempFile();
  // In `folder`, or in the program's own temporary folder when that is empty.
  [[nodiscard]] IoError Create(std::string_view folder = {}, std::string_view extension = ".tmp");
  File& Contents() { return file_; }
  const std::string& Path() const { return path_; }
  std::string Keep();  // the path; the file stays

 private:
  File file_;
  std::string path_;
};

// Every entry that the program keeps for a while in a user's folder has one of these names: ".zv", the number
// of the process, "-" and another number. Copies and listings leave such entries out while their process
// runs.
std::string HiddenNameWith(std::uint64_t number);
std::string HiddenNameBeside(std::string_view path);  // the path of a free one in the same folder
bool IsOwnHiddenName(std::string_view name);          // of this process
// Whether it is such a name of an instance that still runs. What a crash has left is a file like any other.
bool IsHiddenNameInUse(std::string_view name);
