// The boxes in which connections and the queue tell and ask something.
#pragma once

#include <string>

#include "foundation/texts.h"
#include "foundation/work/operation_host.h"

namespace remote {

constexpr char kFtpCaption[] = "ftp";

inline void Warn(OperationHost& host, std::string text, std::string caption = kFtpCaption) {
  host.Box({.text = std::move(text), .caption = std::move(caption), .icon = BoxIcon::Warning});
}
inline void Warn(OperationHost& host, int text, std::string caption = kFtpCaption) {
  Warn(host, LoadLangString(text), std::move(caption));
}
inline int AskYesNo(OperationHost& host, std::string text, std::string caption = kFtpCaption,
                    BoxButtons buttons = BoxButtons::YesNo) {
  return host.Box({std::move(text), std::move(caption), buttons, BoxIcon::Question});
}

}  // namespace remote
