#include "archives/formats/formats.h"

#include <algorithm>
#include <iterator>

#include "archives/formats/readers.h"

namespace archives {
namespace {

constexpr const char* kZipMethods[] = {"stored ", "shrunk ",  "reduced",   "reduced",  "reduced",
                                       "reduced", "imploded", "tokenized", "deflated", "deflate64(TM)"};
constexpr const char* kArjMethods[] = {"0: stored ", "1: best", "2: good", "3: fast", "4: fastest"};
constexpr const char* kLhaMethods[] = {"-lh0-", "-lh1-", "-lh2-", "-lh3-", "-lh4-",
                                       "-lh5-", "-lzs-", "-lz5-", "-lz4-"};
constexpr const char* kRarMethods[] = {"0: stored ", "1: fastest", "2: fast",
                                       "3: normal",  "4: good",    "5: best"};
constexpr const char* kCabMethods[] = {"cab"};

constexpr ArchiveFormat kFormats[] = {
    {kZip, "zip", ReadZip, 0x37F, kZipMethods, 7},
    {kArj, "arj", ReadArj, 0x1F, kArjMethods},
    {kLha, "lha", ReadLha, 0x1B3, kLhaMethods},
    {kRar, "rar", ReadRar, kDecodesAll, kRarMethods},
    {kUc2, "uc2", ReadUc2, 0},
    {kGz, "gz", ReadGz, 0x100, kZipMethods, 7},
    {kTar, "tar", ReadTar, 1, std::span(kZipMethods, 1), 7},
    {kCab, "cab", ReadCab, 1, kCabMethods},
    {kAce, "ace", ReadAce, kDecodesAll, kRarMethods},
};

}  // namespace

const ArchiveFormat* FindFormat(int type) {
  const ArchiveFormat* found = std::ranges::find(kFormats, type, &ArchiveFormat::type);
  return found == std::end(kFormats) ? nullptr : found;
}

}  // namespace archives
