#include <cstdint>
#include <cstdlib>

#include "platform/unicode.h"
#include "viewer/formats/html_text.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace viewer;
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  const auto html =
      HtmlToText(Source::OfText(std::string(bytes)), {size % 2 ? kUtf8 : kWesternCodePage, size % 3 > 0});
  if (!html) return 0;
  Position before = 0;
  for (const Link& link : html->links) {
    if (link.text.begin < before || link.text.end < link.text.begin) std::abort();
    before = link.text.end;
  }
  if (before > SourceReader(html->text).Size()) std::abort();
  return 0;
}
