#include "remote/listing/html_index.h"

#include <algorithm>

#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text/url_text.h"
#include "platform/ascii.h"
#include "platform/files/entry.h"
#include "remote/listing/list_fields.h"
#include "remote/listing/list_parsers.h"
#include "remote/listing/list_templates.h"

namespace remote {
namespace {

constexpr auto npos = std::string_view::npos;
constexpr std::string_view kAnchor = "a href=\"";

// From behind `opening` to the next double quote.
std::string_view ValueOf(std::string_view lower, std::string_view opening) {
  const std::size_t at = lower.find(opening);
  if (at == npos) return {};
  lower.remove_prefix(at + opening.size());
  return lower.substr(0, lower.find('"'));
}

// The tag that `html` begins with, up to its ">".
std::string_view TagAt(std::string_view html) {
  bool quoted = false;
  for (std::size_t at = 0; at < html.size(); ++at) {
    quoted ^= html[at] == '"';
    if (html[at] == '>' && !quoted) return html.substr(0, at + 1);
  }
  return html;
}

std::string NameOfTag(std::string_view tag) {
  return LowerAscii(tag.substr(1, tag.find_first_of(" \t\r\n>") - 1));
}

// One line for each paragraph, heading, table row and line of preformatted text.
std::string HtmlToListingLines(std::string_view page) {
  std::string lines;
  int preformatted = 0;
  for (std::string_view piece; !page.empty(); page.remove_prefix(piece.size())) {
    const bool isTag = page[0] == '<';
    piece = isTag ? TagAt(page) : page.substr(0, page.find('<'));
    const std::string name = isTag ? NameOfTag(piece) : "";
    const bool heading = name.size() == 2 && name[0] == 'h' && IsDigit(name[1]);
    if (heading || name == "p" || name == "br" || name == "br/" || name == "tr" || name == "li")
      lines += '\n';
    if (name == "pre" || name == "tt") ++preformatted;
    if ((name == "/pre" || name == "/tt") && preformatted) --preformatted;
    for (const char c : piece) {
      if (c && ((c != '\r' && c != '\n') || (preformatted && !isTag)))
        lines += c;
      else if (!lines.ends_with(' '))
        lines += ' ';
    }
    if (name == "/tr") lines += '\n';
  }
  return lines;
}

void ReplaceAll(std::string& text, std::string_view from, std::string_view to) {
  std::string replaced;
  std::string_view rest = text;
  for (std::size_t at; (at = rest.find(from)) != npos; rest.remove_prefix(at + from.size()))
    replaced.append(rest.substr(0, at)).append(to);
  text = replaced.append(rest);
}

// Anchors go with their text; other tags become blanks.
void TakeText(std::string_view html, HtmlIndexLine& line) {
  bool inAnchor = false;
  int anchors = 0;
  for (std::string_view piece, before; !html.empty(); html.remove_prefix(piece.size()), before = piece) {
    const bool isTag = html[0] == '<';
    piece = isTag ? TagAt(html) : html.substr(0, html.find('<'));
    const std::string name = isTag ? NameOfTag(piece) : "";
    if (!inAnchor) line.text += isTag ? " " : piece;
    if (name == "/a" && ++anchors <= 2 && before.ends_with('/')) line.folder = true;
    if (name == "a" || name == "/a") inAnchor = name == "a";
  }
  for (const std::string_view filler : {"&nbsp;", "&NBSP;", "[", "]"}) ReplaceAll(line.text, filler, " ");
  ReplaceAll(line.text, ". .", "   ");
  ReplaceAll(line.text, " . ", "   ");
}

// The name that a link's target gives; "" for what lies elsewhere or above.
std::string LinkedName(std::string target, std::string_view directory) {
  ReplaceAll(target, "&amp;", "&");
  ReplaceAll(target, "/.%2F~", "/~");  // as EscapeProxyPath has asked for it
  std::string_view path = target;
  if (StartsWithNoCase(path, "ftp://")) path.remove_prefix(std::min(path.find('/', 6), path.size()));
  if (Contains(path, "://") || StartsWithNoCase(path, "mailto:") || path.starts_with('?')) return "";
  path = path.substr(0, path.rfind(";type="));
  if (path.starts_with('/') && AddSlash(directory).starts_with(AddSlash(UnescapeUrlBytes(path)))) return "";
  if (path.ends_with('/')) path.remove_suffix(1);
  const std::string name = UnescapeUrlBytes(StrAfterLast(path, '/'));
  return IsDotDir(name) || Contains(name, "/") ? "" : name;
}

// "1.5M", "900 KB"
std::optional<std::uint64_t> SizeWithUnit(std::string_view upper) {
  for (std::size_t at = 1; at < upper.size(); ++at) {
    if (!IsOneOf(upper[at], "KM") || (at + 1 < upper.size() && !IsOneOf(upper[at + 1], " B"))) continue;
    const std::string_view before = upper.substr(0, at - (upper[at - 1] == ' '));
    const auto number = ToFraction(before.substr(before.find_last_not_of("0123456789.") + 1));
    if (number && *number < 8e12)
      return static_cast<std::uint64_t>(*number * (upper[at] == 'K' ? 1 << 10 : 1 << 20));
  }
  return std::nullopt;
}

ListEntry ParseHtmlSizeDateLine(std::string_view upper, const TDosTimeRec& today) {
  ListEntry entry;
  ParseUnixDateSize(upper, today, entry);
  entry.size = SizeWithUnit(upper).value_or(kUnknownSize);
  entry.attr =
      (Contains(upper, "DIRECTORY") ? attr::kFolder : 0) | (Contains(upper, "LINK") ? kRemoteLink : 0);
  return entry;
}

ListEntry EntryOf(const HtmlIndexLine& line, const TDosTimeRec& today) {
  ServerType type = ServerType::Automatic;
  ListEntry entry =
      ParseFtpListLine(std::string(Trimmed(line.text)) + " x", type, today);  // the name is known
  const ListEntry words = ParseHtmlSizeDateLine(ListLine(line.text).Upper(), today);
  entry.name = line.name;
  if (!HasDate(entry.time)) entry.time = words.time;
  if (words.size != kUnknownSize && (entry.size == kUnknownSize || entry.size < words.size))
    entry.size = words.size;
  if (entry.IsLink()) entry.attr = kRemoteLink;
  entry.attr |= words.attr;
  return entry;
}

}  // namespace

bool IsProxyErrorPage(std::string_view page) {
  const std::string lower = LowerAscii(page.substr(0, 8191));
  for (std::size_t at = 0; (at = lower.find(kAnchor, at)) != npos;)
    if (!std::string_view(lower).substr(at += kAnchor.size()).starts_with("http://")) return false;
  return true;
}

std::string HtmlToPlainText(std::string_view page) {
  const std::string lower = LowerAscii(page);
  page.remove_prefix(Contains(lower, "<body>")    ? lower.find("<body>")
                     : Contains(lower, "</head>") ? lower.find("</head>")
                                                  : 0);
  std::string text;
  for (std::string_view piece; !page.empty(); page.remove_prefix(piece.size())) {
    piece = page[0] == '<' ? TagAt(page) : page.substr(0, page.find('<'));
    text += piece[0] != '<' ? ReplaceChar(piece, '\r', "") : SameNoCase(piece, "<p>") ? " " : "";
  }
  return std::string(Trimmed(text));
}

HtmlIndexLine ParseHtmlIndexLine(std::string_view html, std::string_view directory) {
  const std::string lower = LowerAscii(html);
  const std::size_t anchor = lower.starts_with("href=\"") ? 0 : lower.find(kAnchor);
  const std::size_t from = anchor == npos ? npos : lower.find('"', anchor) + 1, to = lower.find('"', from);
  if (to == npos) return {};
  const std::string_view target = html.substr(from, to - from), icon = ValueOf(lower, "alt=\"");
  HtmlIndexLine line{.name = LinkedName(std::string(target), directory), .link = Contains(icon, "link")};
  line.folder = target.ends_with('/') || Contains(icon, "dir") ||
                (Contains(lower, "<img") && Contains(StrAfterLast(ValueOf(lower, "src=\""), '/'), "dir"));
  TakeText(anchor == 0 ? "<a " + std::string(html) : std::string(html), line);
  return line;
}

std::vector<HtmlIndexLine> HtmlIndexLines(std::string_view page, std::string_view directory) {
  const std::string text = HtmlToListingLines(page);
  std::vector<HtmlIndexLine> lines;
  for (const std::string_view html : ListingLines(text))
    if (HtmlIndexLine line = ParseHtmlIndexLine(html, directory); !line.name.empty())
      lines.push_back(std::move(line));
  return lines;
}

void ParseHtmlListing(std::string_view page, std::string_view directory,
                      const std::vector<std::string>& templates, const TDosTimeRec& today,
                      std::vector<ListEntry>& entries) {
  for (const HtmlIndexLine& line : HtmlIndexLines(page, directory)) {
    ListEntry entry;
    if (templates.empty())
      entry = EntryOf(line, today);
    else if (TemplateFit fit = BestTemplateFit(line.ForTemplates(), "", templates, today); fit.Fits())
      entry = std::move(fit.entry), entry.name = line.name;
    if (line.link) entry.attr |= kRemoteLink;
    if (line.folder || (entry.IsLink() && !Contains(entry.name, "."))) entry.attr |= attr::kFolder;
    if (entry.IsFolder()) entry.size = 0;
    entries.push_back(std::move(entry));
  }
}

}  // namespace remote
