#include "foundation/text/url_text.h"

#include <algorithm>

#include "foundation/text/short_text.h"
#include "platform/escapes.h"
#include "platform/unicode.h"

namespace {
// A name or an address, perhaps with a port; a query may follow.
bool CanBeHost(std::string_view text) {
  if (text.starts_with('[')) return true;
  if (const std::size_t query = text.find_first_of("?#"); text.find('.') < query)
    text = text.substr(0, query);
  const std::size_t colon = text.find(':');
  const std::string_view name = text.substr(0, colon);
  if (name.empty() || name.find_first_of(" !\"#$%&'()*+,;<=>?[\\]^`{|}~") != name.npos) return false;
  const std::size_t end = colon == text.npos ? colon : text.find_first_not_of("0123456789", colon + 1);
  return end == text.npos || text[end] == '?' || text[end] == '#';
}

// "user:password@host:port": from the scheme to the first "/" that is not part of the password. A "/" belongs
// to the password when no possible host stands before it.
std::string_view Authority(std::string_view url) {
  std::size_t scheme = url.find("://");
  if (scheme != url.npos && url.find('/') > scheme) url.remove_prefix(scheme + 3);
  const std::string_view plain = url.substr(0, url.find('/'));
  if (plain.find(':') == plain.npos || plain.find(":\\") == 1) return plain;  // no password, or a drive
  for (std::string_view authority = plain;;) {
    const std::size_t at = url.find('@', authority.size());
    if (at == url.npos || CanBeHost(authority.substr(authority.rfind('@') + 1))) return authority;
    authority = url.substr(0, url.find('/', at));
  }
}
}  // namespace

UrlParts SplitUrl(std::string_view url) {
  std::string_view authority = Authority(url);
  UrlParts parts;
  parts.path = std::string(authority.data() + authority.size(), url.data() + url.size());
  std::size_t at = authority.rfind('@');
  if (at == authority.npos) {
    parts.host = authority;
    return parts;
  }
  std::string_view login = authority.substr(0, at);
  std::size_t colon = std::min(login.find(':'), login.size());
  parts.host = authority.substr(at + 1);
  parts.user = login.substr(0, colon);
  parts.password = login.substr(std::min(colon + 1, login.size()));
  return parts;
}

bool HostIsDoubtful(std::string_view url) {
  const UrlParts parts = SplitUrl(url);
  return Authority(url).find(':') != url.npos && parts.host.find_first_of(".:") == url.npos &&
         parts.path.find('@') != url.npos;
}

bool StripUrlPassword(std::string& url) {
  std::string_view authority = Authority(url);
  std::size_t at = authority.rfind('@'), colon = authority.find(':');
  if (at == authority.npos || colon > at) return false;
  const std::size_t start = authority.data() - url.data(), last = url.rfind('@') - start;
  const bool doubtful = HostIsDoubtful(url);  // then neither password is shown
  url.replace(start + colon, (doubtful ? last : at) - colon, doubtful ? "@..." : "");
  return true;
}

std::string UnescapeUrlBytes(std::string_view text) {
  std::string bytes;
  for (std::size_t end; (end = text.find("%%")) != text.npos; text.remove_prefix(end + 2))
    bytes += Unescaped(text.substr(0, end), "%", 2, 16) + '%';
  bytes += Unescaped(text, "%", 2, 16);
  return ReplaceChar(bytes, '\0', "%00");
}

std::string DecodePercentEscapes(std::string_view text) {
  const std::string bytes = UnescapeUrlBytes(text);
  if (IsUtf8(bytes)) return bytes;
  std::string result;
  for (std::size_t at = 0; at < bytes.size();) {
    const std::size_t start = at;
    const char32_t c = NextCharacter(bytes, at);
    const std::string_view character = std::string_view(bytes).substr(start, at - start);
    result += c >= 0xDC80 && c <= 0xDCFF ? TextFromFile(character) : std::string(character);
  }
  return result;
}
