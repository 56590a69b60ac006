#include "foundation/test_support.h"

#include <gtest/gtest.h>

#include <utility>

ScriptedHost& ScriptedHost::Answer(int answer, std::string text) {
  std::lock_guard lock(mutex_);
  replies_.push_back({answer, std::move(text)});
  return *this;
}

ScriptedHost& ScriptedHost::AnswerAlways(int answer) {
  std::lock_guard lock(mutex_);
  always_ = answer;
  return *this;
}

ScriptedHost::Reply ScriptedHost::Next(Asked asked) {
  if (const auto act = std::exchange(meanwhile, {})) act();
  std::lock_guard lock(mutex_);
  asked_.push_back(asked);
  if (replies_.empty()) {
    if (!always_)
      ADD_FAILURE() << "Nobody expected the question: " << asked.text << " [" << asked.buttons << "]";
    return {always_ ? always_ : kCancel, {}};
  }
  Reply reply = std::move(replies_.front());
  replies_.pop_front();
  return reply;
}

int ScriptedHost::Ask(const Question& question) {
  return Next({Kind::Ask, question.text, question.caption, question.buttons}).answer;
}

int ScriptedHost::Box(const BoxText& box) {
  return Next({Kind::Box, box.text, box.caption, {}}).answer;
}

int ScriptedHost::AskText(TextQuestion& question) {
  Reply reply = Next({Kind::AskText, question.prompt, question.caption, question.text});
  if (reply.answer == kOk && !reply.text.empty()) question.text = reply.text;
  return reply.answer;
}

void ScriptedHost::Tell(Message message) {
  std::lock_guard lock(mutex_);
  told_.push_back(std::move(message));
}

void ScriptedHost::Beep(BeepKind) {
  std::lock_guard lock(mutex_);
  ++beeps_;
}

std::vector<ScriptedHost::Asked> ScriptedHost::Questions() const {
  std::lock_guard lock(mutex_);
  return asked_;
}

std::vector<Message> ScriptedHost::Told() const {
  std::lock_guard lock(mutex_);
  return told_;
}

int ScriptedHost::Beeps() const {
  std::lock_guard lock(mutex_);
  return beeps_;
}

int ScriptedHost::AnswersLeft() const {
  std::lock_guard lock(mutex_);
  return static_cast<int>(replies_.size());
}
