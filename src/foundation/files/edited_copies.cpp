#include "foundation/files/edited_copies.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <sstream>
#include <utility>
#include <vector>

#include "foundation/files/checksums.h"
#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/messages.h"
#include "platform/clock.h"
#include "platform/files/changing.h"
#include "platform/files/contents.h"
#include "platform/files/folders.h"
#include "platform/files/locks.h"
#include "platform/ini_file.h"
#include "platform/paths.h"
#include "platform/process/folder_use.h"

namespace {

constexpr int kHandsOnWithin = 4000;  // a program that ends so soon has given the file to another one
constexpr int kRest = 2000;           // a changed file is complete when it has not changed for so long
// The section that lists copies with changes that nobody has been asked about, as
// "modified size noted touched sum|path"; but for `noted` these are the stamp of the unchanged copy. After a
// crash the next run names them. The run that still watches a copy holds the lock named by this section and
// the path. Once the user has been told where a copy is kept, "told|folder" stands there, and the program
// never deletes that folder.
constexpr char kLeftSection[] = "LeftCopies", kTold[] = "told";

// The list lies beside the copies, because runs with other settings files share their folder.
std::string ListFile() {
  return KnownDir(Known::Temporary) + "\\zarvane-copies.ini";
}

// A copy is listed by its path below that folder, which another run may reach by another path: through a link
// to the user's home, for example.
std::string ListedPath(const std::string& path) {
  const std::string top = KnownDir(Known::Temporary) + '\\';
  return path.starts_with(top) ? path.substr(top.size()) : path;
}

std::string PathOfListed(const std::string& listed) {
  return HasDrive(listed) ? listed : KnownDir(Known::Temporary) + '\\' + listed;
}

struct Listed {
  std::string path;
  bool told = false;
  CopyStamp stamp = {.exists = true};
  std::int64_t noted = 0;  // seconds since 1970. Older versions wrote neither this nor what follows it
};

Listed FromLine(const std::string& line) {
  const std::size_t cut = line.find('|');
  Listed listed{.path = PathOfListed(line.substr(cut + 1)), .told = line.starts_with(kTold)};
  CopyStamp& stamp = listed.stamp;
  std::istringstream words(line.substr(0, cut));
  words >> stamp.modified >> stamp.size >> listed.noted >> stamp.touched;
  if (std::uint32_t sum = 0; words >> sum) stamp.sum = sum;
  return listed;
}

std::int64_t SecondsNow() {
  return FileTimeNow() / 1'000'000'000;
}

// Whether a window may still save a copy that was removed. After a restart of the machine some editors bring
// back their windows, with texts that were never saved.
bool MayBeSavedAgain(const Listed& listed) {
  constexpr std::int64_t kMonth = 30 * 24 * 3600;
  std::string secondsUp;
  (void)ReadContents(ProgramPath("/proc/uptime"), secondsUp);
  const std::int64_t started = SecondsNow() - std::atoll(secondsUp.c_str());
  return listed.noted >= std::min(started, SecondsNow() - kMonth);
}

std::string LockName(const std::string& copy) {
  return kLeftSection + ListedPath(copy);
}

struct Watched {
  EditedCopy copy;
  std::int64_t since = NowMs();
  CopyStamp known = copy.made;  // as it was made, or when the user was asked last
  CopyStamp seen = known;
  std::int64_t seenAt = NowMs();
  bool handedOn = !copy.program.Started() && !copy.inUse;
  bool needed = false;  // holds changes that are nowhere else
  FileLock lock = {};
  bool Changed() const { return !copy.scratch && seen.exists && known.exists && seen != known; }
};
using WatchedPtr = std::shared_ptr<Watched>;

struct Watching {
  std::vector<WatchedPtr> copies;
  std::function<void()> watch;
  bool asking = false;
};
Watching& Current() {
  static Watching watching;
  return watching;
}

bool InUse(const Watched& watched) {
  return watched.copy.inUse ? watched.copy.inUse() : JobRunning(watched.copy.program);
}

void Look(Watched& watched) {
  const CopyStamp before = std::exchange(watched.seen, StampOfCopy(watched.copy.path, watched.seen));
  if (watched.seen != before) watched.seenAt = NowMs();
}

void TellKept(std::string_view path, OperationHost& host) {
  host.Box({.text = FormatText(text::kChangesKeptInCopy, DisplayName(path)), .icon = BoxIcon::Information});
}

void SetLine(const std::string& copy, const std::string& line) {
  const std::string key = std::to_string(std::hash<std::string>()(ListedPath(copy)));
  (void)IniFile(ListFile()).Set(kLeftSection, key, line);
}

void Note(const std::string& copy, const CopyStamp& stamp) {
  std::ostringstream line;
  line << stamp.modified << ' ' << stamp.size << ' ' << SecondsNow() << ' ' << stamp.touched;
  if (stamp.sum) line << ' ' << *stamp.sum;
  SetLine(copy, line.str() + '|' + ListedPath(copy));
}

void NoteTold(const std::string& copy) {
  SetLine(copy, kTold + ('|' + ListedPath(std::string(DelBackslash(FolderOf(copy))))));
}

void Offer(Watched& watched, OperationHost& host) {
  Current().asking = true;
  const CopyStamp offered = watched.seen;  // what changes from now on is another question
  const EditedCopy& copy = watched.copy;
  int answer = kYes;
  if (!copy.question.empty()) {
    host.Beep(BeepKind::Question);
    answer = host.Box({.text = copy.question, .buttons = BoxButtons::YesNo, .icon = BoxIcon::Question});
  }
  const bool written = answer == kYes && copy.writeBack && copy.writeBack(copy.path);
  watched.needed = !written && answer != kNo;  // after Esc the copy is all that holds the changes
  watched.known = offered;  // only now: should the program end meanwhile, the copy counts as changed
  if (!watched.needed && !Current().copies.empty()) Note(copy.path, watched.known);
  if (watched.needed && !copy.question.empty()) TellKept(copy.path, host);
  Current().asking = false;
}

void RemoveEmptyFoldersOf(const std::string& path) {
  const std::string top = KnownDir(Known::Temporary);
  for (std::string folder(DelBackslash(FolderOf(path)));
       folder.size() > top.size() && folder.starts_with(top); folder = DelBackslash(FolderOf(folder))) {
    if (RemoveDir(folder) != 0) return;
  }
}

// "Save as" in an editor proposes the folder of the copy. A document that has come there since the copy was
// made is the user's: it is listed as changed, and the next run tells where it is. Backups of editors are
// not.
void NoteNewDocuments(const std::string& copy, const CopyStamp& made) {
  const std::string folder(FolderOf(copy));
  DirReader reader;
  if (reader.Open(folder) != 0) return;
  for (Entry entry; reader.Next(entry) == 0;) {
    const bool ofEditor = entry.name[0] == '.' || entry.name[0] == '#' || entry.name.ends_with('~');
    if (!entry.IsFolder() && !ofEditor && entry.name != NameOf(copy) && entry.changed > made.touched)
      Note(folder + entry.name, {.exists = true});
  }
}

// Another program may still show it. Its line and its folder stay for what that program saves later, so that
// no other copy gets the folder, and the next runs neither wipe nor forget the text.
void RemoveHandedOn(const std::string& path, const CopyStamp& stamp) {
  NoteNewDocuments(path, stamp);
  Note(path, stamp);
  (void)Remove(path, true);
}

// Editors keep text that was never saved beside the file, as ".a.txt.swp" or "#a.txt#".
bool HasUnsavedText(const std::string& copy) {
  DirReader reader;
  if (reader.Open(FolderOf(copy), true) != 0) return false;
  for (Entry entry; reader.Next(entry) == 0;)
    if (entry.name != NameOf(copy) && entry.name.find(NameOf(copy)) != entry.name.npos) return true;
  return false;
}

void GiveUp(const Watched& watched) {
  if (watched.needed) return NoteTold(watched.copy.path);
  if (watched.handedOn && !watched.copy.scratch) return RemoveHandedOn(watched.copy.path, watched.known);
  if (!watched.copy.scratch) NoteNewDocuments(watched.copy.path, watched.copy.made);
  SetLine(watched.copy.path, "");
  if (Remove(watched.copy.path, true) == 0) RemoveEmptyFoldersOf(watched.copy.path);
}

void Finish(const WatchedPtr& watched) {
  std::erase(Current().copies, watched);
  GiveUp(*watched);
  if (watched->copy.done) watched->copy.done();
}

}  // namespace

