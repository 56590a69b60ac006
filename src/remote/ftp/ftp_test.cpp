// The FTP client against a real server, and against scripted ones that are odd or hostile.
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <unistd.h>

#include <filesystem>
#include <map>

#include "foundation/texts.h"
#include "platform/ascii.h"
#include "platform/clock.h"
#include "platform/files/changing.h"
#include "platform/files/contents.h"
#include "platform/paths.h"
#include "platform/test_support.h"
#include "remote/ftp/ftp_client.h"
#include "remote/ftp/line_ends.h"
#include "remote/ftp/one_time_password.h"
#include "remote/ftp/server_copy.h"
#include "remote/test_support.h"
#include "remote/tree_transfer.h"

namespace remote {
namespace {

using namespace std::string_literals;
using Turn = ScriptedFtp::Turn;
using enum TransferResult;
constexpr TransferMode kBinary = TransferMode::Binary;

std::string Noise(std::size_t size) {
  std::string bytes(size, 0);
  for (unsigned state = 1; char& c : bytes) c = static_cast<char>((state = state * 1103515245 + 12345) >> 16);
  return bytes;
}

bool Deliver(Turn& turn, std::string_view bytes, std::string_view last = "226 done",
             std::string_view first = "150 here") {
  turn.control.Say(first);
  turn.data().Send(bytes);
  if (!last.empty()) turn.control.Say(last);
  return true;
}

bool Say(Turn& turn, std::string_view line) {
  turn.control.Say(line);
  return true;
}

struct Client : TestJob {
  explicit Client(ConnectionSettings settings) : ftp(std::move(settings)) {
    EXPECT_EQ(ftp.Connect(), ConnectResult::Connected) << events.log;
  }
  TBrennFtp ftp;
  TransportUse use{ftp, Job()};
  TransferFlags flags;
  NameList written;
};

class Ftp : public PrivateFolders {
 protected:
  std::map<std::string, std::string> Tree(std::string_view folder) const {
    std::map<std::string, std::string> tree;
    for (const auto& each : std::filesystem::recursive_directory_iterator(HostAt(folder))) {
      std::string& contents = tree[each.path().string().substr(HostAt(folder).size())];
      if (each.is_regular_file()) EXPECT_EQ(ReadContents(ProgramPath(each.path().string()), contents), 0);
    }
    return tree;
  }
  void MakeOddTree() {
    for (const char* name :
         {"10:30.log", "a -> b", "~", "q\"uote", "back\\slash", "größe*?", "-la", "dot.", "Readme", "README"})
      Make("tree\\" + NameFromHost(name), name);
    for (const char* name : {"~sub", "c:d", "say \"hi\"", "a b"})
      Make("tree\\" + NameFromHost(name) + "\\deep\\big", Noise(300'000));
    Make("tree\\empty");
    MakeFolder("tree\\nothing");
  }
};

TEST_F(Ftp, TreesWithOddNamesGoUpAndDownUnchanged) {
  MakeOddTree();
  TestServer server(TestServer::Kind::Ftp, MakeFolder("root")), socks(TestServer::Kind::Socks5);
  for (const std::string way : {"passive", "active", "socks"}) {
    ConnectionSettings settings = server.Settings();
    settings.passive = way != "active";
    if (way == "socks")
      settings.firewall = {1, FirewallMode::Socks5, socks.Host(), TestServer::kUser, TestServer::kPassword};
    Client client(settings);
    client.events.answers = {{}};  // "Readme" after "README"
    EXPECT_EQ(PutTree(client.ftp, At("tree"), "up", client.flags, {}, true, client.written), Done)
        << client.events.log;
    EXPECT_EQ(client.events.requests, std::vector{RequestKind::OverwriteOtherCase});
    EXPECT_TRUE(Tree("root\\up") == Tree("tree")) << way;
    EXPECT_EQ(DownloadTree(client.ftp, "up", At(way), client.flags, {}), Done) << client.events.log;
    EXPECT_TRUE(Tree(way) == Tree("tree")) << way;
    EXPECT_TRUE(RemoveTree(client.ftp, "up"));
    EXPECT_TRUE(Tree("root").empty());
    EXPECT_EQ(client.events.log.find(TestServer::kPassword), std::string::npos);
    EXPECT_EQ(client.events.log.find("PORT ") != std::string::npos, way == "active");
    EXPECT_EQ(client.ftp.Disconnect(), DisconnectResult::Done);
  }
}

TEST_F(Ftp, WalksEnterNoLinks) {
  Make("root\\keep\\file", "x");
  Make("root\\tree\\file", "y");
  std::filesystem::create_directory_symlink("../keep", HostAt("root\\tree\\link"));
  TestServer server(TestServer::Kind::Ftp, At("root"));
  Client client(server.Settings());
  EXPECT_EQ(DownloadTree(client.ftp, "tree", At("down"), client.flags, {}), Done);
  EXPECT_EQ(Tree("down").size(), 1u);
  EXPECT_EQ(PutTree(client.ftp, At("root\\tree"), "up", client.flags, {}, true, client.written), Done);
  EXPECT_EQ(Contents("root\\up\\file"), "y");
  EXPECT_TRUE(RemoveTree(client.ftp, "tree"));
  EXPECT_EQ(Contents("root\\keep\\file"), "x");
}

TEST_F(Ftp, NothingGoesThroughALinkOutOfTheTargetUnasked) {
  Make("root\\tree\\d\\file", "x");
  MakeFolder("outside");
  MakeFolder("to\\tree");
  std::filesystem::create_directory_symlink("../../outside", HostAt("to\\tree\\d"));
  TestServer server(TestServer::Kind::Ftp, At("root"));
  const struct {
    bool unattended;
    int answer;
    TransferResult result;
  } cases[] = {{true, 0, Failed}, {false, kNo, TransferResult::LeftOut}, {false, kYes, Done}};
  for (const auto& [unattended, answer, result] : cases) {
    Client client(server.Settings());
    const TransportUse use(client.ftp, client.Job(unattended));
    if (!unattended) client.host.Answer(answer);
    EXPECT_EQ(DownloadTree(client.ftp, "tree", At("to\\tree"), client.flags, {}), result);
    EXPECT_EQ(client.events.log.find("Left out: /tree/d") == std::string::npos, answer == kYes);
    EXPECT_EQ(Tree("outside").size(), answer == kYes);
  }
}

TEST_F(Ftp, ResumesOnlyWhatIsAPartOfTheOtherFile) {
  const std::string whole = Noise(50'000);
  Make("root\\whole", whole);
  TestServer server(TestServer::Kind::Ftp, At("root"));
  Client client(server.Settings());
  const std::pair<std::string, TransferResult> parts[] = {
      {whole.substr(0, 10'000), Done},   {whole.substr(0, 10), Done}, {"no part", Failed},    {whole, Done},
      {whole.substr(1, 10'000), Failed}, {whole + "longer", Failed},  {whole + whole, Failed}};
  for (const auto& [part, result] : parts) {
    EXPECT_EQ(client.ftp.GetFile("whole", Make("part", part), 0, kBinary, true), result) << part.size();
    EXPECT_TRUE(Contents("part") == (result == Done ? whole : part)) << part.size();
  }
  EXPECT_NE(client.events.log.find("REST 5120"), std::string::npos);
  for (const auto& [part, result] : {parts[0], parts[3], parts[5]}) {
    Make("root\\part", part);
    client.ftp.ClearListingCache();
    client.ftp.CachedListing();  // leaves type A, in which SIZE is refused
    EXPECT_EQ(client.ftp.PutFile(At("root\\whole"), "part", kBinary, true, whole.size()), result);
    EXPECT_TRUE(Contents("root\\part") == (result == Done ? whole : part)) << part.size();
  }
}

TEST_F(Ftp, CopiesBetweenServersButNotOntoItself) {
  MakeOddTree();
  TestServer first(TestServer::Kind::Ftp, At()), second(TestServer::Kind::Ftp, MakeFolder("other"));
  Client source(first.Settings()), target(second.Settings()), same(first.Settings());
  for (const bool targetPassive : {false, true}) {  // this server drops data that comes before STOR
    const std::string copy = targetPassive ? "listened" : "called";
    target.events.answers = {{}};
    EXPECT_EQ(CopyDirBetweenServers(source.ftp, target.ftp, "tree", copy, kBinary, source.flags,
                                    source.written, targetPassive),
              ServerCopyResult::Copied);
    EXPECT_TRUE(Tree("other\\" + copy) == Tree("tree"));
  }
  EXPECT_EQ(CopyBetweenServers(source.ftp, same.ftp, "tree/README", "again", 0, kBinary, true),
            ServerCopyResult::Copied);
  EXPECT_EQ(Contents("again"), Contents("tree\\README"));
  const auto before = Tree("tree");
  EXPECT_EQ(
      CopyBetweenServers(source.ftp, same.ftp, "tree/README", "/other/../tree/README", 0, kBinary, false),
      ServerCopyResult::Failed);
  EXPECT_EQ(CopyDirBetweenServers(source.ftp, same.ftp, "tree", "tree/new", kBinary, source.flags,
                                  source.written, false),
            ServerCopyResult::Failed);
  EXPECT_TRUE(Tree("tree") == before);
  EXPECT_EQ(CopyBetweenServers(source.ftp, target.ftp, "missing", "x", 0, kBinary, false),
            ServerCopyResult::FirstCommandRefused);
  EXPECT_FALSE(PathExists(At("other\\x")));
  EXPECT_TRUE(target.ftp.MakeDirectory("in step"));
}

TEST_F(Ftp, AnUploadKeepsItsDate) {
  MakeFolder("root");
  TestServer server(TestServer::Kind::Ftp, At("root"));
  Client client(server.Settings());
  constexpr FileTime kOld = 1'000'000'001'000'000'000;
  for (const char* name : {"a", "b"}) {
    ASSERT_EQ(SetTime(Make(name), kOld), 0);
    EXPECT_EQ(client.ftp.PutFile(At(name), name, kBinary, false, 0), Done);
  }
  EXPECT_EQ(client.ftp.LastWritten("b"), "213 20010909014641");
  for (const char* name : {"root\\a", "root\\b"}) {
    Entry sent;
    EXPECT_EQ(Stat(At(name), sent), 0);
    EXPECT_EQ(sent.modified, kOld) << name;
  }
}

TEST_F(Ftp, AFileThatIsRefusedCostsNoOtherOneOfItsTreeBetweenServers) {
  for (const char* name : {"a", "c", "sub\\d"}) Make("from\\t\\" + std::string(name));
  std::filesystem::create_symlink("nowhere", HostAt("from\\t\\b"));
  TestServer first(TestServer::Kind::Ftp, At("from")), second(TestServer::Kind::Ftp, MakeFolder("to"));
  Client source(first.Settings()), target(second.Settings());
  for (const bool targetPassive : {false, true}) {
    const std::string copy = targetPassive ? "listened" : "called";
    EXPECT_EQ(CopyDirBetweenServers(source.ftp, target.ftp, "t", copy, kBinary, source.flags, source.written,
                                    targetPassive),
              ServerCopyResult::Failed);
    for (const char* name : {"\\a", "\\c", "\\sub\\d"})
      EXPECT_TRUE(PathExists(At("to\\" + copy + name))) << copy << name;
    EXPECT_FALSE(PathExists(At("to\\" + copy + "\\b")));
  }
  EXPECT_NE(source.events.log.find("Left out: /t/b"), std::string::npos);
}

TEST_F(Ftp, ASourceThatIsRefusedCostsNoTargetOnAnotherServer) {
  const std::string large(3'000'000, 'n');
  Make("from\\small", "new");
  Make("from\\large", large);
  TestServer first(TestServer::Kind::Ftp, At("from")), second(TestServer::Kind::Ftp, MakeFolder("to"));
  for (const bool passive : {false, true}) {
    ConnectionSettings settings = first.Settings();
    settings.passive = passive;
    Client source(settings), target(second.Settings());
    for (const bool targetPassive : {false, true})
      for (const std::string name : {"small", "missing", "large"}) {
        Make("to\\f", "old");
        EXPECT_EQ(CopyBetweenServers(source.ftp, target.ftp, name, "f", 0, kBinary, targetPassive, true),
                  name == "missing" ? ServerCopyResult::FirstCommandRefused : ServerCopyResult::Copied);
        EXPECT_TRUE(Contents("to\\f") == (name == "missing" ? "old" : Contents("from\\" + name)))
            << name << passive << targetPassive;
      }
  }
}

TEST_F(Ftp, ASourceThatFailsIsNotTakenForATargetThatDropsData) {
  const ScriptedFtp from([](Turn& turn) {
    if (turn.Is("RETR bad")) return Say(turn, "150 go"), Say(turn, "451 read error");
    return turn.Is("RETR") && Say(turn, "550 no such file");
  });
  const ScriptedFtp to(
      [](Turn& turn) { return turn.Is("STOR") && (Say(turn, "150 go"), Say(turn, "226 done")); });
  Client source(from.Settings()), target(to.Settings());
  EXPECT_EQ(CopyBetweenServers(source.ftp, target.ftp, "bad", "bad", 0, kBinary, true),
            ServerCopyResult::Failed);
  EXPECT_EQ(CopyBetweenServers(source.ftp, target.ftp, "gone", "kept", 0, kBinary, true),
            ServerCopyResult::FirstCommandRefused);
  EXPECT_EQ(std::ranges::count(to.Commands(), "STOR kept"), 0) << "RETR still goes first";
}

TEST_F(Ftp, OnlyTextModeTurnsLineEnds) {
  std::string received;
  ScriptedFtp server([&](Turn& turn) {
    if (turn.Is("STOR")) return Say(turn, "150 go"), received = turn.data().ReadAll(), Say(turn, "226 done");
    return turn.Is("RETR") && Deliver(turn, "a\r\nb\rc\n\r");
  });
  Client client(server.Settings());
  for (const char* name : {"f.txt", "f.bin"}) {
    const bool text = name == "f.txt"s;
    EXPECT_EQ(client.ftp.GetFile(name, At(name), 3, TransferMode::ByName, false), Done);
    EXPECT_EQ(Contents(name), text ? "a\nb\rc\n\r" : "a\r\nb\rc\n\r");
    EXPECT_EQ(client.ftp.PutFile(Make(name, "a\nb\r\n"), name, TransferMode::ByName, text, 5), Done);
    EXPECT_EQ(received, text ? "a\r\nb\r\n" : "a\nb\r\n");
  }
  LineEnds down, up;
  EXPECT_EQ(down.FromWire("a\r"), "a");
  EXPECT_EQ(down.FromWire("\nb"), "\nb");
  EXPECT_EQ(up.ToWire("a\r"), "a\r");
  EXPECT_EQ(up.ToWire("\n"), "\n");
}

TEST_F(Ftp, ADownloadIsDoneOnlyWhenItIs) {
  const struct {
    const char *first, *data, *last;
    TransferResult result;
    const char *file, *backup;
  } cases[] = {
      {"150 here", "new", "226 done", Done, "new", "<missing>"},
      {"226 done at once", "new", "", Done, "new", "<missing>"},
      {"150 f (3 bytes)", "new", "", Done, "new", "<missing>"},
      {"150 here", "new", "", Failed, "new", "old"},
      {"150 f (3 bytes)", "ne", "", Failed, "ne", "old"},
      {"150 f (3 bytes)", "ne", "226 done", Failed, "ne", "old"},
      {"150 f (3 bytes)", "new", "451 read error", Failed, "new", "old"},
      {"150 here", "", "426 cut", Failed, "old", "<missing>"},
      {"450 busy", "", "", RefusedForNow, "old", "<missing>"},
  };
  for (const auto& c : cases) {
    std::optional<FastClock> clock;
    if (!*c.last && c.first[0] == '1') clock.emplace();
    ScriptedFtp server([&](Turn& turn) { return turn.Is("RETR") && Deliver(turn, c.data, c.last, c.first); });
    (void)Remove(At("f.bak"));
    EXPECT_EQ(Client(server.Settings()).ftp.GetFile("f", Make("f.txt", "old"), 0, kBinary, false), c.result)
        << c.first << c.last;
    EXPECT_EQ(Contents("f.txt"), c.file) << c.first << c.last;
    EXPECT_EQ(Contents("f.bak"), c.backup) << c.first << c.last;
  }
}

TEST_F(Ftp, AFileThatShrinksDuringItsDownloadHasNotArrived) {
  ScriptedFtp server([](Turn& turn) {
    if (turn.Is("SIZE")) return Say(turn, "213 2"), true;
    return turn.Is("RETR") && Deliver(turn, "old", "226 done", "125 here");
  });
  EXPECT_EQ(Client(server.Settings()).ftp.GetFile("f", At("f"), 10, kBinary, false), Failed);
}

TEST_F(Ftp, SilenceIsNoEndAndAFullDiskNoSuccess) {
  FastClock clock;
  ScriptedFtp server([&](Turn& turn) {
    if (turn.Is("STOR late")) return Say(turn, "150 go"), turn.data().ReadAll(), Say(turn, "552 full");
    if (!turn.Is("RETR") && !turn.Is("STOR")) return false;
    Say(turn, "150 go");
    PeerLine data = turn.data();
    turn.Is("RETR") ? data.Send("some") : turn.control.Say("552 full");
    return data.Hang(), true;
  });
  Make("big", std::string(32 << 20, 'x'));
  EXPECT_EQ(Client(server.Settings()).ftp.GetFile("f", At("f"), 0, kBinary, false), Failed);
  EXPECT_EQ(Client(server.Settings()).ftp.PutFile(At("big"), "early", kBinary, false, 0), Failed);
  EXPECT_EQ(Client(server.Settings()).ftp.PutFile(At("f"), "late", kBinary, false, 0), Failed);
}

TEST_F(Ftp, WhereNobodyWatchesALongSilenceIsACut) {
  std::atomic<std::int64_t> now = 1;
  SetClockForTests([&] { return now.load(); }, {});
  for (const bool unattended : {true, false}) {
    std::atomic<bool> over = false;
    ScriptedFtp server([&](Turn& turn) {
      if (!turn.Is("MKD")) return false;
      for (int minute = 0; minute < 60 && !over; ++minute) {
        now += 60'000;
        std::this_thread::sleep_for(std::chrono::milliseconds(30));
      }
      return over = true;
    });
    Client client(server.Settings());
    const TransportUse use(client.ftp, client.Job(unattended));
    std::jthread user([&] {
      while (!over) std::this_thread::sleep_for(std::chrono::milliseconds(1));
      client.progress.Cancel();
    });
    EXPECT_FALSE(client.ftp.MakeDirectory("d"));
    EXPECT_EQ(over.exchange(true), !unattended) << "a person who watches decides himself";
    EXPECT_EQ(client.ftp.Connected(), !unattended);
  }
  SetClockForTests({}, {});
}

TEST_F(Ftp, ActiveModeGivesWayWhereNoCallComesThrough) {
  FastClock clock;
  for (const std::string fault : {"500 no", "425 Unable to call", "150 go\r\n425 Failed to call", ""}) {
    std::atomic<bool> passive = false;
    ScriptedFtp server([&](Turn& turn) {
      if (turn.Is("PORT")) return passive = false, fault.starts_with("500") && Say(turn, fault);
      if (turn.Is("PASV")) passive = true;
      if (!turn.Is("LIST")) return false;
      if (passive) return Deliver(turn, "-rw-r--r-- 1 u g 1 Dec 13 2001 file\r\n");
      return fault.empty() || Say(turn, fault);
    });
    ConnectionSettings settings = server.Settings();
    settings.passive = false;
    Client client(settings);
    const Listing listing = client.ftp.CachedListing();
    EXPECT_EQ(listing.entries.size(), 1u) << fault << client.events.log;
    EXPECT_TRUE(listing.IsWhole()) << fault;
    EXPECT_TRUE(client.ftp.Settings().passive);
  }
}

TEST_F(Ftp, AServerThatCannotConnectEndsTheWait) {
  ScriptedFtp server([](Turn& turn) { return turn.Is("RETR") && Say(turn, "150 go\r\n425 cannot connect"); });
  ConnectionSettings settings = server.Settings();
  settings.passive = false;
  EXPECT_EQ(Client(settings).ftp.GetFile("f", At("f"), 0, kBinary, false), Failed);
  EXPECT_EQ(Contents("f"), "<missing>");
}

TEST_F(Ftp, ALateReplyAnswersNoOtherCommand) {
  std::atomic<bool> gaveUp = false;
  ScriptedFtp server([&](Turn& turn) {
    if (turn.Is("DELE")) return Say(turn, "550 no");
    if (!turn.Is("MKD")) return false;
    while (!gaveUp) Sleep(1);
    Sleep(50);
    return Say(turn, "257 made");
  });
  Client client(server.Settings());
  std::jthread user([&] {
    while (!server.Commands().back().starts_with("MKD")) Sleep(1);
    client.progress.Cancel();
  });
  EXPECT_FALSE(client.ftp.MakeDirectory("d"));
  user.join();
  client.progress.Restart();
  gaveUp = true;
  EXPECT_FALSE(client.ftp.DeleteFile("f"));
  EXPECT_TRUE(client.ftp.SendCommand("NOOP"));
}

TEST_F(Ftp, CancelAtAnyLineIsNeverDoneAndKeepsTheConnectionInStep) {
  Make("root\\tree\\sub\\big", Noise(8 << 20));
  TestServer server(TestServer::Kind::Ftp, At("root"));
  Client client(server.Settings());
  for (const bool upload : {false, true}) {
    for (int line = 0, cancelled = true; cancelled; ++line) {
      const std::string name = "copy" + std::to_string(line);
      int seen = 0;
      client.flags = {};
      client.ftp.ClearListingCache();
      client.events.onLine = [&](const std::string&) {
        if (seen++ == line) client.progress.Cancel();
      };
      const TransferResult result =
          upload ? PutTree(client.ftp, At("root\\tree"), name, client.flags, {}, true, client.written)
                 : DownloadTree(client.ftp, "tree", At(name), client.flags, {});
      cancelled = seen > line;
      ASSERT_EQ(result, cancelled ? Aborted : Done) << line << client.events.log;
      client.events.onLine = {};
      client.progress.Restart();
      ASSERT_TRUE(client.ftp.BeInDirectory("/")) << line << client.events.log;
      ASSERT_FALSE(client.ftp.DeleteFile("missing")) << line << client.events.log;
      ASSERT_TRUE(client.ftp.SendCommand("NOOP")) << line << client.events.log;
      std::filesystem::remove_all(HostAt(name));
      client.events.log.clear();
    }
  }
}

TEST_F(Ftp, AHostileListingWritesNothingOutsideAndEnds) {
  std::string directory = "/";
  ScriptedFtp server([&](Turn& turn) {
    if (turn.Is("CWD /"))
      directory = turn.command.substr(4);
    else if (turn.Is("CWD"))
      directory = turn.Is("CWD up") ? "/" : directory + turn.command.substr(4) + "/";
    if (turn.Is("PWD")) return Say(turn, "257 \"" + directory + "\"");
    if (turn.Is("RMD") || turn.Is("DELE")) return Say(turn, "550 no");
    if (turn.Is("RETR")) return Deliver(turn, "x");
    std::string listing;
    for (const char* name : {"-../../out", "-/abs", "-..\\out", "d../side", "dup", "dl", "dlo"})
      if (directory == "/top/" || name[1] == 'l')
        listing += name[0] + "rw-r--r-- 1 u g 1 Dec 13 2001 "s + (name + 1) + "\r\n";
    return turn.Is("LIST") && Deliver(turn, listing);
  });
  Client client(server.Settings());
  EXPECT_EQ(DownloadTree(client.ftp, "top", At("a\\b\\target"), client.flags, {}), Failed);
  for (const auto& [path, contents] : Tree("a"))
    EXPECT_TRUE(path == "/b" || path.starts_with("/b/target")) << path;
  EXPECT_NE(client.events.log.find("Left out: /top/up"), std::string::npos);
  ASSERT_TRUE(client.ftp.BeInDirectory("/"));
  EXPECT_FALSE(RemoveTree(client.ftp, "top"));
  for (const std::string& command : server.Commands())
    EXPECT_FALSE(command.starts_with("DELE") && command.find('/') != command.npos);
}

TEST_F(Ftp, AListingThatBrokeOffSaysSo) {
  ScriptedFtp server([](Turn& turn) {
    return turn.Is("LIST") &&
           Deliver(turn, "-rw-r--r-- 1 u g 1 Dec 13 2001 caf\xE9\r\n-rw-r--r-- 1 u g 1 Dec 13 2001 hal",
                   "426 cut");
  });
  Client client(server.Settings());
  const Listing listing = client.ftp.CachedListing();
  ASSERT_EQ(listing.entries.size(), 1u);
  EXPECT_EQ(listing.end, kListingBrokenOff);
  EXPECT_TRUE(client.ftp.DeleteFile(listing.entries[0].name));
  EXPECT_EQ(server.Commands().back(), "DELE caf\xE9");
  EXPECT_FALSE(ListFtpDirNames(client.ftp));
  EXPECT_FALSE(client.ftp.DeleteFile(NameFromHost("a\r\nDELE b")));
  EXPECT_EQ(server.Commands().back(), "LIST -la");
}

// Takes orders out of a line, as servers do that speak Telnet.
std::string AsTelnet(std::string_view line) {
  std::string text;
  for (std::size_t i = 0; i < line.size(); ++i)
    if (line[i] != '\xFF' || (line[++i] == '\xFF')) text += line[i];
  return text;
}

TEST_F(Ftp, ANameWithTheByteOfTelnetOrdersNamesNoOtherFile) {
  const std::string name = "index\xFF\xF4.html";
  for (const bool telnet : {true, false}) {
    std::string deleted;
    ScriptedFtp server([&](Turn& turn) {
      const std::string command = telnet ? AsTelnet(turn.command) : turn.command;
      if (command.starts_with("DELE")) deleted = command.substr(5);
      if (std::ranges::any_of(command.substr(0, command.find(' ')), [](char c) { return !IsLetter(c); }))
        return true;  // as pure-ftpd: no answer
      return command.starts_with("MODE") && command != "MODE S" && Say(turn, "504 unknown mode");
    });
    Client client(server.Settings());
    EXPECT_TRUE(client.ftp.DeleteFile(PathFromServer(name)));
    EXPECT_EQ(deleted, name) << telnet;
  }
}

constexpr IpAddress kServer = 0x7F000001, kForeigner = 0x7F000009;

void CallFrom(IpAddress caller, Endpoint to, std::string_view bytes) {
  const auto native = [](Endpoint end) {
    return sockaddr_in{.sin_family = AF_INET, .sin_port = htons(end.port), .sin_addr = {htonl(end.address)}};
  };
  const sockaddr_in from = native({caller}), peer = native(to);
  const int fd = socket(AF_INET, SOCK_STREAM, 0);
  EXPECT_EQ(bind(fd, reinterpret_cast<const sockaddr*>(&from), sizeof from), 0);
  EXPECT_EQ(connect(fd, reinterpret_cast<const sockaddr*>(&peer), sizeof peer), 0);
  EXPECT_EQ(send(fd, bytes.data(), bytes.size(), MSG_NOSIGNAL), static_cast<ssize_t>(bytes.size()));
  close(fd);
}

TEST_F(Ftp, DataComeOnlyFromTheServer) {
  Socket own, foreign;
  ASSERT_EQ(own.Listen({kServer}), Net::Done);
  ASSERT_EQ(foreign.Listen({kForeigner, own.Local().port}), Net::Done);
  Endpoint called;
  ScriptedFtp server([&](Turn& turn) {
    if (turn.Is("PASV")) return Say(turn, "227 =" + PortArgument(foreign.Local()));
    if (turn.Is("PORT")) called = *ParsePasvReply(turn.command);
    if (!turn.Is("RETR")) return false;
    Say(turn, "150 here");
    if (called.port) {
      CallFrom(kForeigner, called, "foreign");
      CallFrom(kServer, called, "own");
    } else {
      while (!own.ReadableNow() && !foreign.ReadableNow()) Sleep(1);
      const bool right = own.ReadableNow();
      turn.control.Accept(right ? own : foreign).Send(right ? "own" : "foreign");
    }
    return Say(turn, "226 done");
  });
  for (const bool passive : {true, false}) {
    ConnectionSettings settings = server.Settings();
    settings.passive = passive;
    EXPECT_EQ(Client(settings).ftp.GetFile("f", At("f"), 0, kBinary, false), Done);
    EXPECT_EQ(Contents("f"), "own") << passive;
  }
}

TEST_F(Ftp, FirewallLogins) {
  using enum FirewallMode;
  const std::pair<FirewallMode, std::string> cases[] = {
      {UserAtHost, "USER fu,PASS fp,USER u@far:2121,PASS p,"},
      {Site, "USER fu,PASS fp,SITE far:2121,USER u,PASS p,"},
      {Open, "USER fu,PASS fp,OPEN far:2121,USER u,PASS p,"},
      {UserAtFirewallUser, "USER u@fu@far:2121,PASS p@fp,"},
      {Transparent, "USER fu@far:2121,PASS fp,USER u,PASS p,"},
      {Account, "USER u@far:2121 fu,PASS p,ACCT fp,"},
  };
  for (const auto& c : cases) {
    ScriptedFtp firewall(
        [&](Turn& turn) { return c.first == Account && turn.Is("PASS") && Say(turn, "332 account?"); });
    Client client({"far:2121", "u", "p", {1, c.first, firewall.Settings().hostname, "fu", "fp"}});
    std::string sent;
    for (const std::string& command : firewall.Commands()) sent += command + ",";
    EXPECT_EQ(sent, c.second + "SYST,FEAT,PWD,");
    EXPECT_EQ(client.events.log.find("fp"), std::string::npos);
  }
}

TEST_F(Ftp, RefusedLoginsAreTriedAgain) {
  ScriptedFtp server([](Turn& turn) { return turn.Is("PASS p") && Say(turn, "530 no"); });
  TestJob job;
  TBrennFtp anonymous({.hostname = server.Settings().hostname,
                       .username = "Anonymous",
                       .password = "p",
                       .connectRetries = 2});
  TBrennFtp named(server.Settings());
  TransportUse first(anonymous, job.Job()), second(named, job.Job(false));
  EXPECT_EQ(anonymous.Connect(), ConnectResult::Failed);
  EXPECT_EQ(std::ranges::count(server.Commands(), "PASS p"), 3);
  job.host.Answer(102);  // Re-enter
  job.events.answers = {{}, {.text = "better"}};
  EXPECT_EQ(named.Connect(), ConnectResult::Connected);
  EXPECT_EQ(named.Settings().password, "better");
}

TEST_F(Ftp, GuestsAreAskedForNoPassword) {
  ScriptedFtp server;
  ConnectionSettings settings = server.Settings();
  settings.username = "anonymous";
  settings.password = "";
  TestJob job;
  TBrennFtp ftp(settings);
  TransportUse use(ftp, job.Job());
  EXPECT_EQ(ftp.Connect(), ConnectResult::Connected) << "though nobody is there to leave it empty";
}

TEST_F(Ftp, ActiveModeThroughSocks4) {
  std::string port;
  ScriptedPeer proxy([&](PeerLine& line) {
    const std::string request = line.Read(11), granted = "\0\x5A\x13\x89\0\0\0\0"s;
    EXPECT_EQ(request.substr(2), "\x08\x49\x0A\0\0\2me\0"s);
    line.Send(granted);
    if (request[1] == 2) return line.Send(granted + "data");
    line.Say("220 ready");
    for (std::string command; !(command = line.ReadLine()).empty();) {
      if (command.starts_with("PORT")) port = command;
      line.Say(command.starts_with("RETR") ? "150 go\r\n226 done" : "200 ok");
    }
  });
  Client client({"10.0.0.2:2121", "u", "p", {1, FirewallMode::Socks4, proxy.Host(), "me"}, false});
  EXPECT_EQ(client.ftp.GetFile("f", At("f"), 0, kBinary, false), Done);
  EXPECT_EQ(Contents("f"), "data");
  EXPECT_EQ(port, "PORT 127,0,0,1,19,137");
}

TEST_F(Ftp, KeepAliveEndsAfterAnIdleHour) {
  std::atomic<std::int64_t> now = 1;
  SetClockForTests([&] { return now.load(); }, [](int) {});
  {
    ScriptedFtp server;
    ConnectionSettings settings = server.Settings();
    settings.keepAlive = KeepAlive::FromText("600,RANDOM");
    Client client(settings);
    const std::size_t login = server.Commands().size();
    for (int minute = 1; minute < 100; ++minute) now += 60'000, client.ftp.KeepAliveTick();
    const std::vector<std::string> sent = server.Commands();
    EXPECT_EQ(sent.size() - login, 6u);
    EXPECT_EQ(std::adjacent_find(sent.begin() + login, sent.end()), sent.end());
  }
  SetClockForTests({}, {});
}

TEST_F(Ftp, TheTargetOfADownloadIsAskedAbout) {
  ScriptedFtp server([](Turn& turn) { return turn.Is("RETR") && Say(turn, "550 no"); });
  Client client(server.Settings());
  std::string local = MakeFolder("folder");
  client.flags = {.resumeAll = true};
  client.events.answers = {{.text = Make("file", "abc")}};
  const auto check = [&](std::uint64_t size, TransferMode mode) {
    return CheckDownloadTarget(client.ftp, {.size = size}, local, client.flags, mode);
  };
  EXPECT_EQ(check(3, kBinary), Choice::Resume) << "only its contents tell that it is complete";
  EXPECT_EQ(check(4, kBinary), Choice::Resume);
  client.flags = {};
  client.events.answers = {{.text = At("free")}};
  EXPECT_EQ(check(4, TransferMode::Text), Choice::Go);
  EXPECT_EQ(local, At("free"));
  EXPECT_EQ(client.events.requests, (std::vector{RequestKind::CannotCreate, RequestKind::Overwrite}));
}

TEST(FtpReplies, EndOnlyWithTheirOwnCode) {
  ReplyReader reader;
  std::string codes;
  for (const char c : "220-hello\r\n230 users\r\n2200 x\n220-\r220 ready\r\n331\n1234 NOOP\r\n"s) {
    reader.Add({&c, 1});
    if (const Reply reply = reader.Next([](std::string_view) {})) codes += std::to_string(reply.code) + " ";
  }
  EXPECT_EQ(codes, "220 331 200 ");
  reader.Add(std::string(70'000, 'x'));
  EXPECT_TRUE(reader.Overflown());
}

TEST(FtpReplies, WhatTheySay) {
  EXPECT_EQ(ParsePasvReply("227 =10, 0,0,2,19, 137"), (Endpoint{0x0A000002, 5001}));
  EXPECT_FALSE(ParsePasvReply("227 (10,0,0,256,19,137)"));
  EXPECT_EQ(ParsePwdReply(R"(257 "/say ""hi""" is it)", false), "/say \"hi\"");
  EXPECT_EQ(ParsePwdReply("257 /a b is the current directory", false), "/a b");
  EXPECT_EQ(ParsePwdReply("257 now DISK:[A.B] here", true), "DISK:[A.B]");
  EXPECT_EQ(ParseCwdReply(R"(250 "/a"b" it is)"), "");
  EXPECT_EQ(ReplyByteCount("150 f (5000000000 Bytes)."), 5'000'000'000u);
  EXPECT_EQ(ReplyByteCount("150 Opening 100 bytes.txt"), 0u);
}

TEST(OneTimePassword, TheValuesOfRfc2289) {
  EXPECT_EQ(OtpResponse("otp-md4 99 TeSt", "This is a test."), "C5E612776E6C237A");
  EXPECT_EQ(OtpResponse(FindOtpChallenge("331 otp-md5 99 TeSt ext"), "This is a test."), "50FE1962C4965880");
  EXPECT_EQ(OtpResponse("otp-sha1 99 TeSt", "This is a test."), "87FEC7768B73CCF9");
  EXPECT_EQ(OtpResponse("otp-md5 99", "phrase"), "phrase");
}

}  // namespace
}  // namespace remote
