// What a plug-in asks the user.
#pragma once

#include <span>
#include <string_view>

#include "foundation/work/operation_host.h"

namespace fsplugin {

// `type` is an FS_ASK_ number. `buffer` holds the proposal, and after true the answer, each with its zero.
bool AnswerRequest(OperationHost& host, int type, std::string_view title, std::string_view text,
                   std::span<char> buffer);

}  // namespace fsplugin
