// For tests only: a fresh private folder, and the user's folders (settings, cache, trash ...) moved into it.
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/process/programs.h"

class PrivateFolders : public testing::Test {
 protected:
  PrivateFolders();
  ~PrivateFolders() override;
  // Program path of a name below the test's folder; "" names the folder itself.
  std::string At(std::string_view name = {}) const;
  // Host path of the same.
  std::string HostAt(std::string_view name = {}) const;
  // Writes a file and the folders on its way (names separated by "\"); returns its program path.
  std::string Make(std::string_view name, std::string_view contents = {}) const;
  std::string MakeFolder(std::string_view name) const;
  std::string Contents(std::string_view name) const;  // "<missing>" when it is not there

 private:
  std::string host_;
  std::vector<std::pair<std::string, std::string>> before_;  // variables
  std::string folderBefore_;                                 // the current one
};

// Runs a disabled test of this program ("IniFile.DISABLED_Writer") in a process of its own, which finds the
// folders and the environment of the running test. Its exit code is 0 when it passed.
Command OwnProcess(std::string_view disabledTest);
