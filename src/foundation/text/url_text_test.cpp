#include "foundation/text/url_text.h"

#include <gtest/gtest.h>

TEST(Url, Parts) {
  struct {
    const char *url, *user, *password, *host, *path, *shown;
  } cases[] = {
      {"ftp://me:secret@host:21/pub/x@y", "me", "secret", "host:21", "/pub/x@y", "ftp://me@host:21/pub/x@y"},
      {"me@home:p@ss:w@host", "me@home", "p@ss:w", "host", "", "me@home@host"},
      {"http://host:80/a@b:c", "", "", "host:80", "/a@b:c", "http://host:80/a@b:c"},
      {"me:p@s$/w@host/x", "me", "p@s$/w", "host", "/x", "me@host/x"},
      {"me@home:p@/w@/@host/x@y", "me@home", "p@/w@/", "host", "/x@y", "me@home@...@y"},
      {"me:p@nas/bob@a.org/", "me", "p", "nas", "/bob@a.org/", "me@...@a.org/"},
      {"me:p@h.org?a/b@c.org", "me", "p", "h.org?a", "/b@c.org", "me@h.org?a/b@c.org"},
      {"me@host/x", "me", "", "host", "/x", "me@host/x"},
      {"host/to?u=http://a:b@c", "", "", "host", "/to?u=http://a:b@c", "host/to?u=http://a:b@c"},
  };
  for (auto& c : cases) {
    UrlParts parts = SplitUrl(c.url);
    EXPECT_EQ(parts.user + "|" + parts.password + "|" + parts.host + "|" + parts.path,
              std::string(c.user) + "|" + c.password + "|" + c.host + "|" + c.path);
    std::string shown = c.url;
    bool stripped = StripUrlPassword(shown);
    EXPECT_EQ(stripped, shown != c.url);
    EXPECT_EQ(shown, c.shown);
    EXPECT_EQ(HostIsDoubtful(c.url), shown.find("@...") != shown.npos) << c.url;
  }
}

TEST(Url, Escapes) {
  struct {
    const char* text;
    const char* decoded;
  } cases[] = {{"a%41b", "aAb"}, {"%zz %4", "%zz %4"}, {"100%%", "100%"}, {"a%00b", "a%00b"},
               {"%C3%A4", "ä"},  {"ü%E4", "üä"},       {"%%41", "%41"}};
  for (auto& c : cases) EXPECT_EQ(DecodePercentEscapes(c.text), c.decoded) << c.text;
}
