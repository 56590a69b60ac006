#include "fileops/shell/associations.h"

#include <algorithm>
#include <set>

#include "foundation/settings.h"
#include "foundation/text/program_variables.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"
#include "platform/paths.h"
#include "platform/process/programs.h"
#include "platform/registry.h"

namespace shell {
namespace {

const std::string kOpenCommand = "\\shell\\open\\command";

IniFile FileOf(AssociationKind kind) {
  return kind == AssociationKind::FileTypes ? IniFile("WIN.INI") : MainSettings();
}
const char* SectionOf(AssociationKind kind) {
  return kind == AssociationKind::PackerPlugins ? "PackerPlugins" : "Extensions";
}
std::string Bare(const std::string& extension) {
  return extension.substr(extension.starts_with('.'));
}
std::string WithoutTail(const std::string& value) {
  return value.substr(0, value.find(" ^"));
}

std::string BeforeDocument(std::string command) {
  const std::size_t document = command.find("%1");
  if (document == command.npos) return command;
  command.erase(document);
  if (command.ends_with('"')) command.pop_back();
  while (command.ends_with(' ')) command.pop_back();
  return command;
}

// An empty line for a type that nothing opens.
AssociationChoice ChoiceOfType(const std::string& type) {
  const std::string command = FileTypes().Get(type + kOpenCommand).value_or("");
  if (command.empty()) return {};
  const std::string description = FileTypes().Get(type).value_or("");
  return {(description.empty() ? type : description) + " (" + command + ")", type};
}

// The program in quotes and what follows it; "" when the text names none.
std::string CommandOf(const std::string& text) {
  const auto found = [](const std::string& name) {
    const std::string path = TypedPath(ExpandPercentVars(name));
    return IsProgram(path) || !FindProgram(path).empty();
  };
  if (text.starts_with('"')) return found(text.substr(1, text.find('"', 1) - 1)) ? text : "";
  for (std::size_t end = 0; end != text.npos;) {
    end = text.find(' ', end + 1);
    if (const std::string program = text.substr(0, end); found(program))
      return AddQuotes(TypedPath(program)) + text.substr(program.size());
  }
  return {};
}

IoError SetType(const std::string& extension, const std::string& type) {
  if (const IoError error = FileTypes().DeleteTree(extension + "\\shell")) return error;
  return FileTypes().Set(extension, {}, type);
}

IoError SetProgram(const std::string& extension, const std::string& command) {
  KeyStore& keys = FileTypes();
  std::string type = keys.Get(extension).value_or("");
  if (type.empty()) type = Bare(extension) + "_file";
  IoError error = SetType(extension, type);
  if (!error && keys.Get(type).value_or("").empty()) error = keys.Set(type, {}, Bare(extension) + " file");
  if (!error)
    error =
        keys.Set(type + kOpenCommand, {}, command.find("%1") == command.npos ? command + " \"%1\"" : command);
  return error ? error : keys.Set(type + "\\shell", {}, "open");
}

bool IsOfPrograms(const std::string& extension) {
  constexpr std::string_view kPrograms[] = {".exe", ".com", ".bat", ".pif", ".lnk"};
  return std::ranges::any_of(kPrograms, [&](std::string_view each) { return SameNoCase(each, extension); });
}

bool NamesOtherKeys(const std::string& extension) {
  if (extension.find_first_of("\\/") != extension.npos) return true;
  return !extension.starts_with('.') && !FileTypes().SubKeys(extension).empty();
}

}  // namespace

AssociationLists ListAssociations(AssociationKind kind) {
  AssociationLists lists;
  std::set<std::string> lines;
  const auto offer = [&](AssociationChoice choice) {
    if (!choice.line.empty() && lines.insert(choice.line).second) lists.choices.push_back(std::move(choice));
  };
  if (kind == AssociationKind::FileTypes) {
    for (const std::string& key : FileTypes().SubKeys({}))
      key.starts_with('.') ? lists.extensions.push_back(Bare(key)) : offer(ChoiceOfType(key));
  } else {
    for (const auto& [extension, value] : FileOf(kind).Section(SectionOf(kind))) {
      if (value.empty() || value == LoadLangString(text::kNone)) continue;
      lists.extensions.push_back(extension);
      offer({WithoutTail(value)});
    }
  }
  std::ranges::sort(lists.extensions);
  std::ranges::sort(lists.choices, {}, &AssociationChoice::line);
  return lists;
}

std::string NormalExtension(std::string_view typed) {
  const std::string plain = ReplaceChar(typed, ' ', "");
  return plain.find('.') == plain.npos ? "." + plain : plain;
}

AssociationChoice AssociationOf(AssociationKind kind, const std::string& extension) {
  if (kind == AssociationKind::FileTypes) {
    if (const auto type = FileTypes().Get(extension))
      if (AssociationChoice choice = ChoiceOfType(*type); !choice.line.empty()) return choice;
    if (const auto command = FileTypes().Get(extension + kOpenCommand)) return {BeforeDocument(*command)};
  }
  return {WithoutTail(FileOf(kind).Get(SectionOf(kind), Bare(extension)))};
}

AssociationOutcome SaveAssociation(const AssociateRequest& request, const std::string& extension,
                                   const AssociationChoice& choice) {
  const bool types = request.kind == AssociationKind::FileTypes,
             plugins = request.kind == AssociationKind::PackerPlugins;
  if (extension.find('*') != extension.npos || (extension == "." && !types)) return {};
  if (NamesOtherKeys(extension)) return {.refusal = FormatText(text::kInvalidExtension, extension)};
  if (types && IsOfPrograms(extension)) return {.refusal = LoadLangString(text::kProgramNeedsNoAssociation)};

  IoError error = 0;
  std::string value;
  if (choice.line.empty() || choice.line == LoadLangString(text::kNone)) {
    if (types) error = FileTypes().DeleteTree(extension);
  } else if (plugins) {
    value = TypedPath(choice.line);
    std::string fault;
    if (!request.isPlugin(ExpandPercentVars(value), &fault))
      return {.refusal = LoadLangString(text::kNoValidPackerPlugin) + "\r\r" + fault};
  } else {
    const std::string command = choice.type.empty()
                                    ? CommandOf(choice.line)
                                    : FileTypes().Get(choice.type + kOpenCommand).value_or("");
    if (command.empty()) return {.refusal = LoadLangString(text::kProgramNotFound)};
    if (types) error = choice.type.empty() ? SetProgram(extension, command) : SetType(extension, choice.type);
    value = BeforeDocument(command) + " ^" + extension;
  }
  // Files without an extension have a type, but no line.
  if (!error && extension != ".")
    error = FileOf(request.kind).Set(SectionOf(request.kind), Bare(extension), value);
  return {!error, error ? FormatText(text::kChangeNotSaved, error) : ""};
}

}  // namespace shell
