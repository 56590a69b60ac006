#include <gtest/gtest.h>

#include "platform/files/changing.h"
#include "platform/paths.h"
#include "platform/test_support.h"
#include "remote/http/proxy_ftp.h"
#include "remote/test_support.h"

namespace remote {
namespace {

using enum HttpResult;

// Answers each request with what `answer` makes of its header.
class Answering {
 public:
  explicit Answering(std::function<std::string(const std::string& request)> answer)
      : peer_([this, answer](PeerLine& line) {
          std::string request;
          for (std::string field; !(field = line.ReadLine()).empty();) request += field + "\n";
          if (const std::size_t at = request.find("Content-Length: "); at != request.npos)
            request += line.Read(std::stoul(request.substr(at + 16)));
          {
            std::lock_guard lock(mutex_);
            last_ = request;
          }
          line.Send(answer(request));
        }) {}
  explicit Answering(std::string answer) : Answering([answer](const std::string&) { return answer; }) {}
  std::string Host() const { return peer_.Host(); }
  bool LastHas(std::string_view text) const {
    std::lock_guard lock(mutex_);
    return last_.find(text) != last_.npos;
  }

 private:
  mutable std::mutex mutex_;
  std::string last_;
  ScriptedPeer peer_;
};

class Http : public PrivateFolders, protected TestJob {
 protected:
  THttpGet For(const std::string& url) {
    (void)Remove(At("got"));
    THttpGet http(Job());
    http.SetUrl(url);
    http.localname = At("got");
    return http;
  }
};

TEST_F(Http, AgainstARealServer) {
  std::string whole;
  for (int i = 0; i < 20'000; ++i) whole += std::to_string(i);
  TestServer server(TestServer::Kind::Http, MakeFolder("root"));
  THttpGet file = For(server.Host() + "/a b");
  file.localname = Make("whole", whole);
  ASSERT_EQ(file.Put(), Done);
  const std::pair<std::string, HttpResult> parts[] = {
      {whole.substr(0, 10'000), Done},      {whole.substr(0, 10), Done}, {"no part", Different},
      {whole.substr(1, 10'000), Different}, {whole + "x", Different},    {whole + whole, Different}};
  for (const auto& [part, result] : parts) {
    THttpGet http = For("http://user:s3cret@" + server.Host() + "/moved/private/chunked/a b");
    Make("got", part);
    EXPECT_EQ(http.Get(), LocalFileExists);
    http.Resume = true;
    EXPECT_EQ(http.Get(), Redirected);
    EXPECT_EQ(http.Get(), result) << part.size();
    EXPECT_TRUE(Contents("got") == (result == Done ? whole : part)) << part.size();
  }
  EXPECT_EQ(events.log.find("dXNlcjpzM2NyZXQ="), std::string::npos);
  EXPECT_EQ(For(server.Host() + "/private/a b").Get(), Unauthorized);
  EXPECT_EQ(file.Delete(), Done);
  EXPECT_EQ(For(server.Host() + "/a b").Get(), NotFound);
}

TEST_F(Http, AnAnswerThatIsCutAtAnyByteIsNotDone) {
  for (const std::string whole :
       {"HTTP/1.1 100 Continue\r\n\r\nHTTP/1.0 200 OK\r\nContent-Length:12\r\n\r\nhello, world",
        "HTTP/1.1 200 OK\nTransfer-Encoding: chunked\n\n5;x\r\nhello\r\n7\r\n, world\r\n0\r\n"}) {
    std::atomic<std::size_t> length = 0;
    Answering server([&](const std::string&) { return whole.substr(0, length); });
    for (; length <= whole.size(); ++length)
      EXPECT_EQ(For(server.Host()).Get() == Done, length == whole.size()) << length;
    EXPECT_EQ(Contents("got"), "hello, world");
  }
}

TEST_F(Http, OddAnswers) {
  const struct {
    std::string answer;
    HttpResult get, put;
  } cases[] = {
      {"no header at all", Done, Failed},
      {"HTTP/1.1 100 Continue\r\n\r\nHTTP/1.1 507 Full\r\n\r\n", Failed, Failed},
      {"HTTP/1.0 2x0 OK\r\n\r\n", Failed, Failed},
      {"HTTP/1.0 302 Found\r\n\r\n", ServerError, ServerError},
      {"HTTP/1.0 303 See\r\nLocation: /x\r\n\r\n", Redirected, Failed},
      {"HTTP/1.0 307 Now\r\nLocation: /x\r\n\r\n", Redirected, Redirected},
      {"HTTP/1.0 308 Ever\r\nLocation: /x\r\n\r\n", Redirected, Redirected},
      {"HTTP/1.0 301 Moved\r\nLocation: https://h/\r\n\r\n", NeedsTls, NeedsTls},
      {"HTTP/1.0 200 OK\r\nX: " + std::string(70'000, 'x') + "\r\n\r\n", Failed, Failed},
  };
  for (const auto& c : cases) {
    Answering server(c.answer);
    THttpGet http = For(server.Host());
    EXPECT_EQ(http.Get(), c.get) << c.answer.substr(0, 50);
    Make("got", "body");
    EXPECT_EQ(http.Put(), c.put) << c.answer.substr(0, 50);
  }
  EXPECT_EQ(For("https://127.0.0.1:1/").Get(), NeedsTls);
  EXPECT_EQ(For("http://127.0.0.1:1/a\r\nX: y").Get(), Failed);
}

TEST_F(Http, ARedirectTakesNoSecretToAnotherHost) {
  Answering other("HTTP/1.0 200 OK\r\n\r\nthere");
  Answering first([&](const std::string& request) {
    return "HTTP/1.0 302 Found\r\nContent-Length: 5000\r\nLocation: " +
           (request.starts_with("GET /a/b/c ") ? "../x/y" : "http://" + other.Host()) + "\r\n\r\n";
  });
  THttpGet http = For("http://me:pw@" + first.Host() + "/a/b/c");
  http.AdditionalHeaders = "Cookie: secret";
  http.proxy.password = "unused";
  EXPECT_EQ(http.Get(), Redirected);
  EXPECT_EQ(http.Get(), Redirected);
  EXPECT_TRUE(first.LastHas("GET /a/x/y ") && first.LastHas("Authorization: Basic bWU6cHc=") &&
              first.LastHas("Cookie"));
  EXPECT_EQ(http.Get(), Done);
  EXPECT_FALSE(other.LastHas("Authorization") || other.LastHas("Cookie"));
}

TEST_F(Http, FtpThroughAProxy) {
  Answering proxy([](const std::string& request) -> std::string {
    if (request.find("Proxy-Authorization") == request.npos) return "HTTP/1.0 407 Who?\r\n\r\n";
    if (request.find("/missing") != request.npos) return "HTTP/1.0 200 OK\r\n\r\n<body>No <b>such</b> place";
    return "HTTP/1.0 200 OK\r\n\r\n<pre><a href=\"a%2541\">a%41</a> Dec 13 2001 1k\n</pre>";
  });
  THttpProxyFtp ftp({.hostname = "far",
                     .username = "me",
                     .password = "p@ss/",
                     .firewall = {1, FirewallMode::HttpProxy, proxy.Host()},
                     .startDirectory = "/missing"});
  TransportUse use(ftp, Job(false));
  events.answers = {{.text = "fu"}, {.text = "fp"}};
  ASSERT_EQ(ftp.Connect(), ConnectResult::Connected);
  EXPECT_EQ(ftp.GetDirectory(), "/");
  EXPECT_NE(events.log.find("No such place"), std::string::npos);
  const ListEntry entry = ftp.CachedListing().entries.at(0);
  EXPECT_EQ(ftp.GetFile(entry.name, Make("got", "old"), entry.size, TransferMode::Text, false),
            TransferResult::Done);
  EXPECT_TRUE(proxy.LastHas("GET ftp://me:p%40ss%2F@far/a%%41;type=i "));
  EXPECT_EQ(ftp.GetFile(entry.name, At("got"), 5000, TransferMode::Text, false), TransferResult::Incomplete);
  EXPECT_TRUE(ftp.DeleteFile("~a#b c"));
  EXPECT_TRUE(proxy.LastHas("far/.%2F~a%23b%20c "));
  EXPECT_FALSE(ftp.DeleteFile(NameFromHost("a\nb")));
  ftp.CachedListing();
  EXPECT_TRUE(proxy.LastHas("Pragma: no-cache"));
  EXPECT_EQ(events.log.find("p%40ss"), std::string::npos);
}

}  // namespace
}  // namespace remote
