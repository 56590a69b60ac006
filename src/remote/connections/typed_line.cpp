#include "remote/connections/typed_line.h"

#include <algorithm>

#include "foundation/text/short_text.h"
#include "platform/ascii.h"

namespace remote {
namespace {

constexpr std::string_view kQuote = "QUOTE ";

constexpr struct {
  std::string_view typed, meant;
} kAliases[] = {
    {"CD ", "CWD "},    {"MD ", "MKD "},        {"MKDIR ", "MKD "},      {"RD ", "RMD "},
    {"RMDIR ", "RMD "}, {"DEL ", "DELE "},      {"DELETE ", "DELE "},    {"RETR ", "GET "},
    {"STOR ", "PUT "},  {"SEND ", "PUT "},      {"EXIT", "QUIT"},        {"BYE", "QUIT"},
    {"CLOSE", "QUIT"},  {"REMOTEHELP", "HELP"}, {"CHMOD", "SITE chmod"}, {"CHOWN", "SITE chown"},
};

std::string_view WithoutLeadingBlanks(std::string_view text) {
  return text.substr(std::min(text.find_first_not_of(' '), text.size()));
}

// The first name stands in quotes or ends at a blank; the rest is the second.
TypedLine WithTwoNames(TypedLine::What what, std::string_view text) {
  text = WithoutLeadingBlanks(text);
  const bool quoted = text.starts_with('"');
  text.remove_prefix(quoted);
  const std::size_t end = std::min(text.find(quoted ? '"' : ' '), text.size());
  if (end == 0) return {};
  const std::string_view rest = WithoutLeadingBlanks(text.substr(std::min(end + 1, text.size())));
  return {what, std::string(text.substr(0, end)), ReplaceChar(rest, '"', "")};
}

}  // namespace

TypedLine ReadTypedLine(std::string_view typed) {
  std::string line(TrimRightSpaces(WithoutLeadingBlanks(typed)));
  if (StartsWithNoCase(line, kQuote)) return {TypedLine::Send, line.substr(kQuote.size())};
  const auto alias =
      std::ranges::find_if(kAliases, [&](const auto& each) { return StartsWithNoCase(line, each.typed); });
  if (alias != std::end(kAliases)) line.replace(0, alias->typed.size(), alias->meant);

  if (line.empty() || SameNoCase(line, "GET") || SameNoCase(line, "PUT")) return {};
  if (SameNoCase(line, "QUIT")) return {TypedLine::Quit};
  if (SameNoCase(line, "PASS")) return {TypedLine::AskPassword};
  const std::string_view rest = std::string_view(line).substr(std::min<std::size_t>(4, line.size()));
  if (StartsWithNoCase(line, "CWD "))
    return {TypedLine::ChangeFolder, RemoveQuotes(WithoutLeadingBlanks(rest))};
  if (StartsWithNoCase(line, "GET ")) return WithTwoNames(TypedLine::Get, rest);
  if (StartsWithNoCase(line, "PUT ")) return WithTwoNames(TypedLine::Put, rest);
  if (StartsWithNoCase(line, "DELE "))
    return {TypedLine::Delete, std::string(WithoutLeadingBlanks(rest.substr(1)))};
  return {TypedLine::Send, line};
}

bool HoldsSecret(std::string_view line) {
  line = WithoutLeadingBlanks(line);
  if (StartsWithNoCase(line, kQuote)) line = WithoutLeadingBlanks(line.substr(kQuote.size()));
  return StartsWithNoCase(line, "PASS ") || StartsWithNoCase(line, "ACCT ");
}

}  // namespace remote
