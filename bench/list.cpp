#include <algorithm>
#include <cstdio>

#include "bench.h"
#include "platform/files/folders.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

struct Listed {
  Entry entry;
  std::string key;
};

}  // namespace

int BenchList(const Arguments& arguments) {
  std::size_t before = PeakMemory();
  Stopwatch watch;
  std::vector<Listed> list;
  DirReader reader;
  IoError error = reader.Open(PathOf(arguments[0]));
  list.reserve(reader.Count());
  for (Entry entry; error == 0 && (error = reader.Next(entry)) == 0;) list.push_back({std::move(entry), {}});
  reader = {};
  if (error != io::kNoMoreFiles) return std::fprintf(stderr, "Error %d\n", error), 1;
  double read = watch.Lap();
  for (Listed& each : list) each.key = SortKey(each.entry.name);
  double keys = watch.Lap();
  std::sort(list.begin(), list.end(), [](const Listed& a, const Listed& b) { return a.key < b.key; });
  double sort = watch.Lap();

  std::size_t peak = PeakMemory();
  std::printf("entries      %10zu\n", list.size());
  std::printf("read         %10.1f ms\n", read);
  std::printf("sort keys    %10.1f ms\n", keys);
  std::printf("sort         %10.1f ms\n", sort);
  std::printf("together     %10.1f ms\n", read + keys + sort);
  std::printf("peak memory  %10.1f MB, %zu bytes for each entry\n", peak / 1e6,
              (peak - before) / std::max<std::size_t>(list.size(), 1));
  return 0;
}
