// For platform/ only: what the host tells of a file, as an Entry.
#pragma once

#include <sys/stat.h>

#include "platform/files.h"

// All but the name, the link and the stored attributes.
void FillEntry(const struct stat& status, Entry& entry);
bool LacksWriteBits(const struct stat& status);  // of files only

// Hidden, system and archive have no place in the host's mode: they lie in one extended attribute, which is there
// only when it says something else than the default (archive for files, nothing for folders).
constexpr const char* kStoredAttributes = "user.zarvane.attributes";
constexpr std::uint8_t kStorable = attr::kHidden | attr::kSystem | attr::kArchive;
// The attribute's text, for example "hs"; false when the volume keeps no such attributes.
bool ReadStoredAttributes(const char* host, std::uint8_t& attributes);
