// The local side of a download, the same for every transport.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/file.h"

namespace remote {

// A private file stays private, a script can still be started, and a web server reads what it did.
void TakeOverAccess(const std::string& from, const Entry& old, const std::string& to);

// Keeps the file that a download replaces under another name: a.bak, a.ba0 and so on.
class DownloadBackup {
 public:
  [[nodiscard]] bool MoveAside(std::string_view path);  // true: the name is free now
  // Call it when the download has ended and its file is closed. After a complete one the backup is deleted,
  // after one that brought no data it gets its name back. Else both stay: the part can be resumed, and `kept`
  // gets the backup's name.
  void Finish(bool complete, std::vector<std::string>* kept = nullptr);

 private:
  std::string path_, backup_;
  Entry old_;
};

// Takes the bytes as they come. A resume begins some kilobytes before the end of what is there, compares
// them, and changes nothing until more has come than the file holds.
class DownloadFile {
 public:
  enum class Fault { None, Different, WriteError };
  static constexpr std::uint64_t kSmallestResumed = 8192;

  [[nodiscard]] IoError Create(std::string_view path, How how = How::CreateNew);
  // A smaller part is fetched again from its beginning, and compared all the same: it may be no part at all.
  // An empty one is no error, but stays closed.
  [[nodiscard]] IoError OpenForResume(std::string_view path);
  bool IsOpen() const { return file_.IsOpen(); }
  std::uint64_t Offset() const { return offset_; }  // where the server must begin
  std::uint64_t SizeBefore() const { return sizeBefore_; }

  [[nodiscard]] Fault Write(std::string_view bytes);
  [[nodiscard]] Fault Close();  // Different: less has come than the file held

 private:
  Fault Overlap(std::string_view bytes);
  File file_;
  std::uint64_t offset_ = 0, sizeBefore_ = 0;
  std::string expected_, overlap_;
  bool overlapping_ = false;
  std::int64_t writtenOutAt_ = 0;
};

}  // namespace remote
