// From a path to what a view shows: OpenFile, KindOfFile, and for a text ChooseTextDisplay and LoadText. What
// reads the disk here runs in a worker.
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
  std::string head = {};  // the first kLongestHead bytes, by which its kind is told
  Position size = 0;
  bool missing = false;  // gone, no regular file, or not to be opened for another reason than rights
  bool denied = false;
  bool unreadable = false;  // it was opened, but reading failed
  bool folder = false;
  bool Failed() const { return missing || denied || unreadable; }
};
OpenedFile OpenFile(const std::string& path);

// The mode and the font that a pane keeps from file to file.
struct Display {
  ViewMode mode = ViewMode::Text;
  FontKind font = FontKind::Ansi;
  bool autoMode = true, autoFont = true;  // chosen anew for each file
  bool guessedUtf8 = false;               // the mode is Utf8 by a guess; for the next file it counts as Text
};
Display DisplayAtStart(const Options& options);

enum class FileKind { Text, Picture, Media, RichText };
FileKind KindOfFile(const OpenedFile& file, const Options& options, ViewMode mode);
// How to show this file as text when the one before it was shown as `display` says.
Display ChooseTextDisplay(const OpenedFile& file, const Options& options, Display display);

struct LoadedText {
  std::shared_ptr<Contents> contents;
  std::shared_ptr<const HtmlText> html = {};  // null unless the contents are a converted page
  int htmlCodePage = 0;
  bool htmlPageIsSure = false;  // the page names its charset, so that of the font does not count
  bool utf8Letters = false;     // valid UTF-8, and not only ASCII
  bool bigEndian = false;

  // A text of the program's own in place of a file.
  static LoadedText Fixed(std::string text);
  TextFormat Format(ViewMode mode, FontKind font, const Options& options, bool wrap) const;
  int HexDigits() const;  // of an offset; more than 8 beyond 4 GB
};
// A page of HTML that cannot be converted is shown with its tags.
LoadedText LoadText(const OpenedFile& file, const Display& display, const Options& options,
                    std::stop_token stop);

// The path of a folder and the space that it occupies; "?" when that cannot be counted.
std::string FolderSummary(const std::string& folder, std::stop_token stop);

}  // namespace viewer
