// What happens to files when something fails at any step: on real small volumes, with real faults.
#include <signal.h>
#include <sys/inotify.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>
#include <map>
#include <thread>

#include "fileops/copy/copy_engine.h"
#include "fileops/copy/copy_worker.h"
#include "fileops/question_buttons.h"
#include "fileops/test_support.h"
#include "foundation/files/look_up.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/path_text.h"
#include "platform/clock.h"
#include "platform/files/contents.h"
#include "platform/files/folders.h"
#include "platform/paths.h"

namespace {

using Files = std::map<std::string, std::string>;  // contents by relative path

std::string Text(std::size_t size, int seed) {
  std::string text(size, '\0');
  unsigned value = seed * 2654435761u + 1;
  for (char& c : text) c = static_cast<char>((value = value * 1664525 + 1013904223) >> 24);
  return text;
}

class Faults : public OperationTest {
 protected:
  Faults() : from_(MakeFolder("from")), to_(MakeFolder("to")) {}
  ~Faults() override { SetClockForTests({}, {}); }

  // False: this machine mounts nothing for us.
  bool Mount(std::string_view options) {
    volume_ = std::make_unique<SmallVolume>(to_, options);
    return volume_->Mounted();
  }

  Files Read(const std::string& folder) const {
    Files files;
    for (TreeWalk walk(folder); const TreeStep* step = walk.Next();) {
      if (step->kind != TreeStep::File) continue;
      EXPECT_EQ(ReadContents(step->path, files[step->path.substr(folder.size() + 1)]), 0) << step->path;
    }
    return files;
  }

  // Puts back what an earlier round has moved away.
  void Restore(const Files& source) const {
    const Files there = Read(from_);
    for (const auto& [name, text] : source)
      if (!there.contains(name)) Make("from\\" + name, text);
  }

  // Every source that is gone has a complete copy; every file at the target is an old one or a complete new
  // one.
  void ExpectNothingLost(const Files& source, const Files& old, const std::string& when,
                         bool killed = false) const {
    const Files left = Read(from_), target = Read(to_);
    for (const auto& [name, text] : source) {
      const auto here = left.find(name), there = target.find(name);
      const bool whole =
          (here != left.end() && here->second == text) || (there != target.end() && there->second == text);
      EXPECT_TRUE(whole) << when << ": lost " << name;
    }
    for (const auto& [name, text] : old)
      EXPECT_TRUE(target.contains(name)) << when << ": old target lost " << name;
    for (const auto& [name, text] : target) {
      const auto isNew = source.find(name), isOld = old.find(name);
      const bool whole =
          (isNew != source.end() && isNew->second == text) || (isOld != old.end() && isOld->second == text);
      const bool beside = killed && NameIsHidden(name);
      EXPECT_TRUE(whole || beside) << when << ": half-written " << name << ", " << text.size() << " bytes";
    }
  }
  static bool NameIsHidden(const std::string& name) { return name.find(".zv") != name.npos; }

  // Calls `act` in the pauses between the pieces of a file, with the number of the pause.
  void BetweenPieces(std::function<void(int pause)> act) {
    now_ = 0;
    pause_ = 0;
    SetClockForTests([this] { return now_; },
                     [this, act](int ms) {
                       now_ += ms;
                       act(pause_++);
                     });
    operation->progress->SetSpeedLimit(1'000'000);
  }

  const std::string from_, to_;
  std::unique_ptr<SmallVolume> volume_;
  std::int64_t now_ = 0;
  int pause_ = 0;
};

constexpr OperationKind kBoth[] = {OperationKind::Copy, OperationKind::Move};
const char* NameOf(OperationKind kind) {
  return kind == OperationKind::Copy ? "copy" : "move";
}

}  // namespace

