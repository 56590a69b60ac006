#include "platform/files/locks.h"

#include <atomic>
#include <thread>

#include "platform/test_support.h"

using Locks = PrivateFolders;

// Opposed moves name the same two entries in the opposite order, and perhaps in another case.
TEST_F(Locks, OperationsExcludeEachOtherByName) {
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
