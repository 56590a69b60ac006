// The list of stored sessions, and the details of one.
#pragma once

#include <optional>
#include <string>

#include "remote/connections/sessions.h"

class QWidget;

namespace remote {

bool ChooseSessionDialog(QWidget* window, std::string& name);  // true: "Connect"
// One without a name is a new one. True: it was saved, as `session` has it now.
bool EditSessionDetails(QWidget* window, StoredSession& session);
bool SaveSessionOrTell(QWidget* window, const StoredSession& session, std::string_view former = {});
void TellIfSettingsUnwritten(QWidget* window, IoError error);
std::optional<std::string> AskEmailAddress(QWidget* window);  // for anonymous logins; it is stored

}  // namespace remote
