#include "platform/registry.h"

#include <algorithm>

#include "platform/ascii.h"
#include "platform/desktop/file_types.h"
#include "platform/escapes.h"
#include "platform/ini_file.h"
#include "platform/paths.h"
#include "platform/process/environment.h"
#include "platform/unicode.h"

namespace {

// A key is a section of a settings file, a named value one line in it. "%" and two hex digits stand for what
// a line cannot hold, so these names are never those of a value:
constexpr std::string_view kDefaultValue = "@", kEmptyText = "%", kDeleted = "%deleted";

// Control characters, "%", bytes that are no UTF-8, blanks at either end, and the characters in `more`.
std::string EscapeForLine(std::string_view text, std::string_view more) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string line;
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t start = at;
    const char32_t character = NextCharacter(text, at);
    const bool isByte = character >= 0xDC80 && character <= 0xDCFF;
    const bool atEnd = text[start] == ' ' && (start == 0 || at == text.size());
    if (!isByte && !atEnd && character >= ' ' && character != '%' && character != 0x7F &&
        (character > 0x7F || more.find(text[start]) == more.npos)) {
      line.append(text, start, at - start);
      continue;
    }
    const auto byte = static_cast<unsigned char>(text[start]);
    line.append({'%', kDigits[byte >> 4], kDigits[byte & 15]});
  }
  return line;
}

std::string UnescapeFromLine(std::string_view line) {
  return Unescaped(line, "%", 2, 16);
}

bool IsBelow(std::string_view key, std::string_view parent) {
  return key.size() > parent.size() && key[parent.size()] == '\\' &&
         SameNoCase(key.substr(0, parent.size()), parent);
}

std::string LineName(std::string_view name) {
  if (name.empty()) return std::string(kDefaultValue);
  return name == kDefaultValue ? "%40" : EscapeForLine(name, "=[];\"");
}

class IniKeys : public KeyStore {
 public:
  IniKeys(std::string (*path)(), const KeyStore* base) : path_(path), base_(base) {}

  std::optional<std::string> Get(std::string_view key, std::string_view name) const override;
  std::vector<std::string> SubKeys(std::string_view key) const override;
  std::vector<std::string> Names(std::string_view key) const override;
  IoError Set(std::string_view key, std::string_view name, std::string_view bytes) override;
  IoError DeleteTree(std::string_view key) override;

 private:
  IniFile File() const { return IniFile(path_()); }
  static std::string SectionOf(std::string_view key) { return EscapeForLine(key, "[]"); }
  const KeyStore* BaseFor(std::string_view key) const;

  std::string (*path_)();
  const KeyStore* base_;
};

// The desktop's own keys that lie below the user's; null when the user has deleted this key or one above it.
const KeyStore* IniKeys::BaseFor(std::string_view key) const {
  if (!base_) return nullptr;
  const IniFile file = File();
  for (std::string_view level = key; !level.empty();) {
    if (!file.Get(SectionOf(level), kDeleted).empty()) return nullptr;
    const std::size_t end = level.rfind('\\');
    level = level.substr(0, end == level.npos ? 0 : end);
  }
  return base_;
}

std::optional<std::string> IniKeys::Get(std::string_view key, std::string_view name) const {
  const std::string value = File().Get(SectionOf(key), LineName(name));
  if (value == kEmptyText) return "";
  if (!value.empty()) return UnescapeFromLine(value);
  const KeyStore* base = BaseFor(key);
  return base ? base->Get(key, name) : std::nullopt;
}

void AddOnce(std::vector<std::string>& names, std::string name) {
  for (const std::string& each : names) {
    if (SameNoCase(each, name)) return;
  }
  names.push_back(std::move(name));
}

std::vector<std::string> IniKeys::SubKeys(std::string_view key) const {
  std::vector<std::string> names;
  const IniFile file = File();
  for (const std::string& section : file.Sections()) {
    const std::string whole = UnescapeFromLine(section);
    if (!key.empty() && !IsBelow(whole, key)) continue;
    if (Pairs pairs = file.Section(section); pairs.size() == 1 && pairs[0].first == kDeleted) continue;
    const std::string_view below = std::string_view(whole).substr(key.empty() ? 0 : key.size() + 1);
    AddOnce(names, std::string(below.substr(0, below.find('\\'))));
  }
  const KeyStore* base = BaseFor(key);
  if (!base) return names;
  const std::string prefix = key.empty() ? "" : std::string(key) + "\\";
  std::vector<std::string> ofBase = base->SubKeys(key);
  if (names.empty() && file.Sections().empty()) return ofBase;
  for (std::string& name : ofBase) {
    if (BaseFor(prefix + name)) AddOnce(names, std::move(name));
  }
  return names;
}

std::vector<std::string> IniKeys::Names(std::string_view key) const {
  std::vector<std::string> names;
  for (const auto& [name, value] : File().Section(SectionOf(key))) {
    if (name != kDeleted) names.push_back(name == kDefaultValue ? "" : UnescapeFromLine(name));
  }
  if (const KeyStore* base = BaseFor(key)) {
    for (std::string& name : base->Names(key)) AddOnce(names, std::move(name));
  }
  return names;
}

IoError IniKeys::Set(std::string_view key, std::string_view name, std::string_view bytes) {
  const std::string value = bytes.empty() ? std::string(kEmptyText) : EscapeForLine(bytes, {});
  return File().Set(SectionOf(key), LineName(name), value);
}

IoError IniKeys::DeleteTree(std::string_view key) {
  if (key.empty()) return 0;
  IniFile file = File();
  IniFile::Batch batch(file);
  for (const std::string& section : file.Sections()) {
    const std::string whole = UnescapeFromLine(section);
    if (!SameNoCase(whole, key) && !IsBelow(whole, key)) continue;
    if (IoError error = file.ReplaceSection(section, {})) return error;
  }
  if (base_ && !(base_->Names(key).empty() && base_->SubKeys(key).empty())) {
    if (IoError error = file.Set(SectionOf(key), kDeleted, "1")) return error;
  }
  return batch.Write();
}

std::string MachineFile() {
  std::string folders = HostEnv("XDG_CONFIG_DIRS");
  folders.resize(std::min(folders.find(':'), folders.size()));
  return ProgramPath((folders.starts_with('/') ? folders : "/etc/xdg") + "/zarvane/registry.ini");
}

}  // namespace

KeyStore& MachineKeys() {
  static auto& keys = *new IniKeys(MachineFile, nullptr);
  return keys;
}

KeyStore& UserKeys() {
  static auto& keys = *new IniKeys([] { return std::string("registry.ini"); }, nullptr);
  return keys;
}

KeyStore& UserFileTypes() {
  static auto& keys = *new IniKeys([] { return std::string("filetypes.ini"); }, nullptr);
  return keys;
}

KeyStore& FileTypes() {
  static auto& keys = *new IniKeys([] { return std::string("filetypes.ini"); }, &DesktopFileTypes());
  return keys;
}
