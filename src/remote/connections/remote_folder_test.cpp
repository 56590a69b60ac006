#include "remote/connections/remote_folder.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <filesystem>

#include "fileops/question_buttons.h"
#include "fileops/test_support.h"
#include "foundation/files/look_up.h"
#include "platform/clock.h"
#include "platform/files/changing.h"
#include "platform/paths.h"
#include "platform/test_support.h"
#include "remote/connections/server_to_server.h"
#include "remote/connections/slots.h"
#include "remote/download_file.h"
#include "remote/ftp/server_copy.h"
#include "remote/ftp_store_test_support.h"
#include "remote/transfer_notes.h"

namespace remote {
namespace {

enum { kOverwrite = kFirstAnswer, kSkip = kFirstAnswer + 2, kRename = kFirstAnswer + 5, kResume, kResumeAll };

void SendData(ScriptedFtp::Turn& turn, std::string_view bytes, const char* end = "226 done") {
  turn.control.Say("150 here");
  turn.data().Send(bytes);
  turn.control.Say(end);
}

std::ptrdiff_t Count(const ScriptedFtp& server, std::string_view verb) {
  return std::ranges::count_if(server.Commands(), [&](const auto& line) { return line.starts_with(verb); });
}

class OnServer : public OnStore {
 protected:
  ~OnServer() override { uses.clear(); }
  using OnStore::Connect;
  TProtoFtp& Connect() {
    if (!server) {
      Make("srv\\pub\\a", "remote");
      server.emplace(TestServer::Kind::Ftp, At("srv"));
    }
    return Connect(server->Settings());
  }
  CopyResult Upload(RemoteFolder& folder, const char* local, std::string name) {
    return folder.Upload(At(local), name);
  }

