// The text that names an archive to pack into: zip:"c:\my files\a.zip/inner" -options
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "archives/pack/pack_request.h"

namespace archives {

std::string GetPackerPrefix(int packer);       // without the colon
int ParsePackerPrefix(std::string_view text);  // 0: it has no known one
std::string GetPackerExtension(int packer);    // of new archives, without the first dot
// The extension of an archive that bears the name of a file: in capitals when that name is.
std::string InCaseOf(std::string_view name, std::string_view extension);

struct ArchiveProposal {
  std::string name;
  std::string fileExtension;  // of the one file that it is named after, with its dot
};
// After the one entry, else after `folder`.
ArchiveProposal MakeDefaultArchiveName(std::span<const FileData> entries, std::string_view folder,
                                       int packer);

// The functions below look at the disk; relative paths count from `folder`.

// Cuts what was typed behind a path off it, and its quotes.
std::string SplitPackerOptions(std::string& text, std::string_view folder);

struct PackTarget {
  std::string folder;  // a full path with a final backslash; "" when only a name was typed
  std::string name;    // a mask, for separate archives
  std::string innerFolder, options;
};
PackTarget ParsePackTarget(std::string_view textBehindPrefix, std::string_view folder);

// A request that packs one entry of `all` into an archive of its own, named by the mask.
PackRequest SeparateRequest(const PackRequest& all, const FileData& entry, const PackTarget& target);

}  // namespace archives
