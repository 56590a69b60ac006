// For tests only: an OperationHost whose answers the test has queued, and which remembers what it was asked.
#pragma once

#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "foundation/work/operation_host.h"

class ScriptedHost : public OperationHost {
 public:
  enum class Kind { Ask, Box, AskText };
  struct Asked {
    Kind kind;
    std::string text, caption, buttons;  // of AskText: prompt, caption, proposed text
  };

  // The answers are given in this order, whatever is asked. A question without an answer fails the test and
  // is cancelled.
  ScriptedHost& Answer(int answer, std::string text = {});  // `text` is what the user typed for AskText
  ScriptedHost& AnswerAlways(int answer);                   // once the queued answers are used up

  std::function<void()> meanwhile;  // changes the world while the next question is open

  std::vector<Asked> Questions() const;
  std::vector<Message> Told() const;
  int Beeps() const;
  int AnswersLeft() const;

  int Ask(const Question& question) override;
  int Box(const BoxText& box) override;
  int AskText(TextQuestion& question) override;
  void Tell(Message message) override;
  void Beep(BeepKind kind) override;

 private:
  struct Reply {
    int answer;
    std::string text;
  };
  Reply Next(Asked asked);

  mutable std::mutex mutex_;
  std::deque<Reply> replies_;
  int always_ = 0;
  std::vector<Asked> asked_;
  std::vector<Message> told_;
  int beeps_ = 0;
};
