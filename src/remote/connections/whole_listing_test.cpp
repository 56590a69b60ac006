// What servers keep to themselves, or say in their own way: nothing may be lost by believing a listing.
#include <gtest/gtest.h>

#include <atomic>

#include "fileops/question_buttons.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "remote/connections/left_out.h"
#include "remote/connections/remote_folder.h"
#include "remote/connections/server_to_server.h"
#include "remote/ftp_store_test_support.h"

namespace remote {
namespace {

enum { kOverwrite = kFirstAnswer, kSkip = kFirstAnswer + 2 };
using Names = std::vector<std::string>;

FileData Folder(const char* name) {
  return {.Name = name, .Attr = attr::kFolder};
}

TEST_F(OnStore, TreesTakeTheirDotFilesAlong) {
  store.manners.hidesDotFiles = true;
  store.Write("/site/.htaccess", "deny");
  store.Write("/site/.git/config", "core");
  TProtoFtp &ftp = Connect(), &other = Connect();
  std::string local = At("site");
  EXPECT_EQ(RemoteFolder(ftp, "/").Download(Folder("site"), local), kDone);
  EXPECT_EQ(Contents("site\\.htaccess") + Contents("site\\.git\\config"), "denycore");
  ServerToServer between(ftp, "/", other, TransferMode::Binary, false);
  ASSERT_TRUE(between.Prepare("/copy", 1));
  EXPECT_EQ(between.Copy(Folder("site")), kDone);
  EXPECT_EQ(store.Contents("/copy/.git/config"), "core");
  TransferFlags flags{.deleteAll = true};
  RemoteFolder root(ftp, "/", {}, flags);
  EXPECT_EQ(root.Delete(Folder("site")), kDone);
  EXPECT_EQ(store.Names("/"), Names{"copy"});
}

TEST_F(OnStore, AFileThatTakesAFoldersNameDuringTheQuestionStays) {
  store.Write("/full/x", "x");
  store.before = [this](ScriptedFtp::Turn& turn) {
    if (!turn.Is("DELE") || store.Count("DELE") != 1) return false;  // the last command before the question
    store.Remove("/full");
    store.Write("/full", "of somebody else");
    turn.control.Say("550 Is a directory");
    return true;
  };
  RemoteFolder root(Connect(), "/");
  host.Answer(buttons::OneAllSkip::kThisOne).Answer(buttons::SkipCancel::kSkip);
  EXPECT_EQ(root.Delete(Folder("full")), kSkipped);
  EXPECT_EQ(store.Contents("/full"), "of somebody else");
}

TEST_F(OnStore, AFolderThatTakesTheNameOfAnotherIsAskedAboutAnew) {
  constexpr std::time_t kListed = 1'700'000'000, kLater = kListed + 86400;
  const auto replace = [&](std::time_t time) {
    store.Remove("/full");
    store.Write("/full/theirs", "precious");
    store.MakeFolder("/full", true, time);
  };
  store.manners.knowsMlst = true;
  replace(kListed);
  TransferFlags flags{.deleteAll = true};
  RemoteFolder all(Connect(), "/", {}, flags), root(Connect(), "/");
  const FileData listed = all.List()->entries.at(0);
  replace(kLater);  // while the user was asked about all that he had selected
  host.Answer(buttons::OneAllSkip::kSkip);
  EXPECT_EQ(all.Delete(listed), kSkipped);

  // With the same date, while he was asked about this one.
  const FileData now = root.List()->entries.at(0);
  store.before = [&, asked = store.Count("MLST") + 1](ScriptedFtp::Turn& turn) {
    if (turn.Is("LIST") && store.Count("MLST") == asked) replace(kLater);
    return false;
  };
  host.Answer(buttons::OneAllSkip::kThisOne).Answer(buttons::OneAllSkip::kSkip);
  EXPECT_EQ(root.Delete(now), kSkipped);
  EXPECT_EQ(store.Contents("/full/theirs"), "precious");
  host.Answer(buttons::OneAllSkip::kThisOne);
  EXPECT_EQ(root.Delete(now), kDone);
  store.before = {};
}

TEST_F(OnStore, WhatComesIntoAFolderDuringTheQuestionStays) {
  const std::time_t listed = std::time(nullptr);
  for (const char* theirs : {"/full/theirs", "/full/sub/theirs", "/full/new/theirs", "/full/sub/old"}) {
    store.Write("/full/old", "x");
    store.Write("/full/sub/old", "x");
    store.MakeFolder("/full", true, listed);
    RemoteFolder root(Connect(), "/");
    const FileData full = root.List()->entries.at(0);
    host.meanwhile = [&] {
      store.Write(theirs, "precious");
      store.MakeFolder("/full", true, listed);  // in the same minute
    };
    host.Answer(buttons::OneAllSkip::kThisOne).Answer(buttons::SkipCancel::kSkip);
    EXPECT_EQ(root.Delete(full), kSkipped);
    EXPECT_EQ(store.Contents(theirs), "precious");
    EXPECT_FALSE(store.Exists("/full/old"));
    host.Answer(buttons::OneAllSkip::kThisOne);
    EXPECT_EQ(root.Delete(full), kDone);
  }
}

TEST_F(OnStore, WhatComesIntoALaterFolderDuringTheQuestionStays) {
  for (const char* old : {"/a/old", "/b/old", "/b/sub/old"}) store.Write(old, "x");
  RemoteFolder root(Connect(), "/");
  const std::vector<FileData> both = root.List()->entries;
  host.meanwhile = [&] { store.Write("/b/sub/theirs", "precious"); };
  host.Answer(buttons::OneAllSkip::kAll).Answer(buttons::SkipCancel::kSkip);
  EXPECT_EQ(root.Delete(both.at(0), std::span(both).subspan(1)), kDone);
  EXPECT_EQ(root.Delete(both.at(1)), kSkipped);
  EXPECT_EQ(store.Names("/b"), Names{"sub"});
  EXPECT_EQ(store.Names("/b/sub"), Names{"theirs"});
}

TEST_F(OnStore, WhatATreeLeavesOutIsToldByName) {
  store.Write("/t/shut/a", "a");
  store.Write("/t/back\\slash", "x");
  store.MakeFolder("/t/shut", false);
  store.Write("/two/first/a", "a");
  store.MakeFolder("/two/second");
  store.before = [](ScriptedFtp::Turn& turn) {
    if (!turn.Is("RETR back") && !turn.Is("CWD /two/second")) return false;
    turn.control.Say("553 Prohibited file name");  // as pure-ftpd does it
    return true;
  };
  store.Write("/other/b", "b");
  store.Link("/links/new", "/other");
  store.Link("/links/known", "/other");
  store.Link("/links/file", "/other/b");
  MakeFolder("links\\known");
  TProtoFtp& ftp = Connect();
  EventsOfTrees events(progress, host);
  const TransportUse use(ftp, events.Job());
  const struct {
    const char* folder;
    CopyResult end;
    const char* told;
  } cases[] = {{"t", kFailed, "Left out, 2 in all:\r\n/t/back\\slash\r\n/t/shut"},
               {"two", kFailed, "Left out, 1 in all:\r\n/two/second"},
               {"links", kDone, "Left out, 2 in all:\r\n/links/known\r\n/links/new"}};
  for (const auto& c : cases) {
    std::string local = At(c.folder);
    EXPECT_EQ(RemoteFolder(ftp, "/").Download(Folder(c.folder), local), c.end);
    host.Answer(kOk);
    events.TellLeftOut(host);
    EXPECT_EQ(host.Questions().back().text, c.told);
  }
  EXPECT_EQ(Contents("links\\file"), "b");
}

TEST_F(OnStore, WhatIsMissingOnceTheServerIsGoneIsCounted) {
  for (const std::string name : {"a", "b", "c", "sub/d", "sub2/e/f"}) {
    store.Write("/down/" + name, "x");
    Make("up\\" + ReplaceChar(name, '/', "\\"));
  }
  EventsOfTrees events(progress, host);
  const auto gone =
      std::make_shared<std::atomic<bool>>(false);  // a server's thread may outlive the test's body
  store.before = [gone](ScriptedFtp::Turn& turn) {
    if (turn.Is("RETR b") || turn.Is("STOR b")) *gone = true;
    if (*gone) turn.control.Close();
    return gone->load();
  };
  for (const bool up : {false, true}) {
    TProtoFtp& ftp = Connect();
    const TransportUse use(ftp, events.Job(true));
    RemoteFolder root(ftp, "/");
    std::string local = At("down"), name = "up";
    EXPECT_EQ(up ? root.Upload(At("up"), name) : root.Download(Folder("down"), local), kFailed);
    const std::string told = events.TakeLeftOut();
    EXPECT_TRUE(told.starts_with("Left out, 4 in all:")) << told;
    EXPECT_TRUE(told.ends_with(up ? "f" : "/down/b\r\n/down/c\r\n/down/sub\r\n/down/sub2")) << told;
    *gone = false;
  }
  store.before = {};
}

TEST_F(OnStore, AnUnreadableFolderIsNoEmptyOne) {
  struct {
    const char* reply;  // at the end of its listing
    bool listsDots, knowsMlsd, seesOthersFirst;
    bool emptyIsWhole = true;
  } cases[] = {
      {"226 Transfer done (but failed to open directory).", true, false, false},
      {"226-Sorry, we were unable to read [.]\r\n226-Options: -l \r\n226 0 matches total", true, true, false},
      {"226 Transfer complete", true, true, false},
      {"226 Transfer complete", true, false, true},
      {"550 Permission denied.", false, true, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.reply);
    FtpStore server;
    server.manners = {
        .hidesDotFiles = true, .listsDots = c.listsDots, .knowsMlsd = c.knowsMlsd, .unreadable = c.reply};
    server.Write("/secret/file", "x");
    server.MakeFolder("/secret", false);
    server.MakeFolder("/empty");
    TProtoFtp& ftp = Connect(server.Login());
    if (c.seesOthersFirst) EXPECT_TRUE(RemoteFolder(ftp, "/").ListWhole()->whole);
    EXPECT_FALSE(RemoteFolder(ftp, "/secret").ListWhole()->whole);
    EXPECT_TRUE(RemoteFolder(ftp, "/empty").ListWhole()->whole);
    std::string local = At("down");
    EXPECT_EQ(RemoteFolder(ftp, "/").Download(Folder("secret"), local), kFailed);
    uses.clear();
  }
}

TEST_F(OnStore, AFolderIsNotEmptyWhereOnlyMlsdListsIt) {
  store.Write("/d/hidden", "x");
  store.manners.listsByStatus = false;
  store.before = [](ScriptedFtp::Turn& turn) {
    if (!turn.Is("LIST")) return false;
    turn.control.Say("150 here");
    turn.data().Close();
    turn.control.Say("226 done");
    return true;
  };
  EXPECT_FALSE(RemoteFolder(Connect(), "/d").ListWhole()->whole);
}

TEST_F(OnStore, AListingThatWasCutTellsNothingOfTheRest) {
  store.manners.mostEntries = 4;
  for (const char* name : {"a", "b", "c", "d", "e"}) store.Write("/big/" + std::string(name), "theirs");
  TransferFlags flags{.deleteAll = true};
  RemoteFolder root(Connect(), "/", {}, flags), big(Connect(), "/big");
  std::string local = At("big"), hidden = "e";
  EXPECT_EQ(root.Download(Folder("big"), local), kFailed);
  EXPECT_EQ(Contents("big\\a"), "theirs");  // what came is worth having
  host.Answer(kSkip);
  EXPECT_EQ(big.Upload(Make("mine"), hidden), kSkipped);
  EXPECT_EQ(store.Contents("/big/e"), "theirs");
  EXPECT_EQ(root.Delete(Folder("big")), kDone);
  EXPECT_FALSE(store.Exists("/big"));
}

TEST_F(OnStore, ALineThatWasNotUnderstoodIsLeftOutAndSaidSo) {
  store.Write("/d/a", "x");
  store.before = [](ScriptedFtp::Turn& turn) {
    if (!turn.Is("LIST")) return false;
    turn.control.Say("150 here");
    turn.data().Send("-rw-r--r-- 1 u g 1 Jan  1  2020 a\r\n?? no idea\r\n");
    turn.control.Say("226 done");
    return true;
  };
  std::string local = At("d");
  EXPECT_EQ(RemoteFolder(Connect(), "/").Download(Folder("d"), local), kFailed);
  EXPECT_EQ(Contents("d\\a"), "x");
}

TEST_F(OnStore, OneLostListingHidesNoDotFiles) {
  store.manners.hidesDotFiles = true;
  store.Write("/site/.htaccess", "deny");
  store.Write("/site/index", "x");
  store.before = [&](ScriptedFtp::Turn& turn) {
    if (!turn.Is("LIST -la") || store.Count("LIST -la") > 1) return false;
    turn.control.Say("150 here");
    turn.data().Close();
    turn.control.Say("226 done");
    return true;
  };
  std::string local = At("site");
  EXPECT_EQ(RemoteFolder(Connect(), "/").Download(Folder("site"), local), kDone);
  EXPECT_EQ(Contents("site\\.htaccess"), "deny");
}

// A proxy may end the data connection early, and the server says all the same that the whole list has gone.
TEST_F(OnStore, AListingThatEndsWithinALineIsNotWhole) {
  std::string end;
  store.before = [&](ScriptedFtp::Turn& turn) {
    if (!turn.Is("LIST")) return false;
    turn.control.Say("150 here");
    turn.data().Send("-rw-r--r-- 1 u g 1 Jan  1  2020 a\r\n-rw-r--r-- 1 u g 1 Jan  1  2020 b" + end);
    turn.control.Say("226 done");
    return true;
  };
  RemoteFolder root(Connect(), "/");
  EXPECT_FALSE(root.ListWhole()->whole);
  end = "\r\n";
  EXPECT_TRUE(root.ListWhole()->whole);
  store.before = {};
}

TEST_F(OnStore, AListingThatWasCutAtALineEndCostsACopyNoFile) {
  for (const std::string name : {"a", "b", "c", "d"}) store.Write("/d/" + name, "x");
  store.manners.cutsListing = 4;  // ".", "..", "a" and "b"
  TProtoFtp& ftp = Connect();
  std::string local = At("d");
  EXPECT_EQ(RemoteFolder(ftp, "/").Download(Folder("d"), local), kDone);
  EXPECT_EQ(Contents("d\\c") + Contents("d\\d"), "xx");
  const auto lists = store.Count("LIST");
  EXPECT_EQ(RemoteFolder(ftp, "/").Download(Folder("d"), local = At("again")), kDone);
  EXPECT_EQ(store.Count("LIST"), lists + 1);
}

// As proftpd does it where its administrator has limited listings.
TEST_F(OnStore, WhatOnlyMlsdListsIsMissedByACopy) {
  for (char name = 'a'; name < 'n'; ++name) store.Write(std::string("/d/") + name, "x");
  store.manners.namesMlsd = true;
  TProtoFtp& ftp = Connect();
  EXPECT_TRUE(RemoteFolder(ftp, "/d").ListWhole()->whole);
  store.manners.keepsQuietAfter = 12;  // ".", ".." and ten files
  EXPECT_FALSE(RemoteFolder(ftp, "/d").ListWhole()->whole);
  std::string local = At("d");
  EventsOfTrees events(progress, host);
  const TransportUse use(ftp, events.Job());
  EXPECT_EQ(RemoteFolder(ftp, "/").Download(Folder("d"), local), kFailed);
  EXPECT_EQ(events.TakeLeftOut(), LoadLangString(text::kListingIncomplete) + "\r\n/d");
  EXPECT_EQ(Contents("d\\b"), "x");
}

TEST_F(OnStore, AnEntryThatIsNamedLikeTheOptionHidesNoOthers) {
  store.manners.optionsMayBeNames = true;
  store.Write("/files/-la", "x");
  store.Write("/folders/-la/in", "x");
  store.Write("/files/a", "a");
  store.Write("/folders/a", "a");
  for (const char* folder : {"files", "folders"}) {
    TProtoFtp& ftp = Connect();
    std::string local = At(folder);
    EXPECT_EQ(RemoteFolder(ftp, "/").Download(Folder(folder), local), kFailed) << folder;
    EXPECT_EQ(Contents(std::string(folder) + "\\a"), "a");
    EXPECT_FALSE(RemoteFolder(ftp, "/" + std::string(folder)).ListWhole()->whole);
  }
}

TEST_F(OnStore, FilesWhoseNamesLookTheSameAreNotTakenForOne) {
  for (const char* name : {"/d/a", "/d/a ", "/d/ a"}) store.Write(name, name);
  std::string local = At("d");
  EXPECT_EQ(RemoteFolder(Connect(), "/").Download(Folder("d"), local), kDone);
  EXPECT_EQ(Contents("d\\a") + Contents("d\\a\uF020") + Contents("d\\ a"), "/d/a/d/a /d/ a");

  store.before = [](ScriptedFtp::Turn& turn) {  // letters that the server cannot show
    if (!turn.Is("LIST")) return false;
    turn.control.Say("150 here");
    turn.data().Send("-rw-r--r-- 1 u g 9 Dec 13 12:34 ?\r\n-rw-r--r-- 1 u g 8 Dec 13 12:34 ?\r\n");
    turn.control.Say("226 done");
    return true;
  };
  EXPECT_FALSE(RemoteFolder(Connect(), "/d").ListWhole()->whole);
  store.before = {};
}

TEST_F(OnStore, DeletingGoesThroughNoLinkThatLooksLikeAFolder) {
  store.manners.linksAsFolders = true;
  store.Write("/other/precious", "x");
  store.Write("/pub/sub/a", "x");
  store.Link("/pub/sub/link", "/other");
  TransferFlags flags{.deleteAll = true};
  RemoteFolder root(Connect(), "/", {}, flags);
  // Where the link may not be removed, it looks all the more like a folder that is not empty.
  store.before = [](ScriptedFtp::Turn& turn) {
    const bool denies = turn.command.ends_with("link") && (turn.Is("RMD") || turn.Is("DELE"));
    if (denies) turn.control.Say("550 link: Permission denied");
    return denies;
  };
  host.Answer(kOk);
  EXPECT_EQ(root.Delete(Folder("pub")), kStopped);
  EXPECT_EQ(store.Names("/other"), Names{"precious"});
  store.before = {};
  EXPECT_EQ(root.Delete(Folder("pub")), kDone);
  EXPECT_EQ(store.Names("/"), Names{"other"});
  EXPECT_EQ(store.Names("/other"), Names{"precious"});
}

TEST_F(OnStore, AnUploadAsksAboutWhatOthersPutIntoItsNewFolder) {
  for (const char* name : {"up\\a", "up\\b", "up\\c", "up\\sub\\a"}) Make(name);
  RemoteFolder root(Connect(), "/");
  store.before = [&](ScriptedFtp::Turn& turn) {
    if (turn.Is("STOR a") && !store.Exists("/up/c")) store.Write("/up/c", "theirs");
    return false;
  };
  std::string name = "up";
  host.Answer(kFirstAnswer + 4);  // skip all
  EXPECT_EQ(root.Upload(At("up"), name), kDone);
  EXPECT_EQ(store.Contents("/up/c"), "theirs");
  EXPECT_EQ(store.Names("/up"), (std::vector<std::string>{"a", "b", "c", "sub"}));
  store.before = {};
}

TEST_F(OnStore, AQuoteInAFoldersNameLeadsToNoOtherFolder) {
  for (const bool doubled : {false, true})
    for (const std::string name : {"/a\"b", "/a\"", "/a\"\"b", "/\"a\""}) {
      SCOPED_TRACE(name + (doubled ? " doubled" : ""));
      FtpStore server;
      server.manners.doublesQuotes = doubled;
      for (const std::string& folder : {std::string("/a"), std::string("/a\"b"), name})
        server.Write(folder + "/x", "x");
      TProtoFtp& ftp = Connect(server.Login());
      ASSERT_TRUE(ftp.EnterDirectory(name.substr(1)));
      EXPECT_EQ(PathToServer(ftp.GetDirectory()), name);
      EXPECT_EQ(RemoteFolder(ftp, ftp.GetDirectory()).Delete({.Name = "x"}), kDone);
      EXPECT_FALSE(server.Exists(name + "/x"));
      EXPECT_TRUE(server.Exists("/a/x"));
      uses.clear();
    }
}

TEST_F(OnStore, WhatCameToANameMeanwhileIsNeitherDeletedNorReplaced) {
  store.Write("/pub/a", "old");
  store.Write("/pub/b", "old");
  store.Write("/pub/c", "old");
  RemoteFolder folder(Connect(), "/pub");
  const std::vector<FileData> listed = folder.List()->entries;
  store.Write("/pub/a", "newer");
  host.Answer(kFirstAnswer);  // told, and goes on
  for (const FileData& entry : listed) EXPECT_EQ(folder.Delete(entry), entry.Name == "a" ? kSkipped : kDone);
  EXPECT_EQ(store.Names("/pub"), Names{"a"});

  std::string first = "first", second = "second";
  EXPECT_EQ(folder.Upload(Make("mine"), first), kDone);
  store.Write("/pub/second", "theirs");  // after the folder was listed
  store.Write("/pub/third", "theirs");
  host.Answer(kSkip).Answer(kSkip);
  EXPECT_EQ(folder.Upload(At("mine"), second), kSkipped);
  EXPECT_EQ(folder.Rename("first", "third"), kSkipped);
  EXPECT_EQ(store.Contents("/pub/second") + store.Contents("/pub/third"), "theirstheirs");
  EXPECT_EQ(folder.Rename("first", "FIRST"), kDone);
}

// Such as one that a firewall shuts. The server waits for the call, and reads no command meanwhile.
TEST_F(OnStore, APassivePortThatCannotBeReachedCostsOnlyItsTransfer) {
  RemoteFolder folder(Connect(), "/");
  ASSERT_TRUE(folder.List());
  std::string name = "up";
  store.before = [this](ScriptedFtp::Turn& turn) {
    if (store.Count("MDTM") == 0 || store.Count("USER") > 1)
      return false;  // until it looks before the upload
    if (turn.Is("PASV")) turn.control.Say("227 (127,0,0,1,0,1)");
    return turn.Is("PASV") || turn.Is("STOR");
  };
  EXPECT_EQ(folder.Upload(Make("up", "x"), name), kFailed);
  host.Answer(kOverwrite);  // a part of it may have arrived
  EXPECT_EQ(folder.Upload(At("up"), name), kDone);
  EXPECT_EQ(store.Contents("/up"), "x");
}

// A server empties a file at STOR, although no byte can come.
TEST_F(OnStore, APassivePortThatCannotBeReachedCostsNoFileThatIsThere) {
  store.Write("/up", "theirs");
  RemoteFolder folder(Connect(), "/");
  ASSERT_TRUE(folder.List());
  std::string name = "up";
  store.before = [this](ScriptedFtp::Turn& turn) {
    if (!turn.Is("PASV") || store.Count("MDTM") < 3) return false;
    turn.control.Say("227 (127,0,0,1,0,1)");
    return true;
  };
  host.Answer(kOverwrite).Answer(kOverwrite);
  EXPECT_EQ(folder.Upload(Make("up", "mine"), name), kFailed);
  EXPECT_EQ(store.Contents("/up"), "theirs");
  store.before = {};
  EXPECT_EQ(folder.Upload(At("up"), name), kDone);
  EXPECT_EQ(store.Contents("/up"), "mine");
}

// Over a long distance each command costs its time, but for those between PASV and the transfer: the data
// connection comes about meanwhile.
TEST_F(OnStore, ATreeComesDownWithFewCommands) {
  for (const char* file : {"/t/a/1", "/t/a/2", "/t/a/deep/3", "/t/b/4"}) store.Write(file, "x");
  RemoteFolder root(Connect(), "/");
  ASSERT_TRUE(root.ListWhole());
  std::string commands, local = At("t");
  store.before = [&](ScriptedFtp::Turn& turn) { return commands += turn.command + ", ", false; };
  EXPECT_EQ(root.Download(Folder("t"), local), kDone);
  store.before = {};
  EXPECT_EQ(commands,
            "CWD t, PWD, PASV, LIST -la, STAT -la, "
            "CWD a, PWD, PASV, LIST -la, STAT -la, PASV, TYPE I, RETR 1, PASV, RETR 2, "
            "CWD deep, PWD, PASV, TYPE A, LIST -la, STAT -la, PASV, TYPE I, RETR 3, "
            "CWD /t/b, PWD, PASV, TYPE A, LIST -la, STAT -la, PASV, TYPE I, RETR 4, "
            "CWD /, PWD, ");
}

TEST_F(OnStore, AnEditedCopySeesAChangeOfTheSameMinuteAndSize) {
  const std::time_t minute = 1'700'000'040;
  store.Write("/a", "mine", minute);
  RemoteFolder folder(Connect(), "/");
  TakenFile taken = folder.Stamped(folder.List()->entries.at(0));
  store.Write("/a", "your", minute + 5);
  host.Answer(kNo);
  EXPECT_EQ(folder.UploadBack(Make("copy", "edit"), taken), kSkipped);
  EXPECT_EQ(store.Contents("/a"), "your");
}

}  // namespace
}  // namespace remote
