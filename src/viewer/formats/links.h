// Where the link of a page leads. The page may come from anybody: a link can show a file or open a web
// address, and nothing else.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "viewer/formats/html_text.h"

namespace viewer {

enum class LinkKind {
  Local,
  Web,     // an address for the browser or the mail program
  Refused  // any other scheme: it could start a program
};
LinkKind KindOfLink(std::string_view link);
std::string WebAddress(std::string_view link);  // without blanks, which no program takes

struct LinkTarget {
  std::string path, anchor;
  bool found = false;  // there is such a file
};
// For a local link in that page, as the page's bytes spell it. Looks at the disk.
LinkTarget ResolveLink(std::string_view link, const std::string& page);

// std::nullopt: the page has no anchor of this name.
std::optional<Position> FindAnchor(std::span<const Anchor> anchors, std::string_view name);

}  // namespace viewer
