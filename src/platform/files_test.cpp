#include "platform/files.h"

#include <fcntl.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <set>

#include "platform/environment.h"
#include "platform/folders.h"
#include "platform/paths.h"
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
