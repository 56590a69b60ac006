// The files that go into an archive: finding them, opening them, and deleting them after a move.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "archives/pack/pack_error.h"
#include "archives/pack/pack_output.h"
#include "fileops/job/operation.h"

namespace archives {

constexpr std::uint64_t kFileSizeLimit = 0x7FFFFFFF;  // ZIP and TAR take smaller files only

struct Source {
  std::string path;
  std::string name;  // in the archive; "" for a folder that is not stored
  Entry entry;       // of a link its own; of a file as it was when it was opened
  std::string link = {};
  std::pair<std::uint64_t, std::uint64_t> foundIn = {};  // volume and inode of its folder
  bool packed = false;                                   // the archive holds it

  bool IsFolder() const { return entry.IsFolder() && !entry.link; }
  std::int64_t Size() const { return entry.IsPlainFile() ? entry.size : 0; }
  std::uint32_t Mode() const;  // with the bits for the kind of file
  // Opens the file that was found, or a newer one of the same name in the same folder. Never another one that
  // the path leads to because a folder became a link.
  [[nodiscard]] IoError Open(File& file, Entry& opened) const;
};

// The entries of the request, each folder followed by what lies in it, but never the archive itself. Enters
// no link. Asks about what cannot be listed.
[[nodiscard]] PackError FindSources(const PackRequest& request, Operation& operation,
                                    std::vector<Source>& sources);
// For plug-ins and programs, which open the files themselves: also asks about pipes, sockets and devices.
[[nodiscard]] PackError FindSourcesForOthers(const PackRequest& request, Operation& operation,
                                             std::vector<Source>& sources);
// What their names count from: the request's folder when all lie in it, else the host's root.
std::string CommonFolder(const PackRequest& request, const std::vector<Source>& sources);
std::string NameBelow(std::string_view commonFolder, const Source& source);

// Asks when it fails: kSkipped or kAborted.
[[nodiscard]] PackError OpenSource(Source& source, Operation& operation, File& file);
// Gives up to `most` bytes to `take`, in pieces.
[[nodiscard]] PackError ReadSource(const File& file, std::uint64_t most, PackMeter& meter,
                                   const std::function<PackError(std::string_view)>& take);
// The new archive, as it was when it was in place. The sources of a move are deleted only while it is there.
struct PlacedArchive {
  PlacedArchive() = default;
  explicit PlacedArchive(std::string_view archive);  // notes its present state
  bool StillThere(Operation& operation) const;

  std::string path;  // behind links
  Entry entry;
};
// After a move: deletes the sources that were packed and have not changed since, and folders that have become
// empty. Stops when the archive is gone or was replaced.
[[nodiscard]] PackError DeleteSources(const std::vector<Source>& sources, const PlacedArchive& archive,
                                      Operation& operation);
void RemoveEmptiedFolders(const std::vector<Source>& sources);

// As a name in an archive: backslashes between the parts, and no root, no "." and no "..".
std::string ResolveInnerName(std::string_view path);
std::string HostName(std::string_view innerName);  // in the host's bytes, with "/"

}  // namespace archives
