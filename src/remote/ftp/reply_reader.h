// Reads FTP replies from bytes in pieces of any size, and what some of them say.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "platform/socket.h"

namespace remote {

struct Reply {
  int code = 0;      // 0: none has come
  std::string line;  // its last one
  explicit operator bool() const { return code != 0; }
  int Class() const { return code / 100; }
  bool Preliminary() const { return Class() == 1; }
  bool Positive() const { return Class() == 2; }
  bool WantsMore() const { return Class() == 3; }
  bool Permanent() const { return Class() == 5; }
  bool UnknownCommand() const { return code >= 500 && code <= 502; }
};
constexpr int kCommandOk = 200;

class ReplyReader {
 public:
  void Add(std::string_view bytes);
  // The next complete reply, or none. `seen` gets each line once.
  Reply Next(const std::function<void(std::string_view line)>& seen);
  bool Overflown() const;  // a line of more than 64 KB

 private:
  int CodeThatEnds(std::string_view line);
  std::string buffer_;
  std::size_t at_ = 0;
  int open_ = 0;  // the code of a reply of several lines that has begun
};

std::optional<Endpoint> ParsePasvReply(std::string_view line);
std::string PortArgument(Endpoint endpoint);
std::uint64_t ReplyByteCount(std::string_view line);  // "(12345 bytes)"; 0 without
std::optional<std::uint64_t> ParseSizeReply(std::string_view line);
bool TellsOfMissingEntries(std::string_view line);  // at the end of a listing
// "type=dir;perm=adfrw; name": a folder with the permissions of a file is a link that is shown as its folder.
bool FactsTellOfLink(std::string_view line);
std::string FactOf(std::string_view line, std::string_view fact);  // "" without
std::string ParsePwdReply(std::string_view line, bool vms);
// A name with quotes, from a server that does not double them: all up to the last quote of the line. "" when
// the line has no more than two.
std::string ParsePlainQuotes(std::string_view line);
std::string ParseCwdReply(std::string_view line);  // "" unless it names the directory beyond doubt

}  // namespace remote
