// Copying and deleting beside the system's own tools, in one run.
#include <cstdio>
#include <memory>

#include "bench.h"
#include "fileops/copy/copy_worker.h"
#include "fileops/delete/delete_worker.h"
#include "foundation/text/path_text.h"
#include "platform/drives/volumes.h"
#include "platform/files/new_file.h"

namespace {

struct Place {
  std::string path;
  FileData entry;
  std::string Folder() const { return std::string(FolderOf(path)); }
};

bool Find(const std::string& typed, Place& place) {
  place.path = PathOf(typed);
  Entry entry;
  if (const IoError error = Stat(place.path, entry))
    return std::fprintf(stderr, "%s: error %d\n", typed.c_str(), error), false;
  place.entry = {.Name = std::string(NameOf(place.path)),
                 .Size = static_cast<std::int64_t>(entry.size),
                 .Attr = entry.attr};
  return true;
}

// Writing that is left from before would be paid by whoever comes next.
void Quiet(const Place& place) {
  (void)FlushVolume(place.Folder());
}

constexpr char kCp[] = R"(cp -a "$1" "$2")", kRm[] = R"(rm -rf "$1")";

// Twice, so that both it and we find the source in memory.
bool TimeCp(const Place& source, const std::string& copy) {
  double ms = 0;
  for (int i = 0; i < 2; ++i) {
    if (!RunPeer(kCp, {source.path, copy}, &ms) || !RunPeer(kRm, {copy})) return false;
    Quiet(source);
  }
  Show("cp -a", ms);
  return true;
}

bool TimeRm(const Place& place, const std::string& copy) {
  if (!RunPeer(kCp, {place.path, copy})) return false;
  Quiet(place);
  double ms = 0;
  if (!RunPeer(kRm, {copy}, &ms)) return false;
  Show("rm -rf", ms);
  Quiet(place);
  return true;
}

template <class Worker>
int Run(const std::shared_ptr<Worker>& worker) {
  Stopwatch watch;
  worker->Resume();
  worker->WaitFor();
  Show("zarvane", watch.Lap());
  return worker->Result() == kDone ? 0 : 1;
}

}  // namespace

int BenchCopy(const Arguments& arguments) {
  Place source;
  if (!Find(arguments[0], source)) return 1;
  const std::string target = PathOf(arguments[1]);
  if (!Alone() && !TimeCp(source, HiddenNameBeside(target))) return 1;
  SilentHost host;
  CopyJob job{.entries = {source.entry},
              .sourceFolder = source.Folder(),
              .targetFolder = std::string(FolderOf(target)),
              .mask = std::string(NameOf(target))};
  return Run(std::make_shared<tCopyMoveThread>(std::move(job), host, std::make_shared<Progress>()));
}

int BenchDelete(const Arguments& arguments) {
  Place place;
  if (!Find(arguments[0], place)) return 1;
  if (!Alone() && !TimeRm(place, HiddenNameBeside(place.path))) return 1;
  SilentHost host;
  DeleteJob job{.entries = {place.entry}, .folder = place.Folder(), .rules = {.foldersWithoutAsking = true}};
  return Run(std::make_shared<tDeleteThread>(std::move(job), host, std::make_shared<Progress>()));
}
