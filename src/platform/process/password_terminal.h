// Gives a program the password that it asks for on a terminal. Among its arguments every user could read it.
#pragma once

#include <string>
#include <string_view>

#include "platform/process/programs.h"

class PasswordTerminal {
 public:
  explicit PasswordTerminal(std::string_view password) : answer_(std::string(password) + "\n") {}
  ~PasswordTerminal();
  PasswordTerminal(const PasswordTerminal&) = delete;

  [[nodiscard]] IoError Open();
  const std::string& Path() const { return path_; }  // for the program's input and output
  void Serve(const Process& process);                // until that has ended

 private:
  bool IsAsked() const;
  void Type();

  const std::string answer_;
  std::string path_;
  int ours_ = -1, programs_ = -1;  // both ends
};
