// The pages that HTTP proxies make of an FTP directory. Names and directories are the server's bytes.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "remote/listing/list_entry.h"

namespace remote {

bool IsProxyErrorPage(std::string_view page);  // it links to nothing on the server
std::string HtmlToPlainText(std::string_view page);

struct HtmlIndexLine {
  std::string name;  // "": no entry
  std::string text;  // without links and tags
  bool folder = false, link = false;
  std::string ForTemplates() const { return text + " " + name; }
};
HtmlIndexLine ParseHtmlIndexLine(std::string_view line, std::string_view directory);
std::vector<HtmlIndexLine> HtmlIndexLines(std::string_view page,
                                          std::string_view directory);  // those with a name

void ParseHtmlListing(std::string_view page, std::string_view directory,
                      const std::vector<std::string>& templates, const TDosTimeRec& today,
                      std::vector<ListEntry>& entries);

}  // namespace remote
