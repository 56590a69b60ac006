#include "remote/http/url_escapes.h"

#include <cstdint>

#include "foundation/text/number_text.h"
#include "platform/ascii.h"

namespace remote {
namespace {

std::string Escaped(std::string_view bytes, std::string_view kept) {
  std::string text;
  for (const char c : bytes) {
    const bool plain = IsDigit(c) || IsLetter(c) || kept.find(c) != kept.npos;
    text += plain ? std::string(c == '%' ? 2 : 1, c) : "%" + IntToHex(std::uint8_t(c), 2);
  }
  return text;
}

}  // namespace

std::string EscapeUrlPart(std::string_view bytes) {
  return Escaped(bytes, "-._~");
}

std::string EscapeProxyPath(std::string_view bytes) {
  std::string path = Escaped(bytes, "-._~/%!$&'()*+,=:@");
  // The proxy sends each part by itself, and servers take "~" for the home directory: make it "./~".
  for (std::size_t at = 0; (at = path.find("/~", at)) != path.npos;) path.insert(++at, ".%2F");
  return path;
}

}  // namespace remote
