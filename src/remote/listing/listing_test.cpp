#include <gtest/gtest.h>

#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "platform/test_support.h"
#include "remote/firewall.h"
#include "remote/listing/html_index.h"
#include "remote/listing/list_parsers.h"
#include "remote/listing/list_templates.h"
#include "remote/listing/server_types.h"

namespace remote {
namespace {

constexpr TDosTimeRec kToday{2026, 12, 20};

// "name|size|date|kind"
std::string Shown(const ListEntry& entry) {
  if (entry.name.empty()) return "";
  const std::string date = !HasDate(entry.time)     ? "?"
                           : IsDateOnly(entry.time) ? DosTimeToDigits(entry.time & 0xFFFF0000).substr(0, 8)
                                                    : DosTimeToDigits(entry.time);
  return entry.name + "|" + (entry.size == kUnknownSize ? "?" : std::to_string(entry.size)) + "|" + date +
         "|" + (entry.IsFolder() ? "d" : "") + (entry.IsLink() ? "l" : "") +
         (entry.mode ? IntToOctal(entry.mode, 3) : "");
}

TEST(FtpListing, ReadsTheLinesOfEverySystem) {
  using enum ServerType;
  const struct {
    ServerType type;
    const char *line, *entry;
  } cases[] = {
      {Unix, "total 24", ""},
      {Unix, "drwxr-xr-x   2 user  group  4096 Dec 13 12:34 docs", "docs|0|20261213123400|d755"},
      {Unix, "-rwSr--r-- 1 u g 5000000000 Dec 23 12:34  a  b ", " a  b |5000000000|20251223123400|4644"},
      {Unix, "-rw-r--r-- 1 u g 1234 Dec 13  1979 2001 Dec 1 x", "2001 Dec 1 x|1234|19800101|644"},
      {Unix, "lrwxrwxrwx 1 u g 7 Dec 13 12:34 bin -> ../usr/bin", "bin|0|20261213123400|dl777"},
      {Unix, "lrwxrwxrwx 1 u g 9 Dec 13 12:34 x -> libx.so.1", "x|0|20261213123400|l777"},
      {Unix, "-rw-r--r-- 1 u g 9 Dec 13 12:34 a -> b", "a -> b|9|20261213123400|644"},
      {Unix, "-rw-r--r-- 1 jan mark 12 Feb  3  2001 f", "f|12|20010203|644"},
      {Unix, "-rw-r--r-- 1 u g 12 Feb  3  2001 10:30 f", "10:30 f|12|20010203|644"},
      {Unix, "-rw-r--r-- 1 u g 12 Feb  3 2001 10:30 f", "f|12|20010203103000|644"},
      {Unix, "-rw-r--r-- 1 u g 12 Mär  3  2001 größe", "größe|12|20010303|644"},
      {Unix, "-rw-r--r-- 1 u g 12 M\xE4r  3  2001 gr\xF6\xDF", "gr\xF6\xDF|12|20010303|644"},
      {Unix, "-rw-r--r-- 1 u g 99 13. Dez 2001 f", "f|99|20011213|644"},
      {Unix, "-rw-r--r-- 1 u g 99 13 Dec 12:34 12 f", "12 f|99|20261213123400|644"},
      {Unix, "-rw-r--r-- 1 u g 99 13-DEC-2020 12:34 f", "f|99|20201213123400|644"},
      {Unix, "-rw-r--r-- 1 u g 99 Sept 13 2020 1:05 pm f", "f|99|20200913130500|644"},
      {Unix, "-rw-r--r-- 1 u g 99 Dec 45 2020 f", "2020 f|99|?|644"},
      {Unix, "d [RWCEAFMS] admin 512 Dec 13 12:34 sys", "sys|0|20261213123400|d"},
      {Unix, "-rwxrwxrwq 1 u g 9 Dec 13 12:34 f", ""},
      {UnixLongTime, "-rw-r--r-- 1 u g 10 Dec 13 12:34:56 2020 a b.txt", "a b.txt|10|20201213123456|644"},
      {Vms, "SUB.DIR;1      1/3   13-DEC-2026 12:34:56", "SUB|0|20261213123456|d"},
      {Automatic, "A.DIRT;3  12/16  13-DEC-2026 12:34 [G,O] (RWED,RE,)", "A.DIRT;3|6144|20261213123400|"},
      {Automatic, "<DIR>          SUBDIR          Dec 13 2026 12:34", "SUBDIR|0|20261213123400|d"},
      {Dos, "1234           A.TXT           Dec 13 12:34:56 99", "A.TXT|1234|19991213123456|"},
      {WindowsNt, "12-31-26  12:00AM  <DIR>  Program Files", "Program Files|0|20261231000000|d"},
      {WindowsNt, "31-12-2026  10:00PM  1234 FILE.TXT", "FILE.TXT|1234|20261231220000|"},
      {Qvt, "sub dir/", "sub dir|0|?|d"},
      {Ncsa, "SUB <DIR>", "SUB|0|?|d"},
      {Bs2000, "   3 :CAT:$USER.A.B", "A.B|6144|?|"},
      {SectorList, "0.0 26/12/31 1000 d-ewrewr 1A 2048 SUB", "SUB|0|20261231100000|d"},
      {Os400, "QSYS 2026 1024 12/31/26 10:00:00 *DIR lib", "lib|0|20261231100000|d"},
      {Os400, "QSYS *MEM A.FILE/B.MBR", "A.FILE/B.MBR|?|?|"},
      {Automatic, "me 2025 1,500 05.06.26 10:00 f", "f|1500|20260506100000|"},
      {Automatic, "no listing at all", ""},
  };
  for (auto c : cases) EXPECT_EQ(Shown(ParseFtpListLine(c.line, c.type, kToday)), c.entry) << c.line;
}

TEST(FtpListing, FindsTheYearAlsoAroundNewYear) {
  const struct {
    TDosTimeRec today;
    const char *day, *date;
  } cases[] = {{{2026, 12, 31}, "Jan  1", "20270101043000"}, {{2026, 12, 31}, "Jan  2", "20270102043000"},
               {{2026, 12, 31}, "Jan  3", "20260103043000"}, {{2026, 12, 29}, "Jan  1", "20260101043000"},
               {{2027, 1, 1}, "Dec 31", "20261231043000"},   {{2027, 1, 30}, "Feb  1", "20270201043000"}};
  ServerType type = ServerType::Unix;
  for (const auto& [today, day, date] : cases)
    EXPECT_EQ(DosTimeToDigits(
                  ParseFtpListLine(std::string("-rw-r--r-- 1 u g 9 ") + day + " 04:30 f", type, today).time),
              date)
        << day;
}

TEST(FtpListing, KeepsTheFormatThatItRecognises) {
  ServerType type = ServerType::Automatic;
  std::vector<ListEntry> entries;
  ParseFtpListing("A.TXT;1 1 1-JAN-2020 10:00\r\nLONG.TXT;2\r\n    2 1-JAN-2020 10:00\r\n", type, {}, kToday,
                  entries);
  EXPECT_EQ(type, ServerType::Vms);
  ASSERT_EQ(entries.size(), 2u);
  EXPECT_EQ(Shown(entries[1]), "LONG.TXT;2|1024|20200101100000|");
}

TEST(FtpListing, BlanksRoundANameAreItsOwnUnlessAllLinesAreFilledUp) {
  const struct {
    std::string names[2], read;
  } cases[] = {{{"a", " a "}, "<a>< a >"},
               {{"  a", "   bc"}, "<a>< bc>"},
               {{"a  ", "bcd"}, "<a><bcd>"},
               {{"a ", "bcd "}, "<a><bcd>"}};
  for (const auto& c : cases) {
    std::string raw, read;
    for (const std::string& name : c.names) raw += "-rw-r--r-- 1 u g 9 Dec 13 12:34 " + name + "\r\n";
    ServerType type = ServerType::Unix;
    std::vector<ListEntry> entries;
    ParseFtpListing("total 8\r\n" + raw, type, {}, kToday, entries);
    for (const ListEntry& entry : entries)
      if (!entry.name.empty()) read += "<" + entry.name + ">";
    EXPECT_EQ(read, c.read);
  }
}

TEST(ListingTemplates, ReadTheirColumns) {
  const std::string unix = SampleServerTypes()[0].templates[0];
  const struct {
    std::string pattern;
    const char *line, *entry;
  } cases[] = {
      {unix, "drwxr-xr-x   2 user     group        4096 Dec 13 12:34 my docs",
       "my docs|0|20261213123400|d755"},
      {unix, "-rw-r--r--   2 user     group          12 Dec 13  2001 a -> b.", "a -> b.|12|20011213|644"},
      {"SSSSSSS n*", "    12K f", "f|12288|?|"},
      {"S*=512 n*", "10 sub/", "sub|0|?|d"},
      {"SSS n*", "abc f", ""},
      {"DD TTT=янвфевмарапрмайиюниюлавгсеноктноядек YY hh:mmH n*", "01 ОКТ 99 12:30A я",
       "я|0|19991001003000|"},
      {"v* S*", "SUB.DIR;1 4", "SUB|0|?|d"},
      {"nnnn.nnn S*", "AB   TXT 4", "AB.TXT|4|?|"},
      {"n*\\x$S*", "long name", "long name|77|?|"},
  };
  for (const auto& c : cases) {
    const TemplateFit fit = BestTemplateFit(c.line, "  77", {"xxx", c.pattern}, kToday);
    EXPECT_EQ(fit.Fits() ? Shown(fit.entry) : "", c.entry) << c.pattern;
  }
}

TEST(HtmlIndex, ReadsThePagesOfProxies) {
  const std::string page = R"(<h2>Directory: <a href="/">ftp://h</a><a href="/pub/">/pub/</a></h2><table>
<tr><th><a href="../">Parent Directory</a> (<a href="/">Root Directory</a>)</th></tr>
<tr class="entry"><td class="icon"><a href="my%20directory"><img src="/icons/page.png" alt="[FILE]"></a></td>
<td class="filename"><a href="my%20directory">my directory</a></td><td class="date">Dec 13  2001</td>
<td class="size">      1k</td><td class="actions"><a href="x;type=i"><img alt="[DOWNLOAD]"></a></td></tr></table>
<PRE><A HREF="?N=D">Name</A>
<IMG SRC="/dir.gif" ALT="[DIR]"> <A HREF="sub">sub</A> . . . . Dec 13&nbsp;12:34
<A HREF="ftp://h/pub/big%FF">big</A>. . . . Mar 13 2001  4096.5M
<A HREF="..%2F..%2Fout">out</A> <A HREF="http://proxy/">x</A>
</PRE>)";
  std::vector<ListEntry> entries;
  ParseHtmlListing(page, "/pub/", {}, kToday, entries);
  std::string all;
  for (const ListEntry& entry : entries) all += Shown(entry) + "\n";
  EXPECT_EQ(all, "my directory|1024|20011213|\nsub|0|20261213123400|d\nbig\xFF|4295491584|20010313|\n");
  EXPECT_FALSE(IsProxyErrorPage(page));
  EXPECT_TRUE(IsProxyErrorPage("<body>No! <a href=\"http://proxy/help\">help</a>"));
}

using FtpSettingsFile = PrivateFolders;

TEST_F(FtpSettingsFile, OnlyServerTypesAreReplacedByAnImport) {
  ASSERT_EQ(FtpSettings().Set("work", "host", "example"), 0);
  ASSERT_EQ(SaveServerType({"old", {"n*"}}), 0);
  ASSERT_EQ(SaveServerType({"kept", {"n*"}}), 0);
  const IniFile other(Make("other.ini",
                           "[work]\nTemplate1=-\n[old]\nTemplate1=-\n[kept]\nTemplate1=v*\n"
                           "[General]\nTemplate1=n*\n[new]\nTemplate1=n*\n"));
  EXPECT_EQ(ImportServerTypes(other, [](const std::string&) { return false; }).refused.size(), 2u);
  EXPECT_EQ(ServerTypeNames(), (std::vector<std::string>{"kept", "new"}));
  EXPECT_EQ(LoadServerType("kept").templates[0], "n*");
  EXPECT_EQ(FtpSettings().Get("work", "host"), "example");
}

TEST_F(FtpSettingsFile, FirewallEntries) {
  const FirewallEntry socks{1, FirewallMode::Socks4, "gw:1080", "me", std::string(300, 'p')};
  ASSERT_EQ(SaveFirewallSettings(socks, FirewallFor::Ftp), 0);
  for (const int empty : {2, 4})
    ASSERT_EQ(SaveFirewallSettings({empty, FirewallMode::Site, "", "me", "pw"}, FirewallFor::Ftp), 0);
  ASSERT_EQ(SaveFirewallSettings({3, FirewallMode::Transparent, "", "me", "pw"}, FirewallFor::Ftp), 0);
  EXPECT_EQ(LoadFirewallSettings(1, FirewallFor::Ftp), socks);
  EXPECT_EQ(LoadFirewallSettings(1, FirewallFor::Http).host, "gw:8080");
  EXPECT_EQ(LoadFirewallSettings(2, FirewallFor::Ftp).password, "");
  EXPECT_EQ(FirewallList(FirewallFor::Ftp),
            (std::vector<std::string>{"1 (gw:1080 <SOCKS4>)", "2 (<EMPTY>)", "3 (<Transparent>)"}));
  std::string stored = FtpSettings().Get("firewall", "password3");
  EXPECT_EQ(UnscramblePassword(stored), "pw");
  stored[0] = stored[0] == '0' ? '1' : '0';
  EXPECT_EQ(UnscramblePassword(stored), "");
}

}  // namespace
}  // namespace remote
