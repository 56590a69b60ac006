#include "platform/process/programs.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <charconv>
#include <chrono>
#include <condition_variable>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <thread>
#include <utility>

#include "platform/ascii.h"
#include "platform/desktop/terminal.h"
#include "platform/host_path.h"
#include "platform/paths.h"
#include "platform/process/environment.h"
#include "platform/process/password_terminal.h"

namespace {

constexpr auto kTimeToEnd = std::chrono::seconds(3);
std::atomic<int> started = 0;

bool IsRelative(std::string_view path) {
  return !path.starts_with('\\') && !path.starts_with('/') && (path.size() < 2 || path[1] != ':');
}

// Relative paths stay so: they count from the folder in which the program starts.
std::string RelativeForHost(std::string_view path) {
  std::string host;
  while (true) {
    const std::size_t end = path.find_first_of("\\/");
    host += NameToHost(path.substr(0, end));
    if (end == path.npos) return host;
    host += '/';
    path.remove_prefix(end + 1);
  }
}

std::string PathForHost(std::string_view path) {
  if (IsRelative(path)) return RelativeForHost(path);
  std::string host = HostPath(path);
  return host.empty() ? std::string(path) : host;
}

bool IsExecutable(const std::string& host) {
  struct stat status;
  return stat(host.c_str(), &status) == 0 && S_ISREG(status.st_mode) && access(host.c_str(), X_OK) == 0;
}

struct HostProcess {
  pid_t id = 0, parent = 0, session = 0;
};

// A line of /proc/N/stat: "12 (any name) S 1 12 12 ...": state, parent, group, session.
bool ReadProcess(const std::string& folder, HostProcess& process) {
  std::ifstream file(folder + "/stat");
  std::string line;
  std::getline(file, line);
  const std::size_t name = line.rfind(')');
  char state = 0;
  int group = 0;
  if (name == line.npos || sscanf(line.c_str() + name + 1, " %c %d %d %d", &state, &process.parent, &group,
                                  &process.session) != 4) {
    return false;
  }
  process.id = atoi(line.c_str());
  return state != 'Z' && state != 'X';
}

// The processes in the session of the program and all their descendants. After the program was collected by
// wait(), the system may give its number to a stranger, so then the leader itself does not count.
std::vector<pid_t> JobOf(pid_t leader, bool leaderRuns) {
  std::vector<HostProcess> all;
  std::error_code error;
  for (const auto& entry : std::filesystem::directory_iterator("/proc", error)) {
    const std::string name = entry.path().filename();
    HostProcess process;
    if (isdigit(static_cast<unsigned char>(name[0])) && ReadProcess(entry.path(), process))
      all.push_back(process);
  }
  const auto isLeader = [&](const HostProcess& each) { return each.id == leader; };
  if (!leaderRuns && std::any_of(all.begin(), all.end(), isLeader)) return {};
  std::vector<pid_t> job, parents{leader};
  for (std::size_t found = 1; found > 0;) {
    found = std::erase_if(all, [&](const HostProcess& each) {
      const bool ours = isLeader(each) || each.session == leader ||
                        std::find(parents.begin(), parents.end(), each.parent) != parents.end();
      if (ours) job.push_back(each.id), parents.push_back(each.id);
      return ours;
    });
  }
  return job;
}

}  // namespace

Argument& Argument::Text(std::string_view piece) {
  if (!piece.empty()) pieces_.push_back({std::string(piece), false});
  return *this;
}

Argument& Argument::Path(std::string_view programPath) {
  pieces_.push_back({std::string(programPath), true});
  return *this;
}

Argument& Argument::Add(const Argument& other) {
  pieces_.insert(pieces_.end(), other.pieces_.begin(), other.pieces_.end());
  return *this;
}

std::string Argument::ForHost() const {
  std::string text;
  for (const Piece& piece : pieces_) {
    std::string host = piece.path ? PathForHost(piece.text) : piece.text;
    // A name that begins with "-" would be taken for an option, with "+" for a command of an editor, with "@"
    // for a list of files by a packer.
    if (piece.path && text.empty() && host.find_first_of("-+@") == 0) host.insert(0, "./");
    text += host;
  }
  return text;
}

// A thread waits for each child, so none stays behind as a zombie, kept or not.
struct Process::State {
  ~State() {
    if (lastWords >= 0) close(lastWords);
  }
  pid_t id = 0;
  int lastWords = -1;  // a pipe that holds them after the end
  std::mutex mutex;
  std::condition_variable ended;
  bool running = true;
  int exitCode = 0;

  void Collect() {
    siginfo_t info;
    while (waitid(P_PID, static_cast<id_t>(id), &info, WEXITED | WNOWAIT) != 0 && errno == EINTR) continue;
    // Terminate takes this mutex, too: after waitpid the number may belong to another process.
    std::lock_guard guard(mutex);
    int status = 0;
    waitpid(id, &status, 0);
    exitCode = WIFSIGNALED(status) ? 128 + WTERMSIG(status) : WEXITSTATUS(status);
    running = false;
    ended.notify_all();
  }
};

