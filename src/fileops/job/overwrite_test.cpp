#include "fileops/job/overwrite.h"

#include "fileops/test_support.h"
#include "foundation/files/file_version.h"
#include "foundation/settings.h"
#include "foundation/text/test_support.h"
#include "foundation/texts.h"
#include "platform/files/changing.h"
#include "platform/paths.h"

namespace {

void Put(std::string& file, std::size_t at, std::uint32_t value, int bytes = 4) {
  if (file.size() < at + bytes) file.resize(at + bytes);
  for (int i = 0; i < bytes; ++i) file[at + i] = static_cast<char>(value >> 8 * i);
}

// The smallest program that carries a version.
std::string Program(std::uint32_t major, std::uint32_t minor) {
  std::string file = "MZ";
  Put(file, 0x3C, 0x40);
  Put(file, 0x40, 0x4550);
  Put(file, 0x46, 1, 2);              // sections
  Put(file, 0x54, 224, 2);            // length of the optional header
  Put(file, 0x58, 0x10B, 2);          // 32 bits
  Put(file, 0x58 + 96 + 16, 0x1000);  // resources
  const std::size_t section = 0x58 + 224;
  Put(file, section + 8, 0x200), Put(file, section + 12, 0x1000);
  Put(file, section + 16, 0x200), Put(file, section + 20, 0x200);
  const std::size_t root = 0x200;
  for (int level = 0; level < 3; ++level) {
    const std::size_t at = root + level * 0x20;
    Put(file, at + 14, 1, 2);
    Put(file, at + 16, level == 0 ? 16 : 1);
    Put(file, at + 20, level < 2 ? 0x80000000 | ((level + 1) * 0x20) : 0x60);
  }
  Put(file, root + 0x60, 0x1080), Put(file, root + 0x64, 0x40);
  Put(file, root + 0x88, 0xFEEF04BD), Put(file, root + 0x90, major), Put(file, root + 0x94, minor);
  Put(file, root + 0x200 - 1, 0, 1);
  return file;
}

class Overwriting : public OperationTest {};

}  // namespace

TEST_F(Overwriting, NamesOfCopies) {
  const std::string letters(200, 'x'), longName = "c:\\d\\" + letters + "xäöüäöüäöüäöüäöüäöüäöüäöü.txt";
  struct {
    std::string path, next;
  } cases[] = {
      {"c:\\a.txt", "c:\\a(2).txt"},
      {"c:\\a(3).txt", "c:\\a(4).txt"},
      {"c:\\a(3) old.txt", "c:\\a(4) old.txt"},
      {"c:\\report(x).doc", "c:\\report(x)(2).doc"},
      {"c:\\d.ir\\readme", "c:\\d.ir\\readme(2)"},
      {"c:\\.profile", "c:\\.profile(2)"},
      {"c:\\a().txt", "c:\\a()(2).txt"},
      {longName, "c:\\d\\" + letters + "xäöüäöüäöüäöüäöüäöüäöüäö(2).txt"},
  };
  for (const auto& each : cases) EXPECT_EQ(NextCopyName(each.path), each.next);
}

TEST_F(Overwriting, TypedNames) {
  struct {
    const char *typed, *path;
  } cases[] = {{"b", "d:\\dir\\b"}, {"sub\\b", "d:\\dir\\sub\\b"}, {"\\b", "d:\\b"}, {"e:\\b", "e:\\b"}};
  for (const auto& each : cases) EXPECT_EQ(WithTypedName("d:\\dir\\a", each.typed), each.path);
  EXPECT_EQ(WithTypedName("d:\\dir\\a", "9:30?"), "d:\\dir\\" + NameFromHost("9:30?"));
  EXPECT_EQ(WithTypedName("\\\\server\\share\\dir\\a", "\\b"), "\\\\server\\share\\b");
  EXPECT_EQ(RetryButtons(), "&Skip;R&etry\tS&kip all;&Abort");
}

