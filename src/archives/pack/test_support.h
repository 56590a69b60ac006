// For tests only: packs, and lets the host's own programs say what came of it.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "archives/pack/pack.h"
#include "fileops/test_support.h"

namespace archives {

class PackTest : public OperationTest {
 protected:
  PackTest();
  ~PackTest() override;

  // Adds these names of the folder "from".
  PackRequest Adding(std::string_view archive, std::vector<std::string> names, int packer = kZip) const;
  // Of entries as a panel lists them; a final backslash marks a folder.
  PackRequest Deleting(std::string_view archive, std::vector<std::string> names, int packer = kZip) const;
  PackOutcome Run(const PackRequest& request, std::uint32_t flags = 0);
  // `password` is that of the entry.
  PackOutcome Repack(std::string_view copy, std::string_view archive, const char* entry,
                     const std::string& password = {});
  PackOutcome RunAndBeTold(const PackRequest& request, std::string_view told);  // a part of the one message

  std::string Listing(std::string_view archive) const;  // the names, with blanks between them
  // Runs a line of the shell in the test's folder: all its output, and "exit N" unless that is 0.
  std::string Shell(const std::string& line) const;
  static void Set(std::string_view key, std::string_view value, std::string_view section = "Packer");
  static std::string Noise(std::size_t size);  // does not compress
};

}  // namespace archives
