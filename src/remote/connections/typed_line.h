// What a line means that is typed while a panel shows a connection.
#pragma once

#include <string>
#include <string_view>

namespace remote {

struct TypedLine {
  enum What { Nothing, Quit, AskPassword, ChangeFolder, Get, Put, Delete, Send } what = Nothing;
  std::string first = {};   // the folder, the source, the file to delete, or the line to send
  std::string second = {};  // the target, when one was typed
  bool operator==(const TypedLine&) const = default;
};
TypedLine ReadTypedLine(std::string_view line);

bool HoldsSecret(std::string_view line);  // PASS or ACCT with an argument: no history may keep it

}  // namespace remote
