#include "platform/paths.h"

#include <sys/stat.h>
#include <unistd.h>

#include <thread>

#include "platform/process/environment.h"
#include "platform/test_support.h"

namespace {
class Paths : public PrivateFolders {};
}  // namespace

TEST_F(Paths, TranslatesBetweenProgramAndHost) {
  ASSERT_EQ(SetCurrentDir("c:\\usr\\share"), 0);
  struct {
    const char *path, *full, *host;
  } cases[] = {
      {"c:\\usr\\bin", "c:\\usr\\bin", "/usr/bin"},
      {"C:/usr//bin/", "c:\\usr\\bin", "/usr/bin"},
      {"c:\\", "c:\\", "/"},
      {"c:\\..\\..\\etc", "c:\\etc", "/etc"},
      {"c:\\usr\\.\\lib\\..\\bin", "c:\\usr\\bin", "/usr/bin"},
      {"doc", "c:\\usr\\share\\doc", "/usr/share/doc"},
      {"..\\bin", "c:\\usr\\bin", "/usr/bin"},
      {"c:doc", "c:\\usr\\share\\doc", "/usr/share/doc"},
      {"\\etc", "c:\\etc", "/etc"},
      {"", "c:\\usr\\share", "/usr/share"},
      // A final dot or blank goes, unless it is mapped or the name has nothing else.
      {"c:\\name.", "c:\\name", "/name"},
      {"c:\\name. .\\x ", "c:\\name\\x", "/name/x"},
      {"c:\\name\xEF\x80\xAE", "c:\\name\xEF\x80\xAE", "/name."},
      // Only the root has the null device.
      {"c:\\NUL", "c:\\NUL", "/dev/null"},
      {"c:\\dir\\nul", "c:\\dir\\nul", "/dir/nul"},
      // No mapped character leads out of its folder.
      {"c:\\a\\\xEF\x80\xAE\xEF\x80\xAE", "c:\\a\\\xEF\x80\xAE\xEF\x80\xAE", "/a/\xEF\x80\xAE\xEF\x80\xAE"},
      {"c:\\a\\.\xEF\x80\xAE", "c:\\a\\.\xEF\x80\xAE", "/a/.\xEF\x80\xAE"},
      {"c:\\a\\b\xEF\x80\xAF..", "c:\\a\\b\xEF\x80\xAF", "/a/b\xEF\x80\xAF"},
      {"0:/pub", "0:/pub", ""},
      {"\\\\\\plugin\\x", "\\\\\\plugin\\x", ""},
      {"ftp://host/x", "ftp://host/x", ""},
      {"q:\\x", "q:\\x", ""},
  };
  for (auto& c : cases) {
    EXPECT_EQ(FullPath(c.path), c.full) << c.path;
    EXPECT_EQ(HostPath(c.path), c.host) << c.path;
  }
  EXPECT_EQ(ProgramPath("/"), "c:\\");
  EXPECT_EQ(ProgramPath("/nul"), "c:\\nu\xEF\x81\xAC");
  EXPECT_EQ(HostPath(ProgramPath("/nul")), "/nul");
}

TEST_F(Paths, ShowsNamesAsTheUserKnowsThem) {
  struct {
    const char *host, *shown;
  } cases[] = {
      {"a:b?.", "a:b?."},
      {"two\nlines", "two\u00B6lines"},
      {"latin \xE4", "latin \xEF\xBF\xBD"},
      {"private \xEF\x80\xAA", "private \xEF\x80\xAA"},
      {"\xC3\xA4", "\xC3\xA4"},
      {"invoice\u202Egpj.sh", "invoice\uFFFDgpj.sh"},
      {"a\u2066b\u200F.tx\u200Dt\u00AD", "a\uFFFDb\uFFFD.tx\uFFFDt\uFFFD"},
      {"\u0645\u06CC\u200C\u062E \u2764\uFE0F 1\uFE0F\u20E3",
       "\u0645\u06CC\u200C\u062E \u2764\uFE0F 1\uFE0F\u20E3"},
  };
  for (auto& c : cases) {
    EXPECT_EQ(DisplayName(NameFromHost(c.host)), c.shown);
    EXPECT_EQ(NameToHost(NameFromHost(c.host)), c.host);
  }
}

TEST_F(Paths, TakesTypedHostPaths) {
  std::string home = KnownDir(Known::Home);
  EXPECT_EQ(TypedPath("/usr/bin"), "c:\\usr\\bin");
  EXPECT_EQ(TypedPath("~"), home);
  EXPECT_EQ(TypedPath("~/a b"), home + "\\a b");
  EXPECT_EQ(TypedPath("~root/x"), "c:\\root\\x");
  EXPECT_EQ(TypedPath("~no-such-user"), "~no-such-user");
  EXPECT_EQ(TypedPath("d:\\x"), "d:\\x");
  EXPECT_EQ(TypedPath("//server/share"), "//server/share");
}

TEST_F(Paths, CurrentFolderBelongsToItsThread) {
  ASSERT_EQ(SetCurrentDir("c:\\here\\"), 0);
  EXPECT_EQ(SetCurrentDir("0:/pub"), io::kNoPath);
  std::thread([] { EXPECT_EQ(SetCurrentDir("c:\\"), 0); }).join();
  EXPECT_EQ(CurrentDir(), "c:\\here");
}

TEST_F(Paths, FoldersForWorkAndLocksArePrivate) {
  EXPECT_EQ(KnownDir(Known::Temporary), GetEnv("temp"));
  std::string standard = KnownDir(Known::Cache) + "\\temp";
  std::string open = HostPath(MakeFolder("open"));
  ASSERT_EQ(chmod(open.c_str(), 0777), 0);
  SetEnv("temp", ProgramPath(open));
  EXPECT_EQ(KnownDir(Known::Temporary), standard);
  SetEnv("XDG_RUNTIME_DIR", ProgramPath(open));
  EXPECT_FALSE(KnownDir(Known::Runtime).starts_with(At("open")));
  SetEnv("temp", At("new\\temp"));
  EXPECT_EQ(KnownDir(Known::Temporary), At("new\\temp"));
  SetEnv("temp", "");
  SetEnv("TMPDIR", At("other"));
  EXPECT_EQ(KnownDir(Known::Temporary), standard);
  SetEnv("TMPDIR", "");
  struct stat status;
  ASSERT_EQ(stat(HostPath(standard).c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0700u);
}

TEST_F(Paths, EnvironmentSpeaksBothLanguages) {
  SetEnv("ZV_TEST", At("a"));
  SetEnv("zv_test", "exact");
  EXPECT_EQ(GetEnv("ZV_TEST"), At("a"));
  EXPECT_EQ(GetEnv("zv_test"), "exact");
  SetEnv("zv_test", "");
  EXPECT_EQ(GetEnv("zv_test"), At("a"));
  EXPECT_EQ(HostEnv("ZV_TEST"), HostAt("a"));
  std::vector<std::string> all = EnvironmentForChildren();
  EXPECT_NE(std::find(all.begin(), all.end(), "ZV_TEST=" + HostAt("a")), all.end());
  SetEnv("ZV_TEST", "");
  EXPECT_EQ(GetEnv("ZV_TEST"), "");
  EXPECT_EQ(GetEnv("UserProfile"), KnownDir(Known::Home));
  EXPECT_EQ(GetEnv("APPDATA") + "\\zarvane", KnownDir(Known::Settings));
}
