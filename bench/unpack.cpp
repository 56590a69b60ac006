// Unpacking, testing and entering archives.
#include <zlib.h>

#include <cstdio>

#include "archives/archive_place.h"
#include "archives/unpack/unpack.h"
#include "bench.h"
#include "platform/files/new_file.h"
#include "platform/paths.h"

using namespace archives;

namespace {

// In these lines "$1" is the archive and "$2" a folder.
constexpr struct Peer {
  int type;
  const char *program, *unpack, *test, *list;
} kPeers[] = {
    {kZip, "unzip", "unzip -qo \"$1\" -d \"$2\"", "unzip -qqt \"$1\"", "unzip -l \"$1\""},
    {kGz, "gzip", "gzip -dc \"$1\" > \"$2\"/data", "gzip -t \"$1\"", "gzip -l \"$1\""},
    {kTar, "tar", "tar -xf \"$1\" -C \"$2\"", "tar -xOf \"$1\"", "tar -tvf \"$1\""},
};

void RunBeside(double ours, const std::vector<std::string>& paths, const char* Peer::*line) {
  const int type = GetArchiveType(paths[0]);
  for (const Peer& peer : kPeers) {
    double ms = 0;
    if (peer.type == type && HasPeer(peer.program) &&
        RunPeer(std::string("{ ") + peer.*line + "; } > /dev/null", paths, &ms)) {
      Show(peer.program, ms);
      std::printf("ratio %.2f\n", ours / ms);
    }
  }
}

void InflateByZlib(const std::string& archive) {
  std::vector<char> piece(256 << 10);
  Stopwatch watch;
  const gzFile file = gzopen(HostPath(archive).c_str(), "rb");
  gzbuffer(file, piece.size() / 2);
  while (gzread(file, piece.data(), piece.size()) > 0) continue;
  gzclose(file);
  Show("zlib", watch.Lap());
}

bool TimeUnpacking(const UnpackRequest& request, double& ms) {
  SilentHost host;
  Operation operation(host, std::make_shared<Progress>());
  Stopwatch watch;
  const UnpackResult result = UnpackArchive(request, operation);
  operation.Finish();
  Show(std::to_string(result.entries.size()) + " entries", ms = watch.Lap());
  std::printf("peak memory %zu MB\n", PeakMemory() >> 20);
  return result.outcome == UnpackResult::Done;
}

}  // namespace

int BenchUnpack(const Arguments& arguments) {
  const std::string archive = PathOf(arguments[0]), folder = PathOf(arguments[1]),
                    peer = HiddenNameBeside(folder);
  double ms = 0;
  if (!TimeUnpacking({.archive = archive, .target = folder}, ms)) return 1;
  if (Alone() || !RunPeer("mkdir \"$1\"", {peer})) return 0;
  RunBeside(ms, {archive, peer}, &Peer::unpack);
  WipeFolder(peer);
  return 0;
}

int BenchTest(const Arguments& arguments) {
  const std::string archive = PathOf(arguments[0]);
  double ms = 0;
  if (!TimeUnpacking({.archive = archive}, ms)) return 1;
  RunBeside(ms, {archive}, &Peer::test);
  if (!Alone() && GetArchiveType(archive) == kGz) InflateByZlib(archive);
  return 0;
}

int BenchEnter(const Arguments& arguments) {
  const std::string archive = PathOf(arguments[0]);
  ArchivePlace place;
  Stopwatch watch;
  if (!place.Load(kLeft, InArchive(archive, {}), {.quiet = true})) return 1;
  const double ms = watch.Lap();
  Show(std::to_string(place.Shown(kLeft)->Entries().size()) + " entries", ms);
  RunBeside(ms, {archive}, &Peer::list);
  return place.Shown(kLeft)->Complete() ? 0 : 1;
}
