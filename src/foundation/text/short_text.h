// Small operations on texts: splitting, replacing, quotes and escapes.
#pragma once

#include <string>
#include <string_view>
#include <vector>

std::vector<std::string_view> Split(std::string_view text, char separator);  // empty pieces too; "" is one
std::string_view StrAfterLast(std::string_view text, char c);  // all of the text when there is none
std::string ReplaceChar(std::string_view text, char from, std::string_view to);
std::string_view TrimRightSpaces(std::string_view text);  // never the first character

std::string AddQuotes(std::string_view text);           // always
std::string RemoveQuotes(std::string_view text);        // a first quote and the next one
std::string RemoveAmpersand(std::string_view caption);  // the mark of an access letter
std::string UnescapeText(std::string_view text);        // \\, \n (which becomes CR LF) and \t
bool IsBinaryBuf(std::string_view bytes);               // a byte below 7 occurs
