// TCP over IPv4. Every call that can block takes a stop token and a time limit, and tells how it ended.
//
//   Socket line;
//   const NetWait wait{.stop = stop, .ms = 20'000};
//   if (line.Connect({*ResolveHost("example.org", stop), 80}, wait) == Net::Done) ...
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>

using IpAddress = std::uint32_t;  // 0x7F000001 is 127.0.0.1
std::optional<IpAddress> ParseIpAddress(std::string_view dotted);
std::string IpAddressText(IpAddress address);
// Nothing for an unknown name and after a stop; a look-up that hangs is left behind in its own thread.
std::optional<IpAddress> ResolveHost(std::string_view asciiName, std::stop_token stop);

struct Endpoint {
  IpAddress address = 0;
  std::uint16_t port = 0;
  bool operator==(const Endpoint&) const = default;
};

// Closed: the peer has ended the connection in order. Broken: any other error.
enum class Net { Done, Closed, TimedOut, Stopped, Broken };

struct NetWait {
  static constexpr int kForever = -1;
  std::stop_token stop = {};
  int ms = kForever;  // by NowMs; 0 does only what needs no waiting
};

class Socket {
 public:
  Socket() = default;
  Socket(Socket&& other) noexcept;
  Socket& operator=(Socket&& other) noexcept;
  ~Socket() { Close(); }

  [[nodiscard]] Net Connect(Endpoint peer, const NetWait& wait);
  std::string WhyNotConnected() const;  // after Connect, in the system's words
  // Does not wait. The next call that reads or writes does, and fails where the peer is not reached.
  [[nodiscard]] Net BeginConnect(Endpoint peer);
  [[nodiscard]] Net Listen(Endpoint local);  // port 0: any free one
  [[nodiscard]] Net Accept(Socket& connection, const NetWait& wait);
  bool IsOpen() const { return fd_ >= 0; }
  void Close();  // never waits; the system still sends what was written

  // What has come, at least one byte. Closed: the peer has sent everything.
  [[nodiscard]] Net Read(char* to, std::size_t most, std::size_t& done, const NetWait& wait);
  [[nodiscard]] Net ReadExactly(std::size_t count, std::string& bytes, const NetWait& wait);
  [[nodiscard]] Net Write(std::string_view bytes, const NetWait& wait) { return WriteRest(bytes, wait); }
  [[nodiscard]] Net WriteRest(std::string_view& rest, const NetWait& wait);  // leaves what is not sent yet
  [[nodiscard]] Net WriteUrgent(std::string_view bytes);
  [[nodiscard]] Net WaitReadable(const NetWait& wait) const;
  bool ReadableNow() const;  // also at the end of the data and after an error

  Endpoint Local() const;
  Endpoint Peer() const;
  void KeepAlive();
  // For connections that carry commands and replies: sends short messages at once (TCP_NODELAY), acknowledges
  // at once (TCP_QUICKACK), and reads urgent data among the rest (SO_OOBINLINE).
  void ForDialogue();

 private:
  bool Open();
  Net WaitFor(short events, const NetWait& wait, std::int64_t since) const;
  int fd_ = -1, connectError_ = 0;
  bool dialogue_ = false;
};
