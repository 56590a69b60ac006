
#include <fcntl.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <set>

#include "platform/desktop/trash.h"
#include "platform/drives/drive_map.h"
#include "platform/files/changing.h"
#include "platform/files/contents.h"
#include "platform/files/folders.h"
#include "platform/files/locks.h"
#include "platform/files/new_file.h"
#include "platform/ini_file.h"
#include "platform/paths.h"
#include "platform/process/environment.h"
#include "platform/test_support.h"

namespace {

class Files : public PrivateFolders {
 protected:
  std::vector<std::string> Names(const std::string& folder) {
    DirReader reader;
    EXPECT_EQ(reader.Open(folder), 0) << folder;
    std::vector<std::string> names;
    Entry entry;
    IoError error;
    while ((error = reader.Next(entry)) == 0)
      if (entry.name != "." && entry.name != "..") names.push_back(entry.name);
    EXPECT_EQ(error, io::kNoMoreFiles);
    return names;
  }
};

// Runs `body` in a child as a user without any rights of root.
template <typename Body>
void AsOrdinaryUser(const std::string& owned, Body body) {
  if (geteuid() != 0) return body();
  ASSERT_EQ(chown(owned.c_str(), 65534, 65534), 0);
  ASSERT_EQ(chmod(owned.c_str(), 0755), 0);
  pid_t child = fork();
  if (child == 0) {
    bool changed = setgid(65534) == 0 && setuid(65534) == 0;
    if (changed) body();
    _exit(changed && !testing::Test::HasFailure() ? 0 : 1);
  }
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
}

const std::string kHostileNames[] = {
    "back\\slash", "co:lon",    "st*r",         "quest?ion",       "quo\"te",       "less<more>", "pi|pe",
    "tab\there",   "new\nline", "final dot.",   "final blank ",    "dots...",       "...",        " ",
    "latin \xE4",  "half \xC3", "Makefile",     "makefile",        "\xEF\x80\xAAx", "\xEF\x83",   "\x7F",
    "nul",         "-rf",       "\xED\xA0\x80", "\xF4\x90\x80\x80"};

}  // namespace

TEST_F(Files, EveryHostNameIsReachable) {
  auto listOpenRenameDelete = [&] {
    std::string folder = At();
    for (const std::string& name : kHostileNames) {
      int fd = open((HostAt() + "/" + name).c_str(), O_CREAT | O_EXCL | O_WRONLY, 0644);
      ASSERT_GE(fd, 0) << name;
      ASSERT_EQ(write(fd, name.data(), name.size()), static_cast<ssize_t>(name.size()));
      close(fd);
    }
    std::vector<std::string> names = Names(folder);
    EXPECT_EQ(names.size(), std::size(kHostileNames));
    EXPECT_EQ(std::set<std::string>(names.begin(), names.end()).size(), names.size());
    for (const std::string& name : names) {
      std::string path = folder + "\\" + name, contents;
      EXPECT_EQ(name.find_first_of("\\/:*?\"<>|\t\n\x7F"), name.npos) << name;
      EXPECT_EQ(FullPath(path), path);
      EXPECT_EQ(ProgramPath(HostPath(path)), path);
      ASSERT_EQ(ReadContents(path, contents), 0) << name;
      EXPECT_EQ(contents, NameToHost(name));
      EXPECT_EQ(Rename(path, path + "x"), 0) << name;
      EXPECT_EQ(Rename(path + "x", path), 0) << name;
      EXPECT_EQ(Remove(path), 0) << name;
    }
    EXPECT_TRUE(Names(folder).empty());
  };
  listOpenRenameDelete();
  ASSERT_EQ(chmod(HostPath(At("..")).c_str(), 0755), 0);
  AsOrdinaryUser(HostAt(), listOpenRenameDelete);
}

