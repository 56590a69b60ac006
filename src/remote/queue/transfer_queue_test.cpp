#include "remote/queue/transfer_queue.h"

#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>

#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "platform/clock.h"
#include "platform/files/contents.h"
#include "platform/paths.h"
#include "platform/test_support.h"
#include "remote/connections/addresses.h"
#include "remote/ftp/ftp_client.h"
#include "remote/ftp_store_test_support.h"
#include "remote/test_support.h"

namespace remote {
namespace {

class Queue : public PrivateFolders {
 protected:
  Queue() { EXPECT_EQ(FtpSettings().Set("General", "ConnectRetries", "0"), 0); }
  void Start(std::vector<QueueEntry> entries, std::optional<ListFile> list = {}) {
    const QueueDefaults defaults{.local = {.folder = At("to")}, .unattended = list.has_value()};
    queue = std::make_shared<TransferQueue>(defaults, std::move(entries), std::move(list), host, progress);
    queue->Resume();
  }
  void RunList(const std::string& text) {
    ListFile list(Make("list", text));
    std::vector<QueueEntry> entries;
    ASSERT_EQ(list.TakeNew(entries), 0);
    Start(std::move(entries), std::move(list));
    queue->WaitFor();
  }
  QueueEntry CopyOf(const char* name) { return {QueueEntry::Copy, At(name)}; }
  void WaitUntil(const std::function<bool()>& reached) {
    while (!reached()) std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }

