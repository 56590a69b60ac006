#include "fileops/shell/shares.h"

#include "foundation/files/drives.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"

namespace shell {

std::string FailureOf(const ToolResult& result) {
  if (result.error == io::kNotFound) return FormatText(text::kToolNotInstalled, result.tool);
  if (result.error == io::kBadName) return LoadLangString(text::kAddressNotUsable);
  constexpr char kSpace[] = " \r\n";
  const std::string& said = result.output;
  const std::size_t first = said.find_first_not_of(kSpace);
  if (first == said.npos) return FormatText(text::kToolFailed, result.tool);
  return said.substr(first, said.find_last_not_of(kSpace) + 1 - first);
}

bool DoneOrTell(OperationHost& host, const ToolResult& result) {
  if (!result.Done()) Warn(host, FailureOf(result));
  return result.Done();
}

std::optional<Login> AskLogin(OperationHost& host, const std::string& caption, std::string user) {
  TextQuestion name{.caption = caption, .prompt = LoadLangString(text::kUserName), .text = std::move(user)};
  TextQuestion password{
      .caption = caption, .prompt = LoadLangString(text::kPassword), .text = {}, .password = true};
  if (host.AskText(name) != kOk || host.AskText(password) != kOk) return std::nullopt;
  return Login{name.text, password.text};
}

bool ConnectShare(OperationHost& host, std::string_view typed, const std::stop_token& stop) {
  const std::optional<ShareAddress> address = ParseShareAddress(typed);
  if (!address) return DoneOrTell(host, {.error = io::kBadName});
  // Without the helper there is no point in asking: mounting will say that it is missing.
  const bool asks = !MountsWithoutLogin(*address) && HasTool("mount.cifs");
  const std::optional<Login> login = asks ? AskLogin(host, std::string(typed)) : Login();
  return login && DoneOrTell(host, MountShare(*address, *login, stop));
}

Connected ConnectNetworkPath(OperationHost& host, std::string_view path) {
  const std::string share = MissingShareOf(path);
  const std::optional<ShareAddress> address = ParseShareAddress(share);
  if (!address || !IsDriveAllowed(path[0])) return Connected::NotMine;
  return ConnectShare(host, share) ? Connected::Done : Connected::Failed;
}

std::string OpenedByText(std::string_view path, const std::stop_token& stop) {
  const auto denied = [](int error) {
    return LoadLangString(text::kAccessDenied) + " (error=" + std::to_string(error) + ")";
  };
  if (GetPathDriveType(path) == VolumeKind::Network) return denied(io::kNotSupported);
  std::set<std::string> users;
  const ToolResult result = UsersOfFile(path, users, stop);
  if (!result.Done() && result.error != io::kNotFound)
    return denied(result.error ? result.error : result.exitCode) + "\r" + FailureOf(result);
  std::string answer = LoadLangString(users.empty() ? text::kFileNotLockedOverNet : text::kFileLockedBy);
  for (const std::string& user : users) answer += "\r" + user;
  return answer;
}

}  // namespace shell
