// Both ends of the port pair in one process: blocks, client against server, and the cable test.
#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <future>
#include <map>
#include <random>

#include "platform/clock.h"
#include "platform/files/changing.h"
#include "platform/files/folders.h"
#include "platform/paths.h"
#include "platform/test_support.h"
#include "remote/cable/client.h"
#include "remote/cable/server.h"
#include "remote/cable/wire_check.h"
#include "remote/test_support.h"
#include "remote/tree_transfer.h"

namespace remote::cable {
namespace {

namespace fs = std::filesystem;

// What an end writes passes through `wire`.
class WiredPort : public LptPort {
 public:
  std::function<std::uint8_t(std::uint8_t)> wire;
  void WriteData(std::uint8_t value) override { end_->WriteData(wire ? wire(value) : value); }
  void WriteControl(std::uint8_t value) override { end_->WriteControl(value); }
  std::uint8_t ReadStatus() override { return end_->ReadStatus(); }
  std::uint8_t WaitForChange(std::uint8_t seen, int ms, const std::stop_token& stop) override {
    return end_->WaitForChange(seen, ms, stop);
  }

 private:
  std::unique_ptr<LptPort> end_ = OpenPortPair().port;
};

// Flips bit 1 of the bytes that `hit` chooses by their place in what is sent, counted from 0.
auto Damaging(std::function<bool(int)> hit) {
  return [hit, place = 0](std::uint8_t value) mutable -> std::uint8_t {
    return value & 0x10 && hit(place++) ? value ^ 2 : value;
  };
}

// Damages some of the bytes 0x55, which no header holds here.
auto Noisy(std::atomic<int>& damaged) {
  return [&damaged, seen = 0, before = 0](std::uint8_t value) mutable -> std::uint8_t {
    const bool hit = std::exchange(before, value) == 0x15 && value == 5 && ++seen % 7001 == 0;
    damaged += hit;
    return hit ? 7 : value;
  };
}

std::string Random(std::size_t size, unsigned seed = 1) {
  std::mt19937 random(seed);
  std::string bytes(size, 0);
  for (char& byte : bytes) byte = static_cast<char>(random());
  return bytes;
}

class CablePair : public PrivateFolders {
 protected:
  // The results of sender and receiver.
  std::pair<BlockResult, BlockResult> Exchange(int number, std::string data, int expected) {
    auto sent = std::async(std::launch::async, [&] { return BlockLine(one, {}).Send(number, data); });
    const auto take = [&](std::string_view block) { return (taken = block) != "no"; };
    const BlockResult received = BlockLine(other, {}).Receive(expected, take, data.size() + 1);
    return {sent.get(), received};
  }
  WiredPort one, other;
  std::string taken;
};

TEST_F(CablePair, HasTwoEndsCrossedLikeTheCable) {
  EXPECT_EQ(OpenPortPair().refusal, OpenedPort::Refusal::InUse);
  EXPECT_EQ(other.ReadStatus(), 0x80);
  one.WriteData(0x15);
  EXPECT_EQ(other.ReadStatus(), 0x28);
  EXPECT_EQ(one.ReadStatus(), 0x80);
}

TEST_F(CablePair, BlockOnTheWire) {
  std::string bytes;
  one.wire = [&](std::uint8_t value) {
    value& 0x10 ? bytes += static_cast<char>(value & 15)
                : bytes.replace(bytes.size() - 1, 1, 1, static_cast<char>(bytes.back() | value << 4));
    return value;
  };
  Exchange(258, "\xFF\x02", 258);
  EXPECT_EQ(bytes, std::string("\x18\x24\x42\x81\x02\0\0\0\x02\x01\0\0\xFF\x02\x02\x01\x02\x02", 18));
}

TEST_F(CablePair, Verdicts) {
  using enum BlockResult;
  const struct {
    int number, expected;
    const char* data;
    BlockResult sender, receiver;
  } cases[] = {
      {0, 0, "", Done, Done},
      {5, kGiveUp, "x", Refused, Abandoned},
      {kGiveUp, 5, "x", Refused, Abandoned},
      {3, 5, "x", Failed, Abandoned},
      {9, 5, "x", Failed, Failed},
      {1, 1, "no", Refused, Refused},
  };
  for (const auto& c : cases)
    EXPECT_EQ(Exchange(c.number, c.data, c.expected), std::pair(c.sender, c.receiver)) << c.number << c.data;
}

TEST_F(CablePair, DamagedBlocksComeAgainTenTimes) {
  using enum BlockResult;
  constexpr int kOnWire = 20, kLengthAt = 4, kDataAt = 12;
  for (const int times : {10, 11}) {
    one.wire = Damaging([=](int place) { return place % kOnWire == kDataAt && place / kOnWire < times; });
    EXPECT_EQ(Exchange(1, "data", 1), times == 10 ? std::pair(Done, Done) : std::pair(Failed, Failed));
    EXPECT_EQ(taken, "data");
  }
  one.wire = Damaging([](int place) { return place == kLengthAt; });
  EXPECT_EQ(Exchange(1, "data", 1), std::pair(Failed, Failed)) << "a grown length must not read as accepted";
}

TEST_F(CablePair, DamagedRefusalAcceptsNothing) {
  other.wire = [](std::uint8_t value) { return value == 13 ? 12 : value; };
  EXPECT_EQ(Exchange(1, "no", 1).first, BlockResult::Failed);
}

TEST_F(CablePair, CableTestNamesBadWires) {
  const struct {
    std::function<std::uint8_t(std::uint8_t)> wire;
    std::string ending;
  } cases[] = {
      {nullptr, "Receiving data...\nThis side of cable OK (Pin 10-15)!\n"},
      {[](std::uint8_t v) { return v & ~1; }, "side):\n15 <-> 2 \n"},
      {[](std::uint8_t v) { return v & ~4; }, "side):\n12 <-> 4 \n"},
      {[](std::uint8_t v) { return v | 16; }, "side):\n11 <-> 6 \n"},
      {[](std::uint8_t v) { return (v & ~6) | (v & 2) << 1 | (v & 4) >> 1; },
       "side):\n13 <-> 3 \n12 <-> 4 \n"},
      {[](std::uint8_t) { return 0; }, "Please also start test on other computer!\n"},
  };
  for (const auto& c : cases) {
    one.wire = c.wire;
    TestJob sending, looking;
    CableTest sender(one, sending.Job());
    for (int pass = 0; pass < 22; ++pass) sender.Pass();
    CableTest looker(other, looking.Job());
    for (int pass = 0; pass < 220; ++pass) sender.Pass(), looker.Pass();
    EXPECT_TRUE(looking.events.log.ends_with(c.ending)) << looking.events.log;
  }
}

class CableLink : public PrivateFolders {
 protected:
  class Client : public TLptTrans {
   public:
    Client() : TLptTrans({.hostname = "LPT1"}) {}
    std::unique_ptr<WiredPort> unopened = std::make_unique<WiredPort>();
    WiredPort& port = *unopened;
    std::unique_ptr<LptPort> OpenOwnPort() override { return std::move(unopened); }
  };

