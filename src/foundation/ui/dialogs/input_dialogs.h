// Dialogs that ask for a line of text. All answer kOk or kCancel. Paths have no limit of length.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/work/operation_host.h"

class Dialog;
class QPoint;
class QWidget;

// `question.text` is replaced on OK.
int InputDialog(QWidget* window, TextQuestion& question, int help = 0);
// The same for whoever shows it without waiting: `typed` holds the text when it ends with OK.
Dialog* MakeInputDialog(const TextQuestion& question, std::shared_ptr<std::string> typed);

struct TextRange {
  int first, last;  // characters, both included; nothing selected: last is before first
};
std::optional<TextRange> SelectTextRange(QWidget* window, std::string_view caption, std::string_view prompt,
                                         std::string_view text);

// A file type: masks, or ">" and the name of a saved search. The settings file keeps what was typed.
struct TypeQuestion {
  std::string caption, prompt, text;
  std::string historySection = "Selection";
  std::string listLabel, defineCaption;  // above the saved searches, and of the button that makes one
};
int RunComboInputDialog(QWidget* window, TypeQuestion& question);

// An optional line and up to three check boxes.
struct ChecksQuestion {
  std::string caption, info;
  std::optional<std::string> line = {};
  struct Check {
    std::string caption;  // empty: no such box
    bool on = false;
  } checks[3] = {};
  bool tree = false;
  // The line is the path of a checksum file: the first box makes one file for each item ("*"), the second
  // chooses between .md5 and .sfv. The name to come back to when the first box is cleared.
  std::optional<std::string> nameTemplate = {};
  int maxCharacters = 0, help = 0;
};
int EditChecksDialog(QWidget* window, ChecksQuestion& question);  // the boxes come back on Cancel too

// The target of copy, move and pack.
struct TargetQuestion {
  std::string caption, prompt, target;
  std::string typeLabel, fileType = {};  // "only files of this type"
  std::optional<int> copyFlags = {};     // offers the options menu
  bool queue = false;                    // offers the queue: result kQueue
  bool tree = true;
  bool askPermissions = false;
  bool permissions = false;  // out
};
constexpr int kQueue = 6;
int CopyTargetDialog(QWidget* window, TargetQuestion& question);

// How existing files are treated. Returns the new flags; with `noDefaultMark` "Ask user" is not marked by
// itself.
int ShowCopyOptionsMenu(int flags, QWidget* window, const QPoint& at, bool noDefaultMark);

// What lies higher and registers at start. A button whose hook is missing is not shown.
struct InputHooks {
  std::function<std::optional<std::string>(QWidget* over, std::string_view start)> chooseFolder;
  std::function<std::vector<std::string>()> savedSelections;
  // Gives the name that was saved last, an empty one when some were only deleted, and none without a change.
  std::function<std::optional<std::string>(QWidget* over, std::string_view name)> defineSearch;
};
InputHooks& Inputs();
