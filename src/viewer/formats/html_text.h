// Turns a page of HTML into plain text, in one pass and for any length: tags become line breaks, bullets and
// brackets. Links and anchors are noted by their positions in that text.
#pragma once

#include <optional>
#include <span>
#include <stop_token>
#include <string>
#include <vector>

#include "viewer/contents.h"
#include "viewer/text_format.h"

namespace viewer {

struct Link {
  std::string target;
  Range text;
};
struct Anchor {
  std::string name;
  Position at;
};

struct HtmlText {
  Source text;              // in the encoding of the page
  std::vector<Link> links;  // in the order of the text
  std::vector<Anchor> anchors;
};

struct HtmlOptions {
  int codePage = AnsiCodePage();
  bool braces = true;  // around links
};

// std::nullopt: it was stopped, or reading or writing failed.
std::optional<HtmlText> HtmlToText(const Source& page, const HtmlOptions& options, std::stop_token stop = {});

// Null: there is no link at this position of the text.
const Link* LinkAtOffset(std::span<const Link> links, Position at);

}  // namespace viewer
