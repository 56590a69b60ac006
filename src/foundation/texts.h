// Texts for the user: from the language file, else from the built-in table (resources/texts.lng). Both number
// them; the code names the numbers by foundation/text_ids.h.
//
//   LoadLangString(text::kNoFilesSelected)   FormatText(text::kCannotRead, ShortPath(path))
#pragma once

#include <concepts>
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

std::string LoadLangString(int id);       // a number that is missing everywhere is reported once
std::string LoadLangStringQuiet(int id);  // "" for a missing number
// What happened, and on a line of its own to what. Many desktops show no caption that could tell either.
std::string TextAbout(int id, std::string_view what);
std::string GetLanguageString(int id);  // from the language file only; "" where it has none
std::string BuiltInText(int id);        // in English, whatever the language; reports like LoadLangString
// Whoever shows windows sets this. It is called from any thread, also while painting, so it must not wait.
void SetMissingTextReport(std::function<void(const std::string& message)> report);

// The language that all texts come from, where it has them. May be changed while other threads read texts.
void SetLanguage(std::unordered_map<int, std::string> texts, bool rightToLeft);
bool LangRightToLeft();
// The same from the user's language file, as the settings name it (`languageIni`); without one the built-in
// texts remain. Old files are in the code page that belongs to the character set of the dialog font.
void LoadLanguageFile(std::string_view languageIni, int fontCharset = 1);

// One value for a placeholder: a text (%s) or a number (%d, %i, %u, %li, also with a width).
class TextValue {
 public:
  TextValue(std::string_view text) : text_(text) {}
  TextValue(const std::string& text) : text_(text) {}
  TextValue(const char* text) : text_(text) {}
  TextValue(std::integral auto number) : number_(static_cast<long long>(number)), isNumber_(true) {}
  bool IsNumber() const { return isNumber_; }
  long long Number() const { return number_; }
  const std::string& Text() const { return text_; }

 private:
  std::string text_;
  long long number_ = 0;
  bool isNumber_ = false;
};

// The text with its placeholders filled. A translation that asks for other values than the built-in text
// gives way to that one; a "%" that begins no placeholder stays.
std::string FormatText(int id, const std::vector<TextValue>& values);
std::string FormatText(int id, const auto&... values) {
  return FormatText(id, std::vector<TextValue>{TextValue(values)...});
}
// The same for a text that is no numbered one.
std::string FillPlaceholders(std::string_view format, const std::vector<TextValue>& values);
