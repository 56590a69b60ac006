// Writes bytes into URLs. Reading them is UnescapeUrlBytes (foundation/text/url_text.h).
#pragma once

#include <string>
#include <string_view>

namespace remote {

std::string EscapeUrlPart(std::string_view bytes);    // a user name or password: all but letters and digits
std::string EscapeProxyPath(std::string_view bytes);  // "/" stays, and "%" becomes "%%" as proxies read it

}  // namespace remote
