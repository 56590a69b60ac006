// Copies of files from archives or connections that are open in other programs. Whoever makes such a copy
// says how it is written back. When it has changed and its program has ended, the user is asked whether to do
// so.
//
// Many programs hand a file to a window that is open already and end at once. Nobody can tell then when the
// user is done: the copy stays until our program ends, and each change is offered once it has rested a while.
//
// All of this belongs to the window's thread.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "foundation/files/work_folder.h"
#include "foundation/work/operation_host.h"
#include "platform/files/entry.h"
#include "platform/process/programs.h"

// Programs can set back the date of what they have changed, but not `touched`. That also changes with rights
// and names, so then the checksum decides. Without one the copy counts as changed.
struct CopyStamp {
  FileTime modified = 0;
  std::uint64_t size = 0;
  bool exists = false;
  FileTime touched = 0;                     // ctime; 0: not known
  std::optional<std::uint32_t> sum = {};    // not of large files
  bool operator==(const CopyStamp&) const;  // the same contents and date
};
// Reads the contents only if the file was touched since `last`.
CopyStamp StampOfCopy(const std::string& path, const CopyStamp& last = {});

// Make it before the program starts: a quick one has changed the file before it is watched.
struct EditedCopy {
  std::string path;                   // in a folder from NewCopyFolder()
  Process program = {};               // that shows it
  std::function<bool()> inUse = {};   // in place of a program: a panel or window shows the copy
  std::function<bool()> wanted = {};  // nobody shows it, but it must stay; its changes are offered meanwhile
  bool scratch = false;               // made for the program alone: its changes are nobody's
  // "The file a.txt has changed. Do you want to repack it into c:\a.zip?" Without one writeBack asks itself.
  std::string question = {};
  std::function<bool(const std::string& path)> writeBack = {};  // true: the copy is no longer needed
  std::function<void()> done = {};                              // when it is no longer watched
  CopyStamp made = StampOfCopy(path);
};

void WatchEditedCopy(EditedCopy copy);
struct CopiesLeft {
  bool some = false;      // are still watched
  bool finished = false;  // at least one is not any more: panels may show something new
};
// To be called about once a second, but not while a dialog is open. Asks one question at most.
CopiesLeft CheckEditedCopies(OperationHost& host);
bool EditedCopiesInUse();                     // by a program that still runs
void OfferEditedCopies(OperationHost& host);  // before the program ends: every changed copy, without waiting
void EndEditedCopies();                       // when it ends: deletes the copies that nobody needs
// Before a run makes copies of its own, and while no other one is there: removes the copies of earlier runs
// that nobody has changed and that no program works with. A window that still shows such a copy can save it
// all the same: its folder and its line in the list stay for a month, and until the machine was restarted.
void WipeUnchangedCopies();
// Names the copies of earlier runs, killed ones too, whose changes nobody could be asked about. Each once.
void TellOfLeftCopies(OperationHost& host);
// A copy that is watched, may still be changed by its program, or was kept for the user.
bool MayHoldEditedCopy(const std::string& folder);
// True: there was no list yet. Older versions have told their users of copies that no list names, so all
// folders that are present then are kept for good.
bool BeginListOfCopies(const std::vector<std::string>& present);
void OnEditedCopy(std::function<void()> watch);  // called when there is something to check again
