#include "fileops/shell/file_verbs.h"

#include "platform/ascii.h"
#include "platform/registry.h"

namespace {

std::string ShellKeyOf(const FileData& entry) {
  if (entry.IsDir()) return "directory\\shell";
  const std::string extension = "." + std::string(entry.GetExt());
  const std::string ofType = FileTypes().Get(extension).value_or(extension) + "\\shell";
  return FileTypes().SubKeys(ofType).empty() ? extension + "\\shell" : ofType;
}

}  // namespace

std::vector<FileVerb> VerbsOf(const FileData& entry) {
  if (!entry.IsDir() && entry.GetExt().empty()) return {};
  std::vector<FileVerb> verbs;
  const std::string key = ShellKeyOf(entry);
  for (const std::string& verb : FileTypes().SubKeys(key)) {
    if (SameNoCase(verb, "open") || SameNoCase(verb, "print") || SameNoCase(verb, "printto")) continue;
    const std::string caption = FileTypes().Get(key + "\\" + verb).value_or("");
    verbs.push_back({verb, caption.empty() ? verb : caption});
  }
  return verbs;
}
