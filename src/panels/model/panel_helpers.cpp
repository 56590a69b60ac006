#include "panels/model/panel_helpers.h"

#include <algorithm>
#include <charconv>
#include <map>

#include "foundation/path_text.h"
#include "foundation/settings.h"
#include "foundation/texts.h"
#include "platform/paths.h"
#include "platform/programs.h"
#include "platform/unicode.h"
#include "platform/volumes.h"

namespace {

char Capital(char c) {
  return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
}

bool HasLetter(std::string_view letters, char letter) {
  return std::any_of(letters.begin(), letters.end(), [&](char c) { return Capital(c) == Capital(letter); });
}

bool IsShortCapitalName(std::string_view name) {
  std::size_t dot = std::min(name.rfind('.'), name.size());
  return CharacterCount(name.substr(0, dot)) <= 8 && CharacterCount(name.substr(dot)) <= 4 &&
         name.find(' ') == std::string_view::npos && Upper(name) == name;
}

}  // namespace

std::string DisplayCasePath(std::string_view path) {
  std::string shown;
  for (std::string_view name : Split(path, '\\')) {
    std::size_t first = FirstCharacters(name, 1).size();
    shown += name.substr(0, first);
    shown += IsShortCapitalName(name) ? Lower(name.substr(first)) : std::string(name.substr(first));
    shown += '\\';
  }
  shown.pop_back();
  for (std::size_t i = 0; i < std::min<std::size_t>(2, shown.size()); i++)
    if (shown[i] >= 'A' && shown[i] <= 'Z') shown[i] += 'a' - 'A';
  return shown;
}

std::string PathOfEntry(const PanelState& panel, const tfileitem& entry) {
  return IsAbsolutePath(entry.Name) ? entry.Name : panel.GetPanelFullPath() + entry.Name;
}

bool IsZip(const Location& place) {
  constexpr int kZip = 1;
  return place.archiveType == kZip;
}

std::string PathForDisplay(std::string_view path) {
  std::string shown = CurrentSettings()->small83Names ? DisplayCasePath(path) : std::string(path);
  if (!shown.empty() && shown[0] >= 'A' && shown[0] <= 'Z') shown[0] += 'a' - 'A';
  return DisplayName(shown);
}

std::string CommandLinePrompt(const PanelState& panel) {
  std::string text = panel.AppendTreeCursorDir(panel.GetPanelDir());
  if (text.empty()) return text;
  text = PathForDisplay(text);
  if (text.size() > 3 && text.ends_with('\\')) text.pop_back();
  return text + ">";
}

bool IsCdDrive(char letter) {
  return HasLetter(CurrentSettings()->driveIsCd, letter);
}

bool IsAutoRereadAllowed(std::string_view path) {
  if (path.empty()) return true;
  return !HasLetter(CurrentSettings()->noReread, path[0]) && !IsFtpConnectionPath(path) &&
         !IsPluginFsPath(path);
}

bool IsDriveAllowed(char letter) {
  auto settings = CurrentSettings();
  bool isDrive = letter == '\\' || (Capital(letter) >= 'A' && Capital(letter) <= 'Z');
  return settings->allowed.empty() || !isDrive || HasLetter(settings->allowed, letter);
}

char FindNewDrive(std::string_view shown) {
  for (const Drive& drive : Drives())
    if (drive.kind != VolumeKind::None && !HasLetter(shown, drive.letter) && IsDriveAllowed(drive.letter))
      return drive.letter;
  return 0;
}

bool HasUnescapedPlaceholder(std::string_view text, std::string_view placeholder) {
  for (std::size_t from = 0, at; (at = text.find(placeholder, from)) != std::string_view::npos;
       from = at + 1) {
    std::size_t first = at;
    while (first > from && text[first - 1] == '%') first--;
    if ((at - first) % 2 == 0) return true;
  }
  return false;
}

DefaultVerb GetExtDefaultVerb(std::string_view extension) {
  if (extension.empty()) return {};
  if (extension[0] == '.') extension.remove_prefix(1);
  return {.verb = "open", .associated = ProgramFor("c:\\x." + std::string(extension)).has_value()};
}

int ShowExecError(OperationHost& host, int code) {
  if (code < 0 || code > 32) return code;
  static const std::map<int, int> texts = {{0, 30008},  {2, 30002},  {3, 30009},  {8, 30008},  {10, 30010},
                                           {11, 30011}, {12, 30011}, {13, 30011}, {14, 30011}, {15, 30010}};
  auto text = texts.find(code);
  host.Box({.text = LoadLangString(text == texts.end() ? 30012 : text->second), .icon = BoxIcon::Warning});
  return code;
}

int ShowPackerExecError(OperationHost& host, int code) {
  if (code != 2 && code != 3) return ShowExecError(host, code);
  host.Box({.text = LoadLangString(627), .icon = BoxIcon::Warning});
  return code;
}

int ReadColor(const IniFile& ini, std::string_view key, int otherwise) {
  const std::string text = ini.Get("Colors", key);
  int color = otherwise;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), color);
  return error == std::errc() && end == text.data() + text.size() ? color : otherwise;
}

PanelColors LoadPanelColors() {
  IniFile ini = MainSettings();
  PanelColors colors;
  colors.back = ReadColor(ini, "BackColor");
  colors.fore = ReadColor(ini, "ForeColor");
  int mark = ReadColor(ini, "MarkColor");
  if (mark >= 0) colors.mark = mark;
  colors.inverseSelection = ini.GetInt("Colors", "InverseSelection", 0) != 0;
  colors.inverseCursor = !colors.inverseSelection && ini.GetInt("Colors", "InverseCursor", 0) != 0;
  colors.cursor = ReadColor(ini, "CursorColor");
  if (colors.inverseCursor && colors.cursor < 0) colors.cursor = colors.fore;
  if (colors.inverseCursor || colors.inverseSelection) colors.cursorText = ReadColor(ini, "CursorText");
  if (colors.cursorText < 0) colors.cursorText = colors.back;
  return colors;
}

void ForgetColors(PanelState& panel) {
  for (const FileItemPtr& item : panel.List()) item->Color = -1;
  panel.rows.AllChanged();
}
