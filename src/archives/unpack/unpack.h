// Unpacking and testing: one request, filled before the work starts, and one result. All of it runs in a
// worker. Questions and errors go through the operation's host, and its flags (overwrite::kAll, kReadOnly,
// kHidden ...) say what is not asked. Whoever made the operation calls its Finish.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "archives/table_of_contents.h"
#include "fileops/job/entry_states.h"
#include "fileops/job/operation.h"
#include "foundation/files/entry_target.h"
#include "foundation/files/work_folder.h"

namespace archives {

struct UnpackRequest {
  std::string archive;
  int type = kNoArchive;               // used when neither contents nor extension tell the type
  std::vector<FileData> entries = {};  // UnpackFiles: as a panel lists them; folders with all that they hold
  std::string mask = "*.*";            // UnpackArchive: for the last part of each name
  std::string shownFolder = {};        // in the archive; cut from the names that lie in it
  std::optional<std::string> target = {};  // a full path; none: the entries are tested
  std::string options = {};                // typed behind the target, for an outside packer
  bool withPaths = true;
  bool mayRename = true;      // the overwrite question offers it
  bool linksAsFiles = false;  // for viewing: a link becomes a copy of its file, or a line with its text
  std::string password = {};  // none: it is asked for when one is needed

  std::string_view NameInTarget(std::string_view entry) const;
};

struct UnpackedEntry {
  enum State { Written, Skipped, Failed };  // Written: also a test that passed
  std::string name;                         // in the archive
  std::string path;                         // where it was written
  State state = Failed;
  bool folder = false;
};

struct UnpackResult {
  // Done: nothing failed, but entries may have been skipped. The user knows of the other two.
  enum Outcome { Done, Failed, Cancelled } outcome = Failed;
  std::vector<UnpackedEntry> entries = {};  // all that were reached; an outside packer tells none
  std::string password = {};                // the one that was used, for repacking
  Contents contents = {};                   // what the archive held at that time
};

// `states` has one state for each of request.entries: Done when all of it was written.
UnpackResult UnpackFiles(const UnpackRequest& request, Operation& operation, EntryStates* states = nullptr);
// Several archives of one command share their `targets`, so that none writes through a link of another.
UnpackResult UnpackArchive(const UnpackRequest& request, Operation& operation,
                           EntryTargets* targets = nullptr);

// One file under its own name in a fresh work folder. Asks and tells nothing.
struct ExtractedFile {
  Result result = Result::CannotRead;
  std::string path = {};
  WorkFolder folder = {};
};
ExtractedFile ExtractArchiveFileToTemp(std::string_view archive, std::string_view name, std::int64_t locator,
                                       Progress& progress);

// What the user typed as the target, without options, as a full path. Relative ones count from the folder
// that holds the archive, and "" and ".." mean that folder.
std::string NormaliseUnpackTarget(std::string_view typed, std::string_view archiveFolder);

}  // namespace archives
