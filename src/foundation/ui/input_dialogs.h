// Dialogs that ask for a line of text. All answer 1 for OK and 2 for Cancel. No limit of length for paths.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/operation_host.h"

class QWidget;

// `question.text` is replaced on OK.
int InputDialog(QWidget* window, TextQuestion& question, int help = 0);

struct TextRange {
  int first, last;  // characters, both included; last < first: nothing selected
};
std::optional<TextRange> SelectTextRange(QWidget* window, std::string_view caption, std::string_view prompt,
                                         std::string_view text);

// A file type (masks, or ">" and the name of a saved search) with its history.
struct ComboQuestion {
  std::string caption, prompt, text;
  std::string iniFile, historySection = "Selection", searchSection = "searches";
  std::string listLabel, defineCaption;
};
int RunComboInputDialog(QWidget* window, ComboQuestion& question);

// An optional line and up to three check boxes.
struct ChecksQuestion {
  std::string caption, info;
  std::optional<std::string> line;
  bool tree = false;
  // The line is the path of a checksum file: the first box makes one file for each item ("*"), the second
  // chooses between .md5 and .sfv.
  std::optional<std::string> nameTemplate;
  struct Check {
    std::string caption;  // empty: no such box
    bool on = false;
  } checks[3];
  int maxCharacters = 0;
  int help = 0;
};
int EditChecksDialog(QWidget* window, ChecksQuestion& question);
int EditOneCheck(QWidget* window, std::string_view caption, std::string_view info, std::string& line,
                 ChecksQuestion::Check& check);
int InfoOneCheck(QWidget* window, std::string_view caption, std::string_view info,
                 ChecksQuestion::Check& check);

// The target of copy, move and pack.
struct TargetQuestion {
  std::string caption, prompt, target;
  std::string typeLabel, fileType;  // "only files of this type"
  bool queue = false;               // offers the queue: result 6
  std::optional<int> copyFlags;     // offers the options menu
  bool tree = true;
  bool askPermissions = false;  // shows the box
  bool permissions = false;     // out
};
int CopyTargetDialog(QWidget* window, TargetQuestion& question);

// What lies higher and registers at start. A button whose hook is missing is not shown.
struct InputHooks {
  std::function<std::optional<std::string>(QWidget* over, std::string_view start)> chooseFolder;
  std::function<std::optional<std::string>(QWidget* over, std::string_view start, std::string_view masks)>
      chooseFile;
  std::function<std::vector<std::string>()> savedSearches;  // those that can select files
  std::function<bool(QWidget* over, std::string_view name)> defineSearch;
  std::function<int(QWidget* over, int flags, int x, int y)> copyOptions;  // returns the new flags
};
InputHooks& Inputs();

// The rule of the name mode: what the line reads after a box was clicked.
std::string ChecksumName(std::string_view path, std::string& nameTemplate, bool oneForEach);
std::string ChecksumType(std::string_view path, bool md5);
