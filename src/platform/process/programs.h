// Starts other programs, always from a list of arguments and never through a shell: a file's name could run
// commands there. Only what the user typed as a command line goes to an interpreter.
//
//   const Command command{"zip", {Argument().Text("-r"), Argument().Path(archive)}, folder};
//   Process process;
//   if (IoError error = Start(command, &process)) return error;
//   process.Wait(-1);
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/errors.h"

// One argument, built from pieces: Argument().Text("-o").Path(folder). A path becomes a host path at the
// start, and a bare name that begins with "-" is passed as "./-name".
class Argument {
 public:
  Argument& Text(std::string_view piece);
  Argument& Path(
      std::string_view programPath);  // a relative one counts from the folder where the program starts
  Argument& Add(const Argument& other);
  std::string ForHost() const;
  bool operator==(const Argument&) const = default;

 private:
  struct Piece {
    std::string text;
    bool path;
    bool operator==(const Piece&) const = default;
  };
  std::vector<Piece> pieces_;
};

struct Command {
  std::string program;  // program path, or a bare name to look for in PATH
  std::vector<Argument> arguments;
  std::string folder;  // where it starts; empty: CurrentDir()
  // Files for its standard input and output; the output file is made or emptied.
  std::string input = {}, output = {};
  bool keepsLastLines = false;  // of all that it writes, in place of `output`
  // Typed whenever the program asks for it, on a terminal that is its input then, and its output unless a
  // file is named. Arguments are no place for a password: every user can read them.
  std::string password = {};
};

// A handle that can be copied. Children that nobody keeps are collected by themselves.
class Process {
 public:
  bool Started() const { return state_ != nullptr; }
  bool Running() const;
  bool Wait(int ms) const;  // true when it has ended; -1 waits for ever
  int ExitCode() const;     // 128 + n: ended by signal n
  // Of a command that keeps them, once it has ended. "" while a program that it has left behind may still
  // write.
  std::string LastLines() const;
  struct State;

 private:
  friend IoError Start(const Command& command, Process* keep);
  friend IoError RunInterpreter(std::string_view line, std::string_view folder, bool keepOpen, Process* keep);
  friend bool JobRunning(const Process& process);
  friend void Terminate(const Process& process);
  std::shared_ptr<State> state_;
};
// 0 when it runs. Else io::kNotFound, kNoPath, kDenied, kNoMemory, kBadFormat or kInUse. The child runs
// in a session of its own and inherits nothing that we have open; its other output goes nowhere.
[[nodiscard]] IoError Start(const Command& command, Process* keep = nullptr);
int StartedPrograms();                    // since this program began
bool JobRunning(const Process& process);  // the program or anything that it started
void Terminate(const Process& process);   // all of them

// Names a program of the system, never one that lies in some folder: anybody may have put it there.
inline bool IsBareName(std::string_view program) {
  return program.find_first_of("\\/:") == program.npos;
}
std::string FindProgram(std::string_view name);  // in PATH only; "arj.exe" also as "arj"; "" when missing
bool IsProgram(std::string_view path);           // execute bit, and begins as ELF or with "#!"
// Whether opening it runs it: a program whose name says nothing else. "photo.jpg" is a picture, whatever it
// holds.
bool OpensAsProgram(std::string_view path);
// How to open (edit, print ...) a document: the user's file types, then the desktop's own choice. A link
// opens by its target. A desktop entry is a program when it may be executed or lies among the applications,
// else text.
std::optional<Command> ProgramFor(std::string_view path, std::string_view verb = "open");
// What the user may choose from when nothing opens a document by itself.
struct OpensWith {
  std::string name;
  Command command;
};
std::vector<OpensWith> ProgramsToOpen(std::string_view path);
// A command kept as text: blanks outside double quotes separate, "\" is an ordinary character. The path goes
// into every argument that holds %1, or becomes one more argument.
Command CommandFromText(std::string_view text, std::string_view path = {});

[[nodiscard]] IoError OpenTerminal(std::string_view folder);
// What the user typed, in $ComSpec, or in /bin/sh with copy, type, dir, ren and del. Program paths become
// host paths, text in double quotes arrives as it stands, wildcards outside quotes work. keepOpen shows it in
// a terminal that stays; without a terminal emulator it runs plainly.
[[nodiscard]] IoError RunInterpreter(std::string_view line, std::string_view folder, bool keepOpen,
                                     Process* keep = nullptr);
std::string LineForShell(std::string_view line);  // the translation alone
[[nodiscard]] IoError PlaySoundFile(std::string_view path);
[[nodiscard]] IoError OpenUrl(std::string_view url);  // http, https, ftp and mailto only; else io::kDenied
