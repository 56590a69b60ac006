#include <gtest/gtest.h>

#include "platform/test_support.h"
#include "platform/unicode.h"
#include "viewer/formats/detection.h"
#include "viewer/formats/html_text.h"
#include "viewer/formats/links.h"
#include "viewer/formats/rich_text.h"
#include "viewer/loading.h"

namespace viewer {
namespace {

class HtmlPages : public PrivateFolders {
 protected:
  static HtmlText Convert(std::string page, int codePage = kWesternCodePage) {
    return HtmlToText(Source::OfText(std::move(page)), {codePage}).value();
  }
  static std::string TextOf(const HtmlText& html) {
    SourceReader reader(html.text);
    return reader.Read(0, reader.Size());
  }
};

TEST_F(HtmlPages, BecomeText) {
  const std::pair<std::string, std::string> cases[] = {
      {"<head><title>no</title></head>no<body><p>a \r\n b<p>c", "a b\r\n\r\nc"},
      {"<head><title>no</title></head>yes", "yes"},
      {"&lt;&#169;&#x41&#8212;&nbsp;&#321;&what; &",
       "<\xA9"
       "A- L&what; &"},
      {"<pre>a  b</pre>c<br/>d<!-- <b> > -->e", "a  b\r\nc\r\nde"},
      {"<ol start=5><li> a<ul><li>b</ul><li>c</ol>", "  5. a\r\n    * b\r\n  6. c\r\n"},
      {"<tr><td>a<td>b<tr><th>c</table>d", "a  b\r\nc\r\nd"},
      {"<img src=x/a.png><a href=b><img src=x/a.png></a><img alt='c'>", "{[a.png]}[c]"},
      {"a<script>if (1<2) '<a href=x>'</script>b", "ab"},
      {"a<style>p > b { color: red }</script></style>b", "ab"},
      {"<a data-href=x title='href=y'>a</a>", "a"},
      {"a<hr/>b", "a\r\n" + std::string(36, '-') + "\r\nb"},
  };
  for (const auto& [page, text] : cases) EXPECT_EQ(TextOf(Convert(page)), text) << page;
  EXPECT_EQ(TextOf(Convert("ä&auml;&#1103;", kUtf8)), "ääя");
  EXPECT_EQ(TextOf(Convert("&#1103;&eacute;&#160;&copy;&#8364;", 1251)),
            "\xFF"
            "e\xA0\xA9\x88");
}

TEST_F(HtmlPages, AreReadInTheCharsetThatTheyName) {
  const std::pair<const char*, int> cases[] = {
      {"<meta charset=utf-8>", kUtf8},
      {"<META http-equiv='Content-Type' content='text/html; charset=Windows-1251'>", 1251},
      {"<meta name=a content=b><meta charset=\"Shift_JIS\">", 932},
      {"<meta charset=iso-8859-2>", 28592},
      {"<meta charset=unheard-of>", 0},
      {"<p>charset=koi8-r", 0},
      {"<meta", 0},
  };
  for (const auto& [page, codePage] : cases) EXPECT_EQ(DeclaredCodePage(page), codePage) << page;

  const std::string path = Make("page.html", "<html><meta charset=koi8-r><body>\xD1");
  const OpenedFile file = OpenFile(path);
  for (const FontKind font : {FontKind::Ansi, FontKind::Ascii}) {
    const LoadedText text = LoadText(file, {.mode = ViewMode::Html, .font = font}, {}, {});
    const TextFormat format = text.Format(ViewMode::Html, font, {}, true);
    EXPECT_EQ(DecodeAt(text.contents->Bytes(0, 1), 0, format).character, U'я');
  }
}

TEST_F(HtmlPages, KeepLinksAndAnchorsOfAnyLength) {
  const std::string filler(1 << 20, 'x');
  const HtmlText html =
      Convert(std::string(1 << 20, '<') + "b>" + filler + "<a id=Top href=\"p?a&copy=1&amp;b\">Home</a>");
  EXPECT_EQ(TextOf(html), filler + "{Home}");
  ASSERT_EQ(html.links.size(), 1u);
  EXPECT_EQ(html.links[0].target, "p?a&copy=1&b");
  EXPECT_EQ(html.links[0].text, (Range{1 << 20, (1 << 20) + 6}));
  EXPECT_TRUE(FindAnchor(html.anchors, "top"));
  EXPECT_EQ(LinkAtOffset(html.links, (1 << 20) + 6), nullptr);
}

TEST_F(HtmlPages, LinksLeadToFilesOrToTheWebOnly) {
  for (const char* link : {"javascript:x", "smb://host/run.sh", " apt:vim"})
    EXPECT_EQ(KindOfLink(link), LinkKind::Refused);
  for (const char* link : {"file:///bin/sh", "c:\\bin\\sh", "a#b:c"})
    EXPECT_EQ(KindOfLink(link), LinkKind::Local);
  EXPECT_EQ(KindOfLink("HTTPS://a/b"), LinkKind::Web);
  const std::string page = Make("x\\y\\page.html"), other = Make("x\\A b.html"),
                    index = Make("x\\y\\sub\\index.htm");
  const std::pair<std::string, std::string> cases[] = {{"../a%20B.html#end", other},
                                                       {"sub/", index},
                                                       {"./PAGE.html#end", page},
                                                       {"#end", page},
                                                       {"file://" + HostAt("x") + "/A b.html", other},
                                                       {index, index}};
  for (const auto& [link, path] : cases) {
    const LinkTarget target = ResolveLink(link, page);
    EXPECT_TRUE(target.found) << link;
    EXPECT_EQ(target.path, path);
    EXPECT_EQ(target.anchor, link.ends_with("#end") ? "end" : "");
  }
  EXPECT_FALSE(ResolveLink("..%2FA b.html", page).found);
}

TEST(RichText, KeepsTextAndStyleAndSkipsTheRest) {
  const RichText text =
      ParseRtf(R"({\rtf1\ansicpg1251{\fonttbl{\f0 Arial;}}{\colortbl;\red255\green0\blue0;}{\*\x no}
{\pict\bin3 }}}00}\'ff\u-10179?\u-8704?\cell\{\par{\b\cf1\fs40 red}\i\ul x}behind)");
  ASSERT_EQ(text.size(), 3u);
  EXPECT_EQ(text[0].text, "я😀\t{\n");
  EXPECT_EQ(text[1].style, (RichStyle{.bold = true, .halfPoints = 40, .color = 0xFF0000}));
  EXPECT_EQ(text[2].text, "x");
  EXPECT_EQ(text[2].style, (RichStyle{.italic = true, .underline = true}));
}

}  // namespace
}  // namespace viewer
