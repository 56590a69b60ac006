// The folder tree of a drive in a small text file, so that the drive is not scanned each time. Whatever
// makes, deletes or renames folders notes it, which touches no file, and brings the caches up to date at its
// end:
//
//   NoteCreatedDir("c:\\new");
//   UpdateTreeCaches();
//
// Notes belong to the calling thread.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Full paths.
void NoteCreatedDir(std::string_view path);
void NoteDeletedDir(std::string_view path);  // with all that was in it
void NoteRenamedDir(std::string_view from, std::string_view to);
// Writes the notes of this thread into the caches that exist.
void UpdateTreeCaches();

// The cache of the drive or share that holds `path`: the paths of its folders below the root ("sub\deeper"),
// each folder right before its subfolders. std::nullopt: there is no cache.
std::optional<std::vector<std::string>> LoadTreeCache(std::string_view path);
void SaveTreeCache(std::string_view path, const std::vector<std::string>& folders);
void DeleteTreeCache(std::string_view path);
// Grows with each change of a cache: a tree that was loaded at another number is to be loaded again.
unsigned TreeCacheVersion();
