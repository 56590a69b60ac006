// Status and body must not depend on how the bytes were cut. The first byte is the size of a piece.
#include <cstdint>

#include "remote/http/http_answer.h"

namespace {

std::string Read(std::string_view bytes, std::size_t piece) {
  remote::HttpAnswerReader reader;
  for (std::size_t at = 0; at < bytes.size(); at += piece) reader.Add(bytes.substr(at, piece));
  if (reader.Now() != remote::HttpAnswerReader::State::Complete) return "";
  std::string read = std::to_string(reader.Header().status) + reader.Header().location;
  remote::ChunkDecoder chunks;
  for (std::size_t at = 0; at < reader.Rest().size(); at += piece)
    for (auto rest = std::string_view(reader.Rest()).substr(at, piece); !rest.empty();)
      read += chunks.Next(rest);
  return read + (chunks.Complete() ? "." : "");
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  const std::string_view bytes(reinterpret_cast<const char*>(data) + 1, size - 1);
  if (Read(bytes, size) != Read(bytes, data[0] + 1)) __builtin_trap();
  return 0;
}