bool Process::Running() const {
  if (!state_) return false;
  std::lock_guard guard(state_->mutex);
  return state_->running;
}

bool Process::Wait(int ms) const {
  if (!state_) return true;
  std::unique_lock lock(state_->mutex);
  const auto hasEnded = [this] { return !state_->running; };
  if (ms < 0) return state_->ended.wait(lock, hasEnded), true;
  return state_->ended.wait_for(lock, std::chrono::milliseconds(ms), hasEnded);
}

int Process::ExitCode() const {
  if (!state_) return 0;
  std::lock_guard guard(state_->mutex);
  return state_->exitCode;
}

namespace {

std::vector<char*> Pointers(std::vector<std::string>& texts) {
  std::vector<char*> pointers;
  for (std::string& text : texts) pointers.push_back(text.data());
  pointers.push_back(nullptr);
  return pointers;
}

// Where the child starts. The current folder may be on a connection or deleted: then it is the user's home.
std::string StartFolder(const std::string& folder) {
  std::string host = HostPath(folder.empty() ? CurrentDir() : folder);
  const bool usable = !host.empty() && (!folder.empty() || access(host.c_str(), X_OK) == 0);
  return usable ? host : KnownHostDir(Known::Home);
}

IoError SpawnError(int error, const std::string& program) {
  switch (error) {
    case ENOEXEC:
    case ELIBBAD:
      return io::kBadFormat;
    case ENOMEM:
    case EAGAIN:
      return io::kNoMemory;
    case E2BIG:
      return io::kNameTooLong;
    default:
      return ErrorFromErrno(error, program.c_str());
  }
}

// The last lines that are not blank, without control characters. `words` is the end of a longer text and may
// begin within a line.
std::string LastLinesOf(std::string_view words) {
  constexpr int kMostLines = 20;
  std::string text;
  for (int count = 0; count < kMostLines; ++count) {
    words = words.substr(0, words.find_last_not_of(" \t\r\n") + 1);  // npos + 1 is 0
    if (words.empty()) break;
    const std::size_t begin = words.rfind('\n') + 1;
    std::string line(words.substr(begin));
    line.erase(0, line.rfind('\r') + 1);  // what a progress display has written over
    std::replace(line.begin(), line.end(), '\t', ' ');
    text = DisplayName(NameFromHost(line)) + (text.empty() ? "" : "\n") + text;
    words = words.substr(0, begin);
  }
  return text;
}

std::string StreamFile(const std::string& path) {
  return path.empty() ? "/dev/null" : HostPath(path);
}

struct Pipe {
  ~Pipe() { Close(); }
  bool Open() { return pipe2(ends, O_CLOEXEC) == 0; }
  void Close() {
    for (int& end : ends)
      if (end >= 0) close(std::exchange(end, -1));
  }
  int& Read() { return ends[0]; }
  int& Write() { return ends[1]; }
  int ends[2] = {-1, -1};
};

// Streams in place of the files that the command names; -1: none.
struct Streams {
  int input = -1, output = -1;
};

IoError Spawn(std::vector<std::string> arguments, const std::string& folder, const Command& command,
              const Streams& streams, pid_t& child) {
  std::vector<std::string> environment = EnvironmentForChildren();
  std::erase_if(environment, [](const std::string& each) { return each.starts_with("PWD="); });
  environment.push_back("PWD=" + folder);

  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_addopen(&actions, 0, StreamFile(command.input).c_str(), O_RDONLY, 0);
  posix_spawn_file_actions_addopen(&actions, 1, StreamFile(command.output).c_str(),
                                   O_WRONLY | O_CREAT | O_TRUNC, 0600);
  posix_spawn_file_actions_addopen(&actions, 2, "/dev/null", O_WRONLY, 0);
  if (streams.input >= 0) posix_spawn_file_actions_adddup2(&actions, streams.input, 0);
  if (streams.output >= 0) {
    posix_spawn_file_actions_adddup2(&actions, streams.output, 1);
    if (command.keepsLastLines) posix_spawn_file_actions_adddup2(&actions, streams.output, 2);
  }
  posix_spawn_file_actions_addclosefrom_np(&actions, 3);
  posix_spawn_file_actions_addchdir_np(&actions, folder.c_str());

  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  sigset_t signals;
  sigfillset(&signals);
  posix_spawnattr_setsigdefault(&attributes, &signals);
  sigemptyset(&signals);
  posix_spawnattr_setsigmask(&attributes, &signals);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK);

  const int error = posix_spawn(&child, arguments[0].c_str(), &actions, &attributes,
                                Pointers(arguments).data(), Pointers(environment).data());
  posix_spawnattr_destroy(&attributes);
  posix_spawn_file_actions_destroy(&actions);
  return error == 0 ? 0 : SpawnError(error, arguments[0]);
}

using StatePtr = std::shared_ptr<Process::State>;