  std::optional<TestServer> server;
};

TEST_F(OnServer, ANameOnALineThatWasNotUnderstoodIsAskedAbout) {
  const ScriptedFtp odd([](ScriptedFtp::Turn& turn) {
    if (turn.Is("LIST")) SendData(turn, "total 8\r\n?? 12 yesterday My File.txt\r\n");
    if (turn.Is("STOR")) turn.control.Say("550 no");
    return turn.Is("LIST") || turn.Is("STOR");
  });
  Make("a");
  RemoteFolder folder(Connect(odd.Settings()), "/");
  host.Answer(kSkip);
  EXPECT_EQ(Upload(folder, "a", "My File.txt"), kSkipped);
  for (const char* name : {"total", "File"}) EXPECT_EQ(Upload(folder, "a", name), kFailed);
  EXPECT_EQ(Count(odd, "STOR"), 2);
}

TEST_F(OnServer, WhatHasNotArrivedWholeIsKnownLater) {
  ConnectionSettings settings;
  std::string directory = "/", known;
  const ScriptedFtp peer([&](ScriptedFtp::Turn& turn) {
    if (turn.Is("CWD")) directory = "/" + turn.command.substr(turn.Is("CWD /") ? 5 : 4);
    if (turn.Is("PWD")) turn.control.Say("257 \"" + directory + "\"");
    for (const char* path : {"/big", "/up/big"})
      if (turn.Is("STOR") && MayBePart(settings, path, 1)) known += path;
    if (turn.Is("LIST")) SendData(turn, "total 0\r\n");
    if (turn.Is("STOR big")) turn.control.Say("550 no");
    if (turn.Is("STOR cut")) {
      turn.control.Say("150 go on");
      turn.data().Read(1000);
      turn.control.Close();
    }
    return turn.Is("PWD") || turn.Is("LIST") || turn.Is("STOR");
  });
  settings = peer.Settings();
  Make("up\\big", std::string(100'000, 'x'));
  RemoteFolder folder(Connect(settings), "/");
  host.AnswerAlways(kNo);
  Upload(folder, "up\\big", "big");
  Upload(folder, "up", "up");
  EXPECT_EQ(known, "/big/up/big") << "as after a crash";
  EXPECT_FALSE(AnyUploadNoted());
  Upload(folder, "up\\big", "cut");
  EXPECT_TRUE(MayBePart(settings, "/cut", 1000));
}

TEST_F(OnServer, AFileThatIsSentToItselfKeepsItsBytes) {
  Make("srv\\tree\\a", "contents");
  RemoteFolder folder(Connect(), "/");
  ASSERT_EQ(std::system(("cd '" + HostAt("srv") + "' && ln pub/a pub/b && ln -s a pub/c").c_str()), 0);
  host.AnswerAlways(kOverwrite);
  for (const char* name : {"pub/a", "pub/b", "pub/c"}) EXPECT_EQ(Upload(folder, "srv\\pub\\a", name), kDone);
  EXPECT_EQ(Upload(folder, "srv\\tree", "tree"), kDone);
  EXPECT_EQ(Contents("srv\\pub\\a") + Contents("srv\\pub\\b") + Contents("srv\\tree\\a"),
            "remoteremotecontents");
  EXPECT_EQ(folder.ListWhole()->entries.size(), 2u);
}

// The server's disk is this one, so what happens to a file there happens to it here.
TEST_F(OnStore, NorWhereTheServerTellsNoTimesOrThoseOfItsOwnZone) {
  const std::string text(100'000, 'x');
  for (const int hours : {0, 2, -2}) {
    Make("f", text);
    store.Write("/f", text);
    store.before = [&, hours](ScriptedFtp::Turn& turn) {
      Entry file;
      EXPECT_EQ(Stat(At("f"), file), 0);
      const std::time_t time = file.modified / 1'000'000'000 + hours * 3600;
      if (turn.Is("STOR f")) Make("f");
      if (turn.Is("LIST")) store.Write("/f", text, time);
      if (!turn.Is("MDTM")) return false;
      char reply[32];
      std::strftime(reply, sizeof reply, "213 %Y%m%d%H%M%S", std::gmtime(&time));
      turn.control.Say(hours ? reply : "500 what?");
      return true;
    };
    std::string name = "f";
    host.Answer(kOverwrite);
    EXPECT_EQ(RemoteFolder(Connect(), "/").Upload(At("f"), name), kDone);
    EXPECT_TRUE(Contents("f") == text) << hours;
  }
  EXPECT_EQ(store.Count("STOR"), 0);

  store.before = [this](ScriptedFtp::Turn& turn) {
    if (turn.Is("STOR f")) Make("f");
    return false;
  };
  store.Write("/f", "another size");
  std::string name = "f";
  host.Answer(kOverwrite);
  EXPECT_EQ(RemoteFolder(Connect(), "/").Upload(At("f"), name), kFailed) << "less came than the file had";
}

// A new file would not have the mode of the old one.
TEST_F(OnStore, AFileOfTheSameSizeAndDateIsWrittenInPlace) {
  Entry file;
  ASSERT_EQ(Stat(Make("f", "new"), file), 0);
  for (const bool tellsTimes : {true, false}) {
    store.Write("/f", "old", file.modified / 1'000'000'000);
    store.before = [tellsTimes](ScriptedFtp::Turn& turn) {
      return !tellsTimes && turn.Is("MDTM") && (turn.control.Say("500 what?"), true);
    };
    std::string name = "f";
    host.Answer(kOverwrite);
    EXPECT_EQ(RemoteFolder(Connect(), "/").Upload(At("f"), name), kDone);
    EXPECT_EQ(store.Contents("/f"), "new");
  }
  EXPECT_EQ(store.Count("STOR f"), 2);
  EXPECT_EQ(store.Names("/"), std::vector<std::string>{"f"});
}

TEST_F(OnStore, AlsoFromAMediumThatIsOnlyRead) {
  const SmallVolume backup(MakeFolder("backup"), "size=1m");
  if (!backup.Mounted()) GTEST_SKIP() << "cannot mount here";
  Entry file;
  ASSERT_EQ(Stat(Make("backup\\f", "new"), file), 0);
  ASSERT_EQ(std::system(("mount -o remount,ro '" + HostAt("backup") + "'").c_str()), 0);
  store.Write("/f", "old", file.modified / 1'000'000'000);
  std::string name = "f";
  host.Answer(kOverwrite);
  EXPECT_EQ(RemoteFolder(Connect(), "/").Upload(At("backup\\f"), name), kDone);
  EXPECT_EQ(store.Contents("/f"), "new");
  EXPECT_EQ(store.Names("/"), std::vector<std::string>{"f"});
}

TEST_F(OnServer, NorDoesOneThatIsFetchedFromItselfLoseThem) {
  Make("srv\\tree\\a", "contents");
  TProtoFtp& ftp = Connect();
  host.AnswerAlways(kOverwrite);
  std::string tree = At("srv\\tree"), file = At("srv\\pub\\a");
  EXPECT_EQ(RemoteFolder(ftp, "/").Download({.Name = "tree", .Attr = attr::kFolder}, tree), kFailed);
  RemoteFolder pub(ftp, "/pub");
  EXPECT_EQ(pub.Download(pub.List()->entries.at(0), file), kFailed);
  EXPECT_EQ(pub.Download({.Name = "a", .Size = kSizeUnknown}, file), kFailed) << "as typed";
  EXPECT_EQ(Contents("srv\\pub\\a") + Contents("srv\\tree\\a"), "remotecontents");
}

TEST_F(OnStore, NoAnswerForAllCoversTheBackupOfAPart) {
  store.Write("/d/a", "new");
  store.Write("/d/a.bak", "theirs");
  store.before = [](ScriptedFtp::Turn& turn) {
    const bool cuts = turn.command == "RETR a";
    if (cuts) SendData(turn, "ne", "426 cut");
    return cuts;
  };
  constexpr int kOverwriteAll = kFirstAnswer + 1;
  std::string local = MakeFolder("d");
  Make("d\\a", "mine");
  host.Answer(kOverwriteAll).Answer(kSkip);
  EXPECT_EQ(RemoteFolder(Connect(), "/").Download({.Name = "d", .Attr = attr::kFolder}, local), kFailed);
  EXPECT_EQ(Contents("d\\a") + Contents("d\\a.bak"), "nemine");
}

TEST_F(OnServer, AFurtherAttemptThatSucceedsLeavesNoBackup) {
  bool cut = true;
  const ScriptedFtp shaky([&](ScriptedFtp::Turn& turn) {
    if (turn.Is("RETR")) std::exchange(cut, false) ? SendData(turn, "ne", "426 cut") : SendData(turn, "new");
    return turn.Is("RETR");
  });
  std::string local = Make("a.txt", "old");
  RemoteFolder folder(Connect(shaky.Settings()), "/", {.persistent = true});
  host.Answer(kOverwrite);
  EXPECT_EQ(folder.Download({.Name = "a.txt", .Size = 3}, local), kDone);
  EXPECT_EQ(Contents("a.txt"), "new");
  EXPECT_FALSE(PathExists(At("a.bak")));
}

TEST_F(OnStore, APrivateFileStaysPrivateWhenADownloadReplacesIt) {
  store.Write("/secret", "new");
  for (const bool keepsParts : {true, false}) {
    std::string local = Make("secret", "old");
    ASSERT_EQ(SetMode(local, 0600), 0);
    host.Answer(kOverwrite);
    RemoteFolder folder(Connect(), "/", {.keepsParts = keepsParts});
    EXPECT_EQ(folder.Download({.Name = "secret", .Size = 3}, local), kDone);
    Entry now;
    EXPECT_EQ(Stat(local, now), 0);
    EXPECT_EQ(now.mode & 0777, 0600u) << keepsParts;
    EXPECT_EQ(Contents("secret"), "new");
  }
}

TEST_F(OnServer, AFileThatIsSavedDuringTheQuestionIsAskedAboutAgain) {
  std::string local = Make("a", "old");
  RemoteFolder folder(Connect(), "/pub");
  host.meanwhile = [&] { Make("a", "saved just now"); };
  host.Answer(kOverwrite).Answer(kSkip);
  EXPECT_EQ(folder.Download({.Name = "a", .Size = 6}, local), kSkipped);
  EXPECT_EQ(Contents("a"), "saved just now");
}

TEST_F(OnServer, NothingIsFetchedToWhereADriveWasRemovedDuringTheQuestion) {
  const SmallVolume volume(MakeFolder("stick"), "size=1m");
  if (!volume.Mounted()) GTEST_SKIP() << "cannot mount here";
  std::string local = Make("stick\\a", "old");
  RemoteFolder folder(Connect(), "/pub");
  host.meanwhile = [&] { ASSERT_EQ(std::system(("umount -l '" + HostAt("stick") + "'").c_str()), 0); };
  host.Answer(kOverwrite).Answer(kOk);
  EXPECT_EQ(folder.Download({.Name = "a", .Size = 6}, local), kStopped);
  EXPECT_FALSE(PathExists(local));
}

TEST_F(OnServer, NothingIsSentToWhichALinkOfAnotherUserLeads) {
  if (geteuid() != 0) GTEST_SKIP() << "cannot give files away here";
  Make("secret");
  Make("up\\a");
  std::filesystem::create_symlink("../secret", HostAt("up\\key"));
  ASSERT_EQ(lchown(HostAt("up\\key").c_str(), 1234, 1234), 0);
  RemoteFolder folder(Connect(store.Login()), "/");
  std::string tree = "up", key = "key";
  EXPECT_EQ(folder.Upload(At("up"), tree), kDone);
  EXPECT_EQ(store.Names("/up"), std::vector<std::string>{"a"});
  host.Answer(buttons::SkipRetryAbort::kSkip);
  EXPECT_EQ(folder.Upload(At("up\\key"), key), kSkipped);
  EXPECT_FALSE(store.Exists("/key"));
}

TEST_F(OnServer, ADownloadedFolderGoesThroughNoLinkOfAnotherUser) {
  constexpr uid_t kEve = 1234;
  if (geteuid() != 0) GTEST_SKIP() << "cannot give files away here";
  MakeFolder("precious");
  MakeFolder("eve");
  std::filesystem::create_directory_symlink("../precious", HostAt("eve\\pub"));
  ASSERT_EQ(lchown(HostAt("eve\\pub").c_str(), kEve, kEve), 0);
  std::string local = At("eve\\pub");
  RemoteFolder folder(Connect(), "/");
  const FileData pub{.Name = "pub", .Attr = attr::kFolder};
  host.Answer(kOk);
  EXPECT_EQ(folder.Download(pub, local), kSkipped);
  EXPECT_FALSE(PathExists(At("precious\\a")));

  ASSERT_EQ(lchown(HostAt("eve\\pub").c_str(), 0, 0), 0);
  host.Answer(kYes);
  EXPECT_EQ(folder.Download(pub, local), kDone);
  EXPECT_EQ(Contents("precious\\a"), "remote");
}

TEST_F(OnServer, NorIntoOneThatTakesThePlaceOfItsTargetMeanwhile) {
  for (const char* name : {"/slow/a", "/slow/b", "/slow/sub/c"}) store.Write(name, "remote");
  MakeFolder("precious");
  const auto swap = [&](ScriptedFtp::Turn& turn) {
    if (turn.Is("RETR a")) {
      std::filesystem::rename(HostAt("eve\\slow"), HostAt("eve\\old"));
      std::filesystem::create_directory_symlink("../precious", HostAt("eve\\slow"));
    }
    return false;
  };
  store.before = swap;
  RemoteFolder folder(OnStore::Connect(), "/");
  MakeFolder("eve");
  std::string local = At("eve\\slow");
  EXPECT_EQ(folder.Download({.Name = "slow", .Attr = attr::kFolder}, local), kFailed);
  EXPECT_EQ(Contents("eve\\old\\a"), "remote");
  EXPECT_TRUE(std::filesystem::is_empty(HostAt("precious")));
}

TEST_F(OnServer, NorDoesAFurtherAttemptGoThere) {
  store.Write("/a", "remote");
  bool swapped = false;
  store.before = [&](ScriptedFtp::Turn& turn) {
    if (!turn.Is("RETR") || std::exchange(swapped, true)) return false;
    std::filesystem::rename(HostAt("eve\\to"), HostAt("eve\\old"));
    std::filesystem::create_directory_symlink("../precious", HostAt("eve\\to"));
    turn.control.Close();
    return true;
  };
  MakeFolder("precious");
  MakeFolder("eve\\to");
  std::string local = At("eve\\to\\a");
  RemoteFolder folder(OnStore::Connect(), "/", {.persistent = true});
  EXPECT_EQ(folder.Download({.Name = "a", .Size = 6}, local), kFailed);
  EXPECT_TRUE(std::filesystem::is_empty(HostAt("precious")));
}

TEST_F(OnServer, WhatOthersSendDuringTheQuestionIsAskedAboutAgain) {
  Make("up\\a", "mine");
  Make("srv\\b", "mine");
  RemoteFolder folder(Connect(), "/");
  const std::function<CopyResult()> ways[] = {[&] { return Upload(folder, "up\\a", "pub/a"); },
                                              [&] { return Upload(folder, "up", "pub"); },
                                              [&] { return folder.Rename("b", "pub/a"); }};
  std::string theirs = "theirs";
  for (const auto& bring : ways) {
    host.meanwhile = [&] { Make("srv\\pub\\a", theirs += "+"); };
    host.Answer(kOverwrite).Answer(kSkip);
    EXPECT_NE(bring(), kFailed);
    EXPECT_EQ(Contents("srv\\pub\\a"), theirs);
    EXPECT_EQ(host.AnswersLeft(), 0);
  }
  host.Answer(kOverwrite);
  EXPECT_EQ(ways[0](), kDone);
  EXPECT_EQ(Contents("srv\\pub\\a"), "mine");
}

TEST_F(OnServer, AnUploadSeesWhatOthersHaveSentInTheMeantime) {
  Make("up\\x", "mine");
  RemoteFolder folder(Connect(), "/pub");
  EXPECT_EQ(Upload(folder, "up\\x", "first"), kDone);
  Make("srv\\pub\\x", "theirs");
  LetTimePass(60'000);
  host.Answer(kSkip);
  EXPECT_EQ(Upload(folder, "up\\x", "x"), kSkipped);
  EXPECT_EQ(Contents("srv\\pub\\x"), "theirs");
}

TEST_F(OnServer, AnswersForAllDoNotCoverWhatThisRunWrote) {
  Make("one", std::string(40000, 'a'));
  Make("two", std::string(50000, 'b'));
  TransferFlags flags{.resumeAll = true};
  RemoteFolder folder(Connect(), "/pub", {}, flags);
  EXPECT_EQ(Upload(folder, "one", "both"), kDone);
  LetTimePass(60'000);
  host.Answer(kOverwrite).Answer(kSkip);
  EXPECT_EQ(Upload(folder, "two", "both"), kDone);
  EXPECT_EQ(Contents("srv\\pub\\both"), Contents("two"));

  flags = {.overwriteAll = true};
  EXPECT_EQ(folder.Rename("both", "a"), kDone);
  EXPECT_EQ(Upload(folder, "one", "other"), kDone);
  EXPECT_EQ(folder.Rename("other", "a"), kSkipped);
  EXPECT_EQ(Contents("srv\\pub\\a"), Contents("two"));
  EXPECT_TRUE(flags.overwriteAll);
}

TEST_F(OnServer, AnEditedCopyReplacesWhatOthersHaveChangedOnlyAfterAWarning) {
  TProtoFtp& ftp = Connect();
  TakenFile listed = RemoteFolder(ftp, "/pub").Stamped(RemoteFolder(ftp, "/pub").List()->entries.at(0));
  EXPECT_EQ(RemoteFolder(ftp, "/pub").UploadBack(Make("copy", "edited"), listed), kDone);
  Make("srv\\pub\\a", "theirs, longer");
  host.Answer(kNo);
  EXPECT_EQ(RemoteFolder(ftp, "/pub").UploadBack(Make("copy", "again"), listed), kSkipped);
  EXPECT_EQ(Contents("srv\\pub\\a"), "theirs, longer");
  host.meanwhile = [&] { Make("srv\\pub\\a", "theirs, even longer"); };
  host.Answer(kYes).Answer(kNo);
  EXPECT_EQ(RemoteFolder(ftp, "/pub").UploadBack(At("copy"), listed), kSkipped);
  EXPECT_EQ(Contents("srv\\pub\\a"), "theirs, even longer");
  host.Answer(kYes);
  EXPECT_EQ(RemoteFolder(ftp, "/pub").UploadBack(At("copy"), listed), kDone);
  EXPECT_EQ(Contents("srv\\pub\\a"), "again");
}

TEST_F(OnStore, AnEditedCopyIsSentAgainWhenItBreaksOff) {
  store.Link("/pub/link", "/pub/a");
  TProtoFtp& ftp = Connect();
  TakenFile taken;
  for (const bool link : {true, false})
    for (const std::size_t size : {10'000, 80'000}) {
      store.Write("/pub/a", std::string(size + 1000, 'a'), std::time(nullptr) - 60);
      Make("copy", std::string(size, 'b'));
      taken = RemoteFolder(ftp, "/pub").Stamped(RemoteFolder(ftp, "/pub").ListWhole()->entries.at(link));
      store.manners.hangsUpAfter = 5000;
      EXPECT_EQ(RemoteFolder(ftp, "/pub").UploadBack(At("copy"), taken), kDone);
      EXPECT_TRUE(store.Contents("/pub/a") == Contents("copy")) << link << size;
      EXPECT_FALSE(taken.isPart);
    }

  store.before = [](ScriptedFtp::Turn& turn) {
    const bool dies = turn.Is("STOR") || turn.Is("USER");
    if (dies) turn.control.Close();
    return dies;
  };
  constexpr int kAbort = kFirstAnswer + 2;
  host.Answer(kAbort);  // no further login
  EXPECT_EQ(RemoteFolder(ftp, "/pub").UploadBack(At("copy"), taken), kFailed);
  EXPECT_TRUE(taken.isPart);
}

TEST_F(OnServer, ATreeThatGoesIntoItselfLeavesItsOwnCopyOut) {
  Make("srv\\pub\\sub\\b", "b");
  RemoteFolder root(Connect(), "/");
  std::string local = At("srv\\pub\\sub\\pub"), name = "pub/sub/sub";
  EXPECT_EQ(root.Download({.Name = "pub", .Attr = attr::kFolder}, local), kFailed);
  EXPECT_TRUE(PathExists(At("srv\\pub\\sub\\pub\\sub\\b")));
  EXPECT_FALSE(PathExists(At("srv\\pub\\sub\\pub\\sub\\pub")));
  EXPECT_EQ(root.Upload(At("srv\\pub\\sub"), name), kFailed);
  EXPECT_TRUE(PathExists(At("srv\\pub\\sub\\sub\\b")));
  EXPECT_FALSE(PathExists(At("srv\\pub\\sub\\sub\\sub")));
}

TEST_F(OnServer, WorkStaysInItsFolder) {
  TProtoFtp& ftp = Connect();
  Make("srv\\a", "elsewhere");
  RemoteFolder pub(ftp, "/pub"), gone(ftp, "/gone");
  ASSERT_TRUE(pub.List());
  ASSERT_TRUE(ftp.SendCommand("CDUP"));
  host.Answer(kOk);
  EXPECT_EQ(gone.Delete({.Name = "a"}), kStopped);
  EXPECT_EQ(pub.Delete({.Name = "a"}), kDone);
  EXPECT_EQ(Contents("srv\\a"), "elsewhere");
  EXPECT_FALSE(PathExists(At("srv\\pub\\a")));
}

TEST_F(OnServer, NothingIsReplacedWithoutItsQuestion) {
  RemoteFolder root(Connect(), "/"), seenByOther(Connect(), "/pub");
  Make("local", "local");
  EXPECT_EQ(seenByOther.List()->entries.size(), 1u);
  host.Answer(kSkip);
  EXPECT_EQ(Upload(root, "local", "pub/a"), kSkipped);
  EXPECT_EQ(Upload(root, "local", "pub/b"), kDone);
  EXPECT_EQ(seenByOther.List()->entries.size(), 2u);
  host.Answer(kSkip).Answer(kSkip);
  EXPECT_EQ(Upload(root, "local", "pub/b"), kSkipped);
  EXPECT_EQ(seenByOther.Rename("b", "a"), kSkipped);
  EXPECT_EQ(Contents("srv\\pub\\a"), "remote");
  EXPECT_EQ(seenByOther.Rename("b", "B"), kDone);
  EXPECT_EQ(seenByOther.Rename("B", RemoteNameFor("../*.*", "B")), kDone);
  EXPECT_EQ(Contents("srv\\B"), "local");
  EXPECT_EQ(host.AnswersLeft(), 0);
}

TEST_F(OnServer, AnUploadResumesOnlyWhatIsShorter) {
  RemoteFolder folder(Connect(), "/pub");
  Make("local", std::string(40000, 'a') + "end");
  Make("srv\\pub\\part", std::string(35000, 'a'));
  Make("srv\\pub\\longer", std::string(40100, 'x'));
  host.Answer(kResume).Answer(kOverwrite);
  EXPECT_EQ(Upload(folder, "local", "part"), kDone);
  EXPECT_EQ(Upload(folder, "local", "longer"), kDone);
  EXPECT_EQ(host.Questions().back().buttons.find("Resume"), std::string::npos);
  for (const char* name : {"srv\\pub\\part", "srv\\pub\\longer"})
    EXPECT_EQ(Contents(name), Contents("local"));
}

// Until it breaks off, the part is written to, so it is newer than the change.
TEST_F(OnStore, APartIsNotContinuedFromAFileThatChangedWhileItWasSent) {
  const std::string first(100'000, 'a'), second = "b" + first.substr(1);
  const ConnectionSettings account = store.Login();
  std::string name = "up";
  Entry before;
  ASSERT_EQ(Stat(Make(name, first), before), 0);
  {
    const UploadNote sent(Connect(account), "/up", before);
    progress.Cancel();
  }
  progress.Restart();
  store.Write("/up", first.substr(0, 60'000), std::time(nullptr) + 60);
  Make(name, second);
  host.Answer(kResume).Answer(kOverwrite);
  EXPECT_EQ(RemoteFolder(Connect(account), "/").Upload(At(name), name), kDone);
  EXPECT_TRUE(store.Contents("/up") == second);
}

// The target has to call the source, and empties the file first.
TEST_F(OnStore, ServersThatDoNotReachEachOtherCostNoTarget) {
  FtpStore from;
  from.Write("/f", "new");
  store.Write("/f", "old", 1'000'000'000);
  store.before = [this](ScriptedFtp::Turn& turn) {
    if (!turn.Is("STOR ")) return false;
    store.Write("/" + turn.command.substr(5), "");
    return turn.control.Say("425 Failed to establish connection"), true;
  };
  ConnectionSettings source = from.Login();
  source.passive = false;
  EXPECT_NE(CopyBetweenServers(Connect(source), Connect(), "f", "f", 3, TransferMode::Binary, false, true),
            ServerCopyResult::Copied);
  EXPECT_EQ(store.Contents("/f"), "old");
  EXPECT_EQ(store.Names("/"), std::vector<std::string>{"f"});
}

TEST_F(OnStore, AFileIsCopiedToAServerAlsoWhereItsFolderTakesNoNewOne) {
  FtpStore from;
  from.Write("/f", "newer");
  store.Write("/f", "old", 1'000'000'000);
  store.before = [](ScriptedFtp::Turn& turn) {
    return turn.Is("STOR zarvane-") && (turn.control.Say("553 Could not create file."), true);
  };
  EXPECT_EQ(
      CopyBetweenServers(Connect(from.Login()), Connect(), "f", "f", 5, TransferMode::Binary, false, true),
      ServerCopyResult::Copied);
  EXPECT_EQ(store.Contents("/f"), "newer");
  uses.clear();
}

TEST_F(OnStore, ADateThatIsLostWithTheConnectionIsSentOnceMore) {
  store.manners.namesMlsd = true;
  store.before = [this](ScriptedFtp::Turn& turn) {
    if (!turn.Is("MFMT") || store.Count("MFMT") > 1) return false;
    turn.control.Close();
    return true;
  };
  RemoteFolder folder(Connect(), "/");
  for (std::string name : {"a", "b"}) {
    ASSERT_EQ(SetTime(Make(name), 1'000'000'000'000'000'000), 0);
    EXPECT_EQ(folder.Upload(At(name), name), kDone);
  }
  const std::vector<std::string> sent = store.Commands();
  for (const char* line : {"a", "/a", "b"})
    EXPECT_EQ(std::ranges::count(sent, "MFMT 20010909014640 " + std::string(line)), 1) << line;
}

// Some servers stay in a folder when it gets another name.
TEST_F(OnStore, TheFolderIsEnteredAnewWhenAnotherHasTakenItsPlace) {
  store.Write("/pub/a", "a");
  RemoteFolder folder(Connect(), "/pub");
  ASSERT_TRUE(folder.List());
  store.before = [this](ScriptedFtp::Turn& turn) {
    return turn.Is("PWD") && store.Count("CWD") < 2 && (turn.control.Say("257 \"/pub.old\""), true);
  };
  LetTimePass(6000);
  ASSERT_TRUE(folder.List());
  EXPECT_EQ(store.Count("CWD /pub"), 2);
}

TEST_F(OnServer, WhatTheUserHasAgreedToLeaveOutIsNoFailureOfItsFolder) {
  Make("tree\\x", "x");
  std::filesystem::create_symlink("nowhere", HostAt("tree\\dead"));
  std::filesystem::create_directory_symlink("..", HostAt("tree\\up"));
  ASSERT_EQ(mkfifo(std::string(HostAt("tree\\pipe")).c_str(), 0600), 0);
  RemoteFolder folder(Connect(), "/pub");
  host.Answer(kYes);  // only the pipe is asked about
  EXPECT_EQ(Upload(folder, "tree", "tree"), kSkipped);
  EXPECT_EQ(Contents("srv\\pub\\tree\\x"), "x");
}

TEST_F(OnServer, GrayBitsNeedAListedMode) {
  RemoteFolder folder(Connect(), "/pub");
  ASSERT_EQ(SetMode(At("srv\\pub\\a"), 0444), 0);
  host.Answer(kOk);
  EXPECT_EQ(folder.ChangeMode({.Name = "a"}, 0200, 0577), kStopped);
  EXPECT_EQ(folder.ChangeMode(folder.List()->entries.at(0), 0200, 0577), kDone);
  EXPECT_EQ(folder.List()->entries.at(0).UnixMode, 0644);
}

TEST_F(OnServer, NothingIsCopiedOntoOrIntoItself) {
  TProtoFtp &source = Connect(), &target = Connect();
  const auto copy = [&](const char* from, const FileData& entry, const char* to) {
    ServerToServer between(source, from, target, TransferMode::Binary,
                           false);  // pyftpdlib must not listen for a file
    return between.Prepare(to, 1) ? between.Copy(entry) : kFailed;
  };
  host.Answer(kOk).Answer(kOk);
  EXPECT_EQ(copy("/pub", {.Name = "a"}, "/pub/a"), kStopped);
  EXPECT_EQ(copy("/", {.Name = "pub", .Attr = attr::kFolder}, "/pub"), kStopped);
  EXPECT_EQ(copy("/pub", {.Name = "a", .Size = 6}, "/*.new"), kDone);
  EXPECT_EQ(Contents("srv\\a.new"), "remote");
  EXPECT_EQ(Contents("srv\\pub\\a"), "remote");
}

TEST_F(OnServer, ABrokenListingUploadsNothing) {
  const ScriptedFtp scripted([](ScriptedFtp::Turn& turn) {
    if (!turn.Is("LIST")) return false;
    turn.control.Say("150 here");
    turn.data().Close();
    turn.control.Say("426 broken");
    return true;
  });
  RemoteFolder folder(Connect(scripted.Settings()), "/");
  Make("local", "x");
  host.AnswerAlways(kOk);
  EXPECT_EQ(Upload(folder, "local", "a"), kStopped);
  EXPECT_TRUE(std::ranges::none_of(scripted.Commands(),
                                   [](const std::string& line) { return line.starts_with("STOR"); }));
  uses.clear();
}

TEST_F(OnServer, AFurtherAttemptContinuesOnlyWhatItHasWritten) {
  const std::string whole = std::string(30000, 'n') + std::string(30000, 'm');
  int requests = 0;
  std::size_t offset = 0;
  const ScriptedFtp scripted([&](ScriptedFtp::Turn& turn) {
    if (turn.Is("REST")) {
      offset = std::stoul(turn.command.substr(5));
      turn.control.Say("350 ok");
      return true;
    }
    if (!turn.Is("RETR")) return false;
    if (++requests == 1) {  // before a byte has come: the old file is still there
      turn.control.Close();
      return true;
    }
    EXPECT_EQ(offset > 0, requests == 3);
    turn.control.Say("150 here");
    turn.data().Send(whole.substr(offset, requests == 2 ? 30000 : whole.npos));
    turn.control.Say(requests == 2 ? "426 broken" : "226 done");
    return true;
  });
  RemoteFolder folder(Connect(scripted.Settings()), "/", {.persistent = true});
  std::string local = Make("file", std::string(20000, 'o'));
  host.Answer(kOverwrite).AnswerAlways(kOk);
  EXPECT_EQ(folder.Download({.Name = "file", .Size = 60000}, local), kDone);
  EXPECT_TRUE(Contents("file") == whole);
  uses.clear();
}

TEST_F(OnServer, NamesThatAListingHidesAreAskedAbout) {
  std::string folder = "/";
  const ScriptedFtp scripted([&](ScriptedFtp::Turn& turn) {
    if (turn.Is("CWD")) folder = turn.command.substr(4) == "/" ? "/" : "/site";
    if (turn.Is("PWD")) return turn.control.Say("257 \"" + folder + "\""), true;
    if (turn.Is("STOR")) return turn.control.Say("550 no"), true;
    if (!turn.Is("LIST")) return false;
    const std::string line = "-rw-r--r-- 1 u g 5 Jan  1  2020 ";
    SendData(turn, line + "blank \r\n" + (turn.Is("LIST -la") ? line + ".htaccess\r\n" : ""));
    return true;
  });
  RemoteFolder root(Connect(scripted.Settings()), "/");
  Make("site\\.htaccess");
  Make("site\\" + NameFromHost("blank "));
  host.AnswerAlways(kSkip);
  EXPECT_EQ(Upload(root, "site", "site"), kDone);
  EXPECT_EQ(host.Questions().size(), 2u);
  EXPECT_EQ(Count(scripted, "STOR"), 0);
  uses.clear();
}

TEST_F(OnServer, WalksDoNotBelieveWhatAPanelSawEarlier) {
  TProtoFtp& ftp = Connect();
  RemoteFolder root(ftp, "/"), pub(ftp, "/pub");
  ASSERT_TRUE(pub.List());
  Make("srv\\pub\\new", "theirs");
  std::string local = At("down");
  EXPECT_EQ(root.Download({.Name = "pub", .Attr = attr::kFolder}, local), kDone);
  EXPECT_TRUE(PathExists(At("down\\new")));
  Make("srv\\pub\\newer", "theirs");
  Make("up\\newer", "mine");
  host.Answer(kSkip);
  EXPECT_EQ(Upload(root, "up", "pub"), kDone);
  EXPECT_EQ(Contents("srv\\pub\\newer"), "theirs");
}

TEST_F(OnServer, AnUploadSeesWhatAnotherJobHasSentMeanwhile) {
  RemoteFolder queue(Connect(), "/pub"), panel(Connect(), "/pub");
  Make("one", "queue");
  Make("two", "panel");
  EXPECT_EQ(Upload(queue, "one", "first"), kDone);
  std::jthread([&] { EXPECT_EQ(Upload(panel, "two", "second"), kDone); }).join();
  host.Answer(kSkip);
  EXPECT_EQ(Upload(queue, "one", "second"), kSkipped);
  EXPECT_EQ(Contents("srv\\pub\\second"), "panel");
}

TEST_F(OnServer, ResumeAllNeitherCutsALongerFileNorTakesAnUnknownSizeForNothing) {
  TransferFlags flags{.resumeAll = true};
  RemoteFolder folder(Connect(), "/pub", {}, flags);
  std::string empty = Make("empty", "");
  EXPECT_EQ(folder.Download({.Name = "a"}, empty), kDone);
  EXPECT_EQ(Contents("empty"), "remote");
  Make("short", "x");
  host.Answer(kSkip);
  EXPECT_EQ(Upload(folder, "short", "a"), kSkipped);
  EXPECT_EQ(Contents("srv\\pub\\a"), "remote");
  EXPECT_TRUE(flags.resumeAll);
}

TEST_F(OnServer, ALinkThatArrivesInPartFailsItsTree) {
  std::string folder = "/";
  const ScriptedFtp scripted([&](ScriptedFtp::Turn& turn) {
    if (turn.Is("CWD")) folder = turn.command.substr(4) == "/" ? "/" : "/d";
    if (turn.Is("PWD")) return turn.control.Say("257 \"" + folder + "\""), true;
    if (turn.Is("LIST")) SendData(turn, "lrwxrwxrwx 1 u g 5 Jan  1  2020 latest.iso -> 7.iso\r\n");
    if (turn.Is("RETR")) SendData(turn, "half", "426 broken");
    return turn.Is("LIST") || turn.Is("RETR");
  });
  RemoteFolder root(Connect(scripted.Settings()), "/");
  Make("d\\latest.iso", "old");
  std::string local = At("d");
  host.Answer(kOverwrite);
  EXPECT_EQ(root.Download({.Name = "d", .Attr = attr::kFolder}, local), kFailed);
  uses.clear();
}

TEST_F(OnServer, AnotherFileIsNotTriedAgain) {
  RemoteFolder folder(Connect(), "/pub", {.persistent = true});
  Make("srv\\pub\\big", std::string(40000, 'n'));
  std::string local = Make("big", std::string(20000, 'o'));
  host.Answer(kResume).AnswerAlways(kOk);
  EXPECT_EQ(folder.Download({.Name = "big", .Size = 40000}, local), kFailed);
  EXPECT_EQ(host.Questions().size(), 2u);
  EXPECT_TRUE(Contents("big") == std::string(20000, 'o'));
}

TEST_F(OnServer, WorkGoesOnAfterTheServerHasHungUp) {
  TProtoFtp &ftp = Connect(), &other = Connect();
  RemoteFolder folder(ftp, "/pub");
  const auto hangUp = [&] {
    for (TProtoFtp* each : {&ftp, &other}) {
      if (each->StillConnected()) EXPECT_TRUE(each->SendCommand("QUIT"));
      while (each->StillConnected()) std::this_thread::yield();
    }
  };
  std::string local = At("fetched");
  hangUp();
  EXPECT_EQ(folder.Download({.Name = "a"}, local), kDone);
  host.meanwhile = hangUp;
  host.Answer(kOverwrite);
  EXPECT_EQ(folder.Download({.Name = "a"}, local), kDone);
  host.Answer(kOverwrite);
  EXPECT_EQ(Upload(folder, "fetched", "a"), kDone);
  EXPECT_EQ(Contents("srv\\pub\\a"), "remote");
  host.meanwhile = {};
  hangUp();
  ServerToServer between(ftp, "/pub", other, TransferMode::Binary, false);
  EXPECT_TRUE(between.Prepare("/b", 1));
  EXPECT_EQ(between.Copy({.Name = "a", .Size = 6}), kDone);
  hangUp();
  EXPECT_EQ(folder.Delete({.Name = "a"}), kDone);
}

TEST_F(OnServer, ANewLocalNameStaysInTheTargetFolder) {
  RemoteFolder folder(Connect(), "/pub");
  std::string local = Make("to\\a", "old");
  host.Answer(kRename).Answer(kOk, "10:30");
  EXPECT_EQ(folder.Download({.Name = "a"}, local), kDone);
  EXPECT_EQ(Contents("to\\" + NameFromHost("10:30")), "remote");
}

TEST_F(OnServer, AFileThatHasTakenTheBackupsNameStays) {
  DownloadBackup backup;
  ASSERT_TRUE(backup.MoveAside(Make("a.txt", "old")));
  ASSERT_EQ(Remove(At("a.bak")), 0);
  Make("a.bak", "somebody else's");
  backup.Finish(true);
  EXPECT_TRUE(PathExists(At("a.bak")));
}

TEST_F(OnServer, NothingResumesBehindALinkOfAnotherUser) {
  if (geteuid() != 0) GTEST_SKIP() << "cannot give files away here";
  Make("private", "small");
  std::filesystem::create_symlink("private", HostAt("part"));
  EXPECT_EQ(DownloadFile().OpenForResume(At("part")), 0);
  ASSERT_EQ(lchown(HostAt("part").c_str(), 1234, 1234), 0);
  EXPECT_EQ(DownloadFile().OpenForResume(At("part")), io::kDenied);
}

TEST_F(OnServer, LocalTargetsAreFoldersNamesOrMasks) {
  Make("to\\x");
  EXPECT_EQ(LocalPathFor(*CheckLocalTarget(host, "", At("to"), 2), "a"), At("to\\a"));
  EXPECT_EQ(LocalPathFor(*CheckLocalTarget(host, "to\\*.bak", At(""), 2), "a.txt"), At("to\\a.bak"));
  EXPECT_EQ(LocalPathFor(*CheckLocalTarget(host, "b", At("to"), 1), "a"), At("to\\b"));
  host.Answer(kOk);
  EXPECT_FALSE(CheckLocalTarget(host, "b", At("to"), 2));
}

}  // namespace
}  // namespace remote
