#include "platform/desktop/desktop_folders.h"

#include "platform/desktop/file_types.h"
#include "platform/host_path.h"

std::string TemplatesFolder() {
  const std::string folder = UserFolder("XDG_TEMPLATES_DIR", "/Templates");
  return RealPath(folder) == RealPath(KnownHostDir(Known::Home)) ? "" : ProgramPath(folder);
}

std::vector<std::string> FontFolders() {
  return {ProgramPath(XdgFolder("XDG_DATA_HOME", "/.local/share") + "/fonts"),
          ProgramPath(KnownHostDir(Known::Home) + "/.fonts"), ProgramPath("/usr/local/share/fonts"),
          ProgramPath("/usr/share/fonts")};
}

std::vector<SettingsProgram> SettingsPrograms() {
  std::vector<SettingsProgram> programs;
  for (const auto& [name, file] : ApplicationsOfCategory("Settings"))
    programs.push_back({name, ProgramPath(file)});
  return programs;
}

std::string TypeDescriptionOf(std::string_view path) {
  const std::string type = MimeTypeOfFile(HostPath(path));
  return type.empty() ? type : FileTypes().Get(type).value_or(type);
}