TEST_F(Faults, AFullDisk) {
  if (!Mount("size=1200k")) GTEST_SKIP() << "cannot mount a small volume here";
  host.AnswerAlways(kOk);
  const Files source = {{"big", Text(1 << 20, 1)}, {"last", Text(3000, 2)}};
  // Bytes that are free: none, half of what is needed, one page too few, enough.
  for (std::size_t free : {0, 512 << 10, (1 << 20) - 4096, 1 << 20}) {
    for (OperationKind kind : kBoth) {
      for (bool hasOld : {false, true}) {
        Files old;
        for (const auto& [name, text] : source) Make("from\\" + name, text);
        if (hasOld) old["big"] = "old", Make("to\\big", "old");
        // "filler" takes the rest of the volume.
        Volume volume;
        ASSERT_EQ(VolumeOf(to_, volume), 0);
        const std::size_t room = std::min<std::size_t>(volume.free, free);
        old["filler"] = std::string(volume.free - room, 'f');
        Make("to\\filler", old["filler"]);

        Begin(kind, overwrite::kAll);
        const CopyResult result = BringEntry(*operation, At("from"), At("to")).result;
        const std::string when = std::string(NameOf(kind)) + " with " + std::to_string(free) + " bytes free";
        ExpectNothingLost(source, old, when);
        if (free < 1 << 20) EXPECT_EQ(result, kStopped) << when;
        ASSERT_EQ(system(("rm -rf " + HostAt("to") + "/* " + HostAt("from") + "/*").c_str()), 0);
        MakeFolder("from");
      }
    }
  }
}

// The old file goes first only when the user agrees and that really makes room.
TEST_F(Faults, WhatFitsOnlyInThePlaceOfTheOldFile) {
  if (!Mount("size=3m")) GTEST_SKIP() << "cannot mount a small volume here";
  const std::string old(2 << 20, 'o');
  struct {
    std::size_t size;
    int answer;
    bool secondName;
    CopyResult result;
  } cases[] = {
      {2 << 20, 101, false, kDone},   {2 << 20, 102, false, kStopped}, {2 << 20, 103, false, kSkipped},
      {2 << 20, 101, true, kStopped}, {4 << 20, 101, false, kStopped},
  };
  for (const auto& each : cases) {
    const std::string text = Text(each.size, 1);
    Make("from\\a", text);
    Make("to\\a", old);
    if (each.secondName) ASSERT_EQ(link(HostAt("to\\a").c_str(), HostAt("to\\b").c_str()), 0);
    Begin(OperationKind::Copy, overwrite::kAll).checkFreeSpace = true;
    host.Answer(each.answer);
    if (each.result == kStopped && each.answer == 101) host.Answer(kOk);  // "Disk is full"
    EXPECT_EQ(BringEntry(*operation, At("from\\a"), At("to\\a")).result, each.result);
    EXPECT_TRUE(Contents("to\\a") == (each.result == kDone ? text : old)) << each.size << " " << each.answer;
    EXPECT_EQ(host.AnswersLeft(), 0);
    unlink(HostAt("to\\b").c_str());
    unlink(HostAt("to\\a").c_str());
  }
}

TEST_F(Faults, AppendingToAFullDiskLeavesTheOldFile) {
  if (!Mount("size=600k")) GTEST_SKIP() << "cannot mount a small volume here";
  Make("from\\a", Text(1 << 20, 1));
  Make("to\\a", "old");
  host.Answer(108).Answer(kYes).Answer(kOk);
  Begin();
  EXPECT_EQ(BringEntry(*operation, At("from\\a"), At("to\\a")).result, kStopped);
  EXPECT_EQ(Contents("to\\a"), "old");
}

// The user may see the message tomorrow only. Until then nothing half-written takes room or spoils a file.
TEST_F(Faults, WhatFailedIsUndoneBeforeItIsTold) {
  if (!Mount("size=600k")) GTEST_SKIP() << "cannot mount a small volume here";
  struct Witness : ScriptedHost {
    std::function<void()> look;
    int Box(const BoxText& box) override {
      look();
      return ScriptedHost::Box(box);
    }
  } witness;
  Make("from\\a", Text(1 << 20, 1));
  Make("to\\a", "old");
  Volume before, then;
  ASSERT_EQ(VolumeOf(to_, before), 0);
  for (const std::uint32_t flags : {overwrite::kAll, 0u}) {
    int told = 0;
    witness.look = [&] {
      ++told;
      EXPECT_EQ(Contents("to\\a"), "old");
      EXPECT_EQ(VolumeOf(to_, then), 0);
      EXPECT_EQ(then.free, before.free);
    };
    if (!flags) witness.Answer(108).Answer(kYes);
    witness.Answer(kOk);
    Operation copy(witness, std::make_shared<Progress>());
    copy.flags = flags;
    EXPECT_EQ(BringEntry(copy, At("from\\a"), At("to\\a")).result, kStopped);
    EXPECT_EQ(told, flags ? 1 : 2);
  }
}

