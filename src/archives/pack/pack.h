// Every change of an archive enters here, in a worker. Questions and errors go through the operation's host,
// and its flags (overwrite::kAll ...) say what is not asked. Whoever made the operation calls its Finish.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "archives/pack/held_archive.h"
#include "archives/pack/pack_request.h"
#include "archives/table_of_contents.h"
#include "fileops/job/operation.h"

namespace archives {

// Chooses the writer, plug-in or program, and holds the archive's lock until that one has ended.
PackOutcome PackFiles(const PackRequest& request, Operation& operation);

// Whether the packer can do what is asked, to this archive. May load a plug-in.
bool CheckPackerCapabilities(const PackRequest& request);
// "Function not supported!", or why the packer's plug-in does not load.
void TellNotSupported(OperationHost& host, int packer);
bool HoldsOneFile(int type);                // adding a file to such an archive replaces what it held
bool Encrypts(const PackRequest& request);  // only the built-in ZIP writer does

// Puts an edited copy back in the place of the entry that it came from. `password` is that entry's. A
// symbolic link stays, and the file that it leads to is replaced.
PackOutcome RepackIntoArchive(std::string_view copy, HeldArchive& archive, const FileData& entry,
                              const std::string& password, Operation& operation);

// Where an edited copy of a symbolic or hard link goes. Null: it leads to no file of the archive.
const ArchiveEntry* FileBehindLink(std::string_view archive, const TableOfContents& contents,
                                   const ArchiveEntry& link, const std::string& password);

// What the lines of a list file name: paths or patterns, relative ones counted from `folder`.
std::vector<FileData> EntriesOfListFile(std::string_view listFile, std::string_view folder);

}  // namespace archives
