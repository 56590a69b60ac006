// The folder tree of a drive, kept in a small text file so that the drive need not be scanned each time. Who
// makes, deletes or renames folders notes it here, at no cost; at the end of the operation the caches of the
// drives are brought up to date. Notes belong to the calling thread, so workers never disturb each other.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// With full paths.
void NoteCreatedDir(std::string_view path);
void NoteDeletedDir(std::string_view path);  // with all that was in it
void NoteRenamedDir(std::string_view from, std::string_view to);
// Writes what this thread has noted. A drive without a cache gets none.
void UpdateTreeCaches();

// The cache of the drive or share that holds `path`: the paths of its folders below the root ("sub\deeper"),
// each folder right before its subfolders. Nothing when there is no cache.
std::optional<std::vector<std::string>> LoadTreeCache(std::string_view path);
void SaveTreeCache(std::string_view path, const std::vector<std::string>& folders);
void DeleteTreeCache(std::string_view path);
// Counts the changes of caches: a tree that was shown at another number may be out of date.
unsigned TreeCacheVersion();
