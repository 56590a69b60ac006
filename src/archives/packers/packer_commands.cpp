#include "archives/packers/packer_commands.h"

#include <algorithm>
#include <map>
#include <span>

#include "archives/archive_entry.h"
#include "foundation/files/launch.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/paths.h"

namespace archives {
namespace {

using enum Dialect;
constexpr std::size_t kLongestLine = 100'000;  // bytes of names; the host takes at least 128 KB

// The words behind the program. "when?word" stands only under that condition; several may be chained. "<"
// makes the list the standard input.
struct Row {
  Dialect dialect;
  const char *pack, *remove, *unpack;  // the last one also tests
};

// clang-format off
constexpr Row kRows[] = {
    {Zip, "{archive} {options} paths?-P hidden?-whs hidden?-Jhrs move?-m password?-s{password} @{list}",
     "-d {archive} @{list}", ""},
    {PipedZip, "{archive} {options} flat?-j hidden?-S move?-m password?-s{password} -@ <", "-d {archive} -@ <", ""},
    {HostZip, "-nw -y {archive} {options} flat?-j move?-m -@ <", "-nw -d {archive} -@ <", ""},
    {Unzip, "", "",
     "{archive} unpack?{target} {options} {mask} listed?@{list} paths?-d unpack?-o test?-t password?-s{password}"},
    {HostUnzip, "", "",
     "unpack?-o test?-t flat?-j {options} {archive} {names} {mask} unpack?-d unpack?{target}"},
    {Arj, "{a} {archive} {options} -p hidden?-a flat?-e sfx?-je1 password?-g{password} !{list}",
     "d {archive} !{list} -p1",
     "{x} {archive} unpack?{target} {options} {mask} listed?!{list} -jyc -p1 unpack?-jyo volumes?-v "
     "password?-g{password}"},
    {HostArj, "{a} {archive} {options} -p -a -jyv flat?-e sfx?-je1 password?-g{ask} !{list}",
     "d {archive} !{list} -p1",
     "{x} {archive} unpack?{target} {options} {mask} listed?!{list} -jyc listed?-p unpack?-jyo -jyn "
     "volumes?-v volumes?-jyv password?-g{ask}"},
    {Lha, "{a} {archive} {options} move?/c hidden?/a paths?/x1 @{list}", "d {archive} @{list} -r2",
     "{x} {archive} unpack?{target} {options} {mask} listed?@{list} paths?-x1 -r2 unpack?-m1 unpack?-c1"},
    {HostLha, "a{options} {archive} {names}", "d {archive} {names}",
     "test?t paths?xfw={target} flat?xfiw={target} {archive} {names} {mask}"},
    {Rar, "{a} -c- {archive} {options} inner?-ap{inner} flat?-ep sfx?-sfx password?-p @{list}",
     "d -c- {archive} @{list}",
     "{x} listed?unpack?-c- {archive} unpack?{target} {options} {mask} listed?@{list} unpack?-o+ password?-p"},
    {Uc2, "{a} nested?##\\{inner} {archive} {options} @{list}", "@{list}",
     "listed?@{list} whole?test?t whole?unpack?es whole?unpack?-f whole?{archive} whole?unpack?##{target} "
     "{options} {mask}"},
    {Ace, "{a} -f flat?-ep sfx?-sfx {options} password?-p{password} {archive} @{list}", "d -f {archive} @{list}",
     "{x} password?-p{password} {archive} unpack?{target} {options} {mask} listed?@{list} -r listed?-f "
     "unpack?-y unpack?-o"},
};
// clang-format on

// The others are known for the old platform only, and take it as an argument.
constexpr bool AsksForPassword(Dialect dialect) {
  return dialect == HostUnzip || dialect == HostArj || dialect == Rar;
}

std::string_view WordsFor(Dialect dialect, PackerVerb verb) {
  const Row& row = *std::ranges::find(kRows, dialect, &Row::dialect);
  return verb == PackerVerb::Delete ? row.remove : verb <= PackerVerb::Move ? row.pack : row.unpack;
}

bool Holds(std::string_view condition, const PackerTask& task) {
  const bool test = task.verb == PackerVerb::Test;
  const bool nested = std::ranges::any_of(task.names, [](auto& name) { return name.find('/') != name.npos; });
  const std::map<std::string_view, bool> conditions = {
      {"move", task.verb == PackerVerb::Move},
      {"unpack", !test},
      {"test", test},
      {"paths", !test && task.withPaths},
      {"flat", !test && !task.withPaths},
      {"listed", !task.names.empty()},
      {"whole", task.names.empty()},
      {"nested", (task.withPaths && nested) || !task.innerFolder.empty()},
      {"inner", !task.innerFolder.empty()},
      {"hidden", task.hidden},
      {"sfx", task.selfExtracting},
      {"volumes", task.volumes},
      {"password", !task.password.empty()},
  };
  return conditions.at(condition);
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

// For unpacking and deleting, UC2's list is a script.
std::string ListOf(Dialect dialect, const PackerTask& task, std::span<const std::string> names) {
  std::string list, indent;
  if (dialect == Uc2 && task.verb >= PackerVerb::Delete) {
    const std::string archive = HostPath(task.archive);
    if (task.verb == PackerVerb::Test) return "T " + archive + "\n";
    list = task.verb == PackerVerb::Delete ? "ds " + archive + "\n"
                                           : "EF " + archive + (Holds("nested", task) ? " ##" : " #") +
                                                 AddSlash(HostPath(task.folder)) + "\n";
    if (task.verb == PackerVerb::Unpack) indent = "   ";
  }
  for (const std::string& name : names) list += indent + name + "\n";
  return list;
}

// One word of a row, with its placeholder filled.
void AddWord(std::string_view word, const PackerTask& task, std::span<const std::string> names,
             const std::string& listFile, Command& command) {
  const std::size_t open = std::min(word.find('{'), word.size());
  const std::string_view placeholder = word.substr(open);
  Argument argument = Argument().Text(word.substr(0, open));
  const auto add = [&](const Argument& each) { command.arguments.push_back(each); };
  if (word == "<") {
    command.input = listFile;
  } else if (word == "{options}") {
    for (const Argument& option : CommandFromText("packer " + task.options).arguments) add(option);
  } else if (word == "{names}") {
    for (const std::string& name : names) add(Argument().Text(name));
  } else if (word == "{mask}") {
    if (!task.mask.empty()) add(Argument().Text(task.mask));
  } else if (placeholder == "{archive}" || placeholder == "{list}") {
    add(argument.Path(placeholder == "{list}" ? listFile : task.archive));
  } else if (placeholder == "{target}") {
    add(argument.Text(AddSlash(HostPath(task.folder))));
  } else {
    const std::map<std::string_view, std::string> texts = {
        {"", ""},
        {"{a}", task.verb == PackerVerb::Move ? "m" : "a"},
        {"{x}", task.verb == PackerVerb::Test ? "t"
                : task.withPaths              ? "x"
                                              : "e"},
        {"{options}", ReplaceChar(ReplaceChar(task.options, '-', ""), ' ', "")},  // letters behind the verb
        {"{inner}", task.innerFolder},
        {"{ask}", "?"},
        {"{password}", task.password}};
    add(argument.Text(texts.at(placeholder)));
  }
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
  if (AsksForPassword(program.dialect)) call.command.password = task.password;
  for (const std::string_view word : Split(WordsFor(program.dialect, task.verb), ' ')) {
    const std::vector<std::string_view> parts = Split(word, '?');
    if (std::all_of(parts.begin(), parts.end() - 1, [&](std::string_view when) { return Holds(when, task); }))
      AddWord(parts.back(), task, names, listFile, call.command);
  }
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

}  // namespace

PackerProgram PackerProgramFor(int type, PackerVerb verb) {
  const Setting* found = std::ranges::find(kSettings, type, &Setting::type);
  if (found == std::end(kSettings)) return {};
  const Setting& setting = type == kZip && verb >= PackerVerb::Unpack ? kUnzip : *found;
  const IniFile settings = MainSettings();
  const std::string stored = settings.Get("Packer", setting.key, setting.fallback);
  PackerProgram program{ParseStoredCommand(stored), setting.dialect};
  if (type == kZip && stored == setting.fallback && !IsInstalled(program))
    program.command.program = setting.hostName;
  if (program.dialect == Zip && settings.GetInt("Packer", "zipnt", 0) != 0) program.dialect = PipedZip;

  std::string name = LowerAscii(NameOf(program.command.program));
  if (name.ends_with(".exe")) name.resize(name.size() - 4);
  if (name == setting.hostName || (type == kLha && name == "jlha")) program.dialect = setting.hostDialect;
  return program;
}

bool IsInstalled(const PackerProgram& program) {
  const std::string& name = program.command.program;
  return IsBareName(name) ? !FindProgram(name).empty() : PathExists(name);
}

bool TakesPackPassword(Dialect dialect) {
  return WordsFor(dialect, PackerVerb::Add).find("password?") != std::string_view::npos;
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
  const bool onLine = WordsFor(program.dialect, task.verb).find("{names}") != std::string_view::npos;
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
