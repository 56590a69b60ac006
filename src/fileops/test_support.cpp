#include "fileops/test_support.h"

#include <sys/mount.h>

#include "platform/paths.h"

Operation& OperationTest::Begin(OperationKind kind, std::uint32_t flags) {
  progress = std::make_shared<Progress>();
  operation = std::make_unique<Operation>(host, progress);
  operation->kind = kind;
  operation->flags = flags;
  return *operation;
}

SmallVolume::SmallVolume(std::string folder, std::string_view options) : host_(HostPath(folder)) {
  mounted_ = mount("tmpfs", host_.c_str(), "tmpfs", 0, std::string(options).c_str()) == 0;
}

SmallVolume::~SmallVolume() {
  if (mounted_) umount2(host_.c_str(), MNT_DETACH);
}
