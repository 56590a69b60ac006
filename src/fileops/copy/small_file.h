// Copies a small file to a free name in one go, for several threads at once. It asks nothing: when anything
// is out of the ordinary, nothing has happened, and CopyOneFile (copy_file.h) must do it.
//
//   CopySmallFile(file, target, style);                 // on any thread
//   if (file.done) TakeOverCopy(operation, file);       // on the operation's own
//   else CopyOneFile(operation, file.source, file.target);
#pragma once

#include <cstdint>
#include <string>

#include "fileops/copy/copy_properties.h"

constexpr std::uint64_t kSmallFile = 1 << 20;

// For reading a plain file, relative to its open folder and never through a link.
IoError OpenListed(File& file, const HeldPath& path, Entry& entry);

struct SmallFile {
  HeldPath source;
  std::string target;
  bool mayExist = false;    // the target's folder held files before
  bool sourceGoes = false;  // a move
  bool done = false;
  Entry from = {}, copy = {};  // the source as it was copied, and its copy
};
// Whether it may be tried at all. `entry` may come from a listing that shows no sizes.
bool MayCopySmallFile(const Operation& operation, const Entry& entry);
// `target` is that of the file, in the folder that was checked.
void CopySmallFile(SmallFile& file, const HeldPath& target, const CopyStyle& style);
// Counts and shows a file that is `done`, and notes the source of a move.
CopyResult TakeOverCopy(Operation& operation, const SmallFile& file);
