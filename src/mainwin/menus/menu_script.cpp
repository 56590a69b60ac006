#include "mainwin/menus/menu_script.h"

#include <algorithm>

#include "foundation/language_file.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"
#include "platform/files/contents.h"
#include "platform/paths.h"
#include "platform/unicode.h"

extern const std::string_view BuiltInMenuScript;

namespace {

constexpr std::size_t kMostLevels = 10;
constexpr std::string_view kBlanks = " \t";

// "caption", command
struct Argument {
  std::string caption;
  std::string_view command;
};

std::string Caption(std::string_view text) {
  std::string caption(text);
  for (auto at = caption.find("\\t"); at != caption.npos; at = caption.find("\\t", at))
    caption.replace(at, 2, "\t");
  return ReplaceOldProductName(caption);
}

Argument Parse(std::string_view text) {
  if (text.starts_with('"')) text.remove_prefix(1);
  std::size_t end = text.find("\",");
  if (end != text.npos) return {Caption(text.substr(0, end)), Trimmed(text.substr(end + 2))};
  if (text.ends_with('"')) text.remove_suffix(1);
  return {Caption(text), {}};
}

MenuItem StartMenu() {
  return {.kind = MenuItem::Kind::StartMenu, .caption = LoadLangString(text::kStartMenu), .items = {}};
}

class Reader {
 public:
  Reader(const CommandNames& names, const MenuScriptError& goOn) : names_(names), goOn_(goOn) {}

  std::optional<Menu> Read(std::string_view script) {
    for (std::string_view line : Split(script, '\n')) {
      ++line_;
      line = Trimmed(line);
      if (line.empty() || line.starts_with(';')) continue;
      if (!Take(line)) return std::nullopt;
    }
    if (open_.size() > 1) {
      goOn_(FormatText(text::kMenuLacksEndPopup, line_));
      return std::nullopt;
    }
    if (!hasStartMenu_) menu_.push_back(StartMenu());
    return std::move(menu_);
  }

 private:
  bool Error(int text, std::string_view detail) {
    return goOn_(FormatText(text, line_) + "\r" + std::string(FirstCharacters(detail, 255)));
  }

  bool Take(std::string_view line) {
    std::size_t end = std::min(line.find_first_of(kBlanks), line.size());
    std::string_view keyword = line.substr(0, end), argument = Trimmed(line.substr(end));
    if (argument.empty()) return TakeKeyword(keyword) || Error(text::kMenuSyntaxError, line);
    if (SameNoCase(keyword, "MENUITEM")) return TakeItem(argument);
    if (!SameNoCase(keyword, "POPUP") || open_.size() > kMostLevels)
      return Error(text::kMenuSyntaxError, line);
    open_.back()->push_back({.kind = MenuItem::Kind::Popup, .caption = Parse(argument).caption, .items = {}});
    open_.push_back(&open_.back()->back().items);
    return true;
  }

  bool TakeKeyword(std::string_view keyword) {
    if (SameNoCase(keyword, "BEGIN")) return true;
    if (SameNoCase(keyword, "HELP_BREAK")) return true;  // a menu bar has no columns here
    if (SameNoCase(keyword, "STARTMENU")) {
      open_.back()->push_back(StartMenu());
      return hasStartMenu_ = true;
    }
    bool ends = SameNoCase(keyword, "END_POPUP") || SameNoCase(keyword, "END");
    if (!ends || open_.size() == 1) return false;
    open_.pop_back();
    return true;
  }

  bool TakeItem(std::string_view text) {
    Argument argument = Parse(text);
    MenuItem item{.caption = argument.caption, .items = {}};
    if (argument.command.empty()) {
      if (!SameNoCase(argument.caption, "SEPARATOR")) return Error(text::kMenuLacksIdentifier, text);
      item = {.kind = MenuItem::Kind::Separator, .caption = {}, .items = {}};
    } else {
      item.command = names_.NumberOf(argument.command);
      item.enabled = item.command != -1;
    }
    open_.back()->push_back(item);
    return item.enabled || Error(text::kMenuIdentifierUnknown, argument.command);
  }

  const CommandNames& names_;
  const MenuScriptError& goOn_;
  Menu menu_;
  std::vector<Menu*> open_ = {&menu_};  // only the last one grows
  int line_ = 0;
  bool hasStartMenu_ = false;
};

}  // namespace

std::optional<Menu> ReadMenuScript(std::string_view script, const CommandNames& names,
                                   const MenuScriptError& goOn) {
  if (script.ends_with('\n')) script.remove_suffix(1);
  return Reader(names, goOn).Read(script);
}

Menu BuiltInMenu() {
  return ReadMenuScript(BuiltInMenuScript, {}, [](const std::string&) { return false; }).value();
}

std::string MenuScriptPath(std::string_view name) {
  std::string path = TypedPath(ExpandPercentVars(name));
  return path.empty() || IsAbsolutePath(path) ? path : LanguageFolder() + path;
}

std::string MenuScriptPath() {
  return MenuScriptPath(CurrentSettings()->mainMenu);
}

std::optional<Menu> LoadMenuScript(const MenuScriptError& goOn) {
  std::string path = MenuScriptPath(), bytes;
  if (path.empty()) return std::nullopt;
  CommandNames names = CommandNames::Load();
  if (names.Empty() || ReadContents(path, bytes) != 0) return std::nullopt;
  return ReadMenuScript(TextFromFile(bytes), names, goOn);
}
