// For an archive the quick view shows the file that describes it: file_id.diz, a read-me, or another text.
#pragma once

#include <span>
#include <string>

#include "archives/archive_entry.h"
#include "panels/place_provider.h"

// Null: none of them describes the archive.
const archives::ArchiveEntry* ChooseDescription(std::span<const archives::ArchiveEntry> entries);

// In a worker. No files when that is no archive, or one without a description. Asks nothing.
LocalContents FetchDescription(const std::string& file, Progress& progress);
