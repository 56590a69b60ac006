#include "archives/packers/packer_commands.h"

#include <algorithm>
#include <initializer_list>
#include <span>

#include "archives/archive_entry.h"
#include "foundation/files/launch.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/files/links.h"
#include "platform/paths.h"

namespace archives {
namespace {

using enum Dialect;
constexpr std::size_t kLongestLine = 100'000;  // bytes of names; the host takes at least 128 KB

// A part of a command line: one argument, several or none.
struct Words {
  Words(const char* word) : Words(std::string(word)) {}
  Words(const std::string& word) : Words(Argument().Text(word)) {}
  Words(const Argument& argument) : arguments{argument} {}
  Words(std::initializer_list<Words> parts) {
    for (const Words& part : parts) Add(part.arguments);
  }
  void Add(const std::vector<Argument>& more) { arguments.insert(arguments.end(), more.begin(), more.end()); }
  std::vector<Argument> arguments;
};

Words If(bool condition, const Words& words) {
  return condition ? words : Words{};
}

bool KeepsFolders(const PackerTask& task) {
  const auto liesInFolder = [](const std::string& name) { return name.find('/') != name.npos; };
  return !task.innerFolder.empty() || (task.withPaths && std::ranges::any_of(task.names, liesInFolder));
}

// What the lines below are made of. `names` and the list file hold the names of this call.
struct Call {
  Call(const PackerTask& task, std::span<const std::string> literalNames, const std::string& listFile)
      : task(task), listFile(listFile) {
    options.Add(CommandFromText("packer " + task.options).arguments);
    for (const std::string& name : literalNames) names.Add({Argument().Text(name)});
  }

  Words List(const char* mark) const { return Argument().Text(mark).Path(listFile); }
  Words Target(const char* option = "") const {
    return If(unpacks, Argument().Text(option).Text(AddSlash(HostPath(task.folder))));
  }
  Words Password(const char* option) const { return If(encrypted, option + task.password); }

