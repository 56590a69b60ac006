// Copying and deleting beside the system's own tools, in one run.
#include <cstdio>
#include <memory>

#include "bench.h"
#include "fileops/copy_worker.h"
#include "fileops/delete_worker.h"
#include "foundation/text/path_text.h"
#include "platform/paths.h"
#include "platform/programs.h"
#include "platform/volumes.h"

namespace {

// Shows what is asked and stops there: a figure with questions in it says nothing.
class SilentHost : public OperationHost {
 public:
  int Ask(const Question& question) override { return Show(question.text); }
  int Box(const BoxText& box) override { return Show(box.text); }
  int AskText(TextQuestion& question) override { return Show(question.prompt); }
  void Tell(Message) override {}
  void Beep(BeepKind) override {}

 private:
  static int Show(const std::string& text) { return std::fprintf(stderr, "%s\n", text.c_str()), kCancel; }
};

struct Place {
  std::string path;
  FileData entry;
  std::string Folder() const { return std::string(FolderOf(path)); }
};

bool Find(const std::string& typed, Place& place) {
  place.path = FullPath(TypedPath(typed));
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

void Show(const std::string& what, double ms) {
  std::printf("%-10s %10.1f ms\n", what.c_str(), ms);
}

bool RunTool(const char* program, const char* options, const std::vector<std::string>& paths,
             double* ms = nullptr) {
  Command command{.program = program, .arguments = {Argument().Text(options)}};
  for (const std::string& path : paths) command.arguments.push_back(Argument().Path(path));
  Process process;
  Stopwatch watch;
  if (Start(command, &process) != 0 || !process.Wait(-1) || process.ExitCode() != 0)
    return std::fprintf(stderr, "%s failed\n", program), false;
  if (ms) *ms = watch.Lap();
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
  if (arguments.size() != 2) return std::fputs("Copy what, and to which new name?\n", stderr), 2;
  if (!Find(arguments[0], source)) return 1;
  const std::string target = FullPath(TypedPath(arguments[1])), other = target + ".cp";
  // Once before the clock runs, so that both find the source in memory.
  double ms = 0;
  for (int i = 0; i < 2; ++i) {
    if (!RunTool("cp", "-a", {source.path, other}, &ms)) return 1;
    if (!RunTool("rm", "-rf", {other})) return 1;
    Quiet(source);
  }
  Show("cp -a", ms);
  SilentHost host;
  CopyJob job{.entries = {source.entry},
              .sourceFolder = source.Folder(),
              .targetFolder = std::string(FolderOf(target)),
              .mask = std::string(NameOf(target))};
  return Run(std::make_shared<tCopyMoveThread>(std::move(job), host, std::make_shared<Progress>()));
}

int BenchDelete(const Arguments& arguments) {
  Place place;
  if (arguments.size() != 1) return std::fputs("Delete which folder?\n", stderr), 2;
  if (!Find(arguments[0], place)) return 1;
  const std::string other = place.path + ".rm";
  if (!RunTool("cp", "-a", {place.path, other})) return 1;
  Quiet(place);
  double ms = 0;
  if (!RunTool("rm", "-rf", {other}, &ms)) return 1;
  Show("rm -rf", ms);
  Quiet(place);
  SilentHost host;
  DeleteJob job{.entries = {place.entry}, .folder = place.Folder(), .rules = {.foldersWithoutAsking = true}};
  return Run(std::make_shared<tDeleteThread>(std::move(job), host, std::make_shared<Progress>()));
}