  void SetUp() override {
    MakeFolder("far");
    Start([this] { RunServer(serverPort, serving.Job()); });
    ASSERT_EQ(client.Connect(), ConnectResult::Connected);
    ASSERT_TRUE(client.SetDirectory(At("far")));
  }
  void TearDown() override { Stop(); }
  void Start(std::function<void()> body) { server = std::jthread(std::move(body)); }
  void Stop() {
    serving.progress.Cancel();
    server = {};
  }

  // As a client that keeps to no rules. The first reply to the last command.
  std::string Ask(const std::vector<std::string>& commands) {
    Link link(client.port, job.Job(), [](const std::string&, StatusKind) {});
    for (const std::string& command : commands)
      if (!link.Say(command)) return "<refused>";
    return link.ReceiveText().value_or("<none>");
  }

  // A server that answers the next `commands` commands with these blocks: first texts, then data.
  void Lie(int commands, std::vector<std::string> texts, std::vector<std::string> data) {
    Stop();
    Start([=, this] {
      BlockLine line(serverPort, {});
      for (int i = 0; i < commands; ++i) line.Receive(kTextBlock, [](std::string_view) { return true; });
      for (const std::string& text : texts) line.Send(kTextBlock, text);
      for (int number = 0; const std::string& block : data) line.Send(++number, block);
    });
  }

