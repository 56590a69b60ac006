#include "platform/desktop/network.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <sstream>

#include "platform/ascii.h"
#include "platform/desktop/access_list.h"
#include "platform/drives/drive_map.h"
#include "platform/drives/mount_table.h"
#include "platform/escapes.h"
#include "platform/files/new_file.h"
#include "platform/host_path.h"

namespace {

constexpr char kUserShareFolder[] = "/var/lib/samba/usershares";

bool HasControlCharacters(std::string_view text) {
  return std::ranges::any_of(text, [](unsigned char c) { return c < ' '; });
}

bool IsPlainWord(std::string_view word, std::string_view forbidden) {
  return !word.empty() && !word.starts_with('-') && word != "." && word != ".." &&
         word.find_first_of(forbidden) == word.npos && !HasControlCharacters(word);
}

ToolResult Refused(const char* tool) {
  return {.tool = tool, .error = io::kBadName};
}

// The mount point that fstab names for this share; "" without one.
std::string FolderInFstab(const ShareAddress& address) {
  std::ifstream table("/etc/fstab");
  for (std::string line; std::getline(table, line);) {
    std::string source, folder;
    std::istringstream(line) >> source >> folder;
    if (folder.starts_with('/') && SameNoCase(Unescaped(source, "\\", 3, 8), address.Source()))
      return Unescaped(folder, "\\", 3, 8);
  }
  return {};
}

IoError WriteLogin(TempFile& file, const Login& login) {
  const std::string text = "username=" + login.user + "\npassword=" + login.password + "\n";
  if (const IoError error = file.Create(KnownDir(Known::Runtime))) return error;
  return file.Contents().Write(text.data(), text.size());
}

ToolResult Refreshed(ToolResult result) {
  RefreshDriveMap();
  return result;
}

std::vector<UserShare> ReadUserShares() {
  constexpr std::string_view kPath = "path=", kName = "sharename=";
  std::vector<UserShare> shares;
  std::error_code error;
  for (std::filesystem::directory_iterator each(kUserShareFolder, error), end; !error && each != end;
       each.increment(error)) {
    if (!each->is_regular_file(error)) continue;
    UserShare share{each->path().filename(), {}};
    std::ifstream lines(each->path());
    for (std::string line; std::getline(lines, line);) {
      if (line.starts_with(kName)) share.name = line.substr(kName.size());
      if (line.starts_with("path=/")) share.folder = ProgramPath(line.substr(kPath.size()));
    }
    if (!share.folder.empty()) shares.push_back(std::move(share));
  }
  return shares;
}

// A row of smbstatus: process, user number, four modes, the share's folder, the name in it, the time.
bool RowNames(const std::string& row, const std::string& host) {
  if (row.find("   " + host + "   ") != row.npos) return true;
  for (std::size_t slash = host.find('/', 1); slash != host.npos; slash = host.find('/', slash + 1))
    if (row.find(" " + host.substr(0, slash) + "   " + host.substr(slash + 1) + "   ") != row.npos)
      return true;
  return false;
}

}  // namespace

std::vector<KnownShare> KnownShares() {
  std::vector<KnownShare> shares;
  const auto add = [&](const std::string& name, const std::string& host) {
    const auto same = [&](const KnownShare& each) { return SameNoCase(each.name, name); };
    if (!name.empty() && std::ranges::none_of(shares, same))
      shares.push_back({name, host.empty() ? "" : ProgramPath(host)});
  };
  const auto table = ReadMountTable();
  for (const Mount& mount : table->mounts) add(mount.share, mount.folder);
  for (const auto& [name, folder] : MappedShares()) add(name, folder);
  for (const Drive& drive : Drives()) add(drive.share, "");
  return shares;
}

std::string MissingShareOf(std::string_view path) {
  if (path.size() >= 2 && path[1] == ':') {
    for (const Drive& drive : Drives())
      if (drive.letter == LowerAscii(path[0]) && !drive.mounted) return drive.share;
    return {};
  }
  if (!path.starts_with("\\\\")) return {};
  const std::size_t slash = path.find('\\', 2);
  if (slash == path.npos) return {};
  const std::string share(path.substr(0, path.find('\\', slash + 1)));
  const auto address = ParseShareAddress(share);
  return address && FolderOfShare(address->server, address->share).empty() ? share : "";
}

std::vector<std::string> GetNetworkProviderNames() {
  std::vector<std::string> names;
  if (HasTool("mount.cifs")) names.emplace_back("SMB");
  if (HasTool("mount.nfs")) names.emplace_back("NFS");
  return names;
}

ToolResult ListShares(std::string_view server, const Login& login, std::vector<ServerShare>& shares,
                      const std::stop_token& stop) {
  if (!IsPlainWord(server, ",/\\ ") || !IsUsableLogin(login)) return Refused("smbclient");
  Command command = Tool("smbclient", {"-g", "-L", server, login.user.empty() ? "-N" : "-A"});
  TempFile secret;
  if (!login.user.empty()) {
    if (const IoError error = WriteLogin(secret, login)) return {.tool = command.program, .error = error};
    command.arguments.push_back(Argument().Path(secret.Path()));
  }
  const ToolResult result = RunTool(command, {.stop = stop});
  constexpr std::string_view kDisk = "Disk|";
  std::istringstream lines(result.output);
  for (std::string line; std::getline(lines, line);) {
    const std::size_t bar = line.find('|', kDisk.size());
    if (!line.starts_with(kDisk) || bar == line.npos) continue;
    const std::string name = line.substr(kDisk.size(), bar - kDisk.size());
    if (IsPlainWord(name, "/\\")) shares.push_back({name, line.substr(bar + 1)});
  }
  return result;
}

