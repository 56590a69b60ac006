// Copies one file or link. The engine (copy_engine.h) calls it for what cannot simply be renamed.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "fileops/copy_engine.h"
#include "platform/files.h"

// For a move it then deletes the source.
EntryResult CopyOneFile(Operation& operation, std::string_view source, std::string_view target);

// What a copy takes along beside its contents.
struct CopyStyle {
  bool access = false;  // owner, group, mode and access list; else the mode only, less the umask
  bool userAttributes = false;
  bool dropReadOnly = false;  // nothing on a disc has write bits
};
CopyStyle StyleOf(Operation& operation, std::uint64_t sourceVolume, std::string_view source);

// x:\nul, which swallows everything.
bool IsNullTarget(std::string_view path);

// A small file copied to a free name in one go, for several threads at once. It asks nothing: when anything
// is out of the ordinary, nothing has happened, `done` stays false, and CopyOneFile must do it.
struct SmallFile {
  std::string source, target;
  bool mayExist = false;    // the target's folder held files before
  bool sourceGoes = false;  // a move
  bool done = false;
  Entry from = {};                      // the source as it was copied
  std::uint64_t volume = 0, inode = 0;  // of the copy
};
void CopySmallFile(SmallFile& file, const CopyStyle& style);
bool MayCopySmallFiles(const Operation& operation);
// The copy is complete; what is left is to count it, and the source of a move. `writtenOut`: a removable
// volume has been brought up to date since.
CopyResult TakeOverCopy(Operation& operation, const SmallFile& file, bool writtenOut = false);

// Deletes the source of a move, unless it is no longer the file that was copied. `isLink`: a link, of which
// the copy has the contents.
CopyResult DeleteCopied(Operation& operation, std::string_view source, const Entry& copied,
                        bool isLink = false);
