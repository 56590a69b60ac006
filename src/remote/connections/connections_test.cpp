#include <gtest/gtest.h>

#include "fileops/question_buttons.h"
#include "foundation/settings.h"
#include "platform/files/changing.h"
#include "platform/test_support.h"
#include "remote/connections/addresses.h"
#include "remote/connections/sessions.h"
#include "remote/connections/slots.h"
#include "remote/connections/status_lines.h"
#include "remote/connections/transfer_prompts.h"
#include "remote/connections/typed_line.h"
#include "remote/connections/url_download.h"
#include "remote/test_support.h"

namespace remote {
namespace {

class Connections : public PrivateFolders {
 protected:
  ~Connections() override { CloseAllSlotsAtOnce(); }
  ScriptedHost host;
};

TEST(TypedLines, MeanWhatTheirAliasesSay) {
  const std::pair<const char*, TypedLine> cases[] = {
      {"cd my dir ", {TypedLine::ChangeFolder, "my dir"}},
      {"del a b", {TypedLine::Delete, "a b"}},
      {"quote DELE a", {TypedLine::Send, "DELE a"}},
      {"chmod 644 x", {TypedLine::Send, "SITE chmod 644 x"}},
      {"quote CWD x", {TypedLine::Send, "CWD x"}},
      {"retr \"a b\" \"c d\"", {TypedLine::Get, "a b", "c d"}},
      {"put /data/x", {TypedLine::Put, "/data/x"}},
      {"get ", {}},
      {"Bye", {TypedLine::Quit}},
      {"pass", {TypedLine::AskPassword}},
  };
  for (const auto& [line, meant] : cases) EXPECT_EQ(ReadTypedLine(line), meant) << line;
  for (const char* line : {"PASS x", " quote  pass x", "acct y"}) EXPECT_TRUE(HoldsSecret(line)) << line;
  EXPECT_FALSE(HoldsSecret("passwd me"));
}

TEST(Addresses, KeepLoginsAndGiveOneLocalName) {
  EXPECT_EQ(WithForwardSlashes("ftp:\\\\DOM\\me:p\\w@host\\pub"), "ftp://DOM\\me:p\\w@host/pub");
  EXPECT_EQ(WithForwardSlashes("DOM\\me:pw@host\\a"), "DOM\\me:pw@host/a");
  EXPECT_EQ(SlotNameOfUrl("ftp://me:pw@host:21/a@b"), "ftp://me@host:21");
  EXPECT_EQ(ReadAddress(" 2 ftp://h")->firewall, 2);
  EXPECT_FALSE(ReadAddress(" 2"));
  EXPECT_EQ(LocalNameOfUrl("http://me:pw@host"), "host.htm");
  EXPECT_EQ(LocalNameOfUrl("http://host/docs/"), "docs.htm");
  EXPECT_EQ(LocalNameOfUrl("http://host/..%2F..%2Fa%20b"), ".._.._a b");
  EXPECT_EQ(LocalNameOfUrl("http://host/..%5Cx")->find('\\'), std::string::npos);
  EXPECT_EQ(LocalNameOfUrl("http://host/%2E%2E"), std::nullopt);
}

TEST_F(Connections, QuestionsNeverOverwriteByAccident) {
  constexpr int kRename = kFirstAnswer + 5, kResumeAll = kFirstAnswer + 7;
  std::string name = "a";
  TransferFlags flags{.skipAll = true};
  EXPECT_EQ(RequestFtpString(host, RequestKind::Overwrite, name, flags), Choice::Skip);
  flags = {};
  host.Answer(kRename).Answer(kOk, "a").Answer(kRename).Answer(kOk, "b").Answer(kResumeAll);
  EXPECT_EQ(RequestFtpString(host, RequestKind::Overwrite, name, flags), Choice::Go);
  EXPECT_EQ(name, "b");
  EXPECT_EQ(RequestFtpString(host, RequestKind::OverwriteOrResume, name, flags), Choice::Resume);
  EXPECT_EQ(flags, TransferFlags{.resumeAll = true});
  EXPECT_EQ(RequestFtpString(host, RequestKind::Overwrite, name, flags), Choice::Resume)
      << "without a question";
}

TEST_F(Connections, AFolderThatTakesNoFilesIsAskedAboutOnce) {
  std::string name = "a";
  TransferFlags flags;
  host.Answer(buttons::SkipRetrySkipAll::kSkipAll);
  for (int file = 0; file < 3; ++file)
    EXPECT_EQ(RequestFtpString(host, RequestKind::CannotCreate, name, flags), Choice::Skip);
  EXPECT_EQ(host.Questions().size(), 1u);
}

TEST_F(Connections, ALoginNamesItsServerAndAnAbortIsNotToldAgain) {
  const ScriptedFtp server([](ScriptedFtp::Turn& turn) {
    if (turn.Is("PASS")) turn.control.Say("530 no");
    return turn.Is("PASS");
  });
  ConnectionSettings settings = server.Settings();
  settings.password = "";
  Progress progress;
  const ConnectionUse ftp(FillSlot(MakeTransport(settings)), progress, host);
  host.Answer(kOk, "wrong").Answer(kFirstAnswer + 2);
  EXPECT_FALSE(ConnectOrTell(*ftp));
  EXPECT_EQ(host.Questions()[0].text, "Password for " + settings.hostname + ":");
  EXPECT_EQ(host.Questions().size(), 2u);
}

TEST_F(Connections, AServerThatCannotBeReachedIsToldWithTheReason) {
  Progress progress;
  const ConnectionUse ftp(FillSlot(MakeTransport({.hostname = "127.0.0.1:1"})), progress, host);
  host.Answer(kOk);
  EXPECT_FALSE(ConnectOrTell(*ftp));
  EXPECT_EQ(host.Questions().back().text, "Connect call failed!\nConnection refused");
}

TEST_F(Connections, SessionsKeepTheirPlaceAndTheirKeys) {
  StoredSession session{
      .host = "h", .user = "me", .password = "secret", .firewall = 2, .keepAlive = {60, "NOOP"}};
  for (const char* name : {"a", "b", "c"}) {
    session.name = name;
    ASSERT_EQ(session.Save(), 0);
  }
  EXPECT_EQ(StoredSession::Read("c"), session);
  EXPECT_NE(FtpSettings().Get("c", "password"), "secret");
  ASSERT_EQ(FtpSettings().Set("b", "unknown", "1"), 0);
  session.name = "renamed";
  ASSERT_EQ(session.Save("b"), 0);
  EXPECT_EQ(FtpSettings().Get("renamed", "unknown"), "1");
  EXPECT_FALSE(StoredSession::Read("b"));
  ASSERT_EQ(StoredSession::Delete("a"), 0);
  EXPECT_EQ(StoredSession::Names(), (std::vector<std::string>{"renamed", "c"}));

  ASSERT_EQ(FtpSettings().Set("odd", "Template1", "n"), 0);
  for (const char* name : {"ODD", "timezone", "c"})
    EXPECT_TRUE(StoredSession::NameInUse(name, "renamed")) << name;
  EXPECT_FALSE(StoredSession::NameInUse("Renamed", "renamed"));
  EXPECT_EQ(StoredSession::UsableName("general"), "general_");
  EXPECT_EQ(StoredSession::UsableName("[a=b]"), "(a-b)");
}

TEST_F(Connections, AnAddressWithoutAPasswordMeansTheStoredConnection) {
  ASSERT_EQ(
      (StoredSession{.name = "a", .host = "h:2121", .user = "me", .password = "secret", .directory = "/www"}
           .Save()),
      0);
  const ConnectionSettings settings = SettingsForUrl("ftp://me@H:2121/pub/", 0);
  EXPECT_EQ(settings.password, "secret");
  EXPECT_EQ(settings.startDirectory, "");
  for (const char* other : {"ftp://you@h:2121/", "ftp://me@h/", "ftp://me:typed@h:2121/", "ftp://h:2121/"})
    EXPECT_NE(SettingsForUrl(other, 0).password, "secret") << other;
}

TEST_F(Connections, ADigitCountsOnlyForItsOwnServer) {
  for (int i = 0; i < kSlots; ++i)
    ASSERT_TRUE(FillSlot(MakeTransport({.hostname = "one", .username = "me"})));
  EXPECT_FALSE(FillSlot(MakeTransport({})));
  const Location place = ConnectionInSlot(3)->PlaceOf("/pub");
  EXPECT_EQ(place.url, "ftp://me@one/pub/");
  EXPECT_EQ(ConnectionOf(place), ConnectionInSlot(3));
  FreeSlot(*ConnectionInSlot(3));
  EXPECT_EQ(FillSlot(MakeTransport({.hostname = "one", .username = "you"}))->slot, 3);
  EXPECT_FALSE(ConnectionOf(place));
  EXPECT_EQ(ConnectionInSlot(0)->PlaceOf("DISK[A]").Parent().path, "0:DISK[A]/..");
}

TEST_F(Connections, AnIdleOneKeepsItselfAliveAndASilentOneDoesNotHoldTheEnd) {
  std::atomic<bool> asked = false;
  ScriptedFtp server([&](ScriptedFtp::Turn& turn) {
    if (!turn.Is("NOOP")) return false;
    asked = true;
    turn.control.Hang();
    return true;
  });
  ConnectionSettings settings = server.Settings();
  settings.keepAlive = {1, "NOOP"};
  const ConnectionPtr connection = FillSlot(MakeTransport(settings));
  Progress progress;
  ASSERT_EQ(ConnectionUse(connection, progress, host)->Connect(), ConnectResult::Connected);
  while (!asked) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  CloseAllSlotsAtOnce();
  EXPECT_TRUE(OpenConnections().empty());
}

TEST_F(Connections, LogFilesArePrivateAndTheSecondHasNoTraffic) {
  ASSERT_EQ(FtpSettings().Set("General", "LogFile", At("all.log")), 0);
  ASSERT_EQ(FtpSettings().Set("General", "LogFile2", At("done.log")), 0);
  WriteFtpLog({{"PWD", StatusKind::Traffic}, {"Copied", StatusKind::Copied}});
  EXPECT_EQ(Contents("all.log"), "PWD\nCopied\n");
  EXPECT_EQ(Contents("done.log"), "Copied\n");
  Entry file;
  ASSERT_EQ(Stat(At("all.log"), file), 0);
  EXPECT_EQ(file.mode & 0777, 0600u);
}

TEST_F(Connections, APageThatIsReplacedAfterACutComesWhole) {
  const std::string zeros(20'000, '\0');
  int asked = 0;
  const ScriptedPeer server([&](PeerLine& line) {
    std::size_t from = 0;
    for (std::string header; !(header = line.ReadLine()).empty();)
      if (header.starts_with("Range")) from = std::stoul(header.substr(header.find('=') + 1));
    const std::string body = (asked++ ? "new" : "old") + zeros;
    const std::string size = std::to_string(body.size());
    line.Say(from ? "HTTP/1.1 206 Part" : "HTTP/1.1 200 OK");
    if (from) line.Say("Content-Range: bytes " + std::to_string(from) + "-" + size + "/" + size);
    line.Say("ETag: " + body.substr(0, 3));
    line.Say("Last-Modified: Mon, 20 Dec 2021 21:00:00 GMT");
    line.Say("Content-Length: " + std::to_string(body.size() - from) + "\r\n");
    line.Send(body.substr(from, asked == 1 ? 15'000 : body.npos));
  });
  Progress progress;
  JobEvents events(progress, host);
  EXPECT_EQ(DownloadUrl({"http://" + server.Host() + "/a", At("a")}, events.Job()).result,
            TransferResult::Done);
  EXPECT_TRUE(Contents("a") == "new" + zeros);

  constexpr int kResume = kFirstAnswer + 1;
  const std::string part = "old" + std::string(15'000, '\0');
  ASSERT_EQ(SetTime(Make("a", part), 1'000'000'000'000'000'000), 0);
  host.Answer(kResume);
  EXPECT_EQ(DownloadUrl({"http://" + server.Host() + "/a", At("a")}, events.Job()).result,
            TransferResult::Failed);
  EXPECT_TRUE(Contents("a") == part) << "it is older than the page";
}

TEST_F(Connections, AUrlReplacesAFileOnlyWhenItHasComeWhole) {
  constexpr int kOverwrite = kFirstAnswer;
  Make("srv\\a.bak", "new");
  const TestServer server(TestServer::Kind::Http, At("srv"));
  Progress progress;
  JobEvents events(progress, host);
  const auto get = [&](const char* path) {
    return DownloadUrl({"http://" + server.Host() + path, At("a.bak")}, events.Job()).result;
  };
  Make("a.bak", "old");
  host.Answer(kOverwrite);
  EXPECT_EQ(get("/missing"), TransferResult::Failed);
  EXPECT_EQ(Contents("a.bak"), "old");
  host.Answer(kOverwrite).Answer(kOk, TestServer::kUser).Answer(kOk, TestServer::kPassword);
  EXPECT_EQ(get("/private/a.bak"), TransferResult::Done);
  EXPECT_EQ(Contents("a.bak"), "new");
  EXPECT_EQ(host.Questions().at(2).text, "User name for " + server.Host() + ":");
  EXPECT_EQ(host.Questions().at(3).text, "Password for " + server.Host() + ":");
  host.meanwhile = [&] { Make("a.bak", "saved just now"); };
  host.Answer(kOverwrite).Answer(kCancel);
  EXPECT_EQ(get("/a.bak"), TransferResult::Aborted);
  EXPECT_EQ(Contents("a.bak"), "saved just now");
  host.Answer(kCancel);
  EXPECT_EQ(get("/moved/a.bak"), TransferResult::Aborted);
}

}  // namespace
}  // namespace remote
