// What travels through the clipboard and in drags between programs, and its written form.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace shell {

struct Carried {
  std::vector<std::string> paths = {};
  bool cut = false;
  std::string url = {};  // ftp, http or https, in place of paths
  bool foreign = false;  // it names something that is no local file
  bool operator==(const Carried&) const = default;
};

// Other programs move what is dropped without a key when they take source and target for one volume. Files of
// a removable volume must not be moved so, whatever link or mount leads to them.
bool MayLieOnRemovable(const std::vector<std::string>& paths);

// file:// and the percent-encoded bytes of the host path, whatever their encoding.
std::string UriOf(const std::string& path);

// text/uri-list
std::string WriteUriList(const std::vector<std::string>& paths);
Carried ReadUriList(std::string_view text);

// x-special/gnome-copied-files: "copy" or "cut", then one URI in each line.
std::string WriteCopiedFiles(const Carried& files);
Carried ReadCopiedFiles(std::string_view text);

// text/plain, for terminals and editors: one host path in each line. A name that would not stay in its line
// is given as a URI.
std::string WritePlainPaths(const std::vector<std::string>& paths);

}  // namespace shell
