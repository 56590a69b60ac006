// Bytes in URLs.
#pragma once

#include <string>
#include <string_view>

namespace remote {

std::string EscapeUrlPart(std::string_view bytes);    // a user name or password: all but letters and digits
std::string EscapeProxyPath(std::string_view bytes);  // "/" stays, and "%" becomes "%%" as proxies read it
std::string UnescapeUrlBytes(std::string_view text);  // %41 and %%; the bytes stay as they come

}  // namespace remote
