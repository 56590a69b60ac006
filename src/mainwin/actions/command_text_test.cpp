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
  EXPECT_EQ(WithoutPasswords("cd ftp://me:hush hush1@host/ x"), "cd ftp://me@host/ x");
  EXPECT_EQ(WithoutPasswords("x=http://h?u=ftp://a/"), "x=http://h?u=ftp://a/");
  EXPECT_EQ(WithoutPasswords("x ftp://a.b/c y@z ftp://me:p w@h ftp://you:a@b c@h/"),
            "x ftp://a.b/c y@z ftp://me@h ftp://you@h/");
}
