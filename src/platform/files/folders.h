// Lists, makes and removes folders.
//
//   DirReader reader;
//   IoError error = reader.Open(folder);
//   for (Entry entry; !error && !(error = reader.Next(entry));) ...
//   if (error != io::kNoMoreFiles) ...  // the listing is not complete
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/files/entry.h"

class OpenFolder;

// Gives "." and ".." first (not in a drive root), then all names in byte order. Names with a leading dot come
// as hidden, pipes, sockets and devices as system files.
class DirReader {
 public:
  DirReader();
  DirReader(DirReader&&) noexcept;
  DirReader& operator=(DirReader&&) noexcept;
  ~DirReader();
  // With `namesOnly` entries have just name, folder and link. That is much faster, since no file is asked for
  // its size and date.
  [[nodiscard]] IoError Open(std::string_view folder, bool namesOnly = false);
  [[nodiscard]] IoError Open(const OpenFolder& folder, bool namesOnly = false);
  std::size_t Count() const;  // of entries to come, a few more at most: for reserving space
  // io::kNoMoreFiles: complete. Any other error: the listing is not complete.
  [[nodiscard]] IoError Next(Entry& entry);

 private:
  struct State;
  std::unique_ptr<State> state_;
};

// One level, with `mode` less the umask; io::kAlreadyExists when the name exists.
[[nodiscard]] IoError MakeDir(std::string_view path, std::uint32_t mode = 0777);
[[nodiscard]] IoError RemoveDir(std::string_view path);  // empty folders; on a link it removes the link
// Stops at the first subfolder; links to folders count. True for a network mount, without looking: that could
// take long.
bool HasSubDirs(std::string_view folder);
// Whether `path` is `folder` or lies below it, by device and inode of its parents. A missing `path` counts by
// its nearest existing parent.
bool IsInside(std::string_view path, std::string_view folder);
// Whether another volume is mounted on this folder.
bool IsMounted(std::string_view path);
// The name as it stands in the folder: exactly so when it is there, else one that differs in case only.
std::optional<std::string> FindName(std::string_view folder, std::string_view name);
