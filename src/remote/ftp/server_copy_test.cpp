#include "remote/ftp/server_copy.h"

#include <gtest/gtest.h>

#include "remote/connections/server_to_server.h"
#include "remote/ftp_store_test_support.h"

namespace remote {
namespace {

TEST_F(OnStore, ACopyThatIsTheSourceItselfEmptiesNothing) {
  store.Write("/home/pub/a", "contents");
  store.Link("/other", "/home/pub");
  store.Link("/links/a", "/home/pub/a");
  TProtoFtp &all = Connect(), &home = Connect(store.Login("/home"));
  host.AnswerAlways(kFirstAnswer);  // overwrite
  for (const char* folder : {"/home/pub", "/other", "/links"}) {
    ServerToServer between(home, "/pub", all, TransferMode::Binary, false);
    ASSERT_TRUE(between.Prepare(folder, 2));
    // Another server may have such a link with the same date, so that one is copied, by way of a new file.
    const bool link = folder == std::string("/links");
    EXPECT_EQ(between.Copy({.Name = "a", .Size = 8}), link ? kDone : kStopped) << folder;
    EXPECT_EQ(store.Contents("/home/pub/a"), "contents") << folder;
    EXPECT_EQ(store.Names(folder), std::vector<std::string>{"a"});
  }
  store.Link("/links/a", "/home/pub/a");
  ServerToServer fromLink(Connect(), "/links", all, TransferMode::Binary, false);
  ASSERT_TRUE(fromLink.Prepare("/home/pub", 1));
  EXPECT_EQ(fromLink.Copy({.Name = "a", .Size = 11, .Flags = flag::kLink}), kDone);
  EXPECT_EQ(store.Contents("/home/pub/a"), "contents");
  TransferFlags flags{.overwriteAll = true};
  NameList written;
  for (const char* into : {"/home/pub", "/other", "/home/pub/pub"})
    EXPECT_EQ(CopyDirBetweenServers(home, all, "/pub", into, TransferMode::Binary, flags, written, false),
              ServerCopyResult::Failed)
        << into;
  EXPECT_EQ(store.Contents("/home/pub/a"), "contents");
  EXPECT_EQ(store.Names("/home/pub/pub"), std::vector<std::string>{"a"}) << "and has an end";
}

TEST_F(OnStore, AFileIsCopiedOverItsOwnHardLinkWithoutLoss) {
  store.Write("/a", "contents");
  store.HardLink("/pub/b", "/a");
  TProtoFtp &from = Connect(), &to = Connect(store.Login("/pub"));
  EXPECT_EQ(CopyBetweenServers(from, to, "a", "b", 8, TransferMode::Binary, false, true),
            ServerCopyResult::Copied);
  EXPECT_EQ(store.Contents("/a") + store.Contents("/pub/b"), "contentscontents");
  EXPECT_EQ(store.Names("/pub"), std::vector<std::string>{"b"});
}

TEST_F(OnStore, AFileDoesNotTakeThePlaceOfAFolder) {
  FtpStore other;
  store.Write("/backup", "a file");
  other.Write("/backup/letters", "a folder");
  EXPECT_NE(CopyBetweenServers(Connect(), Connect(other.Login()), "backup", "backup", 6, TransferMode::Binary,
                               false, true),
            ServerCopyResult::Copied);
  EXPECT_EQ(other.Contents("/backup/letters"), "a folder");
  uses.clear();
}

TEST_F(OnStore, ACancelledCopyLeavesNoFileOfItsOwnOnTheServer) {
  store.Write("/a", "contents");
  store.HardLink("/pub/b", "/a");
  store.before = [&](ScriptedFtp::Turn& turn) {
    if (!turn.Is("STOR")) return false;
    turn.control.Say("150 go");
    store.Write("/pub/" + turn.command.substr(5), "cont");
    progress.Cancel();
    return true;
  };
  TProtoFtp &from = Connect(), &to = Connect(store.Login("/pub"));
  EXPECT_EQ(CopyBetweenServers(from, to, "a", "b", 8, TransferMode::Binary, false, true),
            ServerCopyResult::Aborted);
  store.before = {};
  EXPECT_EQ(store.Names("/pub"), std::vector<std::string>{"b"});
  EXPECT_EQ(store.Contents("/pub/b"), "contents");
}

TEST_F(OnStore, ACopyThatArrivesShorterHasFailed) {
  FtpStore other;
  store.Write("/a", "contents");
  other.before = [&](ScriptedFtp::Turn& turn) {
    if (!turn.Is("SIZE")) return false;
    other.Write("/a", "cont");
    return false;
  };
  TProtoFtp &from = Connect(), &to = Connect(other.Login());
  EXPECT_EQ(CopyBetweenServers(from, to, "a", "a", 8, TransferMode::Binary, false), ServerCopyResult::Failed);
  uses.clear();
}

}  // namespace
}  // namespace remote
