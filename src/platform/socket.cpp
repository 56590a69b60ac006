#include "platform/socket.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <future>
#include <system_error>
#include <thread>
#include <utility>

#include "platform/clock.h"

namespace {

constexpr int kStopCheckMs = 25;

sockaddr_in ToHost(Endpoint endpoint) {
  return {.sin_family = AF_INET, .sin_port = htons(endpoint.port), .sin_addr = {htonl(endpoint.address)}};
}

void SwitchOn(int fd, int level, int option) {
  const int on = 1;
  setsockopt(fd, level, option, &on, sizeof on);
}

bool MustWait() {
  return errno == EAGAIN || errno == EINTR;
}

std::optional<IpAddress> LookUp(const std::string& name) {
  const addrinfo wanted{.ai_family = AF_INET, .ai_socktype = SOCK_STREAM};
  addrinfo* found = nullptr;
  if (getaddrinfo(name.c_str(), nullptr, &wanted, &found) != 0) return std::nullopt;
  const IpAddress address = ntohl(reinterpret_cast<sockaddr_in*>(found->ai_addr)->sin_addr.s_addr);
  freeaddrinfo(found);
  return address;
}

}  // namespace

std::optional<IpAddress> ParseIpAddress(std::string_view dotted) {
  in_addr address;
  if (inet_pton(AF_INET, std::string(dotted).c_str(), &address) != 1) return std::nullopt;
  return ntohl(address.s_addr);
}

std::string IpAddressText(IpAddress address) {
  const in_addr network{htonl(address)};
  char text[INET_ADDRSTRLEN];
  return inet_ntop(AF_INET, &network, text, sizeof text);
}

std::optional<IpAddress> ResolveHost(std::string_view asciiName, std::stop_token stop) {
  std::packaged_task lookUp([name = std::string(asciiName)] { return LookUp(name); });
  auto answer = lookUp.get_future();
  std::thread(std::move(lookUp)).detach();
  while (answer.wait_for(std::chrono::milliseconds(kStopCheckMs)) != std::future_status::ready)
    if (stop.stop_requested()) return std::nullopt;
  return answer.get();
}

Socket::Socket(Socket&& other) noexcept : fd_(std::exchange(other.fd_, -1)), dialogue_(other.dialogue_) {}

Socket& Socket::operator=(Socket&& other) noexcept {
  Close();
  fd_ = std::exchange(other.fd_, -1);
  dialogue_ = other.dialogue_;
  return *this;
}

void Socket::Close() {
  if (fd_ >= 0) close(std::exchange(fd_, -1));
  dialogue_ = false;
}

bool Socket::Open() {
  Close();
  fd_ = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  return fd_ >= 0;
}

Net Socket::WaitFor(short events, const NetWait& wait, std::int64_t since) const {
  for (pollfd watched{fd_, events, 0};;) {
    if (wait.stop.stop_requested()) return Net::Stopped;
    const std::int64_t left = wait.ms == NetWait::kForever ? kStopCheckMs : since + wait.ms - NowMs();
    const int ready = poll(&watched, 1, static_cast<int>(std::clamp<std::int64_t>(left, 0, kStopCheckMs)));
    if (ready > 0) return Net::Done;
    if (ready < 0 && errno != EINTR) return Net::Broken;
    if (left <= 0) return Net::TimedOut;
  }
}

