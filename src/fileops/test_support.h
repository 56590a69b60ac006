// For tests only: an operation whose questions a test answers, and real small volumes.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "fileops/job/operation.h"
#include "foundation/test_support.h"
#include "platform/test_support.h"

class OperationTest : public PrivateFolders {
 protected:
  // Each test may use several operations one after the other.
  Operation& Begin(OperationKind kind = OperationKind::Copy, std::uint32_t flags = 0);

  ScriptedHost host;
  std::shared_ptr<Progress> progress;
  std::unique_ptr<Operation> operation;
};

// A volume of its own in memory, gone with this object.
class SmallVolume {
 public:
  // `options` as the host's mount takes them: "size=1m", "size=1m,nr_inodes=20".
  SmallVolume(std::string folder, std::string_view options);
  ~SmallVolume();
  bool Mounted() const { return mounted_; }  // false: this machine does not let us

 private:
  std::string host_;
  bool mounted_ = false;
};
