#include "platform/process/environment.h"

#include <unistd.h>

#include <map>
#include <mutex>
#include <optional>

#include "platform/ascii.h"
#include "platform/paths.h"

namespace {

struct Variable {
  std::string value;
  bool ours = false;  // set by the program: paths in it are program paths
};

struct Environment {
  std::mutex mutex;
  std::map<std::string, Variable, std::less<>> variables;

  Environment() {
    for (char** each = environ; each && *each; ++each) {
      std::string_view text = *each;
      std::size_t equal = text.find('=', 1);
      if (equal != text.npos)
        variables.emplace(text.substr(0, equal), Variable{std::string(text.substr(equal + 1))});
    }
  }
};

Environment& TheEnvironment() {
  static Environment* environment = new Environment;  // outlives every thread
  return *environment;
}

// Whether the value is one absolute path. A list of folders (PATH) is not: it holds a ":".
bool IsHostPath(std::string_view value) {
  return value.starts_with('/') && value.find(':') == value.npos;
}

bool IsProgramPath(std::string_view value) {
  return HasDrive(value) && value.substr(2).starts_with('\\') &&
         value.find_first_of(":;*?\"", 2) == value.npos;
}

std::string InHostForm(const Variable& variable) {
  if (!variable.ours || !IsProgramPath(variable.value)) return variable.value;
  std::string host = HostPath(variable.value);
  return host.empty() ? variable.value : host;
}

std::optional<Variable> Find(std::string_view name) {
  Environment& environment = TheEnvironment();
  std::lock_guard lock(environment.mutex);
  if (auto exact = environment.variables.find(name); exact != environment.variables.end())
    return exact->second;
  for (auto& [key, variable] : environment.variables)
    if (SameNoCase(key, name)) return variable;
  return std::nullopt;
}

std::string Supplied(std::string_view name) {
  if (SameNoCase(name, "temp")) return KnownDir(Known::Temporary);
  if (SameNoCase(name, "APPDATA")) {
    std::string settings = KnownDir(Known::Settings);
    return settings.substr(0, settings.rfind('\\'));
  }
  if (SameNoCase(name, "USERPROFILE")) return KnownDir(Known::Home);
  return {};
}

}  // namespace

std::string GetEnv(std::string_view name) {
  std::optional<Variable> variable = Find(name);
  if (!variable) return Supplied(name);
  return !variable->ours && IsHostPath(variable->value) ? ProgramPath(variable->value) : variable->value;
}

void SetEnv(std::string_view name, std::string_view value) {
  Environment& environment = TheEnvironment();
  std::lock_guard lock(environment.mutex);
  if (value.empty()) {
    if (auto old = environment.variables.find(name); old != environment.variables.end())
      environment.variables.erase(old);
  } else {
    environment.variables.insert_or_assign(std::string(name), Variable{std::string(value), true});
  }
}

std::string HostEnv(std::string_view name) {
  Environment& environment = TheEnvironment();
  Variable variable;
  {
    std::lock_guard lock(environment.mutex);
    auto found = environment.variables.find(name);
    if (found == environment.variables.end()) return {};
    variable = found->second;
  }
  return InHostForm(variable);
}

std::vector<std::string> EnvironmentForChildren() {
  std::map<std::string, Variable, std::less<>> variables;
  {
    Environment& environment = TheEnvironment();
    std::lock_guard lock(environment.mutex);
    variables = environment.variables;
  }
  std::vector<std::string> all;
  for (auto& [name, variable] : variables) all.push_back(name + "=" + InHostForm(variable));
  return all;
}
