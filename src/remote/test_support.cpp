#include "remote/test_support.h"

#include <gtest/gtest.h>

#include <chrono>

#include "platform/clock.h"
#include "platform/files/contents.h"
#include "platform/files/new_file.h"

namespace remote {
namespace {

constexpr IpAddress kLoopback = 0x7F000001;

// Arguments: kind, user, password, the file for the port, the folder. It ends with the tests' process.
constexpr char kServers[] = R"py(
import base64, http.server, logging, os, socket, subprocess, sys, threading, time, urllib.parse
kind, user, password, port_file, root = sys.argv[1:6]
child = None

def watch(parent=os.getppid()):
    while os.getppid() == parent: time.sleep(0.2)
    if child: child.kill()
    os._exit(0)
threading.Thread(target=watch, daemon=True).start()

def announce(port):
    with open(port_file, "w") as file: file.write("%d\n" % port)

class Http(http.server.BaseHTTPRequestHandler):
    protocol_version = "HTTP/1.1"
    def log_message(self, *_): pass
    def take(self, word):
        found = self.path.startswith(word + "/")
        if found: self.path = self.path[len(word):]
        return found
    def file(self): return root + urllib.parse.unquote(self.path)
    def answer(self, status, body=b"", chunked=False, **fields):
        self.send_response(status)
        for name, value in fields.items(): self.send_header(name.replace("_", "-"), value)
        self.send_header(*(("Transfer-Encoding", "chunked") if chunked else ("Content-Length", len(body))))
        self.end_headers()
        if chunked:
            pieces = [body[at:at + 1000] for at in range(0, len(body), 1000)] + [b""]
            body = b"".join(b"%x\r\n%s\r\n" % (len(piece), piece) for piece in pieces)
        self.wfile.write(body)
    def do_GET(self):
        login = "Basic " + base64.b64encode((user + ":" + password).encode()).decode()
        if self.take("/moved"): return self.answer(302, b"moved", Location=self.path)
        if self.take("/private") and self.headers["Authorization"] != login: return self.answer(401)
        chunked = self.take("/chunked")
        if not os.path.isfile(self.file()): return self.answer(404)
        with open(self.file(), "rb") as file: body = file.read()
        if not self.headers["Range"]: return self.answer(200, body, chunked)
        start, size = int(self.headers["Range"][6:-1]), len(body)
        if start >= size: return self.answer(416, Content_Range="bytes */%d" % size)
        self.answer(206, body[start:], chunked, Content_Range="bytes %d-%d/%d" % (start, size - 1, size))
    def do_PUT(self):
        with open(self.file(), "wb") as file: file.write(self.rfile.read(int(self.headers["Content-Length"])))
        self.answer(201)
    def do_DELETE(self):
        os.remove(self.file())
        self.answer(204)

if kind == "http":
    server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Http)
    announce(server.server_address[1])
    server.serve_forever()
elif kind == "ftp":
    from pyftpdlib import authorizers, handlers, servers
    logging.basicConfig(level=logging.CRITICAL)
    Ftp = handlers.FTPHandler
    Ftp.authorizer = authorizers.DummyAuthorizer()
    Ftp.authorizer.add_user(user, password, root, perm="elradfmwMT")
    Ftp.auth_failed_timeout, Ftp.use_gmt_times = 0, False
    server = servers.FTPServer(("127.0.0.1", 0), Ftp)
    announce(server.address[1])
    server.serve_forever()
else:
    with socket.create_server(("127.0.0.1", 0)) as free: port = free.getsockname()[1]
    child = subprocess.Popen(["microsocks", "-i", "127.0.0.1", "-p", str(port), "-u", user, "-P", password])
    while socket.socket().connect_ex(("127.0.0.1", port)): time.sleep(0.01)
    announce(port)
    child.wait()
)py";

}  // namespace

TestServer::TestServer(Kind kind, std::string_view folder) {
  TempFile portFile;
  EXPECT_EQ(portFile.Create(), 0);
  constexpr const char* kNames[] = {"ftp", "http", "socks5"};
  Command command{.program = "c:\\usr\\bin\\python3"};
  for (const char* word : {"-X", "utf8", "-c", kServers, kNames[static_cast<int>(kind)], kUser, kPassword})
    command.arguments.push_back(Argument().Text(word));
  command.arguments.push_back(Argument().Path(portFile.Path()));
  command.arguments.push_back(Argument().Path(folder.empty() ? portFile.Path() : folder));
  EXPECT_EQ(Start(command, &process_), 0);
  std::string port;
  while (process_.Started() && !process_.Wait(10) && !port.ends_with('\n'))
    EXPECT_EQ(ReadContents(portFile.Path(), port), 0);
  port_ = std::atoi(port.c_str());
  EXPECT_NE(port_, 0) << "the server did not start; are python3-pyftpdlib and microsocks installed?";
}

