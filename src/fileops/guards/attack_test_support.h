// For tests in which something is looked at, time passes, and the world has changed: while a question is
// open, by a second operation, or because one folder has two names.
#pragma once

#include <gtest/gtest.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <thread>
#include <vector>

#include "fileops/copy/copy_worker.h"
#include "fileops/delete/delete_worker.h"
#include "fileops/test_support.h"
#include "foundation/settings.h"
#include "platform/paths.h"

inline constexpr char kTrash[] = "..\\home\\.local\\share\\Trash";

class Attack : public PrivateFolders {
 protected:
  ~Attack() override {
    operation.reset();
    for (; !mounts_.empty(); mounts_.pop_back()) umount2(mounts_.back().c_str(), MNT_DETACH);
    SetSettingsForTests({});
  }

  Operation& Begin(OperationKind kind = OperationKind::Copy, std::uint32_t flags = 0) {
    operation = std::make_unique<Operation>(host, std::make_shared<Progress>());
    operation->kind = kind;
    operation->flags = flags;
    return *operation;
  }
  CopyResult Bring(std::string_view source, std::string_view target) {
    return BringEntry(*operation, At(source), At(target)).result;
  }
  // Changes the world during a pause in the middle of the file.
  CopyResult BringMeddled(Operation& running, std::string_view source, std::string_view target,
                          const std::function<void()>& meanwhile) {
    Progress& progress = *running.progress;
    progress.SetSpeedLimit(10'000);
    const std::jthread other([&](const std::stop_token& stop) {
      while (progress.State().percent <= 0 && !stop.stop_requested()) usleep(1000);
      progress.Pause(true);
      meanwhile();
      progress.SetSpeedLimit(0);
      progress.Pause(false);
    });
    return Bring(source, target);
  }
  CopyResult Delete(std::string_view folder, DeleteRules rules = {.foldersWithoutAsking = true}) {
    return DeleteFolder(Begin(), At(folder), rules);
  }

  // Runs a shell command in the test's folder.
  bool Run(const std::string& command) const {
    return system(("cd " + HostAt() + " && (" + command + ") >/dev/null 2>&1").c_str()) == 0;
  }
  // False: this machine cannot.
  bool Mount(std::string_view folder, const std::string& command) {
    MakeFolder(folder);
    if (!Run(command + " " + HostAt(folder))) return false;
    mounts_.push_back(HostAt(folder));
    return true;
  }
  bool OtherVolume(std::string_view folder, const std::string& size = "64m") {
    return Mount(folder, "mount -t tmpfs -o size=" + size + " tmpfs");
  }
  // The loop device goes with its last user.
  bool ExFat(std::string_view folder) {
    MakeFolder(folder);
    mounts_.push_back(HostAt(folder));
    return Run(
        "truncate -s 16M image && mkfs.exfat image && loop=$(losetup -f --show image) && "
        "{ mount.exfat-fuse $loop " +
        HostAt(folder) + "; made=$?; losetup -d $loop; exit $made; }");
  }
  // A view that lists each folder once, and does not see what changes behind it.
  bool RememberingView(std::string_view folder, std::string_view real, const std::string& options = {}) {
    if (!Mount(folder, "rclone mount --daemon " + options + " " + HostAt(real))) return false;
    for (int i = 0; i < 3000 && List(folder).empty(); ++i) usleep(10'000);
    return !List(folder).empty();
  }
  // Without a network.
  bool Sshfs(std::string_view folder, std::string_view real, const std::string& options = {}) {
    Make("server", "#!/bin/sh\nexec /usr/lib/openssh/sftp-server\n");
    return Run("chmod +x server") &&
           Mount(folder, "sshfs " + options + " -o ssh_command=" + HostAt("server") + " x:" + HostAt(real));
  }
  void SwapForLink(std::string_view folder, std::string_view foreign) const {
    std::filesystem::rename(HostAt(folder), HostAt("aside"));
    std::filesystem::create_symlink(HostAt(foreign), HostAt(folder));
  }
  static void LetCommentsTravel() {
    Settings settings = *CurrentSettings();
    settings.copyComments = 2 | 8;  // descript.ion only, and comments travel
    SetSettingsForTests(settings);
  }
  void Protect(std::string_view file) const { ASSERT_EQ(chmod(HostAt(file).c_str(), 0444), 0); }
  struct stat Status(std::string_view name) const {
    struct stat status = {};
    lstat(HostAt(name).c_str(), &status);
    return status;
  }
  // Every name below the folder, sorted.
  std::string List(std::string_view folder) const {
    std::set<std::string> names;
    std::error_code missing;
    for (const auto& each : std::filesystem::recursive_directory_iterator(HostAt(folder), missing))
      names.insert(each.path().lexically_relative(HostAt(folder)));
    std::string text;
    for (const std::string& name : names) text += (text.empty() ? "" : " ") + name;
    return text.substr(0, 300);
  }
  std::string TrashFolder() const { return std::filesystem::weakly_canonical(HostAt(kTrash)); }
  std::string InTrash() const { return List(std::string(kTrash) + "\\files"); }
  bool WasTold(std::string_view words) const {
    for (const auto& asked : host.Questions())
      if (asked.text.find(words) != std::string::npos) return true;
    return false;
  }

  ScriptedHost host;
  std::unique_ptr<Operation> operation;

 private:
  std::vector<std::string> mounts_;
};

// The test can freeze this mount.
inline constexpr char kDaemonWithPid[] =
    "{ bindfs -f -o entry_timeout=60,attr_timeout=60 real share & echo $! > pid; }; "
    "while kill -0 $! && ! mountpoint share; do sleep 0.01; done; mountpoint";

#define NEEDS(mounted) \
  if (!(mounted)) GTEST_SKIP() << "this machine cannot: " #mounted

inline constexpr OperationKind kMove = OperationKind::Move, kBoth[] = {OperationKind::Copy, kMove};

template <class Worker, class Job>
std::vector<EntryStates::State> Work(Job job, OperationHost& host) {
  const auto worker = std::make_shared<Worker>(std::move(job), host, std::make_shared<Progress>());
  worker->Resume();
  worker->WaitFor();
  return worker->Notes().States();
}
