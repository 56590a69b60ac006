// Opens a file for the viewer and chooses how to show it. What reads the disk here runs in a worker.
#pragma once

#include <memory>
#include <stop_token>
#include <string>

#include "viewer/contents.h"
#include "viewer/formats/html_text.h"
#include "viewer/options.h"

namespace viewer {

struct OpenedFile {
  std::string path = {};
  Source source = {};
  std::string head = {};
  Position size = 0;
  bool missing = false;  // or for another reason not to be opened
  bool denied = false;
  bool unreadable = false;
  bool folder = false;
  bool Failed() const { return missing || denied || unreadable; }
};
OpenedFile OpenFile(const std::string& path);

// What a viewer carries from file to file.
struct Display {
  ViewMode mode = ViewMode::Text;
  FontKind font = FontKind::Ansi;
  bool autoMode = true, autoFont = true;
  bool guessedUtf8 = false;  // counts as plain text for the next file
};
Display DisplayAtStart(const Options& options);

enum class FileKind { Text, Picture, Media, RichText };
FileKind KindOfFile(const OpenedFile& file, const Options& options, ViewMode mode);
// For a file that is shown as text, after one that was shown like that.
Display ChooseTextDisplay(const OpenedFile& file, const Options& options, Display display);

struct LoadedText {
  std::shared_ptr<Contents> contents;
  std::shared_ptr<const HtmlText> html = {};  // null unless the contents are a converted page
  int htmlCodePage = 0;
  bool htmlPageIsSure = false;  // and holds in any font
  bool utf8Letters = false;
  bool bigEndian = false;

  static LoadedText Fixed(std::string text);
  TextFormat Format(ViewMode mode, FontKind font, const Options& options, bool wrap) const;
  int HexDigits() const;  // of an offset; more than 8 beyond 4 GB
};
// A page that cannot be converted stays as it is.
LoadedText LoadText(const OpenedFile& file, const Display& display, const Options& options,
                    std::stop_token stop);

std::string FolderSummary(const std::string& folder, std::stop_token stop);

}  // namespace viewer
