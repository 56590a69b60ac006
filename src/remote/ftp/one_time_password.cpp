#include "remote/ftp/one_time_password.h"

#include <algorithm>

#include "foundation/files/checksums.h"
#include "foundation/text/number_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/unicode.h"

namespace remote {
namespace {

template <class Digest>
std::string Folded(std::string_view bytes) {
  Digest digest;
  digest.Update(bytes);
  std::string sum = digest.Final();
  for (std::size_t i = 8; i < sum.size(); ++i) sum[i % 8] ^= sum[i];
  sum.resize(8);
  if constexpr (std::is_same_v<Digest, Sha1>) {  // its two words go low byte first
    std::reverse(sum.begin(), sum.begin() + 4);
    std::reverse(sum.begin() + 4, sum.end());
  }
  return sum;
}

}  // namespace

std::string_view FindOtpChallenge(std::string_view reply) {
  return reply.substr(std::min({reply.find("otp-md"), reply.find("otp-sha"), reply.size()}));
}

std::string OtpResponse(std::string_view challenge, std::string_view secret, std::stop_token stop) {
  std::vector<std::string_view> words = Split(challenge, ' ');
  std::erase(words, "");
  const auto count = words.size() > 2 ? ParseInteger(words[1]) : std::nullopt;
  if (!count) return std::string(secret);
  const auto step = words[0] == "otp-md4" ? Folded<Md4> : words[0] == "otp-md5" ? Folded<Md5> : Folded<Sha1>;
  std::string key = step(LowerAscii(words[2]).append(secret));
  for (int i = 0; i < *count && !stop.stop_requested(); ++i) key = step(key);
  return Upper(HexDigits(key));
}

}  // namespace remote
