// Bytes as text in 64 characters (RFC 2045), without line breaks.
#pragma once

#include <string>
#include <string_view>

std::string Base64Encode(std::string_view bytes);