bool CopyStamp::operator==(const CopyStamp& other) const {
  if (exists != other.exists || modified != other.modified || size != other.size) return false;
  return touched == other.touched || !touched || !other.touched || (sum && sum == other.sum);
}

CopyStamp StampOfCopy(const std::string& path, const CopyStamp& last) {
  constexpr std::uint64_t kMostToRead = 32 << 20;  // the window waits for it
  Entry entry;
  if (Stat(path, entry) != 0) return {};
  CopyStamp stamp{entry.modified, entry.size, true, entry.changed};
  std::string contents;
  if (last.touched == stamp.touched && last == stamp)
    stamp.sum = last.sum;
  else if (entry.size <= kMostToRead && ReadContents(path, contents) == 0)
    stamp.sum = Crc32(contents);
  return stamp;
}

void WatchEditedCopy(EditedCopy copy) {
  auto watched = std::make_shared<Watched>(Watched{.copy = std::move(copy)});
  (void)watched->lock.Take(LockName(watched->copy.path));
  Note(watched->copy.path, watched->known);
  Current().copies.push_back(std::move(watched));
  if (Current().watch) Current().watch();
}

CopiesLeft CheckEditedCopies(OperationHost& host) {
  Watching& watching = Current();
  CopiesLeft left;
  const std::vector<WatchedPtr> copies = watching.copies;  // a question may bring others
  for (const WatchedPtr& watched : copies) {
    if (watching.asking) break;
    Look(*watched);
    if (!watched->handedOn && InUse(*watched)) continue;
    if (watched->copy.program.Started() && NowMs() - watched->since < kHandsOnWithin)
      watched->handedOn = true;
    const bool changed = watched->Changed();
    if (watched->handedOn) {
      if (!changed || NowMs() - watched->seenAt < kRest) continue;
      Offer(*watched, host);
      break;
    }
    if (changed) Offer(*watched, host);
    if (watching.copies.empty()) break;  // the program has ended meanwhile
    Look(*watched);
    if (watched->Changed()) break;  // while the question was open: it is offered again
    if (!watched->copy.wanted || !watched->copy.wanted()) {
      Finish(watched);
      left.finished = true;
    }
    if (changed) break;
  }
  left.some = !watching.copies.empty();
  return left;
}

