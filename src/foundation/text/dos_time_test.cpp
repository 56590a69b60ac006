#include "foundation/text/dos_time.h"

#include <gtest/gtest.h>

#include "platform/unicode.h"

namespace {

DosTime At(int year, int month, int day, int hour = 0, int minute = 0, int second = 0) {
  auto field = [](int value) { return static_cast<std::uint16_t>(value); };
  return PackDosTime({field(year), field(month), field(day), field(hour), field(minute), field(second)});
}

class DosTimes : public testing::Test {
 protected:
  void SetUp() override { saved_ = UserLocale(); }
  void TearDown() override { SetLocaleForTests(saved_); }
  void Use(DateOrder order, const char* separator) {
    Locale locale = saved_;
    locale.dateOrder = order;
    locale.dateSeparator = separator;
    locale.timeSeparator = ":";
    SetLocaleForTests(locale);
  }

 private:
  Locale saved_;
};

}  // namespace

TEST_F(DosTimes, PackAndUnpack) {
  EXPECT_EQ(At(1980, 1, 1), 0x210000u);
  EXPECT_EQ(UnpackDosTime(At(2107, 12, 31, 23, 59, 59)), (TDosTimeRec{2107, 12, 31, 23, 59, 58}));
}

TEST_F(DosTimes, Format) {
  Use(DateOrder::MonthDayYear, "/");
  EXPECT_EQ(FormatDosDate(At(1999, 3, 7), false), "03/07/99");
  EXPECT_EQ(FormatDosDate(At(1999, 3, 7), true), "03/07/1999");
  Use(DateOrder::YearMonthDay, "-");
  EXPECT_EQ(FormatDosDate(At(1998, 12, 24), true), "1998-12-24");
  Use(DateOrder::DayMonthYear, ".");
  EXPECT_EQ(FormatDosDate(At(2005, 12, 24), false), "24.12.05");
  EXPECT_EQ(FormatDosTime(At(2000, 1, 1, 14, 5, 8), true), "14:05:08");
  EXPECT_EQ(FormatDosTime(At(2000, 1, 1, 14, 5), false, true), "02:05p");
  EXPECT_EQ(FormatDosTime(At(2000, 1, 1, 0, 30), false, true), "12:30a");
  EXPECT_EQ(FormatDosTime(At(2000, 1, 1, 12, 0), false, true), "12:00p");
  EXPECT_EQ(DosTimeToDigits(At(2003, 2, 1, 4, 5, 6)), "20030201040506");
}

TEST_F(DosTimes, ParseDates) {
  struct {
    DateOrder order;
    const char* text;
    std::optional<DosTime> date;
  } cases[] = {
      {DateOrder::DayMonthYear, "1.2.3", At(2003, 2, 1)},
      {DateOrder::MonthDayYear, "5/6/85", At(1985, 5, 6)},
      {DateOrder::YearMonthDay, "2004-02-29", At(2004, 2, 29)},
      {DateOrder::DayMonthYear, "1.2", At(2000, 2, 1)},
      {DateOrder::DayMonthYear, "x1.2.3", {}},
      {DateOrder::DayMonthYear, "", {}},
      {DateOrder::DayMonthYear, "7", {}},
      {DateOrder::DayMonthYear, "45.13.2003", {}},
      {DateOrder::DayMonthYear, "29.2.2003", {}},
      {DateOrder::DayMonthYear, "1.1.1979", {}},
      {DateOrder::DayMonthYear, "1.1.99999999999999999999", {}},
  };
  for (auto& c : cases) {
    Use(c.order, ".");
    EXPECT_EQ(ParseDateText(c.text), c.date) << c.text;
  }
}

TEST_F(DosTimes, ParseTimes) {
  struct {
    const char* text;
    std::optional<DosTime> time;
  } cases[] = {
      {"7:30pm", At(1980, 1, 1, 19, 30) & 0xFFFF},
      {"7:30 PM", At(1980, 1, 1, 19, 30) & 0xFFFF},
      {"12a", 0},
      {"12:15p", At(1980, 1, 1, 12, 15) & 0xFFFF},
      {"23:59:59", At(1980, 1, 1, 23, 59, 58) & 0xFFFF},
      {"7", At(1980, 1, 1, 7) & 0xFFFF},
      {"25:75", {}},
      {"24:00", {}},
      {"pm", {}},
  };
  for (auto& c : cases) EXPECT_EQ(ParseTimeText(c.text), c.time) << c.text;
}

TEST_F(DosTimes, Compare) {
  const DosTime noon = At(2001, 5, 6, 12, 0, 0);
  EXPECT_EQ(CompareDosTimes(noon, noon + 1), 0);
  EXPECT_EQ(CompareDosTimes(noon, noon + 2), -1);
  EXPECT_EQ(CompareDosTimes(At(2001, 5, 6, 13), noon, false), 1);
  EXPECT_EQ(CompareDosTimes(At(2001, 5, 6, 13), noon, true), 0);
  EXPECT_EQ(CompareDosTimes(At(2000, 2, 29, 23, 30), At(2000, 3, 1, 0, 30), true), 0);
  EXPECT_EQ(CompareDosTimes(At(2001, 5, 6, 14), noon, true), 1);
}

TEST_F(DosTimes, AddHours) {
  struct {
    DosTime from;
    int hours;
    DosTime to;
  } cases[] = {
      {At(1999, 12, 31, 23), 2, At(2000, 1, 1, 1)},
      {At(2000, 3, 1, 0, 30), -1, At(2000, 2, 29, 23, 30)},
      {At(1980, 1, 1, 0, 30), -1, At(1980, 1, 1)},
      {At(2107, 12, 31, 23), 3, At(2107, 12, 31, 23, 59, 58)},
      {0xFFFFFFFF, 5, 0xFFFFFFFF},
      {0xFFFFFFFE, -5, 0xFFFFFFFE},
      {0, 1, 0},
  };
  for (auto& c : cases) EXPECT_EQ(AddHoursToDosTime(c.from, c.hours), c.to) << std::hex << c.from;
}

TEST_F(DosTimes, FileTimes) {
  const DosTime summer = At(2003, 7, 1, 12, 30, 2), winter = At(2003, 1, 1, 12, 30, 2);
  EXPECT_EQ(FileTimeToPacked(PackedToFileTime(summer)), summer);
  EXPECT_EQ(FileTimeToPacked(PackedToFileTime(winter)), winter);
  EXPECT_EQ(FileTimeToPacked(-1), At(1980, 1, 1));
  EXPECT_EQ(FileTimeToPacked(std::int64_t{9'000'000'000} * 1'000'000'000), At(2107, 12, 31, 23, 59, 58));
  EXPECT_EQ(PackedToFileTime(0xFFFFFFFF), 0);
}
