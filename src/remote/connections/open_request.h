// How code without a window asks for a new connection: UM_OPENDROPPEDURL, whose `b` tells what its text is.
#pragma once

#include <string>

#include "panels/model/side.h"

namespace remote {

enum OpenRequest { kOpenUrl = 0, kOpenSession = 1 };

inline void PostOpenRequest(OpenRequest what, std::string text, Side side) {
  PostToMainWindow({.id = UM_OPENDROPPEDURL, .a = side, .b = what, .text = std::move(text)});
}

}  // namespace remote