TEST_F(Faults, NoMoreFilesOnTheVolume) {
  if (!Mount("size=1m,nr_inodes=6")) GTEST_SKIP() << "cannot mount a small volume here";
  Files source;
  for (int i = 0; i < 12; ++i) Make("from\\" + std::to_string(i), source[std::to_string(i)] = Text(100, i));
  host.AnswerAlways(kOk);
  for (OperationKind kind : kBoth) {
    Begin(kind, overwrite::kAll);
    EXPECT_EQ(BringEntry(*operation, At("from"), At("to")).result, kStopped);
    ExpectNothingLost(source, {}, NameOf(kind));
  }
}

TEST_F(Faults, AReadError) {
  for (int answer : {101, 102}) {
    host.Answer(answer);
    Begin();
    EXPECT_EQ(BringEntry(*operation, "c:\\proc\\self\\mem", At("to\\mem")).result,
              answer == 101 ? kSkipped : kStopped);
    EXPECT_TRUE(Read(to_).empty());
  }
  host.Answer(103);
  Begin();
  EXPECT_EQ(BringEntry(*operation, "c:\\proc\\self\\missing", At("to\\missing")).result, kSkipped);
  EXPECT_TRUE(operation->flags & overwrite::kSkipUnreadable);
}

// Somebody else works on the source while it is copied.
TEST_F(Faults, ASourceThatChanges) {
  if (!Mount("size=32m")) GTEST_SKIP() << "cannot mount a small volume here";
  const std::string text = Text(3'000'000, 1), other = Text(2'000'000, 2);
  const std::string file = HostAt("from\\a");
  struct {
    const char* what;
    std::function<void()> change;
    std::string contents;  // of the source then; "<missing>": it is gone
  } cases[] = {
      {"shrinks", [&] { ASSERT_EQ(truncate(file.c_str(), 1'000'000), 0); }, text.substr(0, 1'000'000)},
      {"grows", [&] { ASSERT_EQ(system(("printf more >> " + file).c_str()), 0); }, text + "more"},
      {"is replaced",
       [&] {
         Make("other", other);
         ASSERT_EQ(rename(HostAt("other").c_str(), file.c_str()), 0);
       },
       other},
      {"vanishes", [&] { unlink(file.c_str()); }, "<missing>"},
  };
  for (const auto& each : cases) {
    for (OperationKind kind : kBoth) {
      const std::string when = std::string(NameOf(kind)) + " while the source " + each.what;
      host.AnswerAlways(kFirstAnswer);
      Make("from\\a", text);
      Make("to\\a", "old");
      Begin(kind, overwrite::kAll);
      BetweenPieces([&](int pause) {
        if (pause == 15) each.change();
      });
      const CopyResult result = BringEntry(*operation, At("from\\a"), At("to\\a")).result;
      const std::string left = Contents("from\\a"), copy = Contents("to\\a");
      // The copy has an end that the source had at some time, and a source that is gone has all of it.
      if (kind == OperationKind::Move && left == "<missing>") {
        EXPECT_EQ(copy, each.contents == "<missing>" ? text : each.contents) << when;
      } else {
        EXPECT_EQ(left, each.contents) << when;
        EXPECT_TRUE(copy == "old" || copy == text || copy == each.contents || copy.size() >= 1'000'000)
            << when;
      }
      EXPECT_FALSE(Stops(result)) << when;
      EXPECT_EQ(Read(to_).size(), 1u) << when;
    }
  }
}

