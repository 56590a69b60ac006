// The format of a language file: lines of a text's number, an equals sign and the text.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

// "\n", "\r", "\t", "\\" and three octal digits; anything else keeps its backslash.
std::string DecodeLanguageEscapes(std::string_view text);

// All texts of one file by number, as bytes of the file's own code page. The numbers must ascend: in a file
// where they don't, some texts are not found, as by earlier versions of the program, so that a translation
// shows the same texts as ever.
class LanguageFile {
 public:
  LanguageFile() = default;
  explicit LanguageFile(std::string_view file);
  const std::unordered_map<int, std::string>& Texts() const { return texts_; }
  bool RightToLeft() const { return rightToLeft_; }

 private:
  std::unordered_map<int, std::string> texts_;
  bool rightToLeft_ = false;
};

std::string LanguageFolder();  // of language and menu files, with a final backslash
// The first line of a language file, which names its language. Nothing when it has no such line.
std::optional<std::string> LanguageTitle(std::string_view languageIni, int fontCharset);
