#include "platform/process/instances.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "platform/files/host_entry.h"
#include "platform/files/locks.h"
#include "platform/host_path.h"

namespace {

constexpr int kLastNumber = 99, kLockWaitMs = 5000, kAnswerSeconds = 2;
constexpr std::size_t kLongestRequest = 1 << 20;
constexpr char kTaken = 'k';

std::string SocketPath(int number) {
  return KnownHostDir(Known::Runtime) + "/" + std::to_string(number) + ".socket";
}

std::string LockName(int number) {
  return "instance " + std::to_string(number);
}

// Held while an instance looks for others and takes its number, so that two starting ones do not take the
// same.
FileLock LockStart() {
  FileLock lock;
  (void)lock.Take("instances", FileLock::Kind::Exclusive, kLockWaitMs);
  return lock;
}

struct Socket {
  explicit Socket(int fd) : fd(fd) {}
  Socket(const Socket&) = delete;
  Socket& operator=(const Socket&) = delete;
  ~Socket() {
    if (fd >= 0) close(fd);
  }
  const int fd;
};

void LimitWaits(int fd) {
  const timeval limit{kAnswerSeconds, 0};
  setsockopt(fd, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
  setsockopt(fd, SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);
}

bool IsSameUser(int fd) {
  ucred peer{};
  socklen_t size = sizeof peer;
  return getsockopt(fd, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == geteuid();
}

// sockaddr_un holds a path of 108 bytes, and the runtime folder's may be longer. So it is opened and named
// /proc/self/fd/N.
template <class Call>
bool WithAddress(const std::string& path, Call call) {
  const std::size_t slash = path.rfind('/');
  const Socket folder(open(path.substr(0, slash).c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
  if (folder.fd < 0) return false;
  sockaddr_un address{};
  address.sun_family = AF_UNIX;
  const std::string name = "/proc/self/fd/" + std::to_string(folder.fd) + path.substr(slash);
  std::strncpy(address.sun_path, name.c_str(), sizeof address.sun_path - 1);
  return call(reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
}

// Three texts, each ended by a zero byte.
std::string RequestFor(const StartPaths& paths) {
  std::string request;
  for (const std::string& text : {paths.left, paths.right, paths.activation})
    request.append(text).push_back('\0');
  return request;
}

bool ParseRequest(const std::string& request, StartPaths& paths) {
  std::size_t start = 0;
  for (std::string* text : {&paths.left, &paths.right, &paths.activation}) {
    const std::size_t end = request.find('\0', start);
    if (end == request.npos) return false;
    *text = request.substr(start, end - start);
    start = end + 1;
  }
  return start == request.size();
}

bool HandOver(int number, const StartPaths& paths) {
  const Socket socket(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
  LimitWaits(socket.fd);
  const auto connectTo = [&](const sockaddr* address, socklen_t size) {
    return connect(socket.fd, address, size);
  };
  if (!WithAddress(SocketPath(number), connectTo) || !IsSameUser(socket.fd)) return false;
  const std::string request = RequestFor(paths);
  for (std::size_t sent = 0; sent < request.size();) {
    const ssize_t done = send(socket.fd, &request[sent], request.size() - sent, MSG_NOSIGNAL);
    if (done <= 0) return false;
    sent += static_cast<std::size_t>(done);
  }
  shutdown(socket.fd, SHUT_WR);
  char answer = 0;
  return recv(socket.fd, &answer, 1, 0) == 1 && answer == kTaken;
}

bool Receive(int fd, StartPaths& paths) {
  LimitWaits(fd);
  if (!IsSameUser(fd)) return false;
  std::string request;
  char block[4096];
  ssize_t got;
  while ((got = recv(fd, block, sizeof block, 0)) > 0 && request.size() < kLongestRequest) {
    request.append(block, static_cast<std::size_t>(got));
  }
  return got == 0 && ParseRequest(request, paths) && send(fd, &kTaken, 1, MSG_NOSIGNAL) == 1;
}

// The requests that this instance has received. They wait here until OnStartPaths is called.
struct Inbox {
  std::mutex mutex, delivering;
  std::deque<StartPaths> waiting;
  std::function<void(const StartPaths&)> arrived;

  void Deliver() {
    std::lock_guard order(delivering);
    while (true) {
      std::unique_lock lock(mutex);
      if (waiting.empty() || !arrived) return;
      const StartPaths paths = std::move(waiting.front());
      waiting.pop_front();
      const auto call = arrived;
      lock.unlock();
      call(paths);
    }
  }
};

Inbox& TheInbox() {
  static auto& inbox = *new Inbox;
  return inbox;
}

void Serve(std::shared_ptr<const Socket> listener) {
  while (true) {
    const Socket client(accept4(listener->fd, nullptr, nullptr, SOCK_CLOEXEC));
    if (client.fd < 0 && (errno == EINVAL || errno == EBADF)) return;                // shut down
    if (client.fd < 0) std::this_thread::sleep_for(std::chrono::milliseconds(100));  // too many open files
    StartPaths paths;
    if (client.fd < 0 || !Receive(client.fd, paths)) continue;
    Inbox& inbox = TheInbox();
    {
      std::lock_guard guard(inbox.mutex);
      inbox.waiting.push_back(std::move(paths));
    }
    inbox.Deliver();
  }
}

struct Self {
  std::mutex mutex;
  int number = 0;  // 0: has none
  FileLock lock;
  std::shared_ptr<const Socket> listener;
};

Self& ThisInstance() {
  static auto& self = *new Self;
  return self;
}

// Others whose lock is held, the one that was active last first. Only under the lock of the start.
std::vector<int> RunningInstances(int except) {
  std::vector<std::pair<std::int64_t, int>> found;
  for (int number = 1; number <= kLastNumber; ++number) {
    struct stat status;
    if (number == except || lstat(SocketPath(number).c_str(), &status) != 0) continue;
    FileLock lock;
    if (lock.Take(LockName(number)) != io::kInUse) continue;
    found.emplace_back(TimeOf(status.st_mtim), number);
  }
  std::sort(found.rbegin(), found.rend());
  std::vector<int> numbers;
  for (const auto& [active, number] : found) numbers.push_back(number);
  return numbers;
}

void Listen(Self& self) {
  const std::string path = SocketPath(self.number);
  auto listener = std::make_shared<const Socket>(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
  unlink(path.c_str());  // of a program that was killed; its number is ours now
  const auto bindTo = [&](const sockaddr* address, socklen_t size) {
    return bind(listener->fd, address, size);
  };
  if (!WithAddress(path, bindTo) || listen(listener->fd, 16) != 0) return;
  self.listener = listener;
  std::thread(Serve, listener).detach();
}

}  // namespace

InstanceAnswer StartInstance(const StartPaths& paths, bool alwaysNew) {
  const FileLock start = LockStart();
  if (!alwaysNew) {
    for (const int number : RunningInstances(0)) {
      if (HandOver(number, paths)) return {true, number};
    }
  }
  Self& self = ThisInstance();
  std::lock_guard guard(self.mutex);
  for (int number = 1; number <= kLastNumber; ++number) {
    const IoError error = self.lock.Take(LockName(number));
    if (error == io::kInUse) continue;
    if (error) return {};  // no folder for locks: nothing is known of other instances
    self.number = number;
    Listen(self);
    return {false, number};
  }
  return {false, kLastNumber};
}

void OnStartPaths(std::function<void(const StartPaths&)> arrived) {
  Inbox& inbox = TheInbox();
  std::lock_guard guard(inbox.mutex);
  inbox.arrived = std::move(arrived);
  if (!inbox.waiting.empty()) std::thread([&inbox] { inbox.Deliver(); }).detach();
}

void NoteActivated() {
  Self& self = ThisInstance();
  std::lock_guard guard(self.mutex);
  if (self.number) utimensat(AT_FDCWD, SocketPath(self.number).c_str(), nullptr, 0);
}

bool OtherInstanceRuns() {
  const FileLock start = LockStart();
  Self& self = ThisInstance();
  std::lock_guard guard(self.mutex);
  return !RunningInstances(self.number).empty();
}

void EndInstance() {
  const FileLock start = LockStart();
  Self& self = ThisInstance();
  std::lock_guard guard(self.mutex);
  if (self.listener) shutdown(self.listener->fd, SHUT_RDWR);
  if (self.number) unlink(SocketPath(self.number).c_str());
  self.listener.reset();
  self.lock.Release();
  self.number = 0;
}
