#include "fileops/attributes.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/files/entry.h"
#include "platform/process/environment.h"
#include "platform/process/programs.h"
#include "platform/test_support.h"

namespace {

constexpr FileTime kSecond = 1'000'000'000;

struct Attributes : PrivateFolders {
  std::uint8_t AttributesOf(std::string_view name) {
    Entry entry;
    EXPECT_EQ(Stat(At(name), entry), 0) << name;
    return entry.attr & ~attr::kFolder;
  }
  FileTime TimeOf(std::string_view name) {
    Entry entry;
    EXPECT_EQ(Stat(At(name), entry), 0) << name;
    return entry.modified;
  }
};

TEST_F(Attributes, ANewDateKeepsTheExactTimeOfDay) {
  const FileTime old = PackedToFileTime(PackDosTime({2020, 1, 15, 12, 30, 44})) + 1 * kSecond + 123456789;
  AttributeChoices choices{.date = true, .dateTime = PackDosTime({2021, 7, 1, 0, 0, 0})};
  const FileTime summer = ChangedTime(old, choices);
  EXPECT_EQ(summer, PackedToFileTime(PackDosTime({2021, 7, 1, 12, 30, 44})) + 1 * kSecond + 123456789);
  choices = {.time = true, .dateTime = PackDosTime({1980, 1, 1, 8, 0, 2})};
  EXPECT_EQ(ChangedTime(old, choices), PackedToFileTime(PackDosTime({2020, 1, 15, 8, 0, 2})));
  choices.date = true;
  choices.dateTime = PackDosTime({1999, 12, 31, 23, 59, 58});
  EXPECT_EQ(ChangedTime(old, choices), PackedToFileTime(choices.dateTime));
}

TEST_F(Attributes, ChangeOneEntryOrAllBelowButNotBehindLinks) {
  for (const char* name : {"dir\\a", "dir\\sub\\b", "outside"}) Make(name);
  ASSERT_EQ(symlink(HostAt("outside").c_str(), HostAt("dir\\link").c_str()), 0);
  AttributeChoices choices{.readOnly = AttributeChoices::Set};
  NotChanged notChanged;
  EXPECT_EQ(ChangeEntryAttributes(At("dir"), choices), 0);
  ChangeAttributesTree(At("dir"), choices, true, {}, notChanged);
  EXPECT_TRUE(AttributesOf("dir\\a") & attr::kReadOnly);
  EXPECT_FALSE(AttributesOf("dir\\sub\\b") & attr::kReadOnly) << "one level";
  EXPECT_FALSE(AttributesOf("outside") & attr::kReadOnly);
  EXPECT_FALSE(AttributesOf("dir") & attr::kReadOnly) << "folders stay writable";

  choices.date = choices.time = true;
  choices.dateTime = PackDosTime({2001, 2, 3, 4, 5, 6});
  ChangeAttributesTree(At("dir"), choices, false, {}, notChanged);
  EXPECT_TRUE(AttributesOf("dir\\sub\\b") & attr::kReadOnly);
  for (const char* name : {"dir\\a", "dir\\sub", "dir\\sub\\b"})
    EXPECT_EQ(FileTimeToPacked(TimeOf(name)), choices.dateTime) << name;
  EXPECT_NE(FileTimeToPacked(TimeOf("outside")), choices.dateTime);

  EXPECT_EQ(ChangeEntryAttributes(At("dir\\link"), choices), 0);  // chosen by the user: goes to what it names
  EXPECT_EQ(FileTimeToPacked(TimeOf("outside")), choices.dateTime);
  choices = {.readOnly = AttributeChoices::Clear};
  EXPECT_EQ(ChangeEntryAttributes(At("dir\\a"), choices), 0);
  EXPECT_FALSE(AttributesOf("dir\\a") & attr::kReadOnly);
  EXPECT_EQ(notChanged.entries, 0);
}

TEST_F(Attributes, WhatCannotBeChangedIsCounted) {
  for (const char* name : {"dir\\a", "dir\\b"}) Make(name);
  chmod((HostAt() + "/..").c_str(), 0755);
  const bool root = geteuid() == 0 && seteuid(65534) == 0;
  if (!root) GTEST_SKIP() << "needs root";
  NotChanged notChanged;
  ChangeAttributesTree(At("dir"), {.readOnly = AttributeChoices::Set}, false, {}, notChanged);
  ASSERT_EQ(seteuid(0), 0);
  EXPECT_EQ(notChanged.entries, 2);
  EXPECT_EQ(notChanged.first, At("dir\\a"));
}

}  // namespace
