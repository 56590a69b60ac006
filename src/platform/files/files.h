// Files by program path: look, open, read, write, rename, replace, delete. Nothing here shows anything; every
// outcome is the IoError that a call returns.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/errors.h"

class OpenFolder;

// Nanoseconds since 1970, UTC. After the year 2261 and before 1678 it goes on in seconds: such dates keep
// their order and are copied right.
using FileTime = std::int64_t;

namespace attr {
constexpr std::uint8_t kReadOnly = 1, kHidden = 2, kSystem = 4, kLabel = 8, kFolder = 0x10, kArchive = 0x20;
}

struct Entry {
  std::string name;
  std::uint8_t attr = 0;
  bool link = false;                      // a link to a folder has kFolder too; a dangling link is a file
  std::uint64_t size = 0, allocated = 0;  // size is 0 for folders
  FileTime modified = 0, accessed = 0;
  FileTime touched = 0;  // the last change of any kind: no program can set it back
  std::uint32_t mode = 0;
  std::uint32_t names = 1;  // hard links: with one of several gone, its contents still take their space
  std::uint64_t volume = 0, inode = 0;
  bool IsFolder() const { return attr & attr::kFolder; }
  bool IsPlainFile() const { return (mode & 0170000) == 0100000; }  // no pipe, socket or device either
  // What SetAttributes gives a copy: a listing also shows names with a leading dot as hidden.
  std::uint8_t OwnAttributes() const { return name.starts_with('.') ? attr & ~attr::kHidden : attr; }
};

// Whether two looks saw the same file in the same state. Ask right before a file is deleted or replaced on
// the strength of an earlier look.
inline bool Unchanged(const Entry& before, const Entry& now) {
  return before.volume == now.volume && before.inode == now.inode && before.size == now.size &&
         before.modified == now.modified;
}

// One name, no listing. Follows a link for everything but `link`; volume and inode are those of the target.
// Read-only is a file without write bits. Unlike a listing it does not show names with a leading dot as
// hidden.
[[nodiscard]] IoError Stat(std::string_view path, Entry& entry);
// The last look before a deed: at a link itself, past all caches, without name and stored attributes.
[[nodiscard]] IoError StatItself(std::string_view path, Entry& entry);
bool SameFile(std::string_view a, std::string_view b);  // links followed; false if missing
// One name in one folder, also in two spellings where the volume ignores case. Links are not followed.
bool SameEntry(std::string_view a, std::string_view b);

enum class Access { Read, Write, Both };
enum class How { Existing, CreateNew, CreateAlways };  // CreateNew answers io::kFileExists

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
  // For reading what a listing has just shown as an ordinary file: fewer looks, and never through a link.
  [[nodiscard]] IoError OpenListed(std::string_view path, Entry& entry);
  [[nodiscard]] IoError OpenListed(const std::string& name, const OpenFolder& folder, Entry& entry);
  bool IsOpen() const { return fd_ >= 0; }
  // For calls that take a path: it leads to this very file. `path` stands in where the system has no such
  // way.
  std::string Reach(std::string_view path) const;
  // Less than `count` only at the end of the file or with an error.
  [[nodiscard]] IoError Read(void* to, std::size_t count, std::size_t& done);
  [[nodiscard]] IoError Write(const void* from, std::size_t count);  // all of it, or an error
  [[nodiscard]] IoError ReadAt(std::uint64_t position, void* to, std::size_t count, std::size_t& done) const;
  [[nodiscard]] IoError Seek(std::uint64_t position);
  std::uint64_t Position() const;
  std::uint64_t Size() const;
  // As it was when the file was opened, without asking again. Files made by the system on the fly say 0.
  std::uint64_t OpenedSize() const { return openedSize_; }
  [[nodiscard]] IoError SetSize(std::uint64_t size);
  void WriteOnlyAtEnd();  // from now on, wherever others have moved the end by then
  [[nodiscard]] IoError Reserve(std::uint64_t bytes);  // keeps space, leaves the length alone
  [[nodiscard]] IoError Look(Entry& entry) const;      // Stat of the open file; name stays as it is
  bool HasUserAttributes() const;  // perhaps others; false: CopyUserAttributes would do nothing
  [[nodiscard]] IoError SetTime(FileTime modified);
  [[nodiscard]] IoError Flush();  // on the medium when this returns
  // Begins to bring on the medium what was written since the last call, and waits for what that one began: so
  // never much is left for the end.
  [[nodiscard]] IoError WriteOut();
  [[nodiscard]] IoError Close();  // reports late write errors

 private:
  friend IoError CopyRange(File& from, File& to, std::uint64_t most, std::uint64_t& done);
  friend class TempFile;
  friend class NewFile;
  IoError OpenListed(int folder, const std::string& host, Entry& entry);
  int fd_ = -1;
  bool null_ = false;  // x:\nul: reads nothing, swallows everything
  std::uint64_t reserved_ = 0;
  std::uint64_t openedSize_ = 0;
  std::uint64_t settled_ = 0, begun_ = 0;  // WriteOut: on the medium up to here, on its way up to there
};

