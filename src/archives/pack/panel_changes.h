// Changes of an archive that a panel or list asks for. They return when the change is made: the window's
// thread waits and keeps painting. Errors are told, and the panels read again.
#pragma once

#include <string>
#include <string_view>

#include "archives/table_of_contents.h"
#include "panels/model/file_item.h"
#include "panels/model/side.h"

namespace archives {

// Typed names count from the folder that the panel shows, or that holds the entry.
bool MakeDirInZip(Side side, std::string_view typed);
bool RenameInZip(Side side, const FileData& entry, std::string_view typed);
// After a rename from .zip to .exe: asks whether the archive shall unpack itself.
void OfferSelfExtractor(std::string_view oldPath, const std::string& newPath);
// Packs what a list file names into a ZIP archive. Relative names in it count from `folder`.
void PackFilesFromList(const std::string& listFile, const std::string& archive, const std::string& folder);

// The entry that a copy was taken from.
struct PackedOriginal {
  std::string archive;
  int type;
  FileData entry;
  std::string password;
  std::string version = {};  // VersionIn, when the copy was taken
  // Size, time and checksum of the entry; "" when it is not there.
  std::string VersionIn(const Contents& contents) const;
};
// Asks first when the entry has changed since: another copy of it may have been repacked meanwhile.
bool RepackEditedCopy(const std::string& copy, PackedOriginal& original);

}  // namespace archives