  const PackerTask& task;
  const std::string& listFile;
  const bool packs = task.verb <= PackerVerb::Move, moves = task.verb == PackerVerb::Move,
             deletes = task.verb == PackerVerb::Delete, unpacks = task.verb == PackerVerb::Unpack,
             tests = task.verb == PackerVerb::Test;
  const bool keepsPaths = task.withPaths && !tests, flat = !task.withPaths && !tests;
  const bool listed = !task.names.empty();  // else the whole archive is unpacked or tested
  const bool encrypted = !task.password.empty();
  const Words archive = Argument().Path(task.archive);
  const Words mask = If(!task.mask.empty(), task.mask);
  const char* const a = moves ? "m" : "a";  // what ARJ, LHA, RAR, UC2 and ACE call packing ...
  const char* const x = tests ? "t" : keepsPaths ? "x" : "e";  // ... and unpacking
  Words options = {}, names = {};
};

// One function for each program: its arguments in the order in which it wants them.
// clang-format off

Words ZipLine(const Call& c) {
  if (c.deletes) return {"-d", c.archive, c.List("@")};
  return {c.archive, c.options, If(c.keepsPaths, "-P"), If(c.task.hidden, {"-whs", "-Jhrs"}), If(c.moves, "-m"),
          c.Password("-s"), c.List("@")};
}

Words PipedZipLine(const Call& c) {
  if (c.deletes) return {"-d", c.archive, "-@"};
  return {c.archive, c.options, If(c.flat, "-j"), If(c.task.hidden, "-S"), If(c.moves, "-m"), c.Password("-s"), "-@"};
}

Words HostZipLine(const Call& c) {
  if (c.deletes) return {"-nw", "-d", c.archive, "-@"};
  return {"-nw", "-y", c.archive, c.options, If(c.flat, "-j"), If(c.moves, "-m"), "-@"};
}

Words UnzipLine(const Call& c) {
  return {c.archive, c.Target(), c.options, c.mask, If(c.listed, c.List("@")), If(c.keepsPaths, "-d"),
          If(c.unpacks, "-o"), If(c.tests, "-t"), c.Password("-s")};
}

Words HostUnzipLine(const Call& c) {
  return {c.tests ? "-t" : "-o", If(c.flat, "-j"), c.options, c.archive, c.names, c.mask,
          If(c.unpacks, {"-d", c.Target()})};
}

Words ArjLine(const Call& c) {
  if (c.deletes) return {"d", c.archive, c.List("!"), "-p1"};
  if (c.packs)
    return {c.a, c.archive, c.options, "-p", If(c.task.hidden, "-a"), If(c.flat, "-e"),
            If(c.task.selfExtracting, "-je1"), c.Password("-g"), c.List("!")};
  return {c.x, c.archive, c.Target(), c.options, c.mask, If(c.listed, c.List("!")), "-jyc", "-p1",
          If(c.unpacks, "-jyo"), If(c.task.volumes, "-v"), c.Password("-g")};
}

// "-jyv" and "-jyn" answer its questions; "-g?" makes it ask for the password.
Words HostArjLine(const Call& c) {
  if (c.deletes) return {"d", c.archive, c.List("!"), "-p1"};
  if (c.packs)
    return {c.a, c.archive, c.options, "-p", "-a", "-jyv", If(c.flat, "-e"), If(c.task.selfExtracting, "-je1"),
            If(c.encrypted, "-g?"), c.List("!")};
  return {c.x, c.archive, c.Target(), c.options, c.mask, If(c.listed, c.List("!")), "-jyc", If(c.listed, "-p"),
          If(c.unpacks, "-jyo"), "-jyn", If(c.task.volumes, {"-v", "-jyv"}), If(c.encrypted, "-g?")};
}

Words LhaLine(const Call& c) {
  if (c.deletes) return {"d", c.archive, c.List("@"), "-r2"};
  if (c.packs)
    return {c.a, c.archive, c.options, If(c.moves, "/c"), If(c.task.hidden, "/a"), If(c.keepsPaths, "/x1"),
            c.List("@")};
  return {c.x, c.archive, c.Target(), c.options, c.mask, If(c.listed, c.List("@")), If(c.keepsPaths, "-x1"), "-r2",
          If(c.unpacks, {"-m1", "-c1"})};
}

// Options are letters behind the verb.
Words HostLhaLine(const Call& c) {
  if (c.deletes) return {"d", c.archive, c.names};
  if (c.packs) return {"a" + ReplaceChar(ReplaceChar(c.task.options, '-', ""), ' ', ""), c.archive, c.names};
  return {c.tests ? "t" : c.Target(c.flat ? "xfiw=" : "xfw="), c.archive, c.names, c.mask};
}

Words RarLine(const Call& c) {
  if (c.deletes) return {"d", "-c-", c.archive, c.List("@")};
  if (c.packs)
    return {c.a, "-c-", c.archive, c.options, If(!c.task.innerFolder.empty(), "-ap" + c.task.innerFolder),
            If(c.flat, "-ep"), If(c.task.selfExtracting, "-sfx"), If(c.encrypted, "-p"), c.List("@")};
  return {c.x, If(c.listed && c.unpacks, "-c-"), c.archive, c.Target(), c.options, c.mask,
          If(c.listed, c.List("@")), If(c.unpacks, "-o+"), If(c.encrypted, "-p")};
}

// To delete, and to unpack or test single files, it reads a script (ListOf).
Words Uc2Line(const Call& c) {
  if (c.deletes) return c.List("@");
  if (c.packs)
    return {c.a, If(KeepsFolders(c.task), "##\\" + c.task.innerFolder), c.archive, c.options, c.List("@")};
  if (c.listed) return {c.List("@"), c.options, c.mask};
  return {c.tests ? Words("t") : Words{"es", "-f"}, c.archive, c.Target("##"), c.options, c.mask};
}

Words AceLine(const Call& c) {
  if (c.deletes) return {"d", "-f", c.archive, c.List("@")};
  if (c.packs)
    return {c.a, "-f", If(c.flat, "-ep"), If(c.task.selfExtracting, "-sfx"), c.options, c.Password("-p"), c.archive,
            c.List("@")};
  return {c.x, c.Password("-p"), c.archive, c.Target(), c.options, c.mask, If(c.listed, c.List("@")), "-r",
          If(c.listed, "-f"), If(c.unpacks, {"-y", "-o"})};
}

Words LineFor(Dialect dialect, const Call& call) {
  switch (dialect) {
    case Zip: return ZipLine(call);
    case PipedZip: return PipedZipLine(call);
    case HostZip: return HostZipLine(call);
    case Unzip: return UnzipLine(call);
    case HostUnzip: return HostUnzipLine(call);
    case Arj: return ArjLine(call);
    case HostArj: return HostArjLine(call);
    case Lha: return LhaLine(call);
    case HostLha: return HostLhaLine(call);
    case Rar: return RarLine(call);
    case Uc2: return Uc2Line(call);
    case Ace: return AceLine(call);
  }
  return {};
}
// clang-format on

bool ReadsNamesFromInput(Dialect dialect) {
  return dialect == PipedZip || dialect == HostZip;
}
bool TakesNamesOnLine(Dialect dialect) {
  return dialect == HostUnzip || dialect == HostLha;
}
// The others are known for the old platform only, and take the password as an argument.
bool AsksForPassword(Dialect dialect) {
  return dialect == HostUnzip || dialect == HostArj || dialect == Rar;
}

// Most programs read names as patterns. Nothing: this one cannot be made to take the name as it stands.
std::optional<std::string> Literally(Dialect dialect, std::string_view name) {
  const auto has = [&](const char* characters) { return name.find_first_of(characters) != name.npos; };
  if (name.empty() || has("\r\n")) return std::nullopt;
  if (dialect == HostZip) return std::string(name);
  if (dialect != HostArj && dialect != HostUnzip) {
    const bool looksLikeSwitch = (dialect == HostLha || dialect == Uc2) && name.find_first_of("-@#&!$") == 0;
    const bool misread = has("*?") || looksLikeSwitch || (dialect == Uc2 && has(" \t"));
    return misread ? std::nullopt : std::optional(std::string(name));
  }
  if (dialect == HostArj && has("\\")) return std::nullopt;
  std::string literal;
  for (std::size_t i = 0; i < name.size(); ++i) {
    const char c = name[i];
    const bool atEnd = i == 0 || i + 1 == name.size();
    const bool bracketed =
        c == '[' || c == '*' || c == '?' || (dialect == HostArj && atEnd && (c == ' ' || c == '"'));
    const bool escaped = dialect == HostUnzip && (c == '\\' || (i == 0 && c == '-'));
    literal += bracketed ? std::string{'[', c, ']'} : escaped ? std::string{'\\', c} : std::string{c};
  }
  return literal;
}

// For deleting, unpacking and testing, the list of UC2 is a script.
std::string ListOf(Dialect dialect, const PackerTask& task, std::span<const std::string> names) {
  std::string list, indent;
  if (dialect == Uc2 && task.verb >= PackerVerb::Delete) {
    const std::string archive = HostPath(task.archive);
    if (task.verb == PackerVerb::Test) return "T " + archive + "\n";
    list = task.verb == PackerVerb::Delete ? "ds " + archive + "\n"
                                           : "EF " + archive + (KeepsFolders(task) ? " ##" : " #") +
                                                 AddSlash(HostPath(task.folder)) + "\n";
    if (task.verb == PackerVerb::Unpack) indent = "   ";
  }
  for (const std::string& name : names) list += indent + name + "\n";
  return list;
}

// A spanning ZIP program must build its archive in place, so its switch for another folder goes.
Command StartOf(const PackerProgram& program, const PackerTask& task) {
  Command command = program.command;
  command.folder = task.folder;
  if (program.dialect <= HostZip && task.options.find("-&") != task.options.npos)
    std::erase_if(command.arguments, [](const Argument& each) {
      return each.ForHost().starts_with("-b") || each.ForHost().starts_with("/b");
    });
  return command;
}

PackerCall CallFor(const PackerProgram& program, const PackerTask& task, std::span<const std::string> names,
                   const std::string& listFile) {
  PackerCall call{StartOf(program, task), ListOf(program.dialect, task, names)};
  for (Argument& word : LineFor(program.dialect, Call(task, names, listFile)).arguments)
    call.command.arguments.push_back(std::move(word));
  if (ReadsNamesFromInput(program.dialect)) call.command.input = listFile;
  if (AsksForPassword(program.dialect)) call.command.password = task.password;
  return call;
}

struct Setting {
  int type;
  const char *key, *fallback;
  Dialect dialect;
  const char* hostName;  // of Debian's program for it
  Dialect hostDialect;
};
constexpr Setting kUnzip = {kZip, "UnZIP", "pkunzip.exe", Unzip, "unzip", HostUnzip};
constexpr Setting kSettings[] = {
    {kZip, "ZIP", "pkzip.exe", Zip, "zip", HostZip}, {kArj, "ARJ", "arj.exe", Arj, "arj", HostArj},
    {kLha, "LHA", "lha.exe", Lha, "lha", HostLha},   {kRar, "RAR", "rar.exe", Rar, "rar", Rar},
    {kUc2, "UC2", "uc.exe", Uc2, "uc", Uc2},         {kAce, "ACE", "ace32.exe", Ace, "ace", Ace},
};

// Debian's lhasa also answers to "lha", but only unpacks. jlha packs, too; where it is missing, the user is
// told its name.
bool NeedsJlha(const std::string& program) {
  const std::string lha = FindProgram(program);
  return lha.empty() || NameOf(BehindLinks(lha)) == "lhasa";
}

}  // namespace

PackerProgram PackerProgramFor(int type, PackerVerb verb) {
  const Setting* found = std::ranges::find(kSettings, type, &Setting::type);
  if (found == std::end(kSettings)) return {};
  const Setting& setting = type == kZip && verb >= PackerVerb::Unpack ? kUnzip : *found;
  const IniFile settings = MainSettings();
  const std::string stored = settings.Get("Packer", setting.key, setting.fallback);
  PackerProgram program{ParseStoredCommand(stored), setting.dialect};
  if (stored == setting.fallback && !IsInstalled(program)) program.command.program = setting.hostName;
  if (program.dialect == Zip && settings.GetInt("Packer", "zipnt", 0) != 0) program.dialect = PipedZip;

  std::string name = LowerAscii(NameOf(program.command.program));
  if (name.ends_with(".exe")) name.resize(name.size() - 4);
  if (type == kLha && verb < PackerVerb::Unpack && name == "lha" && IsBareName(program.command.program) &&
      NeedsJlha(name))
    program.command.program = name = "jlha";
  if (name == setting.hostName || (type == kLha && name == "jlha")) program.dialect = setting.hostDialect;
  return program;
}

bool IsInstalled(const PackerProgram& program) {
  const std::string& name = program.command.program;
  return IsBareName(name) ? !FindProgram(name).empty() : PathExists(name);
}

bool TakesPackPassword(Dialect dialect) {
  return dialect == Zip || dialect == PipedZip || dialect == Arj || dialect == HostArj || dialect == Rar ||
         dialect == Ace;
}

bool TakesFolderNames(Dialect dialect) {
  return dialect == HostZip || dialect == HostArj || dialect == PipedZip;
}

bool StoresLinks(Dialect dialect) {
  return dialect == HostZip || dialect == HostArj;
}

std::optional<std::vector<PackerCall>> PackerCalls(const PackerProgram& program, const PackerTask& task,
                                                   const std::string& listFile) {
  std::vector<std::string> names;
  for (const std::string& name : task.names) {
    std::optional<std::string> literal = Literally(program.dialect, name);
    if (!literal) return std::nullopt;
    names.push_back(std::move(*literal));
  }
  const bool onLine = TakesNamesOnLine(program.dialect);
  std::vector<PackerCall> calls;
  std::span<const std::string> left = names;
  do {
    std::size_t count = 0;
    for (std::size_t bytes = 0; count < left.size() && (!onLine || bytes < kLongestLine);)
      bytes += left[count++].size() + 1 + sizeof(char*);
    calls.push_back(CallFor(program, task, left.first(count), listFile));
    left = left.subspan(count);
  } while (!left.empty());
  return calls;
}

}  // namespace archives
