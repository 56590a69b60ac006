#include <gtest/gtest.h>

#include <fstream>

#include "remote/connections/remote_folder.h"
#include "remote/connections/server_to_server.h"
#include "remote/ftp_store_test_support.h"

namespace remote {
namespace {

TEST_F(OnStore, FilesGoUpDownAndFromLoginToLogin) {
  store.Write("/home/pub/a", "remote");
  store.Link("/home/link", "/home/pub");
  TProtoFtp &all = Connect(), &home = Connect(store.Login("/home"));
  RemoteFolder folder(home, "/pub");
  std::string local = At("down"), name = "b";
  EXPECT_EQ(folder.Download(folder.List()->entries.at(0), local), kDone);
  EXPECT_EQ(folder.Upload(local, name), kDone);
  EXPECT_EQ(store.Contents("/home/link/b"), "remote");
  ServerToServer between(home, "/pub", all, TransferMode::Binary, false);
  ASSERT_TRUE(between.Prepare("/", 1));
  EXPECT_EQ(between.Copy({.Name = "b", .Size = 6}), kDone);
  EXPECT_EQ(store.Names("/"), (std::vector<std::string>{"b", "home"}));
  EXPECT_EQ(folder.Rename("a", "c"), kDone);
  EXPECT_EQ(folder.Delete({.Name = "b"}), kDone);
  EXPECT_EQ(store.Names("/home/pub"), std::vector<std::string>{"c"});
}

// To pyftpdlib a data connection that was reset is the end of the file.
TEST_F(OnStore, AFileThatNoCommandCanNameHoldsUpNoOther) {
  Make("up\\a");
  Make("up\\z");
  std::ofstream(HostAt("up") + "/new\nline") << "x";
  std::string name = "up";
  host.Answer(kYes);  // go on
  EXPECT_EQ(RemoteFolder(Connect(), "/").Upload(At("up"), name), kSkipped);
  EXPECT_EQ(store.Names("/up"), (std::vector<std::string>{"a", "z"}));
}

TEST_F(OnStore, AnUploadThatArrivesShorterHasFailed) {
  store.before = [this](ScriptedFtp::Turn& turn) {
    if (turn.Is("SIZE")) store.Write("/big", "half");
    return false;
  };
  Make("big", std::string(100'000, 'x'));
  std::string name = "big";
  EXPECT_EQ(RemoteFolder(Connect(), "/").Upload(At("big"), name), kFailed);
}

}  // namespace
}  // namespace remote