TEST_F(Files, ErrorsTellWhatWasMissing) {
  std::string file = Make("file", "x"), folder = MakeFolder("folder"), full = MakeFolder("full");
  Make("full\\x");
  ASSERT_EQ(mkfifo(HostAt("pipe").c_str(), 0600), 0);
  std::string locked = Make("locked");
  ASSERT_EQ(chmod(HostAt("locked").c_str(), 0444), 0);
  std::string missing = At("missing"), lost = At("missing\\x"), pipe = At("pipe");
  Entry entry;
  DirReader reader;
  auto open = [](const std::string& path, Access access, How how) { return File().Open(path, access, how); };
  struct {
    const char* what;
    IoError got, wanted;
  } cases[] = {
      {"stat missing", Stat(missing, entry), io::kNotFound},
      {"stat in missing", Stat(lost, entry), io::kNoPath},
      {"stat in file", Stat(file + "\\x", entry), io::kNoPath},
      {"stat no drive", Stat("q:\\x", entry), io::kNoPath},
      {"stat wildcard", Stat(At() + "\\a*", entry), io::kBadName},
      {"stat long", Stat(At() + "\\" + std::string(300, 'x'), entry), io::kNameTooLong},
      {"open missing", open(missing, Access::Read, How::Existing), io::kNotFound},
      {"open in missing", open(lost, Access::Read, How::Existing), io::kNoPath},
      {"open folder", open(folder, Access::Read, How::Existing), io::kDenied},
      {"open pipe", open(pipe, Access::Read, How::Existing), io::kDenied},
      {"open device", open("c:\\dev\\zero", Access::Read, How::Existing), io::kDenied},
      {"overwrite pipe", open(pipe, Access::Write, How::CreateAlways), io::kDenied},
      {"write locked", open(locked, Access::Write, How::Existing), io::kDenied},
      {"read locked", open(locked, Access::Read, How::Existing), 0},
      {"overwrite locked", open(locked, Access::Write, How::CreateAlways), io::kDenied},
      {"create existing", open(file, Access::Write, How::CreateNew), io::kFileExists},
      {"create in missing", open(lost, Access::Write, How::CreateAlways), io::kNoPath},
      {"list missing", reader.Open(missing), io::kNoPath},
      {"list file", reader.Open(file), io::kNotAFolder},
      {"make existing", MakeDir(folder), io::kAlreadyExists},
      {"make in missing", MakeDir(lost), io::kNoPath},
      {"remove full", RemoveDir(full), io::kNotEmpty},
      {"remove missing folder", RemoveDir(missing), io::kNotFound},
      {"remove folder as file", Remove(folder), io::kDenied},
      {"remove locked", Remove(locked), io::kDenied},
      {"remove missing", Remove(missing), io::kNotFound},
      {"rename missing", Rename(missing, file), io::kNotFound},
      {"rename into missing", Rename(file, lost), io::kNoPath},
      {"rename onto file", Rename(folder, file), io::kAlreadyExists},
      {"rename into itself", Rename(full, full + "\\y"), io::kDenied},
      {"rename to other volume", Rename(file, "c:\\dev\\shm\\zarvane-test"), io::kOtherVolume},
      {"replace locked", Replace(file, locked), io::kDenied},
      {"replace folder", Replace(file, full), io::kDenied},
      {"replace empty folder", Replace(full, folder), io::kDenied},
      {"write contents of locked", ReplaceContents(locked, "y"), io::kDenied},
      {"change null device", Remove("c:\\nul"), 0},
  };
  for (auto& c : cases) EXPECT_EQ(c.got, c.wanted) << c.what;
  EXPECT_EQ(Contents("file"), "x");
  EXPECT_EQ(Remove(locked, true), 0);
  EXPECT_EQ(access("/dev/null", F_OK), 0);
}

TEST_F(Files, NullDeviceSwallowsEverything) {
  File file;
  char byte;
  std::size_t done = 1;
  ASSERT_EQ(file.Open("c:\\nul", Access::Both, How::CreateAlways), 0);
  EXPECT_EQ(file.Write("abc", 3), 0);
  EXPECT_EQ(file.Seek(0), 0);
  EXPECT_EQ(file.Read(&byte, 1, done), 0);
  EXPECT_EQ(done, 0u);
  EXPECT_EQ(file.Size(), 0u);
}

