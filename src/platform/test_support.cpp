#include "platform/test_support.h"

#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "platform/drives/drive_map.h"
#include "platform/paths.h"
#include "platform/process/environment.h"

// The C library guards its time zone with a lock that the thread sanitizer cannot see.
extern "C" const char* __tsan_default_suppressions() {
  return "race:tzset_internal";
}

namespace {
constexpr std::pair<const char*, const char*> kFolders[] = {
    {"HOME", "/home"},
    {"XDG_CONFIG_HOME", "/home/.config"},
    {"XDG_CACHE_HOME", "/home/.cache"},
    {"XDG_DATA_HOME", "/home/.local/share"},
    {"XDG_RUNTIME_DIR", "/run"},
    {"temp", "/temp"},
};
}  // namespace

PrivateFolders::PrivateFolders() : folderBefore_(CurrentDir()) {
  char pattern[] = "/tmp/zarvane-test-XXXXXX";
  host_ = mkdtemp(pattern);
  for (auto [variable, folder] : kFolders) {
    before_.emplace_back(variable, HostEnv(variable).empty() ? std::string() : GetEnv(variable));
    std::filesystem::create_directories(host_ + folder);
    SetEnv(variable, ProgramPath(host_ + folder));
  }
  std::filesystem::create_directory(host_ + "/files");
  RefreshDriveMap();
}

PrivateFolders::~PrivateFolders() {
  for (auto& [variable, value] : before_) SetEnv(variable, value);
  RefreshDriveMap();
  EXPECT_EQ(SetCurrentDir(folderBefore_), 0);
  std::error_code ignored;
  std::filesystem::remove_all(host_, ignored);
}

std::string PrivateFolders::HostAt(std::string_view name) const {
  std::string path = host_ + "/files";
  while (!name.empty()) {
    std::size_t end = name.find('\\');
    path += "/" + NameToHost(name.substr(0, end));
    name.remove_prefix(end == name.npos ? name.size() : end + 1);
  }
  return path;
}

std::string PrivateFolders::At(std::string_view name) const {
  return ProgramPath(HostAt(name));
}

std::string PrivateFolders::Make(std::string_view name, std::string_view contents) const {
  std::filesystem::path path = HostAt(name);
  std::filesystem::create_directories(path.parent_path());
  std::ofstream file(path, std::ios::binary);
  file << contents;
  file.close();
  EXPECT_TRUE(file.good()) << path;
  return At(name);
}

std::string PrivateFolders::MakeFolder(std::string_view name) const {
  std::filesystem::create_directories(HostAt(name));
  return At(name);
}

std::string PrivateFolders::Contents(std::string_view name) const {
  std::ifstream file(HostAt(name), std::ios::binary);
  if (!file) return "<missing>";
  std::ostringstream text;
  text << file.rdbuf();
  return text.str();
}

Command OwnProcess(std::string_view disabledTest) {
  Command command;
  command.program = ProgramPath(std::filesystem::read_symlink("/proc/self/exe").string());
  command.arguments = {Argument().Text("--gtest_also_run_disabled_tests"),
                       Argument().Text("--gtest_filter=" + std::string(disabledTest))};
  return command;
}
