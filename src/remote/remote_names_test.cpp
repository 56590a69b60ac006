#include "remote/remote_names.h"

#include <gtest/gtest.h>

#include "remote/connections/remote_folder.h"
#include "remote/ftp_store_test_support.h"

namespace remote {
namespace {

constexpr int kSkip = kFirstAnswer + 2;

TEST_F(OnStore, NothingReplacesAFileThatTheServerSpellsInItsOwnWay) {
  store.manners = {.ignoresCase = true, .decomposes = true, .dropsFinalDots = true};
  Make("local", "new");
  struct {
    const char *there, *sent;
  } cases[] = {
      {"readme", "README"}, {"f\u00FCr.txt", "f\u00FCr.txt"}, {"\u00C9", "\u00E9"}, {"end", "end. ."}};
  store.before = [](ScriptedFtp::Turn& turn) {
    return turn.Is("MDTM") && (turn.control.Say("500 what?"), true);
  };
  store.Write("/other", "other");
  for (const auto& c : cases) store.Write(std::string("/") + c.there, "old");
  RemoteFolder folder(Connect(), "/");
  for (const auto& c : cases) {
    std::string name = c.sent;
    host.Answer(kSkip);
    EXPECT_EQ(folder.Upload(At("local"), name), kSkipped) << c.sent;
    host.Answer(kSkip);
    EXPECT_EQ(folder.Rename("other", c.sent), kSkipped) << c.sent;
    EXPECT_EQ(store.Contents(std::string("/") + c.there), "old") << c.sent;
  }
}

TEST_F(OnStore, NoAnswerForAllCoversWhatTheSameTransferHasSent) {
  store.manners.ignoresCase = true;
  store.Write("/tree/other", "old");
  for (const char* name : {"README", "readme", "other"}) Make(std::string("tree\\") + name, "new");
  TransferFlags flags{.overwriteAll = true};
  RemoteFolder folder(Connect(), "/", {}, flags);
  std::string name = "tree";
  host.Answer(kSkip);
  EXPECT_EQ(folder.Upload(At("tree"), name), kDone);
  EXPECT_EQ(host.Questions().size(), 1u);
  EXPECT_EQ(store.Contents("/tree/other"), "new");
  EXPECT_EQ(store.Count("STOR"), 2);
}

}  // namespace
}  // namespace remote