Net Socket::BeginConnect(Endpoint peer) {
  const sockaddr_in address = ToHost(peer);
  const bool begun =
      Open() && (connect(fd_, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 ||
                 errno == EINPROGRESS);
  connectError_ = begun ? 0 : errno;
  if (!begun) Close();
  return begun ? Net::Done : Net::Broken;
}

Net Socket::Connect(Endpoint peer, const NetWait& wait) {
  if (wait.stop.stop_requested()) return Net::Stopped;
  if (const Net begun = BeginConnect(peer); begun != Net::Done) return begun;
  Net result = WaitFor(POLLOUT, wait, NowMs());
  socklen_t size = sizeof connectError_;
  if (result == Net::TimedOut) connectError_ = ETIMEDOUT;
  if (result == Net::Done &&
      (getsockopt(fd_, SOL_SOCKET, SO_ERROR, &connectError_, &size) != 0 || connectError_))
    result = Net::Broken;
  if (result != Net::Done) Close();
  return result;
}

std::string Socket::WhyNotConnected() const {
  return std::generic_category().message(connectError_);
}

Net Socket::Listen(Endpoint local) {
  if (!Open()) return Net::Broken;
  if (local.port) SwitchOn(fd_, SOL_SOCKET, SO_REUSEADDR);
  const sockaddr_in address = ToHost(local);
  if (bind(fd_, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 && listen(fd_, 1) == 0)
    return Net::Done;
  Close();
  return Net::Broken;
}

Net Socket::Accept(Socket& connection, const NetWait& wait) {
  connection.Close();
  for (const std::int64_t since = NowMs();;) {
    connection.fd_ = accept4(fd_, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (connection.IsOpen()) return Net::Done;
    if (!MustWait() && errno != ECONNABORTED) return Net::Broken;
    if (const Net result = WaitFor(POLLIN, wait, since); result != Net::Done) return result;
  }
}

Net Socket::Read(char* to, std::size_t most, std::size_t& done, const NetWait& wait) {
  done = 0;
  if (wait.stop.stop_requested()) return Net::Stopped;
  for (const std::int64_t since = NowMs();;) {
    const ssize_t count = recv(fd_, to, most, 0);
    if (count > 0) return done = count, Net::Done;
    if (count == 0) return Net::Closed;
    if (!MustWait()) return Net::Broken;
    if (wait.ms == 0) return Net::TimedOut;
    // A peer with Nagle's algorithm holds its next reply back until the last one is acknowledged.
    if (dialogue_) SwitchOn(fd_, IPPROTO_TCP, TCP_QUICKACK);
    if (const Net result = WaitFor(POLLIN, wait, since); result != Net::Done) return result;
  }
}

Net Socket::ReadExactly(std::size_t count, std::string& bytes, const NetWait& wait) {
  bytes.assign(count, '\0');
  for (std::size_t at = 0, done; at < count; at += done)
    if (const Net result = Read(bytes.data() + at, count - at, done, wait); result != Net::Done)
      return result;
  return Net::Done;
}

Net Socket::WriteRest(std::string_view& rest, const NetWait& wait) {
  for (const std::int64_t since = NowMs(); !rest.empty();) {
    if (wait.stop.stop_requested()) return Net::Stopped;
    const ssize_t count = send(fd_, rest.data(), rest.size(), MSG_NOSIGNAL);
    if (count >= 0)
      rest.remove_prefix(count);
    else if (!MustWait())
      return Net::Broken;
    else if (const Net result = WaitFor(POLLOUT, wait, since); result != Net::Done)
      return result;
  }
  return Net::Done;
}

Net Socket::WriteUrgent(std::string_view bytes) {
  return send(fd_, bytes.data(), bytes.size(), MSG_NOSIGNAL | MSG_OOB) == std::ssize(bytes) ? Net::Done
                                                                                            : Net::Broken;
}

Net Socket::WaitReadable(const NetWait& wait) const {
  return WaitFor(POLLIN, wait, NowMs());
}

bool Socket::ReadableNow() const {
  return WaitReadable({.ms = 0}) == Net::Done;
}

static Endpoint EndOf(int fd, decltype(getsockname)* ask) {
  sockaddr_in address{};
  socklen_t size = sizeof address;
  ask(fd, reinterpret_cast<sockaddr*>(&address), &size);
  return {ntohl(address.sin_addr.s_addr), ntohs(address.sin_port)};
}

Endpoint Socket::Local() const {
  return EndOf(fd_, getsockname);
}

Endpoint Socket::Peer() const {
  return EndOf(fd_, getpeername);
}

void Socket::KeepAlive() {
  SwitchOn(fd_, SOL_SOCKET, SO_KEEPALIVE);
}

void Socket::ForDialogue() {
  SwitchOn(fd_, IPPROTO_TCP, TCP_NODELAY);
  SwitchOn(fd_, SOL_SOCKET, SO_OOBINLINE);
  dialogue_ = true;
}
