#include "archives/packers/packer_run.h"

#include "archives/packers/exit_messages.h"
#include "archives/packers/kept_access.h"
#include "commands/commands.h"
#include "foundation/files/launch.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/new_file.h"

namespace archives {
namespace {

// The first version of UC2 is known by its size. It loses paths.
bool IsOldUc2(const PackerProgram& program, const PackerTask& task) {
  constexpr std::uint64_t kSizeOfFirstVersion = 117501;
  if (program.dialect != Dialect::Uc2 || !task.withPaths || task.verb == PackerVerb::Delete) return false;
  const std::string& path = program.command.program;
  Entry entry;
  return ((IsAbsolutePath(path) && Stat(path, entry) == 0) || Stat(FindProgram(NameOf(path)), entry) == 0) &&
         entry.size == kSizeOfFirstVersion;
}

// False: the user has ended it.
bool WaitForPackerProcess(const Process& process, Progress& progress) {
  constexpr int kLookAtCancel = 40;
  while (!process.Wait(kLookAtCancel)) {
    const ProgressState state = progress.State();
    if (!state.cancelled) continue;
    if (state.background || AnsweringWithCancel()) {
      Terminate(process);
      process.Wait(-1);
      return false;
    }
    progress.Restart();
    progress.ToBackground();
  }
  return true;
}

PackError TellStartError(OperationHost& host, IoError error, const std::string& program) {
  ShowPackerExecError(host, error, program);
  host.Tell({.id = UM_RUNCOMMAND, .a = cm_ConfigPacker});
  return pack::kTold;
}

PackError WriteList(TempFile& list, const std::string& lines) {
  File& file = list.Contents();
  return file.SetSize(0) || file.Seek(0) || file.Write(lines.data(), lines.size()) ? pack::kNoTempFile : 0;
}

}  // namespace

PackError RunPacker(int type, const PackerProgram& program, const PackerTask& task, Operation& operation) {
  if (IsOldUc2(program, task)) return Refuse(operation.host, LoadLangString(text::kNeedsUc2Version2));
  TempFile list;
  if (list.Create({}, ".lst")) return pack::kNoTempFile;
  const auto calls = PackerCalls(program, task, list.Path());
  if (!calls) return Refuse(operation.host, LoadLangString(text::kInvalidFileName));
  const bool unpacks = task.verb >= PackerVerb::Unpack;
  const Direction direction = !unpacks                ? Direction::Packing
                              : task.password.empty() ? Direction::Unpacking
                                                      : Direction::Decrypting;
  std::optional<KeptAccess> access;
  if (!unpacks) access.emplace(task.archive);
  operation.progress->Names({}, {});
  operation.progress->Text(LoadLangString(unpacks                           ? text::kUnpackingPleaseWait
                                          : task.verb == PackerVerb::Delete ? text::kRemovingPleaseWait
                                                                            : text::kPackingPleaseWait));
  for (const PackerCall& call : *calls) {
    if (!operation.progress->GoOn()) return pack::kDeclined;
    if (PackError error = WriteList(list, call.list)) return error;
    Process process;
    if (IoError error = Start(call.command, &process))
      return TellStartError(operation.host, error, call.command.program);
    if (!WaitForPackerProcess(process, *operation.progress)) return pack::kDeclined;
    const bool passes = ShowPackerExitMessage(operation.host, type, direction, process.ExitCode());
    // With a wrong password unzip leaves files out and calls that a warning.
    if (!passes || (process.ExitCode() != 0 && !task.password.empty())) return pack::kTold;
  }
  return 0;
}

bool PackerTakesPassword(const PackerProgram& program, const PackerTask& task, Progress& progress) {
  TempFile list;
  if (list.Create({}, ".lst")) return true;  // the run itself will tell
  const auto calls = PackerCalls(program, task, list.Path());
  Process process;
  if (!calls || WriteList(list, calls->front().list) || Start(calls->front().command, &process)) return true;
  return !WaitForPackerProcess(process, progress) || process.ExitCode() == 0;
}

}  // namespace archives
