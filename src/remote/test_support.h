// For tests only: real servers on 127.0.0.1, a scripted peer, and events that remember what they were told.
#pragma once

#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "foundation/test_support.h"
#include "platform/process/programs.h"
#include "platform/socket.h"
#include "remote/connection_settings.h"
#include "remote/transport_events.h"

namespace remote {

// A server in a process of its own that serves a folder (a program path), until this object ends.
class TestServer {
 public:
  enum class Kind {
    Ftp,  // pyftpdlib
    // GET with ranges, PUT and DELETE. Before a path, /chunked sends it in chunks, /moved redirects to it and
    // /private wants the login.
    Http,
    Socks5,  // microsocks, which wants the login too; no folder
  };
  static constexpr char kUser[] = "user", kPassword[] = "s3cret";
  explicit TestServer(Kind kind, std::string_view folder = {});
  ~TestServer();
  TestServer(const TestServer&) = delete;
  std::string Host() const { return "127.0.0.1:" + std::to_string(port_); }
  ConnectionSettings Settings() const {
    return {.hostname = Host(), .username = kUser, .password = kPassword};
  }

 private:
  Process process_;
  int port_ = 0;
};

// One connection of a scripted peer. Once the peer ends, or the other side has closed, reads give "".
class PeerLine {
 public:
  PeerLine(Socket socket, std::stop_token stop) : socket_(std::move(socket)), stop_(std::move(stop)) {}
  std::string Read(std::size_t count);
  std::string ReadLine();  // without its end
  std::string ReadAll();
  void Send(std::string_view bytes);
  void Say(std::string_view line) { Send(std::string(line) + "\r\n"); }
  void Close() { socket_.Close(); }
  void Hang();  // until the peer ends
  PeerLine Accept(Socket& listener);
  PeerLine Connect(Endpoint to);

 private:
  Socket socket_;
  std::stop_token stop_;
};

// Runs `script` for each connection, in a thread of its own.
class ScriptedPeer {
 public:
  explicit ScriptedPeer(std::function<void(PeerLine&)> script);
  std::string Host() const { return "127.0.0.1:" + std::to_string(listener_.Local().port); }

 private:
  Socket listener_;
  std::jthread thread_;
};

// An FTP server that says yes to everything, in the directory "/", unless `script` takes the command.
class ScriptedFtp {
 public:
  struct Turn {
    PeerLine& control;
    std::string command;             // the whole line
    std::function<PeerLine()> data;  // takes the passive data connection
    bool Is(std::string_view beginning) const { return command.starts_with(beginning); }
  };
  explicit ScriptedFtp(std::function<bool(Turn&)> script = {});  // true: it has answered
  ConnectionSettings Settings() const { return {.hostname = peer_.Host(), .username = "u", .password = "p"}; }
  std::vector<std::string> Commands() const;

 private:
  void Serve(PeerLine& control);
  std::function<bool(Turn&)> script_;
  mutable std::mutex mutex_;
  std::vector<std::string> commands_;
  ScriptedPeer peer_;
};

class RecordedEvents : public TransportEvents {
 public:
  struct Answer {
    Choice choice = Choice::Go;
    std::string text = {};  // empty: it stays
  };
  std::deque<Answer> answers;  // a request without one fails the test
  std::vector<RequestKind> requests;
  std::string log;  // all lines, each with a line feed
  std::function<void(const std::string& line)> onLine;

  void Status(const std::string& line, StatusKind kind) override;
  void Percent(int) override {}
  void Names(const std::string&, const std::string&) override {}
  Choice Request(RequestKind kind, TransferFlags& flags, std::string& text) override;
};

struct TestJob {
  Progress progress;
  ScriptedHost host;
  RecordedEvents events;
  TransportJob Job(bool unattended = true) { return {progress, host, events, unattended}; }
};

// While it lives, time passes a hundred times as fast: for time-outs.
// Make it before the servers of a test: their threads read the clock.
struct FastClock {
  FastClock();
  ~FastClock();
};

}  // namespace remote
