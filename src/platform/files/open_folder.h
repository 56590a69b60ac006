// Folders that are held open. Between a look and a deed, somebody can replace any folder on the path by a
// link to another one. What is done relative to an open folder (openat, unlinkat ...) stays in that folder,
// at any depth.
//
//   const HeldPath file(path);      // or TreeStep::Held()
//   ... look, ask the user ...
//   if (file.InPlace()) error = Remove(file.Reach());
#pragma once

#include <atomic>
#include <concepts>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/files/file.h"

class HeldPath;

class OpenFolder {
 public:
  OpenFolder() = default;  // not open: nothing is found in it
  OpenFolder(const OpenFolder&) = delete;
  ~OpenFolder();

  // Works also without the right to read the folder (O_PATH). A link is refused (io::kNoPath), unless
  // `throughLink`.
  [[nodiscard]] IoError Open(const HeldPath& folder, bool throughLink = false);
  // The folder above `child`, as long as that is still the one that `known` was seen of.
  [[nodiscard]] IoError OpenAbove(const OpenFolder& child, const Entry& known);
  bool IsOpen() const { return fd_ >= 0; }

  // A program path that leads into this very folder for as long as it is open ("c:\proc\self\fd\7"). For
  // calls of platform/, never to be shown.
  std::string Reach(std::string_view name = {}) const;
  [[nodiscard]] IoError Stat(Entry& entry) const;  // name stays as it is; the mode is that before Unlock
  bool IsAt(std::string_view path) const;          // the path still leads here
  bool IsMounted() const;                          // another volume is mounted on it
  std::string RealPath() const;                    // where it is now, as a program path without links

  // Gives the owner all rights, so that he can empty it. The mode is put back when the folder is closed.
  void Unlock();
  bool IsUnlocked() const { return lockedMode_.has_value(); }

  [[nodiscard]] IoError Remove(std::string_view name) const;  // a file or link, also a protected one
  // For calls that follow links (attributes, mode, time): `change` gets a path to the very file or folder
  // that bears the name. Of a link it is not called.
  void WithEntry(std::string_view name, const std::function<void(std::string_view path)>& change) const;

 private:
  friend class DirReader;
  friend class File;
  bool IsFuse() const;

  int fd_ = -1;
  mutable std::atomic<int> fuse_ = -1;  // not yet asked
  mutable std::atomic<std::int64_t> viewAnswerEndsMs_ = 0;
  std::string path_;
  std::optional<std::uint32_t> lockedMode_;
};

// The path of an entry together with its folder, which is held open.
class HeldPath {
 public:
  HeldPath() = default;
  // Opens the folder now. A root has none; there, and where it cannot be opened, Reach is the path itself.
  template <std::convertible_to<std::string_view> Text>
  HeldPath(const Text& path) : path_(path) {
    Hold();
  }
  // `path` ends in a name that lies in `folder`.
  HeldPath(std::string path, std::shared_ptr<const OpenFolder> folder);

  const std::string& Path() const { return path_; }  // for the eye
  std::string Reach() const;                         // for the platform's calls
  const std::shared_ptr<const OpenFolder>& Folder() const { return folder_; }
  const std::string& Name() const { return name_; }  // in that folder
  // False once the folder was moved away: whoever did that does not expect it to be worked on any more.
  bool InPlace() const;

 private:
  void Hold();

  std::string path_, name_;
  std::shared_ptr<const OpenFolder> folder_;
};
