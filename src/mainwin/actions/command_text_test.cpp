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
  for (const char* mistyped :
       {"cd ftp:/me:hush@host/", "ftp:me:hu@sh@host", "me:hush@host/pub", "FTP me:hush@host",
        "cd me:hush hush@host/pub", "get sftp//me:hush@host x", "cd \"ftp:/me:hush@host/a b\""}) {
    const std::string kept = WithoutPasswords(mistyped);
    EXPECT_TRUE(kept.find("hu") == kept.npos && kept.find("me@host") != kept.npos) << kept;
  }
  for (const char* plain : {"git clone git@host:path", "echo 12:30@work", "cd c:\\a@b", "cd 0:/pub/a@b",
                            "cd a:b", "ftp host 12:30@work", "echo ftp: 12:30@work", "vi c:/a@b/c"})
    EXPECT_EQ(WithoutPasswords(plain), plain);
}
