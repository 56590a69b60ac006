// An open file, to read and write.
//
//   File file;
//   if (IoError error = file.Open(path, Access::Read)) return error;
//   error = file.Read(buffer, sizeof buffer, done);
//
// A file that must be complete or absent is written as a NewFile (platform/files/new_file.h).
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/files/entry.h"

class OpenFolder;

enum class Access { Read, Write, Both };
enum class How {
  Existing,
  CreateNew,     // io::kFileExists for an existing name
  CreateAlways,  // empties an existing file
};

class File {
 public:
  File() = default;
  File(File&& other) noexcept;
  File& operator=(File&& other) noexcept;
  ~File();

  // Refuses pipes, sockets, devices and, for writing, files without write bits (io::kDenied). New files get
  // `mode` less the umask.
  [[nodiscard]] IoError Open(std::string_view path, Access access, How how = How::Existing,
                             std::uint32_t mode = 0666);
  // For reading what a listing has just shown as an ordinary file: fewer system calls, and never through a
  // link.
  [[nodiscard]] IoError OpenListed(std::string_view path, Entry& entry);
  [[nodiscard]] IoError OpenListed(const std::string& name, const OpenFolder& folder, Entry& entry);
  bool IsOpen() const { return fd_ >= 0; }
  // A path that leads to this very file, for calls that take one, whatever has happened to its name. Without
  // /proc it is `path`.
  std::string Reach(std::string_view path) const;
  // Less than `count` only at the end of the file or with an error.
  [[nodiscard]] IoError Read(void* to, std::size_t count, std::size_t& done);
  [[nodiscard]] IoError Write(const void* from, std::size_t count);  // all of it, or an error
  [[nodiscard]] IoError ReadAt(std::uint64_t position, void* to, std::size_t count, std::size_t& done) const;
  [[nodiscard]] IoError Seek(std::uint64_t position);
  std::uint64_t Position() const;
  std::uint64_t Size() const;
  // The size when the file was opened, without a system call. Files in /proc and /sys say 0.
  std::uint64_t OpenedSize() const { return openedSize_; }
  [[nodiscard]] IoError SetSize(std::uint64_t size);
  void WriteOnlyAtEnd();  // O_APPEND: every write goes to the end, also when others have moved it
  [[nodiscard]] IoError Reserve(std::uint64_t bytes);  // allocates the space, leaves the length alone
  [[nodiscard]] IoError Stat(Entry& entry) const;      // of the open file; `name` stays as it is
  // Whether CopyUserAttributes may have something to copy. True without certainty.
  bool HasUserAttributes() const;
  bool IsBeingWritten() const;  // of a file opened with Access::Read: somebody else has it open for writing
  [[nodiscard]] IoError SetTime(FileTime modified);
  [[nodiscard]] IoError Flush();  // on the medium when this returns
  // For long writes, called now and then: begins to flush what was written since the last call, and waits for
  // what that one began. So little is left for Flush at the end.
  [[nodiscard]] IoError WriteOut();
  [[nodiscard]] IoError Close();  // reports errors of earlier writes

 private:
  friend IoError CopyRange(File& from, File& to, std::uint64_t most, std::uint64_t& done);
  friend class TempFile;
  friend class NewFile;
  IoError OpenListed(int folder, const std::string& host, Entry& entry);
  int fd_ = -1;
  bool null_ = false;  // x:\nul: reads nothing, swallows everything
  std::uint64_t reserved_ = 0;
  std::uint64_t openedSize_ = 0;
  std::uint64_t settled_ = 0, begun_ = 0;  // WriteOut: flushed up to here, being flushed up to there
};

// Copies up to `most` bytes from one position to the other, in the quickest way that the volumes have (shared
// blocks, inside the kernel, through memory). done = 0 without an error is the end of the source.
[[nodiscard]] IoError CopyRange(File& from, File& to, std::uint64_t most, std::uint64_t& done);
