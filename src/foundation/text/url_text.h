// Reading URLs: their parts, their escapes, and how to show one that holds a password.
#pragma once

#include <string>
#include <string_view>

struct UrlParts {
  std::string user, password, host, path;  // host with its port; path from its first "/" on
};
UrlParts SplitUrl(std::string_view url);
// In "me:p@ss/w@host" SplitUrl takes "ss" for the host, but it may be a piece of the password.
bool HostIsDoubtful(std::string_view url);
// Keeps the user name and takes ":password" away. False when there was none.
bool StripUrlPassword(std::string& url);

// "%41" becomes "A" and "%%" becomes "%". "%00" stays as written, since no name holds a zero byte.
std::string UnescapeUrlBytes(std::string_view text);
// The same as UTF-8: single bytes that form none are read in the code page of the user's language.
std::string DecodePercentEscapes(std::string_view text);