TestServer::~TestServer() {
  if (process_.Started()) Terminate(process_);
}

std::string PeerLine::Read(std::size_t count) {
  std::string bytes;
  return socket_.ReadExactly(count, bytes, {stop_}) == Net::Done ? bytes : "";
}

std::string PeerLine::ReadLine() {
  std::string line;
  for (std::string byte; !(byte = Read(1)).empty() && byte != "\n";)
    if (byte != "\r") line += byte;
  return line;
}

std::string PeerLine::ReadAll() {
  std::string all;
  char block[4096];
  for (std::size_t count; socket_.Read(block, sizeof block, count, {stop_}) == Net::Done;)
    all.append(block, count);
  return all;
}

void PeerLine::Send(std::string_view bytes) {
  (void)socket_.Write(bytes, {stop_});
}

void PeerLine::Hang() {
  while (!stop_.stop_requested()) std::this_thread::sleep_for(std::chrono::milliseconds(5));
}

PeerLine PeerLine::Accept(Socket& listener) {
  Socket socket;
  (void)listener.Accept(socket, {stop_});
  return {std::move(socket), stop_};
}

PeerLine PeerLine::Connect(Endpoint to) {
  Socket socket;
  (void)socket.Connect(to, {stop_});
  return {std::move(socket), stop_};
}

ScriptedPeer::ScriptedPeer(std::function<void(PeerLine&)> script) {
  EXPECT_EQ(listener_.Listen({kLoopback}), Net::Done);
  thread_ = std::jthread([this, script](std::stop_token stop) {
    std::vector<std::jthread> lines;
    for (Socket socket; listener_.Accept(socket, {stop}) == Net::Done;) {
      socket.ForDialogue();
      lines.emplace_back([&script, line = PeerLine(std::move(socket), stop)]() mutable {
        script(line);
        line.Close();
      });
    }
  });
}

ScriptedFtp::ScriptedFtp(std::function<bool(Turn&)> script)
    : script_(std::move(script)), peer_([this](PeerLine& control) { Serve(control); }) {}

void ScriptedFtp::Serve(PeerLine& control) {
  Socket listener;
  control.Say("220 ready");
  for (Turn turn{control, "", [&] { return control.Accept(listener); }};
       !(turn.command = control.ReadLine()).empty();) {
    if (turn.command.ends_with("ABOR")) turn.command = "ABOR";
    {
      std::lock_guard lock(mutex_);
      commands_.push_back(turn.command);
    }
    if (script_ && script_(turn)) continue;
    if (turn.Is("PASV") && listener.Listen({kLoopback}) == Net::Done) {
      const int port = listener.Local().port;
      control.Say("227 (127,0,0,1," + std::to_string(port / 256) + "," + std::to_string(port % 256) + ")");
    } else {
      control.Say(turn.Is("USER")                      ? "331 password?"
                  : turn.Is("SYST")                    ? "215 UNIX"
                  : turn.Is("PWD")                     ? "257 \"/\""
                  : turn.Is("REST") || turn.Is("RNFR") ? "350 go on"
                  : turn.Is("ABOR")                    ? "226 aborted"
                                                       : "200 ok");
    }
  }
}

std::vector<std::string> ScriptedFtp::Commands() const {
  std::lock_guard lock(mutex_);
  return commands_;
}

void RecordedEvents::Status(const std::string& line, StatusKind) {
  log += line + '\n';
  if (onLine) onLine(line);
}

Choice RecordedEvents::Request(RequestKind kind, TransferFlags&, std::string& text) {
  requests.push_back(kind);
  if (answers.empty()) {
    ADD_FAILURE() << "unexpected request " << static_cast<int>(kind) << " about " << text;
    return Choice::Cancel;
  }
  const Answer answer = answers.front();
  answers.pop_front();
  if (!answer.text.empty()) text = answer.text;
  return answer.choice;
}

FastClock::FastClock() {
  using namespace std::chrono;
  const auto since = steady_clock::now();
  SetClockForTests(
      [since, start = NowMs()] { return start + (steady_clock::now() - since) / microseconds(10); },
      [](int ms) { std::this_thread::sleep_for(microseconds(10) * ms); });
}

FastClock::~FastClock() {
  SetClockForTests({}, {});
}

}  // namespace remote
