// The words of a typed command line. A word in quotes ends with them, and means just what it says.
#pragma once

#include <string>
#include <string_view>

// Where the quoted text that begins here ends, behind its closing quote; 0 for no quote or an open one.
std::size_t QuotedLength(std::string_view text);

struct Words {
  std::string_view first, rest;
};
Words SplitLine(std::string_view line);
std::string Unquoted(std::string_view word);

// "dir", "type" and the like: no programs, but words that the interpreter understands.
bool IsInterpreterWord(std::string_view word);