TEST_F(Faults, CancelAtAnyMoment) {
  if (!Mount("size=32m")) GTEST_SKIP() << "cannot mount a small volume here";
  Files source;
  for (int i = 0; i < 5; ++i) source["f" + std::to_string(i)] = Text(300'000, i);
  const Files old = {{"f1", "old"}, {"f3", "old"}};
  for (OperationKind kind : kBoth) {
    for (int moment = 0; moment < 14; moment += 2) {
      for (const auto& [name, text] : source) Make("from\\" + name, text);
      for (const auto& [name, text] : old) Make("to\\" + name, text);
      Begin(kind, overwrite::kAll);
      host.Answer(kOk);  // "User abort!"
      BetweenPieces([&](int pause) {
        if (pause == moment) progress->Cancel();
      });
      EXPECT_EQ(BringEntry(*operation, At("from"), At("to")).result, kStopped) << moment;
      ExpectNothingLost(source, old, std::string(NameOf(kind)) + " cancelled at " + std::to_string(moment));
      EXPECT_EQ(host.AnswersLeft(), 0);
    }
  }
}

// The same with several files at once, at moments that chance chooses.
TEST_F(Faults, CancelWhileManyFilesAreCopied) {
  if (!Mount("size=64m")) GTEST_SKIP() << "cannot mount a small volume here";
  Files source;
  for (int i = 0; i < 200; ++i)
    source["d" + std::to_string(i % 20) + "\\f" + std::to_string(i)] = Text(2000 + i * 10, i);
  host.AnswerAlways(kOk);
  for (OperationKind kind : kBoth) {
    for (int moment = 0; moment < 8; ++moment) {
      Restore(source);
      Begin(kind, overwrite::kAll);
      std::thread user([&] {
        std::this_thread::sleep_for(std::chrono::microseconds(moment * 1500));
        progress->Cancel();
      });
      (void)BringEntry(*operation, At("from"), At("to"));
      user.join();
      ExpectNothingLost(source, {}, std::string(NameOf(kind)) + " cancelled by chance");
    }
  }
}

TEST_F(Faults, AKilledProcess) {
  if (!Mount("size=64m")) GTEST_SKIP() << "cannot mount a small volume here";
  Files source, old;
  for (int i = 0; i < 150; ++i)
    source["d" + std::to_string(i % 10) + "\\f" + std::to_string(i)] =
        Text(i % 50 == 0 ? 1'500'000 : 3000, i);
  for (int i = 0; i < 150; i += 7) old["d" + std::to_string(i % 10) + "\\f" + std::to_string(i)] = "old";
  for (OperationKind kind : kBoth) {
    for (int moment = 0; moment < 8; ++moment) {
      Restore(source);
      for (const auto& [name, text] : old) Make("to\\" + name, text);
      const pid_t child = fork();
      ASSERT_GE(child, 0);
      if (child == 0) {
        Begin(kind, overwrite::kAll);
        (void)BringEntry(*operation, At("from"), At("to"));
        _exit(0);
      }
      usleep(1000 + moment * 4000);
      kill(child, SIGKILL);
      waitpid(child, nullptr, 0);
      ExpectNothingLost(source, old, std::string(NameOf(kind)) + " killed", true);
    }
  }
}

// Rights count for ordinary users only.
class AsNobody {
 public:
  AsNobody() : changed_(geteuid() == 0 && seteuid(65534) == 0) {}
  ~AsNobody() {
    if (changed_ && seteuid(0) != 0) abort();
  }

 private:
  const bool changed_;
};

TEST_F(Faults, ATargetWithoutRights) {
  const Files source = {{"a", "new a"}, {"b", "new b"}}, old = {{"a", "old a"}};
  for (const auto& [name, text] : source) Make("from\\" + name, text);
  Make("to\\a", "old a");
  for (std::string folder = HostAt(); folder != "/tmp" && folder != "/";
       folder.resize(std::max<std::size_t>(folder.rfind('/'), 1)))
    if (geteuid() == 0) ASSERT_EQ(chmod(folder.c_str(), 0755), 0);
  ASSERT_EQ(chmod(HostAt("from").c_str(), 0777), 0);
  ASSERT_EQ(chmod(HostAt("to").c_str(), 0555), 0);
  {
    AsNobody nobody;
    for (OperationKind kind : kBoth) {
      Begin(kind, overwrite::kAll);
      host.Answer(101).Answer(101);
      EXPECT_EQ(BringEntry(*operation, At("from"), At("to")).result, kSkipped);
      ExpectNothingLost(source, old, NameOf(kind));
      EXPECT_EQ(Read(from_), source);
      EXPECT_EQ(host.AnswersLeft(), 0);
    }
    // A move out of a folder without rights leaves no copy behind.
    Begin(OperationKind::Move);
    host.Answer(103);
    EXPECT_EQ(BringEntry(*operation, At("to\\a"), At("from\\c")).result, kSkipped);
    EXPECT_TRUE(operation->skipUndeletable);
    EXPECT_TRUE(host.Questions().back().text.starts_with("Access denied"));
    EXPECT_EQ(Read(from_), source);
    // A new name in the same folder: what is refused is the entry, the new name does not exist.
    Begin(OperationKind::Move);
    host.Answer(103);
    EXPECT_EQ(BringEntry(*operation, At("to\\a"), At("to\\new")).result, kSkipped);
    EXPECT_NE(host.Questions().back().text.find("to\\a"), std::string::npos) << host.Questions().back().text;
  }
  ASSERT_EQ(chmod(HostAt("to").c_str(), 0755), 0);
}

TEST_F(Faults, AVolumeThatCannotBeWritten) {
  if (!Mount("size=1m")) GTEST_SKIP() << "cannot mount a small volume here";
  Make("to\\a", "old");
  Make("from\\a", "new");
  ASSERT_EQ(mount(nullptr, HostAt("to").c_str(), nullptr, MS_REMOUNT | MS_RDONLY, nullptr), 0);
  for (OperationKind kind : kBoth) {
    Begin(kind, overwrite::kAll);
    host.Answer(buttons::SkipRetrySkipAll::kRetry).Answer(buttons::SkipRetrySkipAll::kAbort);
    EXPECT_EQ(BringEntry(*operation, At("from\\a"), At("to\\a")).result, kStopped);
    ExpectNothingLost({{"a", "new"}}, {{"a", "old"}}, NameOf(kind));
  }
}

// A stick that takes everything and fails when it writes it: what it lost must still be at the source.
TEST_F(Faults, AVolumeThatFailsLate) {
  if (!Mount("size=32m")) GTEST_SKIP() << "cannot mount a small volume here";
  MakeFolder("disk");
  MakeFolder("stick");
  SmallVolume disk(At("disk"), "size=4m");
  const std::string image = HostAt("disk\\image"), stick = HostAt("stick");
  const std::string make = "truncate -s 32M " + image + " && mkfs.ext4 -q -O ^has_journal " + image +
                           " && mount -o loop " + image + " " + stick;
  if (system(("(" + make + ") 2>/dev/null").c_str()) != 0) GTEST_SKIP() << "cannot make a volume in a file";
  Volume volume;
  ASSERT_EQ(VolumeOf(At("stick"), volume), 0);
  volume.kind = VolumeKind::Removable;
  SetVolumeForTests(At("stick"), volume);
  Files source;
  for (int i = 0; i < 120; ++i)
    Make("from\\" + std::to_string(i), source[std::to_string(i)] = Text(50'000, i));
  host.AnswerAlways(kOk);
  Begin(OperationKind::Move);
  EXPECT_EQ(BringEntry(*operation, At("from"), At("stick\\to")).result, kStopped);
  const Files left = Read(from_);
  for (const auto& [name, text] : source) {
    if (!left.contains(name)) EXPECT_EQ(Contents("stick\\to\\" + name) == text, true) << name;
  }
  umount2(stick.c_str(), MNT_DETACH);
  ForgetVolumesForTests();
}

// A reader that comes and goes would break off whoever writes into a pipe.
TEST_F(Faults, PipesInATreeAreCopiedWithoutOpeningThem) {
  if (!Mount("size=32m")) GTEST_SKIP() << "cannot mount a small volume here";
  Make("from\\a", "a");
  ASSERT_EQ(mkfifo(HostAt("from\\pipe").c_str(), 0600), 0);
  const int watch = inotify_init1(IN_NONBLOCK);
  ASSERT_GE(inotify_add_watch(watch, HostAt("from\\pipe").c_str(), IN_OPEN), 0);
  host.AnswerAlways(kFirstAnswer);
  for (OperationKind kind : kBoth) {
    const std::string to = std::string("to\\") + NameOf(kind);
    Begin(kind);
    EXPECT_EQ(BringEntry(*operation, At("from"), At(to)).result, kDone);
    EXPECT_EQ(Contents(to + "\\a"), "a");
    struct stat copy = {};
    EXPECT_EQ(lstat(HostAt(to + "\\pipe").c_str(), &copy), 0);
    EXPECT_TRUE(S_ISFIFO(copy.st_mode));
  }
  char event[4096];
  for (ssize_t size = read(watch, event, sizeof event), at = 0; at < size;) {
    const auto* seen = reinterpret_cast<const inotify_event*>(event + at);
    EXPECT_FALSE(seen->mask & IN_OPEN);
    at += static_cast<ssize_t>(sizeof *seen + seen->len);
  }
  close(watch);
}

// Sticks are pulled out as soon as the bar is full.
TEST_F(Faults, ARemovableVolumeIsWrittenOut) {
  if (!Mount("size=64m")) GTEST_SKIP() << "cannot mount a small volume here";
  SetVolumeForTests(to_, {.id = 1, .total = 64 << 20, .free = 64 << 20, .kind = VolumeKind::Removable});
  Files source;
  for (int i = 0; i < 20; ++i)
    Make("from\\" + std::to_string(i), source[std::to_string(i)] = Text(i % 10 ? 1000 : 5'000'000, i));
  for (OperationKind kind : kBoth) {
    Begin(kind, overwrite::kAll);
    EXPECT_EQ(BringEntry(*operation, At("from"), At("to")).result, kDone);
    operation->Finish();
    EXPECT_EQ(Read(to_), source);
  }
  EXPECT_FALSE(PathExists(from_));
  ForgetVolumesForTests();
}

// To flush a busy disk takes seconds, so selected files of one folder leave it together.
TEST_F(Faults, ManySelectedFilesAreFlushedTogether) {
  if (!Mount("size=4m")) GTEST_SKIP() << "cannot mount a small volume here";
  CopyJob job{.kind = OperationKind::Move, .sourceFolder = from_, .targetFolder = to_};
  for (int i = 0; i < 300; ++i) {
    job.entries.push_back({.Name = std::to_string(i)});
    Make("from\\" + job.entries.back().Name);
  }
  bool together = false;
  job.objection = [&](const FileData& entry) {
    if (entry.Name == "299") together = PathExists(At("from\\0")) && PathExists(At("to\\0"));
    return std::string();
  };
  const auto worker = std::make_shared<tCopyMoveThread>(job, host, std::make_shared<Progress>());
  worker->Resume();
  worker->WaitFor();
  EXPECT_TRUE(together);
  EXPECT_TRUE(Read(from_).empty());
  EXPECT_EQ(Read(to_).size(), job.entries.size());
}

// What is mounted inside a tree lies elsewhere: a move copies nothing out of it and empties nothing.
TEST_F(Faults, MountsInsideATree) {
  if (!Mount("size=4m")) GTEST_SKIP() << "cannot mount a small volume here";
  Make("from\\a", "a");
  MakeFolder("from\\mounted");
  Make("elsewhere\\precious", "p");
  ASSERT_EQ(mount(HostAt("elsewhere").c_str(), HostAt("from\\mounted").c_str(), nullptr, MS_BIND, nullptr),
            0);
  host.Answer(101);
  Begin(OperationKind::Move);
  EXPECT_EQ(BringEntry(*operation, At("from"), At("to")).result, kSkipped);
  EXPECT_EQ(Contents("elsewhere\\precious"), "p");
  EXPECT_EQ(Contents("to\\a"), "a");
  EXPECT_EQ(host.AnswersLeft(), 0);
  umount2(HostAt("from\\mounted").c_str(), MNT_DETACH);
}
