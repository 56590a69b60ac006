#include "foundation/files/file_version.h"

#include <gtest/gtest.h>

#include "platform/test_support.h"
#include "platform/unicode.h"

namespace {

class VersionResource : public PrivateFolders {};

void Put(std::string& file, std::size_t at, std::size_t value, int bytes = 4) {
  if (file.size() < at + bytes) file.resize(at + bytes);
  for (int i = 0; i < bytes; ++i) file[at + i] = static_cast<char>(value >> 8 * i);
}

std::string Wide(std::string_view text) {
  return Encode(text, 1200) + std::string(2, '\0');
}

std::string Node(std::string_view key, const std::string& value, const std::string& children = {}) {
  std::string node = std::string(6, '\0') + Wide(key);
  for (const std::string& part : {value, children}) node = node.append(-node.size() % 4, '\0') + part;
  Put(node, 0, node.size(), 2);
  Put(node, 2, value.size(), 2);
  return node;
}

std::string ProgramWith(const std::string& resource) {
  constexpr std::size_t kSection = 0x58 + 224, kRoot = 0x200;
  const std::pair<std::size_t, std::size_t> numbers[] = {{0x3C, 0x40},
                                                         {0x40, 0x4550},
                                                         {0x46, 1},
                                                         {0x54, 224},
                                                         {0x58, 0x10B},
                                                         {0x58 + 112, 0x1000},
                                                         {kSection + 8, 0x1000},
                                                         {kSection + 12, 0x1000},
                                                         {kSection + 20, kRoot},
                                                         {kRoot + 0x60, 0x1080},
                                                         {kRoot + 0x64, resource.size()}};
  std::string file = "MZ";
  for (const auto& [at, value] : numbers) Put(file, at, value);
  for (std::size_t level = 0; level < 3; ++level) {
    Put(file, kRoot + level * 0x20 + 14, 1, 2);
    Put(file, kRoot + level * 0x20 + 16, 16);
    Put(file, kRoot + level * 0x20 + 20, (level < 2 ? 0x80000000 : 0) | (level + 1) * 0x20);
  }
  file.resize(kRoot + 0x80);
  return file + resource;
}

TEST_F(VersionResource, GivesTheTextsInTheUsersLanguage) {
  const std::string tables =
      Node("040904e4", {}, Node("FileDescription", Wide("Tool"))) +
      Node("040704B0", {}, Node("CompanyName", Wide("Müller")) + Node("FileDescription", Wide("Werkzeug")));
  const std::string program = ProgramWith(Node(
      "VS_VERSION_INFO", std::string(52, '\0'),
      Node("StringFileInfo", {}, tables) + Node("VarFileInfo", {}, Node("Translation", "\x07\x04\xB0\x04"))));
  EXPECT_EQ(FileVersionTexts(Make("a.exe", program), false), (VersionTexts{{"FileDescription", "Tool"}}));
  EXPECT_EQ(FileVersionTexts(At("a.exe"), true),
            (VersionTexts{{"CompanyName", "Müller"}, {"FileDescription", "Werkzeug"}}));
  // Every length in it may lie.
  for (std::size_t at = 0x280; at < program.size(); ++at)
    for (const char byte : {'\x07', '\xFF'})
      EXPECT_NO_THROW(FileVersionTexts(Make("b.exe", std::string(program).replace(at, 1, 1, byte)), true));
}

}  // namespace