bool EditedCopiesInUse() {
  for (const WatchedPtr& watched : Current().copies)
    if (watched->copy.program.Started() && !watched->handedOn && InUse(*watched)) return true;
  return false;
}

void OfferEditedCopies(OperationHost& host) {
  std::vector<WatchedPtr> copies = Current().copies;
  std::ranges::reverse(copies);  // a copy may be written back into an older one
  for (const WatchedPtr& watched : copies) {
    if (Current().copies.empty()) return;  // the program has ended meanwhile
    Look(*watched);
    if (watched->Changed()) Offer(*watched, host);
  }
}

void EndEditedCopies() {
  for (const WatchedPtr& watched : Current().copies) {
    Look(*watched);
    const bool editing = !watched->handedOn && watched->copy.program.Started() && InUse(*watched);
    if (!watched->Changed() && !editing) GiveUp(*watched);
  }
  Current().copies.clear();
}

void WipeUnchangedCopies() {
  for (const auto& [key, value] : IniFile(ListFile()).Section(kLeftSection)) {
    const Listed listed = FromLine(value);
    const std::string& path = listed.path;
    FileLock lock;
    if (listed.told || lock.Take(LockName(path)) == io::kInUse) continue;
    const CopyStamp now = StampOfCopy(path, listed.stamp);
    if (now.exists ? now != listed.stamp : listed.noted && MayBeSavedAgain(listed)) continue;
    if (HasUnsavedText(path) || ProgramWorksIn(DelBackslash(FolderOf(path)))) continue;
    if (now.exists || !listed.noted) {
      RemoveHandedOn(path, listed.stamp);
    } else {
      NoteNewDocuments(path, listed.stamp);
      RemoveEmptyFoldersOf(path);
      SetLine(path, "");
    }
  }
}

void TellOfLeftCopies(OperationHost& host) {
  for (const auto& [key, value] : IniFile(ListFile()).Section(kLeftSection)) {
    const Listed listed = FromLine(value);
    const bool exists = PathExists(listed.path);
    if (listed.told && !exists) (void)IniFile(ListFile()).Set(kLeftSection, key, "");
    if (listed.told || !exists) continue;
    FileLock lock;
    if (lock.Take(LockName(listed.path)) == io::kInUse) continue;
    const CopyStamp now = StampOfCopy(listed.path, listed.stamp);
    if (!now.exists) continue;
    if (now == listed.stamp) {
      // Its program may still save it. The line is renewed so that the file is not read each time.
      if (now.touched != listed.stamp.touched) Note(listed.path, now);
      continue;
    }
    TellKept(listed.path, host);
    if (AnsweringWithCancel()) return;
    NoteTold(listed.path);
  }
}

bool MayHoldEditedCopy(const std::string& folder) {
  std::string text;
  const IoError error = ReadContents(ListFile(), text);
  if (error) return error != io::kNotFound;
  const std::string inside = folder + '\\', listed = ListedPath(inside);
  return std::ranges::any_of(IniFile(ListFile()).Section(kLeftSection), [&](const auto& line) {
    const std::string path = line.second.substr(line.second.find('|') + 1) + '\\';
    return path.starts_with(inside) || path.starts_with(listed);
  });
}

bool BeginListOfCopies(const std::vector<std::string>& present) {
  if (PathExists(ListFile())) return false;
  for (const std::string& folder : present) SetLine(folder, kTold + ('|' + ListedPath(folder)));
  (void)IniFile(ListFile()).Set("List", "Begun", "1");
  return true;
}

void OnEditedCopy(std::function<void()> watch) {
  Current().watch = std::move(watch);
}
