#include "foundation/files/plugin_loading.h"

#include <utility>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/paths.h"

std::string PluginPath(std::string_view stored) {
  const std::string path = TypedPath(ExpandPercentVars(stored));
  return FullPath(IsAbsolutePath(path) ? path : std::string(FolderOf(MainSettings().Path())) + path);
}

PluginLoading::PluginLoading(std::string path) : path_(std::move(path)) {
  library = SharedLibrary::Load(path_, &fault);
}

void PluginLoading::NoteMissing(const char* function) {
  if (fault.empty()) fault = FormatText(text::kLacksFunction, DisplayName(path_), function);
}

std::string PluginLoading::Refusal() const {
  if (fault.empty()) return "";
  return (library ? "This is not a valid plugin!\r\n" : "Error loading plugin file!\r\n") + fault;
}

std::string FailureOf(const std::function<void()>& call) {
  try {
    call();
    return "";
  } catch (const std::exception& exception) {
    return *exception.what() ? exception.what() : "Unknown error";
  } catch (...) {
    return "Unknown error";
  }
}
