#include <cstdint>
#include <cstdlib>

#include "viewer/plugins/detect_string.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace viewer;
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  const DetectString detect(bytes);
  const bool accepted = detect.Accepts({"TXT", 5, bytes.substr(size / 2), size % 2 == 0});
  if (detect.FailureOffset() > size || (accepted && detect.Failure())) std::abort();
  return 0;
}
