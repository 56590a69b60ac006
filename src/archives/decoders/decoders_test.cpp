#include "archives/decoders/decoders.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <random>

#include "archives/unpack/test_support.h"

namespace archives {
namespace {

using Decoder = std::function<Result(Input&, Sink&)>;

Result Decoded(std::string_view packed, const Decoder& decode, std::string& text) {
  StringSink sink(64 << 20);
  const auto read = [&](char* to, std::size_t count, std::size_t& done) {
    packed.remove_prefix(done = packed.copy(to, count));
    return Result::Ok;
  };
  Input input(read, packed.size(), sink);
  const Result result = decode(input, sink);
  text = sink.text;
  return result;
}

const Decoder kInflate = [](Input& input, Sink& sink) { return Inflate(input, sink); };

TEST(Decoders, KnownData) {
  std::string ab;
  for (int i = 0; i < 56; ++i) ab += "ab";
  const struct {
    std::string packed, text;
    Decoder decode;
  } cases[] = {
      {FromHex("61020a04"), "aaaaaa", [](Input& i, Sink& s) { return Unshrink(i, s, 6); }},
      {FromHex("03f5f5f5f503f5f5f5f5c38a09fe5df00323"), ab,
       [](Input& i, Sink& s) { return Explode(i, s, 112, false, false); }},
      {std::string(192, '\0') + "hello", "hello", [](Input& i, Sink& s) { return Unreduce(i, s, 5, 1); }},
      {FromHex("000d07"), std::string(10, '\1'), [](Input& i, Sink& s) { return DecodeLz5(i, s, 10); }},
      // A stored "b" and 40,000 "a", then 1,003 bytes from 40,001 back: length code 285, distance code 30.
      {FromHex("00419cbe63") + "b" + std::string(40000, 'a') + FromHex("1b451f78401c00"),
       "b" + std::string(40000, 'a') + "b" + std::string(1002, 'a'),
       [](Input& i, Sink& s) { return Inflate(i, s, true); }},
  };
  for (const auto& c : cases) {
    std::string text;
    EXPECT_EQ(Decoded(c.packed, c.decode, text), Result::Ok) << c.text.size();
    EXPECT_TRUE(text == c.text) << c.text.size();
  }
}

TEST(Decoders, InflatesAllKindsOfBlocksAndNoticesEveryCut) {
  std::mt19937 random(1);
  std::string plain = "x", text;
  while (plain.size() < 1500000) {
    const std::size_t distance = 1 + random() % std::min<std::size_t>(plain.size(), 1 << random() % 16);
    for (int n = random() % (1 << random() % 9); n > 0; --n) plain += plain[plain.size() - distance];
    for (int n = random() % 12; n > 0; --n) plain += static_cast<char>(random() % (1 << random() % 9));
  }
  for (const auto& [level, strategy] : {std::pair(0, 0), {1, 0}, {9, 0}, {6, Z_FIXED}, {6, Z_HUFFMAN_ONLY}}) {
    std::string packed(plain.size() * 2, '\0');
    z_stream stream{.next_in = reinterpret_cast<Bytef*>(plain.data()),
                    .avail_in = static_cast<uInt>(plain.size()),
                    .next_out = reinterpret_cast<Bytef*>(packed.data()),
                    .avail_out = static_cast<uInt>(packed.size())};
    deflateInit2(&stream, level, Z_DEFLATED, -MAX_WBITS, 9, strategy);
    deflate(&stream, Z_FINISH);
    packed.resize(stream.total_out);
    deflateEnd(&stream);
    EXPECT_EQ(Decoded(packed, kInflate, text), Result::Ok);
    EXPECT_TRUE(text == plain) << level << " " << strategy;
    for (const std::size_t left : {std::size_t(0), packed.size() / 2, packed.size() - 1})
      EXPECT_EQ(Decoded(packed.substr(0, left), kInflate, text), Result::CannotRead) << left;
  }
}

TEST(Decoders, DoNotDecodeZerosForEver) {
  std::string text;
  for (const auto decode : {DecodeArjFastest, DecodeLh1, DecodeLz5, Unshrink})
    EXPECT_EQ(Decoded(
                  "a", [&](Input& i, Sink& s) { return decode(i, s, 0xFFFFFFFF); }, text),
              Result::Damaged);
}

}  // namespace
}  // namespace archives
