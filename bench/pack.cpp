// Packing beside the system's own tools, in one run.
#include "archives/pack/pack.h"

#include <algorithm>
#include <cstdio>

#include "archives/pack/pack_target.h"
#include "bench.h"
#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/files/changing.h"
#include "platform/files/new_file.h"

namespace {

struct Peer {
  int packer;
  const char *program, *name, *line;  // "$1": the folder, "$2": the archive
};
constexpr Peer kPeers[] = {
    {archives::kZip, "zip", "zip -r", R"sh(cd "$1/.." && zip -qry "$2" "$(basename "$1")")sh"},
    {archives::kTar, "tar", "tar", R"sh(tar cf "$2" -C "$(dirname "$1")" "$(basename "$1")")sh"},
    {archives::kTgz, "pigz", "tar | pigz",
     R"sh(tar cf - -C "$(dirname "$1")" "$(basename "$1")" | pigz >"$2")sh"},
};
// What adding to an archive may cost.
constexpr Peer kCopy = {0, "cp", "cp of the archive", R"sh(cp "$3" "$2")sh"};

void ShowWithSize(const std::string& name, double ms, const std::string& archive) {
  Entry entry;
  Show(name + (Stat(archive, entry) == 0 ? ", " + std::to_string(entry.size) + " bytes" : ""), ms);
}

bool TimePeer(const Peer& peer, const std::string& source, const std::string& archive) {
  if (!HasPeer(peer.program)) return true;
  const std::string own = HiddenNameBeside(archive) + ".peer";
  double ms = 0;
  const bool done = RunPeer(R"(tar cf - "$1" 2>/dev/null | cat >/dev/null)", {source}) &&  // into memory
                    RunPeer(peer.line, {source, own, archive}, &ms);
  if (done) ShowWithSize(peer.name, ms, own);
  (void)Remove(own);
  return done;
}

}  // namespace

int BenchPack(const Arguments& arguments) {
  const std::string source = PathOf(arguments[0]), archive = PathOf(arguments[1]);
  const int packer = HasExt(archive, "gz")
                         ? archives::kTgz
                         : archives::ParsePackerPrefix(std::string(StrAfterLast(archive, '.')) + ":");
  const Peer* peer = std::ranges::find(kPeers, packer, &Peer::packer);
  if (peer == std::end(kPeers))
    return std::fputs("The archive must end in .zip, .tar or .tgz\n", stderr), kBadArguments;
  if (!Alone() && !TimePeer(PathExists(archive) ? kCopy : *peer, source, archive)) return 1;

  SilentHost host;
  Operation operation(host, std::make_shared<Progress>());
  operation.flags = overwrite::kAll;
  Stopwatch watch;
  const archives::PackOutcome outcome =
      archives::PackFiles({.packer = packer,
                           .archive = archive,
                           .sourceFolder = std::string(FolderOf(source)),
                           .entries = {{.Name = std::string(NameOf(source))}}},
                          operation);
  operation.Finish();
  ShowWithSize("zarvane", watch.Lap(), archive);
  return outcome == archives::PackOutcome::Done ? 0 : 1;
}
