// Listings of every kind. The first byte chooses the server type, the first line also serves as a template.
#include <cstdint>

#include "remote/listing/html_index.h"
#include "remote/listing/list_parsers.h"
#include "remote/listing/server_types.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace remote;
  if (size == 0) return 0;
  const std::string_view raw(reinterpret_cast<const char*>(data) + 1, size - 1);
  const TDosTimeRec today{2026, 12, 26};
  auto type = static_cast<ServerType>(data[0] % 21);
  std::vector<ListEntry> entries;
  ParseFtpListing(raw, type, {}, today, entries);
  std::vector<std::string> templates = SampleServerTypes()[data[0] % 6].templates;
  templates.emplace(templates.begin(), raw.substr(0, raw.find('\n')));
  ParseFtpListing(raw, type, templates, today, entries);
  if (IsProxyErrorPage(raw)) HtmlToPlainText(raw);
  ParseHtmlListing(raw, "/pub/", {}, today, entries);
  for (const ListEntry& entry : entries)
    if (entry.size != kUnknownSize && entry.size > INT64_MAX) __builtin_trap();
  return 0;
}
