// Addresses as users type and store them, and the settings of the connection that one names.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "remote/transport.h"

namespace remote {

struct Address {
  int firewall = 0;
  std::string url;
};
std::optional<Address> ReadAddress(std::string_view text);  // a URL, or " 2 " and a URL
bool IsHttpUrl(std::string_view url);
bool NeedsTls(std::string_view url);
std::string WithForwardSlashes(std::string_view typed);  // but for those in user name and password
// Asks when the host may be a piece of the password, before it is looked up, logged or stored.
bool ConfirmHost(OperationHost& host, std::string_view url);
std::string WithoutPassword(std::string url);
std::string SlotNameOfUrl(std::string_view url);  // up to its path, without the password

// What the settings file says for all connections.
ConnectionSettings GeneralSettings(int firewall);
// The same with host and login of a URL; `anonymous` counts when it has none. A user without a password means
// the stored connection of his account, if there is one.
ConnectionSettings SettingsForUrl(std::string_view url, int firewall, bool anonymous = true);
std::string AnonymousPassword();
void SetAnonymousPassword(std::string_view address);
TransferMode CurrentTransferMode();

// Remembered choices in [default].
constexpr char kPassiveKey[] = "pasvmode", kPreserveDatesKey[] = "PreserveDates",
               kLowerCaseKey[] = "LowercaseUpload";
bool DefaultChoice(const char* key);
void SetDefaultChoice(const char* key, bool on);
void SetDefaultFirewall(int number);

std::string DecodeUrlPath(std::string_view path);  // "%E4" becomes that byte, in the program's spelling
// Goes where the path of a URL leads, from the root, else from the folder of the login. Where both exist, the
// one that lists `name` counts.
bool EnterUrlFolder(TProtoFtp& transport, std::string_view path, std::string_view name = {});
// The same for the path of a folder or a file, whose name comes back. Nothing: there is neither.
std::optional<std::string> EnterUrlPath(TProtoFtp& transport, std::string_view path);
std::string FolderNotFoundText(std::string_view path);

bool ConnectOrTell(TProtoFtp& transport);

}  // namespace remote
