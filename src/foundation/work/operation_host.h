// How an operation reaches the user. Any thread may call; each call waits for its own answer only. Tests
// script the answers.
#pragma once

#include <string>

#include "foundation/work/messages.h"

// A box with up to eight buttons. Captions are separated by ";", rows by a tab character; the answer is
// kFirstAnswer for the first and so on, kCancel for Esc. Name them: enum { kDelete = kFirstAnswer, kSkip }.
constexpr int kFirstAnswer = 101;
struct Question {
  std::string text, caption = "Zarvane", buttons;
  bool leftAligned = false;
  // In place of text and buttons: asks which of these drives to take, since `proposedDrive` cannot be read.
  // The answer is kFirstAnswer for the first letter, and so on.
  std::string drives = {};
  char proposedDrive = 0;
  int defaultButton = 1;  // counted from 1
};

enum class BoxButtons { Ok, OkCancel, YesNo, YesNoCancel, RetryCancel, AbortRetryIgnore };
enum class BoxIcon { None, Information, Question, Warning, Error };
enum BoxAnswer : int { kOk = 1, kCancel = 2, kAbort = 3, kRetry = 4, kIgnore = 5, kYes = 6, kNo = 7 };

// A plain message box.
struct BoxText {
  std::string text, caption = "Zarvane";
  BoxButtons buttons = BoxButtons::Ok;
  BoxIcon icon = BoxIcon::None;
  int defaultButton = 1;  // counted from 1
};

// One line of text.
struct TextQuestion {
  std::string caption, prompt, text;  // text: in and out
  bool tree = false, password = false, browse = false;
  int maxCharacters = 0;  // 0: no limit, as for every path
};

enum class BeepKind { Default, Error, Warning, Question };

class OperationHost {
 public:
  virtual ~OperationHost() = default;
  virtual int Ask(const Question& question) = 0;    // kFirstAnswer and up, or kCancel
  virtual int Box(const BoxText& box) = 0;          // a BoxAnswer
  virtual int AskText(TextQuestion& question) = 0;  // kOk or kCancel
  virtual void Tell(Message message) = 0;           // PostToMainWindow
  virtual void Beep(BeepKind kind) = 0;
};

// Where nobody is there to be asked: every answer is "cancel".
class UnattendedHost : public OperationHost {
 public:
  int Ask(const Question&) override { return kCancel; }
  int Box(const BoxText&) override { return kCancel; }
  int AskText(TextQuestion&) override { return kCancel; }
  void Tell(Message) override {}
  void Beep(BeepKind) override {}
};

void ShowNotSupported(OperationHost& host);  // "Function not supported!"
