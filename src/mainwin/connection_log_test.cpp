#include "mainwin/connection_log.h"

#include <gtest/gtest.h>

TEST(ConnectionLog, KeepsOneLineForATransfer) {
  ConnectionLog log;
  const struct {
    const char* line;
    bool added;
  } lines[] = {
      {"0:220 ready", true},    {"0:Download 10%", true}, {"0:Download 20%", false}, {"1:Download 5%", true},
      {"0:Download 30%", true}, {"0:Upload 1%", true},    {"0:Upload 2%", false},    {"Upload 2%", true},
  };
  for (const auto& each : lines) EXPECT_EQ(log.Add(each.line), each.added) << each.line;
  EXPECT_EQ(log.Lines().size(), 6u);
  for (std::size_t i = 0; i < 2 * ConnectionLog::kMost; ++i) log.Add("NOOP " + std::to_string(i));
  EXPECT_EQ(log.Lines().size(), ConnectionLog::kMost);
  EXPECT_EQ(log.Lines().back(), "NOOP 1999");
}