// Copies up to `most` bytes from one position to the other, by the shortest way the volumes know (shared
// blocks, inside the system). done = 0 without an error is the end of the source.
[[nodiscard]] IoError CopyRange(File& from, File& to, std::uint64_t most, std::uint64_t& done);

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

// A file that gets its name only when it is complete. Until then it has none or, on volumes that cannot do
// that, a hidden one beside its place: whatever ends the program before, nothing half-written bears a name
// that counts.
class NewFile {
 public:
  NewFile() = default;
  NewFile(const NewFile&) = delete;
  ~NewFile();  // without a name it is gone
  // For a place in `folder`; `mode` less the umask.
  [[nodiscard]] IoError Create(std::string_view folder, std::uint32_t mode);
  File& Contents() { return file_; }
  // For calls that change rights and attributes, before Finish. It leads to this very file, also when
  // somebody has put a link in place of its hidden name.
  std::string Path() const { return file_.Reach(hidden_); }
  // After all else: tells late write errors. Some volumes change the time when they close a file, so it comes
  // last.
  [[nodiscard]] IoError Finish(FileTime modified);
  void Discard();                                         // what was written so far
  [[nodiscard]] IoError GiveName(std::string_view path);  // io::kFileExists for an existing one
  // Takes the place of a file or link, also a protected one.
  [[nodiscard]] IoError Replace(std::string_view path);

 private:
  File file_;
  std::string folder_;
  std::string hidden_;  // its path while it has a hidden name
};
// A free name beside `path`, short and hidden, for what takes its place later.
std::string HiddenNameBeside(std::string_view path);

[[nodiscard]] IoError ReadContents(std::string_view path, std::string& bytes);
// Written beside and renamed, so the old file is whole until the new one is. Keeps mode and owner; a link
// keeps pointing where it does. A new file gets `modeIfNew` less the umask.
[[nodiscard]] IoError ReplaceContents(std::string_view path, std::string_view bytes,
                                      std::uint32_t modeIfNew = 0666);

// Never replaces (io::kAlreadyExists), never copies (io::kOtherVolume).
[[nodiscard]] IoError Rename(std::string_view from, std::string_view to);
// Takes the place of `to` in one step; a folder is never replaced (io::kDenied).
[[nodiscard]] IoError Replace(std::string_view from, std::string_view to, bool evenReadOnly = false);
[[nodiscard]] IoError Remove(std::string_view path,
                             bool evenReadOnly = false);  // a link itself, never its target
[[nodiscard]] IoError SetAttributes(std::string_view path, std::uint8_t attr);  // folders too
[[nodiscard]] IoError SetTime(std::string_view path, FileTime modified);        // folders too

// The link's text, unchanged; io::kFileExists if `to` exists.
[[nodiscard]] IoError CopyLink(std::string_view from, std::string_view to);
// Mode, owner, group and access list. Without the right to set the owner the rest is copied, but not the
// set-user and set-group bits.
[[nodiscard]] IoError CopyAccess(std::string_view from, std::string_view to);
[[nodiscard]] IoError CopyOwner(std::string_view from, std::string_view to);  // and group, as far as allowed
[[nodiscard]] IoError SetMode(std::string_view path, std::uint32_t mode);
[[nodiscard]] IoError CopyUserAttributes(std::string_view from,
                                         std::string_view to);  // without the program's own one
bool CanCreateIn(std::string_view folder);

// Between operations and running instances. Not for files that others read: the lock is a file of its own.
class FileLock {
 public:
  enum class Kind { Shared, Exclusive };
  FileLock() = default;
  FileLock(FileLock&& other) noexcept;
  FileLock& operator=(FileLock&& other) noexcept;
  ~FileLock();
  // Waits up to `waitMs`; io::kInUse when somebody else holds it. `name` is any text, usually a path.
  [[nodiscard]] IoError Take(std::string_view name, Kind kind = Kind::Exclusive, int waitMs = 0);
  void Release();

 private:
  int fd_ = -1;
};