IoError StartWith(const Streams& streams, const Command& command, StatePtr& state) {
  const std::string program = IsBareName(command.program) ? FindProgram(command.program) : command.program;
  if (program.empty()) return command.program == kAnyTerminal ? io::kNoTerminal : io::kNotFound;
  std::vector<std::string> arguments{HostPath(program)};
  if (arguments[0].empty()) return io::kNoPath;
  for (const Argument& argument : command.arguments) arguments.push_back(argument.ForHost());
  for (const std::string& argument : arguments) {
    // execve would cut it there, and it would name another file.
    if (argument.find('\0') != argument.npos) return io::kBadName;
  }
  const std::string folder = StartFolder(command.folder);
  if (access(folder.c_str(), X_OK) != 0) return errno == EACCES ? io::kDenied : io::kNoPath;

  state = std::make_shared<Process::State>();
  if (IoError error = Spawn(std::move(arguments), folder, command, streams, state->id)) return error;
  try {
    std::thread([state] { state->Collect(); }).detach();
  } catch (const std::system_error&) {
    kill(state->id, SIGKILL);
    state->Collect();
    return io::kNoMemory;
  }
  ++started;
  return 0;
}

// Keeps the program's last lines by sending its output through "tail". With a pipe to this process, the
// program would be killed by SIGPIPE once we have ended.
IoError StartHeard(const Command& command, StatePtr& state) {
  Pipe written, lastWords;
  const Command tail{"tail", {Argument().Text("-c"), Argument().Text("4096")}, "c:\\"};
  if (!written.Open() || !lastWords.Open() ||
      StartWith({written.Read(), lastWords.Write()}, tail, state) != 0)
    return StartWith({}, command, state);
  const IoError error = StartWith({.output = written.Write()}, command, state);
  if (!error) state->lastWords = std::exchange(lastWords.Read(), -1);
  return error;
}

IoError StartOnTerminal(Command command, Process* keep) {
  const auto terminal = std::make_shared<PasswordTerminal>(std::exchange(command.password, {}));
  if (IoError error = terminal->Open()) return error;
  command.input = terminal->Path();
  if (command.output.empty()) command.output = terminal->Path();
  Process process;
  if (IoError error = Start(command, &process)) return error;
  try {
    std::thread([=] { terminal->Serve(process); }).detach();
  } catch (const std::system_error&) {
    Terminate(process);
    return io::kNoMemory;
  }
  if (keep) *keep = process;
  return 0;
}

}  // namespace

IoError Start(const Command& command, Process* keep) {
  if (!command.password.empty()) return StartOnTerminal(command, keep);
  StatePtr state;
  const IoError error = command.keepsLastLines ? StartHeard(command, state) : StartWith({}, command, state);
  if (!error && keep) keep->state_ = state;
  return error;
}

std::string Process::LastLines() const {
  constexpr int kPatienceMs = 200;
  if (!state_ || state_->lastWords < 0) return {};
  pollfd ready{.fd = state_->lastWords, .events = POLLIN, .revents = 0};
  char words[4096];
  const ssize_t size = poll(&ready, 1, kPatienceMs) > 0 ? read(ready.fd, words, sizeof words) : 0;
  return size > 0 ? LastLinesOf({words, static_cast<std::size_t>(size)}) : std::string();
}

int StartedPrograms() {
  return started;
}

bool JobRunning(const Process& process) {
  return process.Running() || (process.state_ && !JobOf(process.state_->id, false).empty());
}

// SIGTERM first, so that packers can remove their temporary files; SIGKILL for what still runs after a while.
void Terminate(const Process& process) {
  if (!process.state_) return;
  const auto signalJob = [state = process.state_](int signal) {
    std::lock_guard guard(state->mutex);
    const std::vector<pid_t> job = JobOf(state->id, state->running);
    for (const pid_t id : job) kill(id, signal);
    return !job.empty();
  };
  if (!signalJob(SIGTERM)) return;
  signalJob(SIGCONT);
  std::thread([signalJob] {
    const auto end = std::chrono::steady_clock::now() + kTimeToEnd;
    while (std::chrono::steady_clock::now() < end) {
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
      if (!signalJob(0)) return;
    }
    signalJob(SIGKILL);
  }).detach();
}

std::string FindProgram(std::string_view name) {
  if (name.empty() || !IsBareName(name)) return {};
  std::vector<std::string> names{std::string(name)};
  if (name.size() > 4 && SameNoCase(name.substr(name.size() - 4), ".exe")) {
    names.emplace_back(name.substr(0, name.size() - 4));
    names.push_back(LowerAscii(names.back()));
  }
  const std::string folders = HostEnv("PATH");
  for (const std::string& each : names) {
    for (std::string_view rest = folders; !rest.empty();) {
      const std::size_t end = std::min(rest.find(':'), rest.size());
      const std::string folder(rest.substr(0, end));
      rest.remove_prefix(std::min(end + 1, rest.size()));
      const std::string host = folder + "/" + NameToHost(each);
      if (folder.starts_with('/') && IsExecutable(host)) return ProgramPath(host);
    }
  }
  return {};
}

bool IsProgram(std::string_view path) {
  const std::string host = HostPath(path);
  if (host.empty() || !IsExecutable(host)) return false;
  char start[4] = {};
  std::ifstream(host, std::ios::binary).read(start, sizeof start);
  return std::memcmp(start, "\177ELF", 4) == 0 || std::memcmp(start, "#!", 2) == 0;
}