std::optional<ShareAddress> ParseShareAddress(std::string_view typed) {
  ShareAddress address;
  if (typed.starts_with("\\\\") || typed.starts_with("//")) {
    typed.remove_prefix(2);
    if (typed.ends_with('\\') || typed.ends_with('/')) typed.remove_suffix(1);
    const std::size_t slash = typed.find_first_of("\\/");
    if (slash == typed.npos) return std::nullopt;
    address = {std::string(typed.substr(0, slash)), std::string(typed.substr(slash + 1))};
  } else if (const std::size_t colon = typed.find(":/"); colon != typed.npos) {
    address = {std::string(typed.substr(0, colon)), std::string(typed.substr(colon + 1)), true};
  }
  const bool plain =
      IsPlainWord(address.server, ",=/\\ ") && IsPlainWord(address.share, address.nfs ? ",\\" : ",/\\");
  return plain ? std::optional(address) : std::nullopt;
}

bool IsUsableLogin(const Login& login) {
  return (login.user.empty() || IsPlainWord(login.user, ",")) && !HasControlCharacters(login.password);
}

bool MountsWithoutLogin(const ShareAddress& address) {
  return address.nfs || !FolderInFstab(address).empty();
}

ToolResult MountShare(const ShareAddress& address, const Login& login, const std::stop_token& stop) {
  if (const std::string listed = FolderInFstab(address); !listed.empty())
    return Refreshed(RunTool(Tool("mount", {listed}), {.stop = stop}));
  const char* helper = address.nfs ? "mount.nfs" : "mount.cifs";
  if (!HasTool(helper)) return {.tool = helper, .error = io::kNotFound};
  std::string name = address.server + "_" + address.share;
  std::ranges::replace(name, '/', '_');
  const std::string folder = KnownHostDir(Known::Runtime) + "/mounts/" + name;
  if (!IsUsableLogin(login) || folder.find(',') != folder.npos) return Refused("mount");
  if (!MakeHostFolders(folder)) return {.tool = "mount", .error = io::kNoPath};

  std::string options = "nosuid,nodev";
  TempFile secret;
  if (!address.nfs) {
    if (const IoError error = WriteLogin(secret, login)) return {.tool = "mount", .error = error};
    options += ",uid=" + std::to_string(geteuid()) + ",gid=" + std::to_string(getegid()) +
               (login.user.empty() ? ",guest" : ",credentials=" + HostPath(secret.Path()));
  }
  const ToolResult result = StartElevated(
      Tool("mount", {"-t", address.nfs ? "nfs" : "cifs", "-o", options, address.Source(), folder}), stop);
  if (!result.Done()) rmdir(folder.c_str());
  return Refreshed(result);
}

ToolResult Unmount(std::string_view folder, const std::stop_token& stop) {
  const Command command = Tool("umount", {HostPath(folder)});
  const ToolResult result = RunTool(command, {.stop = stop});
  const bool mayHelp = result.error == 0 && result.exitCode != 0 && geteuid() != 0 &&
                       result.output.find("busy") == std::string::npos;
  return Refreshed(mayHelp ? StartElevated(command, stop) : result);
}

ToolResult EjectDrive(char letter, const std::stop_token& stop) {
  const std::string folder = FolderOfDrive(letter);
  if (folder.empty()) return RunTool(Tool("eject"), {.stop = stop});  // a drive without a disc
  const Mount mount = ReadMountTable()->Holding(folder);
  const ToolResult result = Unmount(ProgramPath(mount.folder), stop);
  if (!result.Done() || mount.kind != VolumeKind::Cd || !mount.source.starts_with("/dev/")) return result;
  return RunTool(Tool("eject", {mount.source}), {.stop = stop});
}

std::shared_ptr<const std::vector<UserShare>> UserShares() {
  static std::mutex mutex;
  static std::pair<time_t, long> stamp;
  static auto& shares = *new std::shared_ptr<const std::vector<UserShare>>;
  struct stat status {};
  stat(kUserShareFolder, &status);
  const std::pair now(status.st_mtim.tv_sec, status.st_mtim.tv_nsec);
  const std::lock_guard lock(mutex);
  if (!shares || stamp != now) shares = std::make_shared<std::vector<UserShare>>(ReadUserShares());
  stamp = now;
  return shares;
}

std::string ShareNameOf(std::string_view folder) {
  const auto shares = UserShares();
  for (const UserShare& share : *shares)
    if (SameFile(share.folder, folder)) return share.name;
  return {};
}

bool IsUsableShareName(std::string_view name) {
  return IsPlainWord(name, "%<>*?|/\\+=;:\",");
}

ToolResult AddUserShare(std::string_view name, std::string_view folder) {
  if (!IsUsableShareName(name) || HasControlCharacters(HostPath(folder))) return Refused("net");
  return RunTool(Tool("net", {"usershare", "add", name, HostPath(folder), "", "Everyone:R", "guest_ok=n"}));
}

ToolResult DeleteUserShare(std::string_view name) {
  return IsUsableShareName(name) ? RunTool(Tool("net", {"usershare", "delete", name})) : Refused("net");
}

ToolResult UsersOfFile(std::string_view path, std::set<std::string>& users, const std::stop_token& stop) {
  const ToolResult result = RunTool(Tool("smbstatus", {"-L"}), {.stop = stop});
  const std::string host = RealPath(HostPath(path));
  std::istringstream rows(result.output);
  for (std::string row; std::getline(rows, row);) {
    std::string process;
    std::uint32_t user = 0;
    if (std::istringstream(row) >> process >> user && RowNames(row, host))
      users.insert(NameOfAccount({.id = user}));
  }
  return result;
}
