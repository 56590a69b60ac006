// What a file is, told by its name and its first bytes.
#pragma once

#include <cstddef>
#include <string_view>

#include "viewer/text_format.h"

namespace viewer {

constexpr std::size_t kLongestHead = 1 << 20;  // no test looks further

struct TextKind {
  ViewMode mode;         // Text, Binary, Unicode or Utf8
  bool guessed = false;  // UTF-8 only because it is valid as such
};
TextKind DetectTextKind(std::string_view name, std::string_view head);
bool HoldsUtf8Letters(std::string_view head);  // valid UTF-8, and not only ASCII
// Ansi or Ascii, by the umlauts and frames of their code pages; `otherwise` when these do not tell.
FontKind DetectCharset(std::string_view head, FontKind otherwise);
bool LooksLikeHtml(std::string_view name, std::string_view head);
int DeclaredCodePage(std::string_view page);  // of the charset that a page of HTML names; 0: it names none

bool IsBitmapName(std::string_view name);
bool IsViewerImage(std::string_view name, std::string_view head);  // a picture of another format
bool IsMediaName(std::string_view name);
bool IsRtfFile(std::string_view head);

}  // namespace viewer
