#include "fileops/shell/templates.h"

#include <algorithm>

#include "foundation/files/launch.h"
#include "foundation/files/look_up.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/model/file_item.h"
#include "platform/ascii.h"
#include "platform/desktop/desktop_folders.h"
#include "platform/desktop/file_types.h"
#include "platform/files/changing.h"
#include "platform/files/contents.h"
#include "platform/files/file.h"
#include "platform/files/folders.h"
#include "platform/paths.h"

namespace shell {
namespace {

// "" when the extension has none.
std::string ShellNewKeyOf(const std::string& extension) {
  const KeyStore& keys = UserFileTypes();
  if (!keys.Names(extension + "\\ShellNew").empty()) return extension + "\\ShellNew";
  for (const std::string& below : keys.SubKeys(extension))
    if (const std::string key = extension + "\\" + below + "\\ShellNew"; keys.Get(key, "FileName"))
      return key;
  return {};
}

void AddRegistered(std::vector<Template>& list) {
  constexpr std::pair<const char*, Template::Kind> kValues[] = {{"NullFile", Template::Empty},
                                                                {"Filename", Template::CopyOfFile},
                                                                {"Command", Template::ByCommand},
                                                                {"Data", Template::Bytes}};
  for (const std::string& extension : UserFileTypes().SubKeys({})) {
    const std::string key = extension.starts_with('.') ? ShellNewKeyOf(extension) : "";
    const std::string type = key.empty() ? "" : FileTypes().Get(extension).value_or("");
    const std::string description = type.empty() ? "" : FileTypes().Get(type).value_or("");
    if (description.empty()) continue;
    for (const auto& [name, kind] : kValues) {
      std::optional<std::string> value = UserFileTypes().Get(key, name);
      if (!value) continue;
      if (kind == Template::CopyOfFile && !IsAbsolutePath(*value = TypedPath(*value)))
        value->insert(0, AddBackslash(TemplatesFolder()));
      list.push_back({kind, description, extension, *value});
      break;
    }
  }
}

void AddTemplateFiles(std::vector<Template>& list) {
  const std::string folder = TemplatesFolder();
  const std::size_t first = list.size();
  DirReader reader;
  if (folder.empty() || reader.Open(folder) != 0) return;
  for (Entry entry; reader.Next(entry) == 0;) {
    if (!entry.IsPlainFile() || entry.name.starts_with('.')) continue;
    const FileData file{.Name = entry.name};
    list.push_back({Template::CopyOfFile, DisplayName(file.GetBase()),
                    entry.name.substr(file.GetBase().size()), folder + "\\" + entry.name});
  }
  std::ranges::sort(list.begin() + first, list.end(), {}, &Template::description);
}

IoError MakeUniqueNewFile(const std::string& base, const std::string& extension, std::string& path) {
  constexpr int kTries = 100;
  IoError error = io::kFileExists;
  for (int i = 0; i < kTries && error == io::kFileExists; ++i) {
    path = base + (i ? std::to_string(i) : "") + extension;
    error = CreateFromTemplate({}, path);
  }
  return error;
}

}  // namespace

std::vector<Template> ListTemplates() {
  std::vector<Template> list{{Template::Empty, LoadLangString(text::kTextDocument), ".txt"}};
  AddRegistered(list);
  AddTemplateFiles(list);
  return list;
}

IoError CreateFromTemplate(const Template& from, const std::string& path) {
  std::string bytes = from.kind == Template::Bytes ? from.value : "";
  if (from.kind == Template::CopyOfFile)
    if (const IoError error = ReadContents(from.value, bytes)) return error;
  File file;
  const std::uint32_t mode = from.kind == Template::CopyOfFile && IsProgram(from.value) ? 0777 : 0666;
  if (const IoError error = file.Open(path, Access::Write, How::CreateNew, mode)) return error;
  IoError error = file.Write(bytes.data(), bytes.size());
  if (!error) error = file.Close();
  if (error) (void)Remove(path);
  return error;
}

// The name goes in after the command has been split, so that nothing in it can change the arguments.
IoError MakeNewCommand(const Template& from, const std::string& folder, std::uint64_t window,
                       Command& command) {
  std::string text, path;
  bool takesFile = false;
  const std::string stored = ExpandPercentVars(from.value);
  for (std::string_view rest = stored; !rest.empty();) {
    const bool placeholder = rest.starts_with("%1") || rest.starts_with("%2");
    const std::string_view form = placeholder ? rest.substr(2, 3) : "";
    const bool handle = SameNoCase(form, "!d!") || SameNoCase(form, "!x!");
    text += handle        ? (SameNoCase(form, "!d!") ? std::to_string(window) : IntToHex(window, 8))
            : placeholder ? "%1"
                          : std::string(1, rest[0]);
    takesFile |= placeholder && !handle;
    rest.remove_prefix(handle ? 5 : placeholder ? 2 : 1);
  }
  const std::string name = ReplaceBadNameChars(
      ReplaceChar(ReplaceChar(LoadLangString(text::kNew) + " " + from.description, '\\', "_"), ':', "_"));
  if (takesFile)
    if (const IoError error = MakeUniqueNewFile(AddBackslash(folder) + name, from.extension, path))
      return error;
  command = CommandFromText(text, path);
  command.folder = folder;
  return 0;
}

}  // namespace shell
