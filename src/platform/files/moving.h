// What a move needs to be sure before its source goes: that source and target are two, that the copy is on
// the medium, and that no other operation is just replacing or deleting either of them.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/files.h"
#include "platform/files/open_folder.h"

// What a second look finds, after a question or long work, where StatItself saw an entry before. Touched: it
// looks the same, but was written to, protected, or made anew with the number of its predecessor.
enum class SecondLook { Same, Touched, Changed, Gone };
SecondLook LookAgain(std::string_view path, const Entry& seen, Entry& now);
// The last look before a deed: that entry is still there and untouched.
bool StillThere(std::string_view path, const Entry& seen);
// The same before a file is replaced, where nothing is in the way when it has gone.
bool ChangedSince(std::string_view path, const Entry& seen);
// False also when the system does not tell.
bool OnSameMount(std::string_view a, std::string_view b);

// Paths (of the program or the host) that name one entry on some volume have one key: many volumes ignore
// case, FAT the dots at the end of a name, and a Mac's how an accent is stored.
std::string SpellingKey(std::string_view path);

// The name of a file that this process keeps for a while beside the user's.
std::string HiddenNameWith(std::uint64_t number);
bool IsOwnHiddenName(std::string_view name);
// Whether it is such a name of an instance that still runs. What a crash has left is a file like any other.
bool IsHiddenNameInUse(std::string_view name);

// An empty hidden entry with a name that no other has. Wherever it shows, that is its folder.
class FolderMark {
 public:
  // A view may hold new files back for a while; a new folder it passes on at once.
  enum class Kind { File, Folder };
  explicit FolderMark(std::string_view folder, Kind kind = Kind::File);
  FolderMark(const FolderMark&) = delete;
  ~FolderMark();
  const std::string& Name() const { return name_; }  // "": it could not be made
  bool ShowsIn(std::string_view folder) const { return LookIn(folder) == 0; }
  bool IsMissingIn(std::string_view folder) const { return LookIn(folder) == io::kNotFound; }
  // For a Kind::Folder, where both paths may remember their listings: it is made there too, taken away here,
  // and then missed there. That ends the mark. Nothing: it is not clear.
  std::optional<bool> GoesAlsoFrom(std::string_view folder);

 private:
  IoError LookIn(std::string_view folder) const;

  const Kind kind_;
  std::string name_;
  HeldPath path_;
};

// Files and folders that were written to one volume, and may not be on its medium yet.
class Unflushed {
 public:
  Unflushed() = default;
  Unflushed(const Unflushed&) = delete;
  ~Unflushed();
  void Add(std::string_view path);
  // All of them, with their names. What is gone meanwhile is no error.
  [[nodiscard]] IoError Flush();

 private:
  std::vector<std::string> hosts_;
  int volume_ = -1;  // opened early: only then the system tells it of every write error
};

// Excludes the other operations of this user, also those of other instances, for the moment between the last
// look at two entries and the deed. It goes by the entries' names alone, whatever their case and folder, so
// it holds under every path to them. Each operation has its own.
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

// A second name for a file; io::kFileExists when it is taken.
[[nodiscard]] IoError MakeHardLink(std::string_view file, std::string_view path);
