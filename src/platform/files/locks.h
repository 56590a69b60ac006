// Locks between operations and between running instances of the program. They exclude only each other: no
// other program knows them.
#pragma once

#include <string_view>

#include "platform/errors.h"

// For as long as it is held. `name` is any text, usually a path. The lock is a file of its own in the runtime
// folder, so the file that it is about can be renamed and replaced meanwhile.
class FileLock {
 public:
  enum class Kind { Shared, Exclusive };
  FileLock() = default;
  FileLock(FileLock&& other) noexcept;
  FileLock& operator=(FileLock&& other) noexcept;
  ~FileLock();
  // Waits up to `waitMs`; io::kInUse when somebody else holds it.
  [[nodiscard]] IoError Take(std::string_view name, Kind kind = Kind::Exclusive, int waitMs = 0);
  void Release();

 private:
  int fd_ = -1;
};

// For the moment between the last look at two entries and the deed: keeps all other operations of this user
// from replacing or deleting entries with these names. The names have no folder and no case, so it holds
// under every path to the entries. Each operation has its own.
//
//   error = lock.With(NameOf(source), NameOf(target), [&] {
//     return StillThere(target, seen) ? Replace(source, target) : io::kFileExists;
//   });
class NameLock {
 public:
  NameLock() = default;
  NameLock(const NameLock&) = delete;
  ~NameLock();

  // What `deed` returns, or io::kInUse when somebody keeps one of the names for seconds.
  template <class Deed>
  [[nodiscard]] IoError With(std::string_view name, std::string_view otherName, const Deed& deed) {
    const IoError error = Take(name, otherName) ? deed() : io::kInUse;
    Release();
    return error;
  }

 private:
  bool Take(std::string_view name, std::string_view otherName);
  void Release();
  int fd_ = -1;
};