  const std::shared_ptr<ScriptedHost> host = std::make_shared<ScriptedHost>();
  const std::shared_ptr<Progress> progress = std::make_shared<Progress>();
  std::shared_ptr<TransferQueue> queue;
};

TEST_F(Queue, AFolderThatWasSwappedWhileTheLineWaitedIsLeftAlone) {
  for (const std::string swapped : {"from", "to"}) {
    for (const char* name : {"from\\a", "to\\b", "foreign\\a"}) Make(swapped + "-\\" + name, name);
    const auto at = [&](const std::string& name) { return swapped + "-\\" + name; };
    const auto seen = std::make_shared<SeenFolders>();
    for (const char* folder : {"from", "to"}) seen->Note(At(at(folder)));
    std::filesystem::rename(HostAt(at(swapped)), HostAt(at("aside")));
    std::filesystem::create_symlink("foreign", HostAt(at(swapped)));
    host->AnswerAlways(kOk);
    LineWorker worker({}, *host, progress);
    const QueueEntry move{
        .kind = QueueEntry::Move, .source = At(at("from\\a")), .target = At(at("to\\c")), .seen = seen};
    EXPECT_NE(worker.Work(move, true), kDone);
    EXPECT_EQ(Contents(at("foreign\\a")) + Contents(at("foreign\\c")), "foreign\\a<missing>");
  }
}

TEST_F(Queue, NorIsAnythingDownloadedToWhatTookItsPlace) {
  const ScriptedFtp server;
  const auto seen = std::make_shared<SeenFolders>();
  seen->Note(MakeFolder("eve\\to"));
  MakeFolder("precious");
  std::filesystem::rename(HostAt("eve\\to"), HostAt("eve\\old"));
  std::filesystem::create_directory_symlink("../precious", HostAt("eve\\to"));
  host->AnswerAlways(kOk);
  const ServerFolder folder{.settings = server.Settings(), .path = "/"};
  EXPECT_EQ(LineWorker({}, *host, progress)
                .Work({.source = "a",
                       .target = At("eve\\to\\a"),
                       .server = std::make_shared<const ServerFolder>(folder),
                       .seen = seen},
                      true),
            kFailed);
  EXPECT_NE(host->Questions().at(0).text.find("another"), std::string::npos) << host->Questions()[0].text;
  for (const std::string& command : server.Commands()) EXPECT_FALSE(command.starts_with("RETR"));
}

TEST_F(Queue, AnExceptionCostsOnlyItsLine) {
  for (const char* name : {"a", "b", "to\\a"}) Make(name);
  host->meanwhile = [] { throw std::bad_alloc(); };
  host->Answer(kOk).Answer(kYes);
  Start({CopyOf("a"), CopyOf("b")});
  queue->WaitFor();
  EXPECT_TRUE(PathExists(At("to\\b")));
  EXPECT_EQ(host->Questions().front().text, "std::bad_alloc");
}

TEST_F(Queue, LinesBecomeEntries) {
  const struct {
    const char *line, *shown;
    bool needsFolder;
  } cases[] = {
      {"\tftp://me:pw@h/a -> c:\\x\\a", "ftp://me@h/a -> c:\\x\\a", false},
      {"copy:a -> /usr/", "copy:a -> c:\\usr\\", false},
      {"ftp://me:p/w@h.org/a@b", "ftp://me@h.org/a@b", true},
      {"ftp://h:21/a@b", "ftp://h:21/a@b", true},
      {"http://h/a", "http://h/a", true},
      {"COPY://c:\\a\\ -> d:\\b", "copy:c:\\a -> d:\\b", false},
      {"move:/usr/x -> y", "move:c:\\usr\\x -> y", true},
      {"put:a -> ftp://me:pw@h/in/", "put:a -> ftp://me@h/in/", true},
      {"Firewall:2", "firewall: 2", false},
      {"header: Cookie: a -> b", "header: Cookie: ...", false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(LineOf(*EntryOfLine(c.line)), c.shown);
    EXPECT_EQ(EntryOfLine(c.line)->NeedsTargetFolder(), c.needsFolder) << c.line;
  }
  for (const char* line : {"  ", "; x", "OK-p://h/a"}) EXPECT_FALSE(EntryOfLine(line)) << line;
  EXPECT_TRUE(EntryOfLine("ftp://h/pub/")->listed.IsDir());
  EXPECT_EQ(EntryOfLine("b\xE4r")->source, "bär");
}

TEST_F(Queue, TheListMarksWholeLinesAndNoticesNewOnes) {
  ListFile list(Make("list", "\xEF\xBB\xBFhttp://h/a.zip\r\n  http://h/a\nx\nfirewall: 3"));
  std::vector<QueueEntry> entries, added;
  ASSERT_EQ(list.TakeNew(entries), 0);
  ASSERT_EQ(entries.size(), 4u);
  list.MarkListLineDone(entries[1].line, added);
  list.MarkListLineDone(entries[2].line, added);
  EXPECT_TRUE(added.empty());
  ASSERT_EQ(AppendToList(At("list"), 0, {{.source = "http://h/a"}}), 0);
  ASSERT_EQ(ReplaceContents(At("list"), "; moved down\n" + Contents("list").substr(3)), 0);
  list.MarkListLineDone(entries[0].line, added);
  EXPECT_EQ(added.size(), 2u);
  EXPECT_EQ(Contents("list"),
            "; moved down\nOK-p://h/a.zip\r\n  OK-p://h/a\nx\nfirewall: 3\r\nfirewall: 0\r\nhttp://h/a\r\n");
}

TEST_F(Queue, LinesThatLeaveTheListDoNotRun) {
  for (const char* name : {"a", "b", "c", "to\\x"}) Make(name);
  const auto moveOf = [&](const char* name) { return "move:" + At(name) + "\n"; };
  ListFile list(Make("list", moveOf("a") + moveOf("b")));
  std::vector<QueueEntry> entries;
  ASSERT_EQ(list.TakeNew(entries), 0);
  ASSERT_EQ(ReplaceContents(At("list"), moveOf("c") + moveOf("b")), 0);
  Start(std::move(entries), std::move(list));
  queue->WaitFor();
  EXPECT_TRUE(PathExists(At("a")) && PathExists(At("to\\b")) && PathExists(At("to\\c")));
}

TEST_F(Queue, AListGoesOnAfterFailuresAndMarksWhatWasDone) {
  for (const char* name : {"srv\\pub\\a b", "srv\\pub\\next", "srv\\tree\\x", "to\\up", "dir\\y"})
    Make(name, name);
  const TestServer server(TestServer::Kind::Ftp, At("srv"));
  const std::string with = "ftp://user:s3cret@" + server.Host(), without = "ftp://user@" + server.Host();
  const std::string lines[] = {with + "/pub/a%20b",
                               "next",
                               without + "/gone/next -> wrong",
                               without + "/tree/",
                               "put:up -> " + without + "/pub/",
                               "ftps://h/x",
                               "copy:" + At("dir") + " -> " + At("dir\\in"),
                               "move:" + At("dir")};
  std::string text;
  for (const std::string& line : lines) text += line + "\n";
  host->Answer(kOk);
  RunList(text);

  std::string marks;
  const std::string list = Contents("list");
  for (std::size_t at = 0; at < list.size(); at = list.find('\n', at) + 1)
    marks += list.compare(at, 3, "OK-") ? '-' : '+';
  EXPECT_EQ(marks, "++-++--+");
  for (const char* name : {"to\\a b", "to\\next", "to\\tree\\x", "srv\\pub\\up", "to\\dir\\y"})
    EXPECT_TRUE(PathExists(At(name))) << name;
  EXPECT_FALSE(PathExists(At("to\\wrong")));
  const std::string told = host->Questions().at(0).text;
  EXPECT_NE(
      told.find("(2x)\n" + without + "/gone/next -> wrong\nftps://h/x\n\nThis could not be done!\ncopy:"),
      told.npos)
      << told;
}

TEST_F(Queue, AListThatIsLeftAloneEnds) {
  Make("srv\\tree\\old", "new");
  for (const char* name : {"srv\\old", "srv\\tree\\other", "srv\\free"}) Make(name, "new");
  for (const char* name : {"to\\old", "to\\tree\\old", "to\\page", "to\\file", "copied\\old"})
    Make(name, "old");
  Make("copied\\other", "copied");
  MakeFolder("to\\folder");
  const TestServer server(TestServer::Kind::Ftp, At("srv")), web(TestServer::Kind::Http, At("srv"));
  const std::string ftp = "ftp://user:s3cret@" + server.Host();
  const std::string lines[] = {ftp + "/old",
                               ftp + "/free -> file\\free",
                               ftp + "/free -> folder",
                               ftp + "/tree/",
                               "http://" + web.Host() + "/free -> page",
                               "copy:" + At("copied") + " -> " + At("to"),
                               ftp + "/free"};
  std::string text;
  for (const std::string& line : lines) text += line + "\n";
  host->Answer(kOk);
  RunList(text);
  const std::string told = host->Questions().at(0).text, shown = "ftp://user@" + server.Host();
  EXPECT_EQ(told, "Error downloading file!\n" + shown + "/free -> file\\free\n\nThis could not be done!\n" +
                      lines[5] + "\n\nAlready there, and not replaced! (3x)\n" + shown + "/old\n" + shown +
                      "/tree/\n" + lines[4] + "\n\nLeft out, 1 in all:\r\n" + At("to\\tree\\old"));
  EXPECT_EQ(Contents("to\\free") + Contents("to\\folder\\free") + Contents("to\\tree\\other"), "newnewnew");
  EXPECT_EQ(Contents("to\\other"), "copied");
  for (const char* name : {"to\\old", "to\\tree\\old", "to\\page", "to\\file"})
    EXPECT_EQ(Contents(name), "old");
  EXPECT_TRUE(Contents("list").ends_with("\nOK-" + lines[6].substr(3) + "\n"));
}

TEST_F(Queue, PathsOfUrlsCountFromTheRootElseFromTheFolderOfTheLogin) {
  FtpStore store;
  store.manners.loginFolder = "/home/u";
  for (const char* file : {"/etc/x", "/home/u/f", "/home/u/pub/f", "/home/u/a b/f"}) store.Write(file, file);
  const ConnectionSettings settings = store.Login();
  const struct {
    const char *path, *folder;
    std::optional<std::string> file;
  } cases[] = {
      {"", "/home/u", ""},      {"/pub", "/home/u/pub", ""},         {"/etc/", "/etc", ""},
      {"/f", "/home/u", "f"},   {"/pub/f", "/home/u/pub", "f"},      {"/a%20b/f", "/home/u/a b", "f"},
      {"/none", "/home/u", {}}, {"/home/u/pub/none", "/home/u", {}}, {"/", "/", ""},
  };
  for (const auto& c : cases) {
    TestJob job;
    TBrennFtp ftp(settings);
    const TransportUse use(ftp, job.Job());
    ASSERT_EQ(ftp.Connect(), ConnectResult::Connected);
    EXPECT_EQ(EnterUrlPath(ftp, c.path), c.file) << c.path;
    EXPECT_EQ(ftp.GetDirectory(), c.folder) << c.path;
  }
  const std::string url = "ftp://u:p@" + settings.hostname;
  host->Answer(kOk);
  Make("to\\x");
  RunList(url + "/pub/f\n" + url + "/f -> g\n" + url + "/none/f -> h\n");
  EXPECT_EQ(Contents("to\\f") + Contents("to\\g") + Contents("to\\h"), "/home/u/pub/f/home/u/f<missing>");
  EXPECT_NE(host->Questions().at(0).text.find("/none/f"), std::string::npos);
}

TEST_F(Queue, ALaterRunCompletesWhatHasBrokenOff) {
  const FastClock fast;
  const std::string whole = std::string(60'000, 'a') + std::string(40'000, 'b'),
                    half = whole.substr(0, 70'000);
  std::atomic<bool> dead = false;
  FtpStore store;
  store.Write("/down", whole, 1'000'000'000);
  for (const char* file : {"to\\up", "to\\tree\\up"}) Make(file, whole);
  store.before = [&](ScriptedFtp::Turn& turn) {
    if (turn.Is("USER") && dead) turn.control.Close();
    if (turn.Is("RETR") || turn.Is("STOR")) dead = store.manners.hangsUpAfter.has_value();
    return turn.Is("USER") && dead;
  };
  const std::string url = "ftp://u:p@" + store.Login().hostname, down = url + "/down\n";
  host->AnswerAlways(kOk);
  for (const std::string& line : {down, "put:up -> " + url + "/up\n", "put:tree -> " + url + "/\n"}) {
    const auto arrived = [&] {
      return line == down ? Contents("to\\down")
                          : store.Contents(line.starts_with("put:up") ? "/up" : "/tree/up");
    };
    store.manners.hangsUpAfter = half.size();
    RunList(line);
    EXPECT_TRUE(arrived() == half);
    dead = false;
    RunList(line);
    EXPECT_TRUE(arrived() == whole) << line;
    EXPECT_TRUE(Contents("list").starts_with("OK-"));
  }
  EXPECT_EQ(store.Count("STOR"), 2);
  // Others may look the same, but were not left by a download.
  Make("to\\down", half);
  RunList(down);
  EXPECT_TRUE(Contents("to\\down") == half);
}

TEST_F(Queue, NorDoesALaterRunReplaceWhatAnotherHasPutInThePartsPlace) {
  const FastClock fast;
  FtpStore store;
  const ConnectionSettings account = store.Login();
  Make("to\\tree\\up", std::string(100'000, 'm'));
  std::atomic<bool> dead = false;
  store.before = [&](ScriptedFtp::Turn& turn) {
    if (turn.Is("STOR")) dead = store.manners.hangsUpAfter.has_value();
    if (turn.Is("USER") && dead) turn.control.Close();
    return turn.Is("USER") && dead;
  };
  host->AnswerAlways(kOk);
  const std::string line = "put:tree -> ftp://u:p@" + account.hostname + "/\n";
  store.manners.hangsUpAfter = 70'000;
  RunList(line);
  dead = false;
  store.Write("/tree/up", "another's");
  RunList(line);
  EXPECT_EQ(store.Contents("/tree/up"), "another's");
  EXPECT_NE(host->Questions().back().text.find("Already there"), std::string::npos);
}

TEST_F(Queue, ALaterRunCompletesWhatACrashHasLeft) {
  constexpr char kNotes[] = "UnfinishedDownloads";
  const std::string whole = std::string(60'000, 'a') + std::string(40'000, 'b');
  for (const char* source : {"/down", "/t/down"}) {
    FtpStore store;
    store.Write(source, whole, 1'000'000'000);
    Pairs notes;  // as they are on the disk while the file comes
    store.before = [&](ScriptedFtp::Turn& turn) {
      if (turn.Is("RETR")) notes = MainSettings().Section(kNotes);
      return false;
    };
    const bool tree = source != std::string("/down");
    const std::string line = "ftp://u:p@" + store.Login().hostname + (tree ? "/t/\n" : "/down\n");
    const std::string local = tree ? "to\\t\\down" : "to\\down";
    RunList(line);
    EXPECT_TRUE(MainSettings().Section(kNotes).empty());
    Make(local, whole.substr(0, 70'000));
    ASSERT_EQ(MainSettings().ReplaceSection(kNotes, notes), 0);
    RunList(line);
    EXPECT_TRUE(Contents(local) == whole);
    EXPECT_TRUE(Contents("list").starts_with("OK-"));
    EXPECT_EQ(store.Count("REST"), 1);
  }
}

TEST_F(Queue, AFolderIsDoneOnceALaterRunHasBroughtTheRest) {
  const FastClock fast;
  const std::string big(100'000, 'b');
  std::atomic<bool> dead = false;
  FtpStore store;
  for (const char* name : {"/t/a", "/t/c", "/t/sub/d"}) store.Write(name, name);
  store.Write("/t/b", big);
  store.Write("/t/0", "");
  store.before = [&](ScriptedFtp::Turn& turn) {
    if (turn.Is("RETR b") && store.Count("RETR b") == 1) {
      store.manners.hangsUpAfter = 70'000;
      dead = true;
    }
    if (turn.Is("USER") && dead) turn.control.Close();
    return turn.Is("USER") && dead;
  };
  const std::string line = "ftp://u:p@" + store.Login().hostname + "/t/\n";
  host->AnswerAlways(kOk);
  RunList(line);
  EXPECT_EQ(Contents("to\\t\\b").size(), 70'000u);
  EXPECT_EQ(host->Questions().size(), 1u);
  dead = false;
  for (int run = 0; run < 2; ++run) {
    RunList(line);
    EXPECT_TRUE(Contents("list").starts_with("OK-"));
    EXPECT_TRUE(Contents("to\\t\\b") == big);
    EXPECT_EQ(Contents("to\\t\\a") + Contents("to\\t\\c") + Contents("to\\t\\sub\\d"), "/t/a/t/c/t/sub/d");
  }
  EXPECT_EQ(host->Questions().size(), 1u);
}

TEST_F(Queue, AFileThatIsSentToAFolderGoesIntoIt) {
  FtpStore store;
  store.MakeFolder("/pub/site");
  Make("to\\page", "page");
  host->AnswerAlways(kOk);
  const std::string url = "ftp://u:p@" + store.Login().hostname;
  RunList("put:page -> " + url + "/pub/site\nput:page -> " + url + "/pub/other\n");
  EXPECT_EQ(store.Contents("/pub/site/page") + store.Contents("/pub/other"), "pagepage");
  EXPECT_TRUE(host->Questions().empty());
}

TEST_F(Queue, APasswordGoesToNoOtherServer) {
  const FastClock fast;
  const ScriptedFtp first, second([](ScriptedFtp::Turn&turn) {
    EXPECT_NE(turn.command, "PASS secret");
    return false;
  });
  Make("to\\x");
  host->AnswerAlways(kOk);
  RunList("ftp://u:secret@" + first.Settings().hostname + "/d/\nftp://u@" + second.Settings().hostname +
          "/d/\n");
  EXPECT_FALSE(second.Commands().empty());
}

TEST_F(Queue, AServerThatDiesCostsOnlyItsLine) {
  const FastClock fast;
  const ScriptedFtp dying([](ScriptedFtp::Turn& turn) {
    if (turn.Is("LIST")) turn.control.Close();
    return turn.Is("LIST");
  });
  Make("to\\x");
  Make("a");
  host->AnswerAlways(kOk);
  RunList("ftp://u:p@" + dying.Settings().hostname + "/a%20b\ncopy:" + At("a") + "\n");
  EXPECT_TRUE(PathExists(At("to\\a")));
}

TEST_F(Queue, AServerThatFallsSilentCostsItsLineSomeFiveMinutesInAll) {
  constexpr std::int64_t kSecond = 1000, kMinute = 60 * kSecond;
  std::atomic<std::int64_t> now = 1;
  std::atomic<int> logins = 0;
  std::atomic<bool> silent = false;
  // While the server is silent, each look at the clock finds it further on, however fast this machine is. The
  // client looks while it waits, and sleeps once it has given up.
  SetClockForTests([&] { return silent ? now += 2 * kSecond : now.load(); },
                   [&](int ms) {
                     silent = false;
                     now += ms;
                   });
  {
    const ScriptedFtp dying([&](ScriptedFtp::Turn& turn) {
      if (turn.Is("USER") && ++logins > 1) {
        silent = true;
        turn.control.ReadLine();  // until the client gives up
        return true;
      }
      if (turn.Is("LIST")) turn.control.Say("550 no");
      if (!turn.Is("RETR")) return turn.Is("LIST");
      turn.control.Say("150 here it comes (200000 bytes)");
      turn.data().Send(std::string(100'000, 'x'));
      turn.control.Close();
      return true;
    });
    Make("to\\x");
    Make("a");
    host->AnswerAlways(kOk);
    RunList("ftp://u:p@" + dying.Settings().hostname + "/big\ncopy:" + At("a") + "\n");
    EXPECT_LT(now, 7 * kMinute);
    EXPECT_GE(logins, 3) << "it tries once more";  // a last try that waits for nothing may come as far, too
    EXPECT_EQ(Contents("to\\big").size(), 100'000u);
    EXPECT_TRUE(PathExists(At("to\\a")));
  }
  SetClockForTests({}, {});
}

TEST_F(Queue, NamesBehindARefusedServerDoNotGoToTheOneBefore) {
  const FastClock fast;
  const ScriptedFtp first([](ScriptedFtp::Turn& turn) {
    EXPECT_EQ(turn.command.find("private"), std::string::npos);
    if (turn.Is("RETR")) turn.control.Say("550 no");
    return turn.Is("RETR");
  });
  Make("to\\x");
  host->AnswerAlways(kOk);
  RunList("ftp://u:p@" + first.Settings().hostname + "/a\nftps://other/b\nprivate\n");
}

TEST_F(Queue, SkippingIsSilentAndAnswersForAllEndWithTheRound) {
  constexpr int kOverwriteAll = kFirstAnswer + 1, kSkip = kFirstAnswer + 2;
  for (const char* name : {"a", "b", "to\\b"}) Make(name, name);
  Make("slow", std::string(1 << 20, 'x'));
  Start({});
  progress->SetSpeedLimit(10000);
  host->Answer(kOverwriteAll).Answer(kSkip);
  ASSERT_TRUE(queue->Add({CopyOf("slow"), CopyOf("a"), CopyOf("b"), {QueueEntry::CopyFlags, "0"}}));
  WaitUntil([&] { return !progress->State().from.empty(); });
  queue->Remove({queue->At(0)->id, queue->At(1)->id});
  EXPECT_EQ(queue->State().count, 3u);
  queue->Skip(queue->At(0)->id);
  WaitUntil([&] { return !host->Told().empty() && RunningOperations().empty(); });
  EXPECT_FALSE(PathExists(At("to\\slow")) || PathExists(At("to\\a")));
  EXPECT_EQ(Contents("to\\b"), "b");

  ASSERT_TRUE(queue->Add({CopyOf("b")}));
  WaitUntil([&] { return queue->State().count == 0; });
  queue->End();
  queue->WaitFor();
  EXPECT_EQ(host->Questions().size(), 2u);
  EXPECT_FALSE(queue->Add({CopyOf("a")}));
}

}  // namespace
}  // namespace remote
