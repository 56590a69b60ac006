#include "foundation/text/url_text.h"

#include <algorithm>

namespace {
// Where user, password and host stand: behind the scheme, before the first "/".
std::string_view Authority(std::string_view url) {
  std::size_t scheme = url.find("://");
  if (scheme != url.npos && url.find('/') > scheme) url.remove_prefix(scheme + 3);
  return url.substr(0, url.find('/'));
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
