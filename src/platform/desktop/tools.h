// Outside tools whose answer is needed. All calls wait for the tool: they belong in a worker.
#pragma once

#include <stop_token>
#include <string>
#include <string_view>

#include "platform/process/programs.h"

struct ToolOptions {
  // For its standard input. Passwords go here, since every user can read the arguments.
  std::string input = {};
  int limitMs = 30'000;
  std::stop_token stop = {};
};

struct ToolResult {
  std::string tool = {};
  IoError error = 0;  // io::kNotFound: not installed; io::kAborted: stopped, or out of time
  int exitCode = 0;
  std::string output = {};  // with what it has said about errors
  bool Done() const { return error == 0 && exitCode == 0; }
};

// A tool by its name, also from the folders for administrators, with plain words as its first arguments.
Command Tool(std::string_view name, std::initializer_list<std::string_view> words = {});
bool HasTool(std::string_view name);
ToolResult RunTool(const Command& command, const ToolOptions& options = {});
// With the rights of the administrator: pkexec has the desktop ask for the password.
ToolResult StartElevated(const Command& command, const std::stop_token& stop = {});

// Starts a program as another user and leaves it running. That user may use the display until
// ForgetAdmittedUsers.
ToolResult StartAs(std::string_view program, std::string_view account, std::string_view password,
                   const std::stop_token& stop = {});
void ForgetAdmittedUsers();