TEST_F(Overwriting, OlderOnesGoByVersionOrDate) {
  constexpr FileTime kDay = 86'400'000'000'000LL, kNow = 1'700'000'000'000'000'000LL;
  struct {
    std::string source, target;
    FileTime later;  // of the source
    OverwriteAnswer answer;
  } cases[] = {
      {Program(0x20000, 0), Program(0x10000, 5), -kDay, kOverwrite},
      {Program(0x10000, 4), Program(0x10000, 5), kDay, kSkip},
      {"a", "b", 1'500'000'000, kSkip},  // two seconds count as equal
      {"a", "b", 10'000'000'000, kOverwrite},
      {"a", Program(0x10000, 5), -kDay, kSkip},
  };
  for (const auto& each : cases) {
    std::string source = Make("new.dll", each.source), target = Make("old.dll", each.target);
    ASSERT_EQ(SetTime(target, kNow), 0);
    ASSERT_EQ(SetTime(source, kNow + each.later), 0);
    std::uint32_t flags = overwrite::kOlder;
    EXPECT_EQ(AskOverwrite(host, source, target, flags), each.answer) << each.source.size();
  }
  EXPECT_EQ(VersionText(FileVersion(At("old.dll"))), "1.0.0.5");
  // Every number in such a file may lie.
  const std::string program = Program(0x10000, 5);
  for (std::size_t at = 0; at < program.size(); ++at) {
    std::string broken = program;
    broken[at] = '\xFF';
    Make("broken.dll", broken);
    (void)FileVersion(At("broken.dll"));
    if (at % 16 == 0) Make("broken.dll", program.substr(0, at)), (void)FileVersion(At("broken.dll"));
  }
}

TEST_F(Overwriting, OlderOnesAreKnownInTheHourThatAutumnRepeats) {
  const TimeZone berlin("CET-1CEST,M3.5.0,M10.5.0/3");
  constexpr FileTime kSummer = 1'792'889'400'000'000'000,
                     kWinter = kSummer + 1'200'000'000'000;  // 2:50, 2:10
  std::string older = Make("older"), newer = Make("newer");
  ASSERT_EQ(SetTime(older, kSummer), 0);
  ASSERT_EQ(SetTime(newer, kWinter), 0);
  std::uint32_t flags = overwrite::kOlder;
  EXPECT_EQ(AskOverwrite(host, older, newer, flags), kSkip);
  EXPECT_EQ(AskOverwrite(host, newer, older, flags), kOverwrite);
  EXPECT_EQ(AskOverwrite(host, "in an archive", newer, flags, {.source = FactsAt(kSummer, 1)}), kSkip);
}

// The link is what is copied, not the file behind it.
TEST_F(Overwriting, AnOldLinkToANewFileIsOld) {
  constexpr FileTime kOld = 1'700'000'000'000'000'000;
  std::string target = Make("target");
  ASSERT_EQ(SetTime(Make("new"), kOld + 2'000'000'000'000), 0);
  ASSERT_EQ(SetTime(target, kOld + 1'000'000'000'000), 0);
  ASSERT_EQ(std::system(("cd '" + HostAt() + "' && ln -s new link && touch -h -d @1700000000 link").c_str()),
            0);
  std::uint32_t flags = overwrite::kOlder;
  EXPECT_EQ(AskOverwrite(host, At("link"), target, flags), kSkip);
}

TEST_F(Overwriting, TheQuestionShowsBothFiles) {
  std::string source = Make("new", std::string(12345, 'n')), target = Make("old", "old");
  std::uint32_t flags = 0;
  host.Answer(108).Answer(kNo).Answer(106);
  EXPECT_EQ(AskOverwrite(host, source, target, flags, {.offerAppend = true}), kSkip);
  EXPECT_EQ(flags, overwrite::kSkipExisting);
  const auto asked = host.Questions();
  ASSERT_EQ(asked.size(), 3u);
  EXPECT_NE(asked[0].text.find(" 3 Byte, "), std::string::npos) << asked[0].text;
  EXPECT_LT(asked[0].text.find("old"), asked[0].text.find("With file: "));
  EXPECT_TRUE(asked[0].buttons.ends_with("\t&Rename;A&ppend"));
  EXPECT_EQ(AskOverwrite(host, source, target, flags), kSkip);  // asks nothing more
  // Archives know their entries themselves.
  flags = overwrite::kOlder;
  EXPECT_EQ(AskOverwrite(host, "x", target, flags, {.source = FileFacts{.date = 0xF0000000}}), kOverwrite);
}

TEST_F(Overwriting, SettingsTellWhatIsNeverAsked) {
  Settings settings;
  EXPECT_EQ(GetOverwriteFlags(), 0u);
  settings.confirmOverwrite = settings.confirmReadOnly = settings.confirmHidSys = false;
  SetSettingsForTests(settings);
  EXPECT_EQ(GetOverwriteFlags(), 1u + 2 + 4 + 32 + 64);
  SetSettingsForTests({});
}
