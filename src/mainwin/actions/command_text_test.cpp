#include "mainwin/actions/command_text.h"

#include <gtest/gtest.h>

TEST(CommandText, AppendsNamesBetweenWords) {
  EXPECT_EQ(AppendToCommandLine("", "a.txt"), "a.txt ");
  EXPECT_EQ(AppendToCommandLine("cat ", "a.txt"), "cat a.txt ");
  EXPECT_EQ(AppendToCommandLine("cat >", "a.txt"), "cat >a.txt ");
  EXPECT_EQ(AppendToCommandLine("ca", "a.txt"), std::nullopt) << "the history completes a word";
}

TEST(CommandText, KeepsNoPasswords) {
  EXPECT_EQ(WithoutPasswords("get ftp://me:p@ss@host/x  -v"), "get ftp://me@host/x  -v");
  EXPECT_EQ(WithoutPasswords(" a:b@c"), " a:b@c");
}
