#include "platform/files/moving.h"

#include <atomic>
#include <thread>

#include "platform/paths.h"
#include "platform/test_support.h"

using Moving = PrivateFolders;

// Opposed moves name the same two entries in the opposite order, and perhaps in another case.
TEST_F(Moving, OperationsExcludeEachOtherByName) {
  constexpr int kRounds = 300;
  std::atomic<int> inside = 0, met = 0;
  const auto operation = [&](const char* source, const char* target) {
    NameLock lock;
    const auto deed = [&] {
      met += inside++;
      std::this_thread::yield();
      --inside;
      return 0;
    };
    for (int i = 0; i < kRounds; ++i) EXPECT_EQ(lock.With(source, target, deed), 0);
  };
  std::thread other(operation, "a", "b");
  operation("B", "A");
  other.join();
  EXPECT_EQ(met, 0);

  NameLock one, two;
  EXPECT_EQ(one.With("a", "a", [&] { return two.With("b", "c", [] { return 0; }); }), 0);
}

TEST_F(Moving, NamesThatAVolumeMayTakeForOneHaveOneKey) {
  const std::string path = "c:\\" + NameFromHost("Dir.") + "\\";
  EXPECT_EQ(SpellingKey(path + NameFromHost("a..")), SpellingKey("c:\\dir\\A"));
  EXPECT_NE(SpellingKey("c:\\a.b"), SpellingKey("c:\\ab"));
  EXPECT_EQ(SpellingKey("/Dir./.b"), SpellingKey("/dir/.B"));
  EXPECT_EQ(SpellingKey("Caf\u00C9"), SpellingKey("cafe\u0301"));
  EXPECT_NE(SpellingKey("\xFF\u00E9"), SpellingKey("\xFE\u00E9"));
}

// Some programs put size and date back after they have written; a backup only adds a name.
TEST_F(Moving, ASecondLookSeesWhatLooksTheSameButWasWritten) {
  const std::string file = Make("a", "old");
  Entry seen, now;
  ASSERT_EQ(StatItself(file, seen), 0);
  ASSERT_EQ(MakeHardLink(file, file + "2"), 0);
  EXPECT_TRUE(StillThere(file, seen));
  ASSERT_EQ(StatItself(file, seen), 0);

  Make("a", "new");
  ASSERT_EQ(SetTime(file, seen.modified), 0);
  EXPECT_EQ(LookAgain(file, seen, now), SecondLook::Touched);
  EXPECT_TRUE(ChangedSince(file, seen));

  ASSERT_EQ(Remove(file), 0);
  EXPECT_FALSE(ChangedSince(file, seen) || StillThere(file, seen));
}
