#include "foundation/text/url_text.h"

#include <algorithm>

namespace {
// "me:pa", which no host with its port can be.
bool IsCutLogin(std::string_view text) {
  const std::size_t colon = text.find(':');
  if (colon == text.npos || text.find_first_of("@[\\") != text.npos) return false;
  const std::size_t end = text.find_first_not_of("0123456789", colon + 1);
  return end != text.npos && text[end] != '?' && text[end] != '#';
}

// Where user, password and host stand: behind the scheme, before the first "/" that is not the password's.
std::string_view Authority(std::string_view url) {
  std::size_t scheme = url.find("://");
  if (scheme != url.npos && url.find('/') > scheme) url.remove_prefix(scheme + 3);
  const std::string_view plain = url.substr(0, url.find('/'));
  const std::size_t at = url.find('@');
  return at != url.npos && IsCutLogin(plain) ? url.substr(0, url.find('/', at)) : plain;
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

bool StripUrlPassword(std::string& url) {
  std::string_view authority = Authority(url);
  std::size_t at = authority.rfind('@'), colon = authority.find(':');
  if (at == authority.npos || colon > at) return false;
  url.erase(authority.data() - url.data() + colon, at - colon);
  return true;
}