TEST_F(Files, RenameAndReplaceNeverLoseAFile) {
  std::string a = Make("a", "a"), b = Make("b", "b");
  EXPECT_EQ(Rename(a, b), io::kAlreadyExists);
  EXPECT_EQ(Rename(a, a), 0);
  EXPECT_EQ(Rename(a, At("A")), 0);
  EXPECT_EQ(Replace(At("A"), b), 0);
  EXPECT_EQ(Contents("b"), "a");
  EXPECT_EQ(Contents("A"), "<missing>");

  // Two names of one file: the host would do nothing.
  ASSERT_EQ(link(HostAt("b").c_str(), HostAt("c").c_str()), 0);
  EXPECT_TRUE(SameFile(b, At("c")));
  EXPECT_FALSE(SameEntry(b, At("c")));
  EXPECT_EQ(Rename(b, At("c")), io::kAlreadyExists);
  EXPECT_EQ(Replace(b, At("c")), 0);
  EXPECT_EQ(Contents("b"), "<missing>");
  EXPECT_EQ(Contents("c"), "a");

  // One folder by two ways.
  MakeFolder("real");
  Make("real\\x", "x");
  ASSERT_EQ(symlink("real", HostAt("link").c_str()), 0);
  EXPECT_TRUE(SameEntry(At("real\\x"), At("link\\x")));
  EXPECT_EQ(Replace(At("link\\x"), At("real\\x")), 0);
  EXPECT_EQ(Contents("real\\x"), "x");
  EXPECT_TRUE(IsInside(At("link\\x"), At("real")));
  EXPECT_TRUE(IsInside(At("link\\new\\deeper"), At("real")));
  EXPECT_TRUE(IsInside(At("real"), At("link")));
  EXPECT_FALSE(IsInside(At("real2"), At("real")));
  EXPECT_EQ(Remove(At("link")), 0);
  EXPECT_EQ(Contents("real\\x"), "x");
}

