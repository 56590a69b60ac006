#include "remote/plugins/plugin_requests.h"

#include <algorithm>

#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "fs_plugin.h"
#include "platform/paths.h"
#include "remote/connections/boxes.h"

namespace fsplugin {
namespace {

std::string DefaultPrompt(int type) {
  constexpr struct {
    int text;
    const char* rest;
  } kPrompts[] = {{0, ""},
                  {text::kUserName, ""},
                  {text::kPassword, ""},
                  {text::kAccount, ""},
                  {text::kUserName, " (Firewall)"},
                  {text::kPassword, " (Firewall)"},
                  {text::kTargetPath, ""},
                  {0, "URL:"},
                  {text::kErrorMark, ""},
                  {text::kErrorMark, ""},
                  {text::kErrorMark, ""}};
  const auto& prompt = kPrompts[type >= 0 && type < std::ssize(kPrompts) ? type : FS_ASK_TEXT];
  return (prompt.text ? LoadLangString(prompt.text) : "") + prompt.rest;
}

bool AskInBox(OperationHost& host, int type, BoxText box) {
  if (type != FS_ASK_OK) {
    box.buttons = type == FS_ASK_YES_NO ? BoxButtons::YesNo : BoxButtons::OkCancel;
    box.icon = BoxIcon::Question;
  }
  return host.Box(box) == (type == FS_ASK_YES_NO ? kYes : kOk);
}

bool AskForLine(OperationHost& host, int type, TextQuestion question, std::span<char> buffer) {
  if (buffer.empty()) return false;
  question.text.assign(buffer.begin(), std::find(buffer.begin(), buffer.end() - 1, '\0'));
  question.password = type == FS_ASK_PASSWORD || type == FS_ASK_FIREWALL_PASSWORD;
  question.tree = type == FS_ASK_TARGET_PATH;
  question.maxCharacters = static_cast<int>(buffer.size() - 1);
  if (question.tree && question.text.starts_with('/')) question.text = ProgramPath(question.text);
  for (;;) {
    host.Beep(BeepKind::Default);
    if (host.AskText(question) != kOk) return false;
    const std::string onHost =
        question.tree && !question.text.empty() ? HostPath(TypedPath(question.text)) : "";
    const std::string& answer = onHost.empty() ? question.text : onHost;
    if (answer.size() >= buffer.size()) continue;
    *std::ranges::copy(answer, buffer.begin()).out = '\0';
    return true;
  }
}

}  // namespace

bool AnswerRequest(OperationHost& host, int type, std::string_view title, std::string_view text,
                   std::span<char> buffer) {
  const std::string caption(title.empty() ? "Zarvane" : title);
  const std::string prompt = text.empty() ? DefaultPrompt(type) : std::string(text);
  if (type < FS_ASK_OK || type > FS_ASK_OK_CANCEL)
    return AskForLine(host, type, {.caption = caption, .prompt = prompt}, buffer);
  host.Beep(BeepKind::Default);
  return AskInBox(host, type, {.text = prompt, .caption = caption});
}

}  // namespace fsplugin
