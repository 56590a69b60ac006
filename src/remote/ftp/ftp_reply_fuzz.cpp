// The replies that are read must not depend on how the bytes were cut. The first byte is the size of a piece.
#include <cstdint>
#include <vector>

#include "remote/ftp/reply_reader.h"

namespace {

std::vector<std::string> Replies(std::string_view bytes, std::size_t piece) {
  remote::ReplyReader reader;
  std::vector<std::string> lines;
  for (std::size_t at = 0; at < bytes.size(); at += piece) {
    reader.Add(bytes.substr(at, piece));
    while (const remote::Reply reply = reader.Next([](std::string_view) {})) lines.push_back(reply.line);
  }
  return lines;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace remote;
  if (size == 0) return 0;
  const std::string_view bytes(reinterpret_cast<const char*>(data) + 1, size - 1);
  const std::vector<std::string> lines = Replies(bytes, size);
  if (lines != Replies(bytes, data[0] + 1)) __builtin_trap();
  for (const std::string& line : lines) {
    if (const auto port = ParsePasvReply(line); port && ParsePasvReply(PortArgument(*port)) != port)
      __builtin_trap();
    ReplyByteCount(line);
    ParseSizeReply(line);
    ParsePwdReply(line, data[0] & 1);
    ParseCwdReply(line);
  }
  return 0;
}