TEST_F(Files, ListingShowsWhatStatShows) {
  std::string hidden = Make("hidden", "123"), plain = Make("plain"), locked = Make("locked"),
              folder = MakeFolder("sub");
  Make(".dot");
  ASSERT_EQ(mkfifo(HostAt("pipe").c_str(), 0600), 0);
  ASSERT_EQ(symlink("sub", HostAt("to sub").c_str()), 0);
  ASSERT_EQ(symlink("nowhere", HostAt("to nothing").c_str()), 0);
  using namespace attr;
  ASSERT_EQ(SetAttributes(hidden, kHidden | kReadOnly), 0);
  ASSERT_EQ(SetAttributes(locked, kReadOnly | kArchive), 0);
  ASSERT_EQ(SetAttributes(folder, kFolder | kSystem), 0);
  ASSERT_EQ(SetTime(folder, -1'500'000'000), 0);
  struct {
    const char* name;
    int listed, alone;
    bool link;
  } cases[] = {
      {".", kFolder, -1, false},
      {"..", kFolder, -1, false},
      {".dot", kArchive | kHidden, kArchive, false},
      {"hidden", kHidden | kReadOnly, kHidden | kReadOnly, false},
      {"locked", kArchive | kReadOnly, kArchive | kReadOnly, false},
      {"pipe", kArchive | kSystem, kArchive, false},
      {"plain", kArchive, kArchive, false},
      {"sub", kFolder | kSystem, kFolder | kSystem, false},
      {"to nothing", kArchive, kArchive, true},
      {"to sub", kFolder | kSystem, kFolder | kSystem, true},
  };
  DirReader reader;
  Entry entry, alone;
  ASSERT_EQ(reader.Open(At()), 0);
  for (auto& c : cases) {
    ASSERT_EQ(reader.Next(entry), 0);
    EXPECT_EQ(entry.name, c.name);
    EXPECT_EQ(entry.attr, c.listed) << c.name;
    EXPECT_EQ(entry.link, c.link) << c.name;
    if (c.alone < 0) continue;
    ASSERT_EQ(Stat(At(c.name), alone), 0);
    EXPECT_EQ(alone.attr, c.alone) << c.name;
    EXPECT_EQ(alone.size, entry.size) << c.name;
    EXPECT_EQ(alone.modified, entry.modified) << c.name;
    EXPECT_EQ(alone.inode, entry.inode) << c.name;
  }
  EXPECT_EQ(reader.Next(entry), io::kNoMoreFiles);
  ASSERT_EQ(Stat(folder, entry), 0);
  EXPECT_EQ(entry.modified, -1'500'000'000);

  ASSERT_EQ(SetAttributes(hidden, kArchive), 0);
  ASSERT_EQ(Stat(hidden, entry), 0);
  EXPECT_EQ(entry.attr, kArchive);
  EXPECT_EQ(entry.mode & 07777, 0644u);
  ASSERT_EQ(reader.Open("c:\\"), 0);
  ASSERT_EQ(reader.Next(entry), 0);
  EXPECT_NE(entry.name, ".");
}

TEST_F(Files, LongListingsAreCompleteAndInOrder) {
  std::string host = HostAt() + "/";
  for (int i = 0; i < 9000; ++i)
    close(creat((host + "a file with a long name " + std::to_string(i)).c_str(), 0644));
  std::vector<std::string> names = Names(At());
  EXPECT_EQ(names.size(), 9000u);
  EXPECT_TRUE(std::is_sorted(names.begin(), names.end()));
  DirReader reader;
  ASSERT_EQ(reader.Open(At()), 0);
  EXPECT_EQ(reader.Count(), 9002u);
}

TEST_F(Files, ReplacedContentsKeepRightsAndLinks) {
  std::string file = Make("real\\file", "old");
  ASSERT_EQ(chmod(HostAt("real\\file").c_str(), 0640), 0);
  ASSERT_EQ(symlink("real/file", HostAt("link").c_str()), 0);
  ASSERT_EQ(ReplaceContents(At("link"), "new"), 0);
  EXPECT_EQ(Contents("real\\file"), "new");
  struct stat status;
  ASSERT_EQ(lstat(HostAt("link").c_str(), &status), 0);
  EXPECT_TRUE(S_ISLNK(status.st_mode));
  ASSERT_EQ(stat(HostAt("link").c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 07777, 0640u);
  const mode_t before = umask(027);
  EXPECT_EQ(ReplaceContents(At("new"), "x"), 0);
  umask(before);
  ASSERT_EQ(stat(HostAt("new").c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 07777, 0640u);
  ASSERT_EQ(ReplaceContents(At("secret"), "x", 0600), 0);
  ASSERT_EQ(stat(HostAt("secret").c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 07777, 0600u);
  EXPECT_EQ(Names(At("real")).size(), 1u);
  EXPECT_EQ(ReplaceContents(At("missing\\x"), "x"), io::kNoPath);
}

TEST_F(Files, FullDiskLeavesTheOldFileWhole) {
  std::string disk = MakeFolder("disk");
  if (mount("none", HostAt("disk").c_str(), "tmpfs", 0, "size=64k") != 0)
    GTEST_SKIP() << "cannot mount a small volume";
  Make("disk\\file", "old");
  EXPECT_EQ(ReplaceContents(At("disk\\file"), std::string(100'000, 'x')), io::kDiskFull);
  EXPECT_EQ(Contents("disk\\file"), "old");
  EXPECT_EQ(Names(disk).size(), 1u);
  {
    File file;
    EXPECT_EQ(file.Open(At("disk\\new"), Access::Write, How::CreateNew), 0);
    EXPECT_EQ(file.Reserve(100'000), io::kDiskFull);
    EXPECT_EQ(file.Reserve(30'000), 0);
    EXPECT_EQ(file.Size(), 0u);
    EXPECT_EQ(file.Close(), 0);
  }
  Entry entry;
  EXPECT_EQ(Stat(At("disk\\new"), entry), 0);
  EXPECT_EQ(entry.allocated, 0u);
  EXPECT_EQ(Rename(At("disk\\file"), At("file")), io::kOtherVolume);

  // What lies on another volume than the user's trash goes into a trash of its own.
  EXPECT_EQ(Trash(At("disk\\file")), 0);
  std::string user = std::to_string(geteuid());
  EXPECT_EQ(Contents("disk\\.Trash-" + user + "\\files\\file"), "old");
  EXPECT_EQ(Contents("disk\\.Trash-" + user + "\\info\\file.trashinfo").substr(0, 23),
            "[Trash Info]\nPath=file\n");
  EXPECT_EQ(Trash(disk), io::kDenied);
  EXPECT_EQ(umount(HostAt("disk").c_str()), 0);
}

TEST_F(Files, CopiesRangesWithTheirHoles) {
  File from, to;
  ASSERT_EQ(from.Open(At("from"), Access::Both, How::CreateNew), 0);
  ASSERT_EQ(from.Seek(8 << 20), 0);
  ASSERT_EQ(from.Write("middle", 6), 0);
  ASSERT_EQ(from.SetSize(16 << 20), 0);
  ASSERT_EQ(from.Seek(0), 0);
  ASSERT_EQ(to.Open(At("to"), Access::Write, How::CreateNew), 0);
  std::uint64_t done = 1, total = 0;
  while (done > 0) {
    ASSERT_EQ(CopyRange(from, to, 3'000'000, done), 0);
    total += done;
  }
  EXPECT_EQ(total, 16u << 20);
  EXPECT_EQ(to.Size(), 16u << 20);
  Entry entry;
  ASSERT_EQ(to.Stat(entry), 0);
  EXPECT_LT(entry.allocated, 1u << 20);
  EXPECT_EQ(to.Close(), 0);
  EXPECT_EQ(Contents("from"), Contents("to"));

  // Files that the system makes on the fly have no size.
  ASSERT_EQ(from.Open("c:\\proc\\self\\status", Access::Read), 0);
  ASSERT_EQ(to.Open(At("to"), Access::Write, How::CreateAlways), 0);
  ASSERT_EQ(CopyRange(from, to, 1 << 20, done), 0);
  EXPECT_GT(done, 100u);
  EXPECT_EQ(to.Size(), done);
  std::string text;
  EXPECT_EQ(ReadContents("c:\\proc\\self\\status", text), 0);
  EXPECT_GT(text.size(), 100u);
}

TEST_F(Files, CopiesRightsAndUserAttributes) {
  std::string from = Make("from"), to = Make("to");
  ASSERT_EQ(SetMode(from, 0751), 0);
  ASSERT_EQ(SetAttributes(from, attr::kHidden), 0);
  const char kMayBind[20] = {1, 0, 0, 2, 0, 4};  // a program that may serve low ports
  const char* const capability = "security.capability";
  const bool root = setxattr(HostAt("from").c_str(), capability, kMayBind, sizeof kMayBind, 0) == 0;
  ASSERT_EQ(CopyAccess(from, to), 0);
  if (root) EXPECT_EQ(getxattr(HostAt("to").c_str(), capability, nullptr, 0), std::ssize(kMayBind));
  Entry entry;
  ASSERT_EQ(Stat(to, entry), 0);
  EXPECT_EQ(entry.mode & 07777, 0751u);
  EXPECT_EQ(entry.attr, attr::kArchive);
  ASSERT_EQ(setxattr(HostAt("from").c_str(), "user.note", "text", 4, 0), 0);
  ASSERT_EQ(CopyUserAttributes(from, to), 0);
  char text[8];
  EXPECT_EQ(getxattr(HostAt("to").c_str(), "user.note", text, sizeof text), 4);
  ASSERT_EQ(Stat(to, entry), 0);
  EXPECT_EQ(entry.attr, attr::kArchive);
}

TEST_F(Files, TemporaryFilesGoWithTheirOwner) {
  std::string gone, kept;
  {
    TempFile first, second;
    ASSERT_EQ(first.Create(), 0);
    ASSERT_EQ(second.Create(At(), ".txt"), 0);
    gone = first.Path();
    TempFile moved = std::move(second);
    kept = moved.Keep();
  }
  Entry entry;
  EXPECT_TRUE(gone.starts_with(KnownDir(Known::Temporary)));
  EXPECT_EQ(Stat(gone, entry), io::kNotFound);
  ASSERT_EQ(Stat(kept, entry), 0);
  EXPECT_EQ(entry.mode & 07777, 0600u);
}

TEST_F(Files, LocksExclude) {
  FileLock first, second;
  ASSERT_EQ(first.Take("c:\\x", FileLock::Kind::Shared), 0);
  ASSERT_EQ(second.Take("c:\\x", FileLock::Kind::Shared), 0);
  EXPECT_EQ(first.Take("c:\\x"), io::kInUse);
  second.Release();
  ASSERT_EQ(first.Take("c:\\x"), 0);
  EXPECT_EQ(second.Take("c:\\x", FileLock::Kind::Shared, 30), io::kInUse);
  EXPECT_EQ(second.Take("c:\\y"), 0);
  first.Release();
  EXPECT_EQ(second.Take("c:\\x"), 0);
}

TEST_F(Files, FindsNamesInAnotherCase) {
  Make("Readme");
  Make("README");
  EXPECT_EQ(FindName(At(), "README"), "README");
  EXPECT_TRUE(FindName(At(), "readme"));
  EXPECT_FALSE(FindName(At(), "read"));
}

TEST_F(Files, TrashKeepsWhatItTakes) {
  std::string file = Make("a b%", "text");
  ASSERT_EQ(Trash(file), 0);
  EXPECT_EQ(Contents("a b%"), "<missing>");
  ASSERT_EQ(Trash(Make("a b%", "second")), 0);
  Make("folder\\x");
  ASSERT_EQ(Trash(At("folder")), 0);
  std::string trash = KnownDir(Known::Home) + "\\.local\\share\\Trash", info;
  EXPECT_EQ(Names(trash + "\\files"), (std::vector<std::string>{"a b%", "a b%.2", "folder"}));
  ASSERT_EQ(ReadContents(trash + "\\info\\a b%.trashinfo", info), 0);
  std::string path = HostAt("a b%");
  path.replace(path.find("a b%"), 4, "a%20b%25");
  EXPECT_TRUE(info.starts_with("[Trash Info]\nPath=" + path + "\nDeletionDate=")) << info;
  EXPECT_EQ(Trash(file), io::kDenied);
  EXPECT_EQ(Trash("c:\\proc\\self\\status"), io::kDenied);
  EXPECT_EQ(Names(trash + "\\info").size(), 3u);
}

TEST_F(Files, FileNamedLikeTheNullDeviceRemainsAFile) {
  Make("stick\\nul", "contents");
  ASSERT_EQ(IniFile("drives.ini").Set("Drives", "t", HostAt("stick")), 0);
  RefreshDriveMap();
  std::vector<std::string> names = Names("t:\\");
  ASSERT_EQ(names.size(), 1u);
  std::string contents;
  EXPECT_EQ(ReadContents("t:\\" + names[0], contents), 0);
  EXPECT_EQ(contents, "contents");
  EXPECT_EQ(ProgramPath(HostAt("stick\\nul")), "t:\\" + names[0]);
  EXPECT_EQ(DisplayName(names[0]), "nul");
  EXPECT_EQ(ReadContents("t:\\nul", contents), 0);
  EXPECT_EQ(contents, "");
}
