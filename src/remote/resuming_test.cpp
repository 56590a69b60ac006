#include <gtest/gtest.h>

#include <filesystem>
#include <utility>

#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/files/changing.h"
#include "remote/connections/remote_folder.h"
#include "remote/ftp_store_test_support.h"

namespace remote {
namespace {

enum { kOverwrite = kFirstAnswer, kResume = kFirstAnswer + 6 };
constexpr std::time_t kLongAgo = 1'000'000'000;

// "Resume all" goes on only with a part of this very file.
class Resuming : public OnStore {
 protected:
  const std::string whole = std::string(60'000, 'a') + std::string(40'000, 'b');
};

TEST_F(Resuming, AnUploadGoesOnOnlyWithItsOwnPart) {
  const std::time_t later = std::time(nullptr) + 60;
  const std::string zeros(100'000, '\0');
  const struct {
    std::string there, local;
    std::time_t time;
    bool asks;
  } cases[] = {{whole.substr(0, 70'000), whole, later, false},
               {whole, whole, later, false},
               {std::string(70'000, 'x'), whole, later, true},
               {std::string(100'000, 'x'), whole, later, true},
               {zeros.substr(0, 70'000), "new" + zeros, kLongAgo, true}};
  TProtoFtp& ftp = Connect();
  for (const auto& c : cases) {
    const std::size_t asked = host.Questions().size();
    store.Write("/f", c.there, c.time);
    Make("f", c.local);
    TransferFlags flags{.resumeAll = true};
    RemoteFolder folder(ftp, "/", {}, flags);
    if (c.asks) host.Answer(kOverwrite);
    std::string name = "f";
    EXPECT_EQ(folder.Upload(At("f"), name), kDone);
    EXPECT_TRUE(store.Contents("/f") == c.local);
    EXPECT_EQ(host.Questions().size() - asked, c.asks);
    EXPECT_TRUE(flags.resumeAll) << "the answer holds on for the others";
  }
  EXPECT_EQ(store.Count("APPE"), 1);
}

TEST_F(Resuming, ADownloadThatIsOlderThanItsSourceIsAskedAbout) {
  store.Write("/f", whole);
  TProtoFtp& ftp = Connect();
  for (const std::size_t size : {70'000, 100'000}) {
    std::string local = Make("f", std::string(size, 'a'));
    ASSERT_EQ(SetTime(local, kLongAgo * 1'000'000'000), 0);
    TransferFlags flags{.resumeAll = true};
    RemoteFolder folder(ftp, "/", {}, flags);
    host.Answer(kOverwrite);
    EXPECT_EQ(folder.Download(folder.List()->entries.at(0), local), kDone);
    EXPECT_TRUE(Contents("f") == whole);
  }
  // What was fetched with the listed date is not older.
  TransferFlags flags;
  RemoteFolder folder(ftp, "/", {.options = {.preserveDates = true}}, flags);
  std::string local = At("dated");
  for (int i = 0; i < 2; ++i) {
    flags = {.resumeAll = true};
    EXPECT_EQ(folder.Download(folder.List()->entries.at(0), local), i ? kSkipped : kDone);
  }
}

// The last 4 KB of both are alike, so only the date tells.
TEST_F(Resuming, NoAnswerGoesOnWithAPartThatIsOlderThanItsSource) {
  const std::string part = std::string(50'000, 'o') + std::string(20'000, 'a'), newer(100'000, 'a');
  TProtoFtp& ftp = Connect();
  RemoteFolder folder(ftp, "/");
  const auto prepare = [&] { host.Answer(kResume).Answer(kOverwrite); };
  std::string name = "up";
  store.Write("/up", part, kLongAgo);
  Make("up", newer);
  prepare();
  EXPECT_EQ(folder.Upload(At("up"), name), kDone);
  EXPECT_TRUE(store.Contents("/up") == newer);

  store.Write("/down", newer);
  for (const bool command : {false, true}) {
    std::string local = Make("down", part);
    ASSERT_EQ(SetTime(local, kLongAgo * 1'000'000'000), 0);
    command ? void(host.Answer(kOverwrite)) : prepare();
    const FileData entry = folder.List()->entries.at(0);
    EXPECT_EQ(command ? folder.Resume(entry, local) : folder.Download(entry, local), kDone);
    EXPECT_TRUE(Contents("down") == newer);
  }
  EXPECT_EQ(host.Questions().size(), 5u);
}

// On the wire the ends of its lines are longer, so no fewer bytes come than the file has.
TEST_F(Resuming, HalfATextIsNotDoneEither) {
  constexpr Manner kAsText{.options = {.mode = TransferMode::Text}};
  std::string text;
  while (text.size() < 20'000) text += "a line\n";
  store.Write("/f", text);
  TProtoFtp& ftp = Connect();
  RemoteFolder folder(ftp, "/", kAsText);
  std::string local = Make("f", "old");
  store.before = [&](ScriptedFtp::Turn& turn) {
    if (!turn.Is("RETR")) return false;
    turn.control.Say("150 go");
    turn.data().Send(text.substr(0, 9'000));
    turn.control.Say("226 done");
    return true;
  };
  host.Answer(kOverwrite);
  EXPECT_EQ(folder.Download(folder.List()->entries.at(0), local), kFailed);
  EXPECT_EQ(Contents("f.bak"), "old");

  for (const bool whole : {false, true}) {
    store.before = [&](ScriptedFtp::Turn& turn) {
      if (!turn.Is("STOR")) return false;
      turn.control.Say("150 go");
      std::string stored = turn.data().ReadAll();
      std::erase(stored, '\r');
      store.Write("/up", whole ? stored : stored.substr(0, 9'000));
      turn.control.Say("226 done");
      return true;
    };
    std::string name = "up";
    if (whole) host.Answer(kOverwrite);
    const CopyResult end = RemoteFolder(ftp, "/", kAsText).Upload(Make("dos", "one\r\n" + text), name);
    EXPECT_EQ(end, whole ? kDone : kFailed);
  }
  store.before = {};
}

// The old file is emptied only when the user has agreed.
TEST_F(Resuming, ABinaryFileThatWouldGoAsTextIsAskedAboutFirst) {
  store.Write("/f", "old");
  RemoteFolder folder(Connect(), "/", {.options = {.mode = TransferMode::Text}});
  std::string name = "f";
  host.Answer(kOverwrite).Answer(kYes).Answer(kOk);  // abort, and told so
  EXPECT_EQ(folder.Upload(Make("f", std::string(1'000'000, 'a') + std::string(1'000, '\0')), name), kStopped);
  EXPECT_EQ(store.Contents("/f"), "old");
}

// Nor where the server cannot be asked again before the file has changed there.
TEST_F(Resuming, AnUnwatchedDownloadReplacesNoFileThatItWasToContinue) {
  for (const std::size_t size : {10'000, 70'000}) {
    store.Write("/f", whole, kLongAgo);
    RemoteFolder folder(Connect(), "/", {.persistent = true});
    std::string local = Make("f", std::string(size, 'm'));
    bool cut = false;
    store.before = [&](ScriptedFtp::Turn& turn) {
      if (!turn.Is("RETR") || std::exchange(cut, true)) return false;
      store.Write("/f", whole + "and more");
      turn.control.Close();
      return true;
    };
    host.Answer(kResume);
    EXPECT_EQ(folder.Download(folder.List()->entries.at(0), local), kFailed);
    EXPECT_EQ(Contents("f"), std::string(size, 'm'));
    store.before = {};
  }
}

// An older one is such as comes back from a backup.
TEST_F(Resuming, APartIsNotContinuedFromAnotherFileThatHasReplacedItsSource) {
  const std::string zeros(100'000, '\0');
  for (const bool older : {true, false})
    for (const bool link : {false, true}) {
      const std::time_t now = std::time(nullptr);
      store.Write("/f", "first" + zeros, now - 86'400);
      store.Link("/link", "/f");
      RemoteFolder folder(Connect(), "/");
      std::string local = At("new" + std::to_string(older) + std::to_string(link));
      store.manners.hangsUpAfter = 50'000;
      EXPECT_EQ(folder.Download(folder.List()->entries.at(link), local), kFailed);
      store.Write("/f", "other" + zeros, older ? kLongAgo : now);
      if (older && link) continue;  // only the listing of a file tells that
      host.Answer(kResume).Answer(kOverwrite);
      EXPECT_EQ(folder.Download(folder.List()->entries.at(link), local), kDone);
      EXPECT_TRUE(Contents(std::string(NameOf(local))) == "other" + zeros);
    }
}

TEST_F(Resuming, ACutDownloadBeginsAgainWhenTheFileWasReplaced) {
  const std::string tail(1'200'000, 'z'), older = std::string(50'000, 'o') + tail,
                                          newer = std::string(50'000, 'n') + tail;
  const struct {
    std::string contents;
    std::time_t time;
    bool cutAgain;  // when it is asked whether this is the same version
  } others[] = {
      {newer, std::time(nullptr), false}, {newer, std::time(nullptr), true}, {newer + "z", kLongAgo, false}};
  for (const bool inTree : {false, true})
    for (const auto& other : others) {
      SCOPED_TRACE(testing::Message() << inTree << " " << &other - others);
      store.Write("/d/f", older, kLongAgo);
      RemoteFolder folder(Connect(), inTree ? "/" : "/d", {.persistent = !inTree});
      const FileData entry = folder.List()->entries.at(0);
      store.manners.hangsUpAfter = 900'000;
      bool replaced = false, cut = !other.cutAgain;
      store.before = [&](ScriptedFtp::Turn& turn) {
        if (turn.Is("USER") && !std::exchange(replaced, true))
          store.Write("/d/f", other.contents, other.time);
        if (!replaced || !turn.Is("MDTM") || std::exchange(cut, true)) return false;
        turn.control.Close();
        return true;
      };
      std::string local = At("new");
      EXPECT_EQ(folder.Download(entry, local), kDone);
      EXPECT_TRUE(Contents(inTree ? "new\\f" : "new") == other.contents);
      store.before = {};
      std::filesystem::remove_all(HostAt("new"));
    }
}

TEST_F(Resuming, AServerThatDoesNotTellItsVersionCostsNoPart) {
  store.Write("/f", whole, kLongAgo);
  RemoteFolder folder(Connect(), "/", {.persistent = true});
  const FileData entry = folder.List()->entries.at(0);
  store.manners.hangsUpAfter = 90'000;
  store.before = [&](ScriptedFtp::Turn& turn) {
    if (!turn.Is("MDTM") || store.Count("USER") != 2) return false;
    turn.control.Close();
    return true;
  };
  std::string local = At("f");
  EXPECT_EQ(folder.Download(entry, local), kDone);
  EXPECT_TRUE(Contents("f") == whole);
  EXPECT_GT(store.Count("REST"), 0);
}

// As when a proxy on the way loses the data connection: the server believes that the whole file has gone.
TEST_F(Resuming, HalfAFileThatTheServerTakesForTheWholeIsNotDone) {
  int cuts = 1;
  store.before = [&](ScriptedFtp::Turn& turn) {
    if (!turn.Is("RETR") && !turn.Is("STOR")) return false;
    const bool up = turn.Is("STOR");
    if (cuts-- <= 0) return false;
    turn.control.Say("150 go");
    PeerLine data = turn.data();
    up ? store.Write("/f", data.ReadAll().substr(0, 20'000)) : data.Send(whole.substr(0, 20'000));
    data.Close();
    turn.control.Say("226 done");
    return true;
  };
  store.Write("/f", whole, kLongAgo);
  TProtoFtp& ftp = Connect();
  RemoteFolder folder(ftp, "/");
  TakenFile taken = folder.Stamped(folder.List()->entries.at(0));
  std::string local = At("f");
  EXPECT_EQ(folder.Download(taken.listed, local), kFailed);
  EXPECT_EQ(folder.Resume(taken.listed, local), kDone);
  EXPECT_TRUE(Contents("f") == whole);

  store.Link("/link", "/f");
  local = Make("link", "old");
  cuts = 1;
  host.Answer(kOverwrite);
  EXPECT_EQ(folder.Download(folder.ListWhole()->entries.at(1), local), kFailed) << "its size is unknown";

  local = At("f");
  cuts = 4;
  Make("f", std::string(30'000, 'e'));
  for (const CopyResult end : {kFailed, kDone}) {  // after a failure the edited copy stays
    EXPECT_EQ(RemoteFolder(ftp, "/").UploadBack(local, taken), end);
    EXPECT_EQ(taken.isPart, end == kFailed);
  }
  cuts = 1;
  std::string name = "f";
  host.Answer(kOverwrite);
  EXPECT_EQ(folder.Upload(Make("small", std::string(40'000, 's')), name), kFailed);
  store.before = {};
}

TEST_F(Resuming, NorWhereTheConnectionIsLostBeforeItTellsTheSize) {
  store.Write("/f", whole, kLongAgo);
  store.before = [&](ScriptedFtp::Turn& turn) {
    if (turn.Is("RETR")) {
      turn.control.Say("150 go");
      PeerLine data = turn.data();
      data.Send(whole.substr(0, 20'000));
      data.Close();
      turn.control.Say("226 done");
    }
    if (turn.Is("SIZE")) turn.control.Close();
    return turn.Is("RETR") || turn.Is("SIZE");
  };
  RemoteFolder folder(Connect(), "/");
  std::string local = Make("f", "old");
  host.Answer(kOverwrite);
  EXPECT_NE(folder.Download(folder.List()->entries.at(0), local), kDone);
  EXPECT_EQ(Contents("f.bak"), "old");
  store.before = {};
}

TEST_F(Resuming, AHalfFileOfATreeIsNotDone) {
  for (const std::string name : {"a", "b", "c", "d", "e", "f"}) Make("up\\" + name, "whole");
  store.before = [&](ScriptedFtp::Turn& turn) {
    if (!turn.Is("STOR c")) return false;
    turn.control.Say("150 go");
    (void)turn.data().ReadAll();
    store.Write("/up/c", "wh");
    turn.control.Say("226 done");
    return true;
  };
  for (const bool listsByStatus : {true, false}) {
    store.manners.listsByStatus = listsByStatus;
    store.Remove("/up");
    std::string name = "up";
    EXPECT_EQ(RemoteFolder(Connect(), "/").Upload(At("up"), name), kFailed);
    EXPECT_EQ(store.Count("SIZE"), 0) << "one look tells of all";
    EXPECT_EQ(store.Contents("/up/f"), "whole");
  }
}

TEST_F(Resuming, ATreeArrivesWholeThoughTheConnectionIsCut) {
  const std::string big(2'000'000, 'b');
  store.Write("/t/big", big, kLongAgo);
  for (const char* name : {"/t/a", "/t/c", "/t/sub/d", "/t/sub2/e"}) store.Write(name, name);
  TProtoFtp& ftp = Connect();
  for (const std::string command : {"RETR a", "RETR big", "CWD", "LIST", "PASV"}) {
    int passes = command == "RETR a" || command == "RETR big" ? 0 : 2;
    bool cut = false;
    store.before = [&](ScriptedFtp::Turn& turn) {
      if (cut || !turn.Is(command) || passes-- > 0) return false;
      cut = true;
      if (command == "RETR big") store.manners.hangsUpAfter = 1'500'000;
      if (command != "RETR big") turn.control.Close();
      return command != "RETR big";
    };
    RemoteFolder folder(ftp, "/");
    std::string local = At(command);
    EXPECT_EQ(folder.Download({.Name = "t", .Attr = attr::kFolder}, local), kDone) << command;
    EXPECT_TRUE(cut);
    EXPECT_TRUE(Contents(command + "\\big") == big);
    for (const std::string name : {"a", "c", "sub/d", "sub2/e"})
      EXPECT_EQ(Contents(command + "\\" + ReplaceChar(name, '/', "\\")), "/t/" + name) << command;
  }
  EXPECT_EQ(store.Count("REST"), 1);
  store.before = {};
}

TEST_F(Resuming, ATreeIsSentWholeThoughTheConnectionIsCut) {
  const std::vector<std::string> names = {"a", "b", "big", "sub/c", "sub2/d"};
  for (const std::string& name : names)
    Make("t\\" + ReplaceChar(name, '/', "\\"), name == "big" ? std::string(200'000, 'b') : name);
  TProtoFtp& ftp = Connect();
  for (const std::string command : {"STOR b", "STOR big", "MKD", "CWD", "LIST", "PASV", "SIZE"}) {
    store.Remove("/t");
    int passes = command.starts_with("S") ? 0 : 2;
    bool cut = false;
    store.before = [&](ScriptedFtp::Turn& turn) {
      if (cut || !turn.Is(command) || passes-- > 0) return false;
      cut = true;
      if (command == "STOR big") store.manners.hangsUpAfter = 100'000;
      if (command != "STOR big") turn.control.Close();
      return command != "STOR big";
    };
    std::string target = "t";
    EXPECT_EQ(RemoteFolder(ftp, "/").Upload(At("t"), target), kDone) << command;
    EXPECT_TRUE(cut) << command;
    for (const std::string& name : names)
      EXPECT_TRUE(store.Contents("/t/" + name) == Contents("t\\" + ReplaceChar(name, '/', "\\"))) << command;
  }
  store.before = {};
}

TEST_F(Resuming, AFileOfItsSourcesSizeIsPassedOverOnlyWithItsContents) {
  TProtoFtp& ftp = Connect();
  for (const std::size_t size : {500, 50'000})
    for (const char contents : {'a', 'b'}) {
      store.Write("/f", std::string(size, 'a'), kLongAgo);
      TransferFlags flags{.resumeAll = true};
      RemoteFolder folder(ftp, "/", {}, flags);
      std::string local = Make("f", std::string(size, contents));
      if (contents == 'b') host.Answer(kOk);  // told
      EXPECT_EQ(folder.Download(folder.List()->entries.at(0), local), contents == 'a' ? kDone : kFailed);
      EXPECT_TRUE(Contents("f") == std::string(size, contents));
    }
}

}  // namespace
}  // namespace remote
