// What the volume tells of a file or folder, and whether it is still the same at a second look. Everything in
// platform/files/ takes program paths (platform/paths.h), shows nothing and returns an IoError.
//
//   Entry seen;
//   if (IoError error = StatItself(path, seen)) return error;
//   ... ask the user, or work for long ...
//   if (StillThere(path, seen)) error = Remove(path);
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/errors.h"

// Nanoseconds since 1970, UTC. After the year 2261 and before 1678 it counts on in seconds: such dates keep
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
  FileTime changed = 0;  // ctime: the last change of contents, rights or names. No program can set it back
  std::uint32_t mode = 0;
  std::uint32_t hardLinks = 1;  // names of the file: while others remain, deleting one frees no space
  std::uint64_t volume = 0, inode = 0;
  bool IsFolder() const { return attr & attr::kFolder; }
  bool IsPlainFile() const { return (mode & 0170000) == 0100000; }  // no pipe, socket or device either
  // The attributes to give a copy. A listing also shows names with a leading dot as hidden, which a copy has
  // by its name.
  std::uint8_t OwnAttributes() const { return name.starts_with('.') ? attr & ~attr::kHidden : attr; }
};

// Whether both describe the same file with the same size and mtime.
inline bool Unchanged(const Entry& before, const Entry& now) {
  return before.volume == now.volume && before.inode == now.inode && before.size == now.size &&
         before.modified == now.modified;
}

// One name, without listing its folder. Follows a link for everything but `link`; volume and inode are those
// of the target. Read-only means a file without write bits. Unlike a listing it does not show names with a
// leading dot as hidden.
[[nodiscard]] IoError Stat(std::string_view path, Entry& entry);
// For the last look before something is deleted or replaced: describes a link itself, and has network volumes
// ask their server in place of the cache. Gives neither the name nor the stored attributes.
[[nodiscard]] IoError StatItself(std::string_view path, Entry& entry);

// What a second look finds where StatItself saw an entry before.
enum class SecondLook {
  Same,
  Touched,  // same size and mtime, but ctime differs: written to and dated back, protected, or made anew
  Changed,
  Gone,
};
SecondLook LookAgain(std::string_view path, const Entry& seen, Entry& now);
// Before a deed: the entry is there, and Same.
bool StillThere(std::string_view path, const Entry& seen);
// Before a file is replaced: true for Touched and Changed. One that is Gone is not in the way.
bool ChangedSince(std::string_view path, const Entry& seen);

bool SameFile(std::string_view a, std::string_view b);  // links followed; false if missing
// Whether both paths name one entry of one folder, also in two spellings where the volume ignores case. Hard
// links of one file are two entries. Links are not followed.
bool SameEntry(std::string_view a, std::string_view b);
bool OnSameMount(std::string_view a, std::string_view b);  // false also when the system does not tell
// A key for paths (of the program or the host): two that some volume takes for one have equal keys. Many
// volumes ignore case, FAT also dots at the end of a name, and a Mac's how an accent is stored.
std::string SpellingKey(std::string_view path);
