#include "remote/connections/job_events.h"

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/paths.h"
#include "remote/connections/boxes.h"
#include "remote/connections/status_lines.h"
#include "remote/connections/transfer_prompts.h"

namespace remote {

void JobEvents::Status(const std::string& line, StatusKind kind) {
  Log(line, kind);
  if (log_) return log_->AddProgressLogLine(line);
  const std::string_view bare = std::string_view(line).substr(IsFtpConnectionPath(line) ? 2 : 0);
  const bool speed =
      kind == StatusKind::Traffic && (bare.starts_with(LoadLangString(text::kDownload) + ":") ||
                                      bare.starts_with(LoadLangString(text::kUpload) + ":"));
  speed ? progress_.Action(bare) : progress_.Text(bare);
}

void JobEvents::Log(const std::string& line, StatusKind kind) {
  PostStatusLine(line, kind);
}

void JobEvents::Names(const std::string& source, const std::string& target) {
  progress_.Names(DisplayName(source), DisplayName(target));
  progress_.Percent(0);
}

Choice JobEvents::Request(RequestKind kind, TransferFlags& flags, std::string& text) {
  return RequestFtpString(host_, kind, text, flags, versions);
}

bool JobEvents::RequestLogin(RequestKind kind, const std::string& server, std::string& text) {
  return AskForLogin(host_, kind, server, text);
}

void JobEvents::BinaryInTextMode() {
  if (CurrentSettings()->warnWrongMode &&
      AskYesNo(host_, LoadLangString(text::kReallySendBinaryAsText), "Zarvane") == kYes)
    progress_.Cancel();
}

OperationHost& NobodyToAsk() {
  static UnattendedHost nobody;
  return nobody;
}

}  // namespace remote