  TransferResult Get(std::string_view name, bool resume = false) {
    return client.GetFile(name, At(name), 0, TransferMode::Text, resume);
  }
  TransferResult Put(std::string_view local, std::string_view remote, bool resume = false) {
    return client.PutFile(At(local), remote, TransferMode::Text, resume, 0);
  }

  std::map<std::string, std::string> Tree(std::string_view name) {
    std::map<std::string, std::string> all;
    for (const auto& each : fs::recursive_directory_iterator(HostAt(name)))
      if (std::string& contents = all[each.path().lexically_relative(HostAt(name))]; each.is_regular_file())
        contents.assign(std::istreambuf_iterator(std::ifstream(each.path()).rdbuf()), {});
    return all;
  }

  WiredPort serverPort;
  Client client;
  TestJob serving, job;
  TransportUse use{client, job.Job()};
  std::jthread server;
};

TEST_F(CableLink, ExchangesATreeUnchangedOverANoisyCable) {
  std::atomic<int> damagedUp = 0, damagedDown = 0;
  Stop();
  serving.progress.Restart();
  client.port.wire = Noisy(damagedUp);
  serverPort.wire = Noisy(damagedDown);
  Start([this] { RunServer(serverPort, serving.Job()); });
  Make("tree\\big", std::string(30000, 0x55) + Random(9000));
  Make("tree\\sub\\block.txt", std::string(4094, 'x') + "\r\n");
  Make("tree\\sub\\deep\\empty");
  Make("tree\\.hidden", "h");
  MakeFolder("tree\\void");
  for (const char* name : {"a:b", "tab\there", "line\nend", "back\\slash", "\xE4.", "ä ü;|*", "\xEF\x80\xBA"})
    Make("tree\\" + NameFromHost(name) + "\\" + NameFromHost(name), name[0] == 'a' ? "" : name);
  ASSERT_EQ(SetTime(At("tree\\big"), 1'000'000'000'000'000'000), 0);
  ASSERT_EQ(SetAttributes(At("tree\\big"), attr::kReadOnly | attr::kArchive), 0);

  TransferFlags flags;
  NameList written;
  EXPECT_EQ(PutTree(client, At("tree"), "tree", flags, {}, true, written), TransferResult::Done)
      << job.events.log;
  EXPECT_EQ(DownloadTree(client, "tree", At("back"), flags, {}), TransferResult::Done);
  EXPECT_TRUE(Tree("far\\tree") == Tree("tree") && Tree("back") == Tree("tree"));
  EXPECT_TRUE(damagedUp > 0 && damagedDown > 0);
  Entry big;
  ASSERT_EQ(Stat(At("back\\big"), big), 0);
  EXPECT_EQ(big.modified, 1'000'000'000'000'000'000);
  EXPECT_TRUE(big.attr & attr::kReadOnly);

  fs::create_directory_symlink(HostAt("back"), HostAt("far\\tree\\link"));
  fs::create_symlink("/dev/null", HostAt("far\\tree\\masked"));
  fs::create_symlink("loop", HostAt("far\\tree\\loop"));
  EXPECT_TRUE(client.RenameFile("tree", "gone"));
  EXPECT_TRUE(RemoveTree(client, "gone"));
  EXPECT_TRUE(Tree("far").empty());
  EXPECT_TRUE(Tree("back") == Tree("tree")) << "a link is not entered";
  Stop();
}

TEST_F(CableLink, ServerReachesNothingButItsDrives) {
  fs::create_directory_symlink("/proc/self", HostAt("far\\link"));
  const std::string file = Make("far\\file", "kept"), tooLong = file + std::string(260, '\\') + "x";
  for (const std::string& path :
       {std::string("file"), file.substr(2), "C:" + file.substr(3), std::string("C:\\nul"),
        std::string("\\\\server\\share\\x"), std::string("0:\\x"), std::string("B:\\x"), file + '\0',
        std::string("C:\\proc\\self\\environ"), std::string("C:\\etc\\..\\sys\\kernel"),
        At("far\\link\\environ"), At("far\\link") + '\0', "C:\\proc\\self\\root" + file.substr(2), tooLong}) {
    EXPECT_EQ(Ask({"GET " + path}), "FILE ERROR 5") << path;
    EXPECT_EQ(Ask({"DEL " + path}), "FILE ERROR 5") << path;
    EXPECT_EQ(Ask({"MD " + path}), "DIR ERROR 5") << path;
    EXPECT_EQ(Ask({"RD " + path}), "DIR ERROR 5") << path;
    EXPECT_EQ(Ask({"LIST " + path + "\\"}), "DIR ERROR 5") << path;
    EXPECT_EQ(Ask({"PUT " + path, "REST ?"}), "REST ERROR 5") << path;
    EXPECT_EQ(Ask({"RNFR " + path, "RNTO " + At("far\\new")}), "RENAME ERROR 5") << path;
    EXPECT_EQ(Ask({"RNFR " + file, "RNTO " + path}), "RENAME ERROR 5") << path;
  }
  EXPECT_EQ(Contents("far\\file"), "kept");
}

TEST_F(CableLink, ServerGoesOnAfterAnUnknownCommand) {
  constexpr std::uint8_t kPulse = 0x1E;  // the signal has two, then it clears the lines
  std::atomic<int> pulses = 0;
  Stop();
  serving.progress.Restart();
  serverPort.wire = [&](std::uint8_t value) {
    pulses += pulses < 2 ? value == kPulse : value == 0;
    return value;
  };
  Start([this] { RunServer(serverPort, serving.Job()); });
  // The signal may come before the sender has seen its block accepted.
  const std::string reply = Ask({"FORMAT C:"});
  EXPECT_TRUE(reply == "<none>" || reply == "<refused>") << reply;
  while (pulses <= 2 || PeerLines(client.port.ReadStatus()) != 0) Sleep(1);
  EXPECT_EQ(Ask({"CONNECT S"}), "OK S");
  Stop();
}

TEST_F(CableLink, RootHoldsDrivesThatCannotBeRemoved) {
  ASSERT_TRUE(client.SetDirectory("/"));
  const Listing root = client.CachedListing();
  const auto drive = std::ranges::find(root.entries, NameFromHost("C:"), &ListEntry::name);
  ASSERT_NE(drive, root.entries.end());
  ASSERT_FALSE(client.CanRemove(drive->name) || client.CanRemove("/c:/tmp/.."));
  EXPECT_FALSE(RemoveTree(client, "Q:"));
  EXPECT_EQ(job.events.log.find("LIST Q"), std::string::npos);
  EXPECT_FALSE(client.MakeDirectory("nowhere"));
  EXPECT_FALSE(client.SetDirectory("/C:/no such folder"));
  EXPECT_TRUE(client.EnterDirectory(drive->name));
  EXPECT_EQ(DisplayName(client.GetDirectory()), "/C:");
  EXPECT_FALSE(client.DeleteFile(std::string(260, 'x')));
  EXPECT_EQ(job.events.log.find("DEL "), std::string::npos);
}

TEST_F(CableLink, ResumesOnlyABeginningOfTheSource) {
  const std::string whole = Random(24000);
  const struct {
    std::string part;
    bool continued;
  } cases[] = {{whole.substr(0, 20000), true},
               {Random(20000, 2), false},
               {whole + "x", false},
               {whole + whole, false}};
  for (const auto& c : cases) {
    const TransferResult result = c.continued ? TransferResult::Done : TransferResult::Failed;
    Make("far\\down", whole), Make("down", c.part), Make("up", whole), Make("far\\up", c.part);
    EXPECT_EQ(Get("down", true), result);
    EXPECT_EQ(Put("up", "up", true), result);
    EXPECT_FALSE(client.CanResume());
    for (const char* name : {"down", "far\\up"})
      EXPECT_TRUE(Contents(name) == (c.continued ? whole : c.part));
  }
  EXPECT_NE(job.events.log.find("REST 15360"), std::string::npos);
  EXPECT_NE(job.events.log.find("REST=15360"), std::string::npos);
  Make("short", "x"), Make("far\\short", "longer");
  EXPECT_EQ(Put("short", "short", true), TransferResult::Failed);
  EXPECT_EQ(Contents("far\\short"), "longer");
  EXPECT_EQ(Put("up", "up"), TransferResult::Done) << "no offset is left behind";
  EXPECT_TRUE(Contents("far\\up") == whole);
}

TEST_F(CableLink, WhatCannotBeWrittenIsNotReportedAsCopied) {
  Make("empty"), Make("small", "x"), Make("far\\small", "y");
  for (const char* name : {"empty", "small"})
    for (const char* target : {"missing/x", "/C:/dev/x"})
      EXPECT_EQ(Put(name, target), TransferResult::Failed);
  EXPECT_EQ(client.GetFile("small", At("missing\\x"), 0, TransferMode::Binary, false),
            TransferResult::Failed);
  EXPECT_EQ(Get("empty"), TransferResult::Failed);
  EXPECT_EQ(Put("empty", "small"), TransferResult::Done);
  EXPECT_EQ(Tree("far"), (std::map<std::string, std::string>{{"small", ""}}));
}

TEST_F(CableLink, ClientThatIsHeldUpStillSeesTheRefusal) {
  Make("small", "x");
  int writes = 0, last = 0;
  client.port.wire = [&](std::uint8_t value) {
    if (++writes == last) Sleep(4500);  // the server gives up meanwhile
    return value;
  };
  ASSERT_EQ(Put("small", "one"), TransferResult::Done);
  last = 2 * writes;
  EXPECT_EQ(Put("small", "two"), TransferResult::Failed);
  EXPECT_TRUE(client.MakeDirectory("next"));
}

TEST_F(CableLink, CancelKeepsTheOldFileAndTheLink) {
  // On a busy machine the block that is under way would not end within its second.
  Stop();
  serving.progress.Restart();
  SetClockForTests(
      [] { return std::chrono::steady_clock::now().time_since_epoch() / std::chrono::milliseconds(10); }, {});
  Start([this] { RunServer(serverPort, serving.Job()); });
  Make("new", Random(40000)), Make("far\\file.txt", "old");
  client.port.wire = [&, writes = 0](std::uint8_t value) mutable {
    if (++writes == 20000) job.progress.Cancel();
    return value;
  };
  EXPECT_EQ(Put("new", "file.txt"), TransferResult::Aborted);
  job.progress.Restart();
  EXPECT_EQ(client.CachedListing().entries.size(), 2u);
  EXPECT_EQ(Contents("far\\file.bak"), "old");
  EXPECT_EQ(Put("new", "file.txt", true), TransferResult::Done);
  EXPECT_TRUE(Contents("far\\file.txt") == Contents("new"));
  Stop();
  SetClockForTests({}, {});
}

TEST_F(CableLink, SourceThatShrinksFails) {
  Make("far\\file", Random(20000));
  client.port.wire = [&, writes = 0](std::uint8_t value) mutable {
    if (++writes == 4000) fs::resize_file(HostAt("far\\file"), 10000);
    return value;
  };
  EXPECT_EQ(Get("file"), TransferResult::Failed);
}

TEST_F(CableLink, ClientBelievesNoLyingServer) {
  const std::string listing = "..\\up\t1\t0\t0\r\nbig\t5000000000\t0\t32\r\nbare\r\n";
  Lie(1, {"WAIT", "SIZE " + std::to_string(listing.size())}, {listing});
  const Listing read = client.FreshListing();
  EXPECT_EQ(read.end, kListingBrokenOff);
  ASSERT_EQ(read.entries.size(), 2u);
  EXPECT_EQ(read.entries[0].size, 5'000'000'000u);

  const std::string part = Random(12000);
  Make("file", part);
  Lie(1, {"SIZE 3"}, {"more than said"});
  EXPECT_EQ(Get("file"), TransferResult::Failed);
  Lie(1, {"SIZE -1"}, {});
  EXPECT_EQ(Get("file"), TransferResult::Failed);
  Lie(2, {"SIZE 20000"}, {part.substr(0, 4096)});
  EXPECT_EQ(Get("file", true), TransferResult::Failed) << "it did not begin at the offset";
  EXPECT_TRUE(Contents("file") == part);
}

}  // namespace
}  // namespace remote::cable
