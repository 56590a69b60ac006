// Private folders for copies of files that lie in archives, on servers and the like. Each use gets a fresh
// one, so that two files of one name never meet.
#pragma once

#include <string>
#include <string_view>
#include <utility>

std::string NewCopyFolder();  // "" when it cannot be made
// Removes a folder with all that it holds, also folders without write permission. It enters no link and no
// mount. What cannot be removed stays.
void WipeFolder(std::string_view folder);
// At the very end: for owners that will never be destroyed, such as workers that were left behind.
void WipeOwnedWorkFolders();

// Owns such a folder and wipes it on every way out, unless it is handed on.
class WorkFolder {
 public:
  WorkFolder() = default;  // owns none
  static WorkFolder Create();
  WorkFolder(WorkFolder&& other) noexcept : path_(std::exchange(other.path_, {})) {}
  WorkFolder& operator=(WorkFolder&& other) noexcept;
  ~WorkFolder();

  const std::string& Path() const { return path_; }  // without a final backslash; "": there is none
  std::string Keep();                                // the path; the folder stays

 private:
  explicit WorkFolder(std::string path) : path_(std::move(path)) {}
  std::string path_;
};
