// The boxes in which connections and the queue tell and ask something.
#pragma once

#include <string>

#include "foundation/work/operation_host.h"
#include "foundation/work/warn.h"

namespace remote {

constexpr char kFtpCaption[] = "ftp";

inline int AskYesNo(OperationHost& host, std::string text, std::string caption = kFtpCaption,
                    BoxButtons buttons = BoxButtons::YesNo) {
  return host.Box({std::move(text), std::move(caption), buttons, BoxIcon::Question});
}

}  // namespace remote
