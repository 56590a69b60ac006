#include "platform/desktop/tools.h"

#include <sys/mman.h>
#include <unistd.h>

#include <mutex>
#include <set>
#include <utility>

#include "platform/clock.h"
#include "platform/files/contents.h"
#include "platform/host_path.h"

namespace {

constexpr int kLookMs = 20, kTimeToTypeMs = 300'000, kTimeToLogInMs = 30'000;

struct Handle {
  explicit Handle(int opened) : fd(opened) {}
  Handle(const Handle&) = delete;
  ~Handle() {
    if (fd >= 0) close(fd);
  }
  const int fd;
};

std::string FindTool(std::string_view name) {
  if (std::string found = FindProgram(name); !found.empty()) return found;
  for (const char* folder : {"/usr/sbin/", "/sbin/"})
    if (std::string path = ProgramPath(folder + std::string(name)); IsProgram(path)) return path;
  return {};
}

// `outer` gets the program and the arguments of `inner`. False: that is not installed.
bool Wrap(Command& outer, const Command& inner) {
  const std::string program = FindTool(inner.program);
  outer.arguments.push_back(Argument().Path(program));
  outer.arguments.insert(outer.arguments.end(), inner.arguments.begin(), inner.arguments.end());
  return !program.empty();
}

// Starts in "/", since a process whose current folder lies on a volume keeps that from being unmounted.
IoError StartTool(const Command& command, std::string input, std::string output, Process& process) {
  Command joined = Tool(ProgramPath("/bin/sh"), {"-c", "exec \"$@\" 2>&1", "sh"});
  if (!Wrap(joined, command)) return io::kNotFound;
  joined.folder = ProgramPath("/");
  joined.input = std::move(input);
  joined.output = std::move(output);
  joined.password = command.password;
  return Start(joined, &process);
}

std::mutex admittedMutex;
std::set<std::string> admitted;

void Admit(const std::string& account) {
  const std::string entry = "SI:localuser:" + account;
  const std::lock_guard lock(admittedMutex);
  const ToolResult before = RunTool(Tool("xhost"));
  if (!before.Done() || before.output.find(entry + "\n") != std::string::npos) return;
  if (RunTool(Tool("xhost", {"+" + entry})).Done()) admitted.insert(entry);
}

}  // namespace

Command Tool(std::string_view name, std::initializer_list<std::string_view> words) {
  Command command{std::string(name), {}, {}};
  for (const std::string_view word : words) command.arguments.push_back(Argument().Text(word));
  return command;
}

bool HasTool(std::string_view name) {
  return !FindTool(name).empty();
}

ToolResult RunTool(const Command& command, const ToolOptions& options) {
  ToolResult result{.tool = command.program, .error = io::kNoMemory};
  const Handle input(memfd_create("input", MFD_CLOEXEC)), output(memfd_create("output", MFD_CLOEXEC));
  if (input.fd < 0 || output.fd < 0 || write(input.fd, options.input.data(), options.input.size()) < 0)
    return result;
  Process process;
  if ((result.error = StartTool(command, PathOfHandle(input.fd), PathOfHandle(output.fd), process)))
    return result;
  for (const auto end = NowMs() + options.limitMs; !process.Wait(kLookMs);) {
    if (!options.stop.stop_requested() && NowMs() < end) continue;
    Terminate(process);
    result.error = io::kAborted;
    return result;
  }
  result.exitCode = process.ExitCode();
  result.error = ReadContents(PathOfHandle(output.fd), result.output);
  return result;
}

ToolResult StartElevated(const Command& command, const std::stop_token& stop) {
  const ToolOptions options{.limitMs = kTimeToTypeMs, .stop = stop};
  if (geteuid() == 0) return RunTool(command, options);
  Command elevated = Tool("pkexec");
  if (!Wrap(elevated, command)) return {.tool = command.program, .error = io::kNotFound};
  return RunTool(elevated, options);
}

ToolResult StartAs(std::string_view program, std::string_view account, std::string_view password,
                   const std::stop_token& stop) {
  constexpr std::string_view kMark = "zarvane-started";
  constexpr char kLogIn[] = "exit 0";
  constexpr char kDetach[] =
      "[ -f \"$1\" ] && [ -x \"$1\" ] && setsid -f \"$1\" </dev/null >/dev/null 2>&1 && echo \"$2\"";
  if (account.empty() || account.starts_with('-')) return {.tool = "su", .error = io::kBadName};
  const auto su = [&](const char* script) {
    Command command = Tool("su", {"-l", "-w", "DISPLAY", "-s", "/bin/sh", "-c", script, "--", account, "sh"});
    command.arguments.push_back(Argument().Path(FullPath(program)));
    command.arguments.push_back(Argument().Text(kMark));
    command.password = password;
    return RunTool(command, {.limitMs = kTimeToLogInMs, .stop = stop});
  };
  if (HasTool("xhost")) {  // only who knows the password opens the display to that account
    if (ToolResult login = su(kLogIn); !login.Done()) return login;
    Admit(std::string(account));
  }
  ToolResult result = su(kDetach);
  if (result.Done() && result.output.find(kMark) == std::string::npos) result.error = io::kDenied;
  return result;
}

void ForgetAdmittedUsers() {
  const std::lock_guard lock(admittedMutex);
  for (const std::string& entry : std::exchange(admitted, {}))
    RunTool(Tool("xhost", {"-" + entry}), {.limitMs = 1000});
}
