#include "platform/drives/mount_table.h"

#include <dirent.h>
#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <map>
#include <mutex>
#include <sstream>

#include "platform/escapes.h"
#include "platform/host_path.h"

namespace {

constexpr std::string_view kVirtual[] = {
    "autofs",      "binfmt_misc", "bpf",        "cgroup",     "cgroup2",   "configfs", "debugfs",
    "devpts",      "devtmpfs",    "efivarfs",   "fusectl",    "hugetlbfs", "mqueue",   "nsfs",
    "proc",        "pstore",      "rpc_pipefs", "securityfs", "sysfs",     "tracefs",  "fuse.gvfsd-fuse",
    "fuse.portal", "fuse.lxcfs",
};
constexpr std::string_view kNetwork[] = {
    "afs",         "ceph",       "cifs",
    "davfs",       "fuse.ceph",  "fuse.curlftpfs",
    "fuse.davfs2", "fuse.davfs", "fuse.glusterfs",
    "fuse.rclone", "fuse.s3fs",  "fuse.smbnetfs",
    "fuse.sshfs",  "ncpfs",      "nfs",
    "nfs4",        "smb3",       "smbfs",
};
constexpr std::string_view kDisc[] = {"iso9660", "udf"};
constexpr std::string_view kMemory[] = {"tmpfs", "ramfs"};

template <std::size_t n>
bool IsOneOf(std::string_view name, const std::string_view (&names)[n]) {
  return std::find(std::begin(names), std::end(names), name) != std::end(names);
}

// Decodes a field of /proc/self/mountinfo, which writes blanks, tabs, line ends and backslashes as "\040".
std::string FromField(std::string_view field) {
  return Unescaped(field, "\\", 3, 8);
}

std::vector<std::string> NamesIn(const char* folder) {
  std::vector<std::string> names;
  DIR* dir = opendir(folder);
  if (!dir) return names;
  while (const dirent* entry = readdir(dir)) {
    if (entry->d_name[0] != '.') names.push_back(entry->d_name);
  }
  closedir(dir);
  std::sort(names.begin(), names.end());
  return names;
}

std::string ReadSmallFile(const std::string& path) {
  std::string text;
  const int fd = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (fd < 0) return text;
  char block[16384];
  for (ssize_t got; (got = read(fd, block, sizeof block)) > 0;)
    text.append(block, static_cast<std::size_t>(got));
  close(fd);
  return text;
}

// Device name ("sda1") to volume label. Device managers write other bytes than letters and digits as "\x20".
std::map<std::string, std::string> Labels() {
  constexpr char kFolder[] = "/dev/disk/by-label";
  std::map<std::string, std::string> labels;
  for (const std::string& name : NamesIn(kFolder)) {
    const std::string device = ReadLink(std::string(kFolder) + "/" + name);
    labels[device.substr(device.rfind('/') + 1)] = Unescaped(name, "\\x", 2, 16);
  }
  return labels;
}

bool IsRemovableDevice(const std::string& numbers) {
  const std::string device = "/sys/dev/block/" + numbers;
  const std::string place = ReadLink(device);
  if (place.find("/usb") != place.npos) return true;
  return ReadSmallFile(device + "/removable").starts_with('1') ||
         ReadSmallFile(device + "/../removable").starts_with('1');
}

// "//server/share/dir", "server:/export/share" and "user@server:/share" as \\server\share.
std::string ShareOf(std::string_view source) {
  std::string_view server, folder;
  if (source.starts_with("//")) {
    source.remove_prefix(2);
    const std::size_t end = std::min(source.find('/'), source.size());
    server = source.substr(0, end);
    folder = source.substr(std::min(end + 1, source.size()));
    folder = folder.substr(0, folder.find('/'));
  } else {
    const std::size_t colon = source.find(":/");
    if (colon == source.npos) return {};
    server = source.substr(0, colon);
    server.remove_prefix(server.rfind('@') + 1);
    folder = source.substr(colon + 2);
    while (folder.ends_with('/')) folder.remove_suffix(1);
    folder.remove_prefix(folder.rfind('/') + 1);
  }
  if (server.empty() || folder.empty()) return {};
  return "\\\\" + std::string(server) + "\\" + std::string(folder);
}

void Classify(Mount& mount, const std::string& numbers) {
  const bool userMount = IsBelow(mount.folder, "/media") || IsBelow(mount.folder, "/run/media");
  if (IsOneOf(mount.system, kVirtual) || IsBelow(mount.folder, "/proc") || IsBelow(mount.folder, "/sys") ||
      IsBelow(mount.folder, "/dev")) {
    mount.isVirtual = true;
  } else if (IsOneOf(mount.system, kNetwork)) {
    mount.kind = VolumeKind::Network;
    mount.share = ShareOf(mount.source);
    mount.ownDrive = true;
  } else if (mount.source.starts_with("/dev/sr") || (IsOneOf(mount.system, kDisc) && userMount)) {
    mount.kind = VolumeKind::Cd;
    mount.ownDrive = true;
  } else if (IsOneOf(mount.system, kMemory)) {
    mount.kind = VolumeKind::Ram;
  } else if (mount.folder != "/" && (userMount || IsRemovableDevice(numbers))) {
    mount.kind = VolumeKind::Removable;
    mount.ownDrive = true;
  }
}

std::mutex tableMutex;
auto& lastTable = *new std::shared_ptr<const MountTable>;  // a worker may outlive the end of main
std::string textForTests;

}  // namespace

bool IsBelow(std::string_view path, std::string_view folder) {
  if (folder == "/") return true;
  return path.starts_with(folder) && (path.size() == folder.size() || path[folder.size()] == '/');
}

const Mount& MountTable::Holding(std::string_view folder) const {
  static const Mount root = [] {
    Mount mount;
    mount.folder = "/";
    return mount;
  }();
  const Mount* best = &root;
  for (const Mount& mount : mounts) {
    if (IsBelow(folder, mount.folder) && mount.folder.size() >= best->folder.size()) best = &mount;
  }
  return *best;
}

// A line: id, parent, device numbers, root, folder, options, further fields, "-", system, source, options.
MountTable ParseMountTable(std::string text) {
  MountTable table;
  const auto labels = Labels();
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) {
    std::istringstream fields(line);
    Mount mount;
    std::string parent, numbers, root, folder, field, source;
    fields >> mount.id >> parent >> numbers >> root >> folder;
    while (fields >> field && field != "-") continue;
    if (!(fields >> mount.system >> source)) continue;
    mount.folder = FromField(folder);
    mount.source = FromField(source);
    Classify(mount, numbers);
    const auto label = labels.find(mount.source.substr(mount.source.rfind('/') + 1));
    if (mount.source.starts_with("/dev/") && label != labels.end()) mount.label = label->second;
    table.mounts.push_back(std::move(mount));
  }
  table.text = std::move(text);
  return table;
}

std::shared_ptr<const MountTable> ReadMountTable() {
  std::lock_guard guard(tableMutex);
  const bool real = textForTests.empty();
  std::string text = real ? ReadSmallFile("/proc/self/mountinfo") : textForTests;
  if (lastTable && lastTable->text == text) return lastTable;
  MountTable table = ParseMountTable(std::move(text));
  if (real) {
    for (const std::string& name : NamesIn("/sys/block")) {
      if (name.starts_with("sr")) table.discDrives.push_back("/dev/" + name);
    }
  }
  return lastTable = std::make_shared<const MountTable>(std::move(table));
}

void SetMountTableForTests(std::string_view text) {
  std::lock_guard guard(tableMutex);
  textForTests = text;
}
