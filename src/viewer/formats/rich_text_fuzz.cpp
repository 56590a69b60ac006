#include <cstdint>
#include <cstdlib>

#include "viewer/formats/rich_text.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace viewer;
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  for (const RichRun& run : ParseRtf(bytes))
    if (run.style.halfPoints <= 0) std::abort();
  return 0;
}
