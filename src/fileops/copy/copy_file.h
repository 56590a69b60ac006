// Copies one file or link. The engine (copy_engine.h) calls it for what cannot simply be renamed.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "fileops/copy/copy_engine.h"
#include "fileops/copy/target_place.h"
#include "platform/files/files.h"

// The source of a move is left to Operation::moved.
EntryResult CopyOneFile(Operation& operation, const HeldPath& source, std::string_view target);

// For links of both kinds: `make` makes one under a free name.
IoError PutLink(Operation& operation, const HeldPath& target, const TargetPlace& place,
                const std::function<IoError(std::string_view path)>& make);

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
  HeldPath source;
  std::string target;
  bool mayExist = false;    // the target's folder held files before
  bool sourceGoes = false;  // a move
  bool done = false;
  Entry from = {}, copy = {};  // the source as it was copied, and its copy
};
// `target` is that of the file, in the folder that was checked.
void CopySmallFile(SmallFile& file, const HeldPath& target, const CopyStyle& style);
bool MayCopySmallFile(const Operation& operation, const Entry& entry);
// The copy is complete; what is left is to count it, and the source of a move.
CopyResult TakeOverCopy(Operation& operation, const SmallFile& file);
// The source has been saved since: a new copy takes the place of the first.
CopyResult CopyAgain(Operation& operation, const SmallFile& file);
