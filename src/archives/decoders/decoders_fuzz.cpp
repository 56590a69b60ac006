// The first byte chooses the decoder, the next two the size. What zlib inflates must come out the same here.
#include <zlib.h>

#include <cstdlib>

#include "archives/bytes.h"
#include "archives/decoders/decoders.h"

using namespace archives;

namespace {

constexpr std::size_t kMost = 1 << 20;

void CompareWithZlib(std::string_view packed, Result result, std::string_view ours) {
  static std::string theirs(kMost, '\0');
  z_stream stream{};
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
  stream.avail_in = packed.size();
  stream.next_out = reinterpret_cast<Bytef*>(theirs.data());
  stream.avail_out = kMost;
  inflateInit2(&stream, -MAX_WBITS);
  const bool complete = inflate(&stream, Z_FINISH) == Z_STREAM_END;
  if (complete && (result != Result::Ok || ours != Slice(theirs, 0, stream.total_out))) std::abort();
  inflateEnd(&stream);
}

Result Decode(unsigned which, Input& input, Sink& sink, std::int64_t size) {
  if (which < 2) return Inflate(input, sink, which);
  if (which < 6) return Unreduce(input, sink, size, which - 1);
  if (which < 10) return Explode(input, sink, size, which & 1, which & 2);
  if (which < 12) return DecodeStaticLzh(input, sink, size, which & 1 ? LzhKind::Arj : LzhKind::Lha);
  constexpr decltype(&Unshrink) kOthers[] = {Unshrink, DecodeArjFastest, DecodeLh1, DecodeLz5};
  return kOthers[which - 12](input, sink, size);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const std::string_view bytes(reinterpret_cast<const char*>(data), size), packed = Slice(bytes, 3);
  std::string_view rest = packed;
  const auto read = [&](char* to, std::size_t count, std::size_t& done) {
    rest.remove_prefix(done = rest.copy(to, count));
    return Result::Ok;
  };
  StringSink sink(kMost);
  Input input(read, packed.size(), sink);
  const unsigned which = U8(bytes, 0) % 16;
  const Result result = Decode(which, input, sink, U16(bytes, 1) * 7);
  if (which == 0) CompareWithZlib(packed, result, sink.text);
  return 0;
}
