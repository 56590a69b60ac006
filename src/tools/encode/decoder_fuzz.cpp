// Any bytes as a set of two mails: nothing crashes, the mails stay, and nothing appears outside the target
// folder.

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/paths.h"
#include "tools/encode/decoder.h"

namespace fs = std::filesystem;

namespace {

// Overwrites once, then skips.
class Host : public UnattendedHost {
 public:
  int AskText(TextQuestion&) override { return asked_++ ? kCancel : kOk; }

 private:
  int asked_ = 0;
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  std::string name = (fs::temp_directory_path() / "decoder-fuzz-XXXXXX").string();
  const fs::path top = mkdtemp(name.data()), folder = top / "target";
  fs::create_directory(folder);
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  const std::string_view first = bytes.substr(0, bytes.find('\f'));
  std::ofstream(folder / "m1.uue") << first;
  if (first.size() < size) std::ofstream(folder / "m2.uue") << bytes.substr(first.size() + 1);

  Host host;
  Progress progress;
  tools::DecodeFile({ProgramPath((folder / "m1.uue").string()), ProgramPath(folder.string())}, host,
                    progress);
  if (std::distance(fs::directory_iterator(top), {}) != 1 || fs::file_size(folder / "m1.uue") != first.size())
    std::abort();
  fs::remove_all(top);
  return 0;
}
