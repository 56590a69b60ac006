#include "archives/pack/test_support.h"

#include <random>

#include "archives/packers/plugin_registry.h"
#include "archives/table_of_contents.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/files/entry.h"

namespace archives {

PackTest::PackTest() {
  MakeFolder("from");
  UnloadPackerPlugins();
}

PackTest::~PackTest() {
  UnloadPackerPlugins();
}

PackRequest PackTest::Adding(std::string_view archive, std::vector<std::string> names, int packer) const {
  PackRequest request{.packer = packer, .archive = At(archive), .sourceFolder = At("from")};
  for (std::string& name : names) request.entries.push_back({.Name = std::move(name)});
  return request;
}

PackRequest PackTest::Deleting(std::string_view archive, std::vector<std::string> names, int packer) const {
  PackRequest request{.action = PackAction::Delete, .packer = packer, .archive = At(archive)};
  for (const std::string& name : names)
    request.entries.push_back({.Name = std::string(DelBackslash(name)),
                               .Seq = -1,
                               .Attr = name.ends_with('\\') ? attr::kFolder : attr::kArchive});
  return request;
}

PackOutcome PackTest::Run(const PackRequest& request, std::uint32_t flags) {
  return PackFiles(request, Begin(OperationKind::Copy, flags));
}

PackOutcome PackTest::Repack(std::string_view copy, std::string_view archive, const char* entry,
                             const std::string& password) {
  Operation& repacking = Begin();
  HeldArchive held(At(archive), GetArchiveType(At(archive)));
  EXPECT_EQ(held.Take(repacking), PackOutcome::Done);
  return RepackIntoArchive(copy, held, {.Name = entry}, password, repacking);
}

PackOutcome PackTest::RunAndBeTold(const PackRequest& request, std::string_view told) {
  host.Answer(kOk);
  const PackOutcome outcome = Run(request);
  EXPECT_EQ(host.AnswersLeft(), 0) << told;
  const std::string text = host.Questions().empty() ? "" : host.Questions().back().text;
  EXPECT_NE(text.find(told), text.npos) << text;
  return outcome;
}

std::string PackTest::Listing(std::string_view archive) const {
  const archives::Contents contents = ContentsOfArchive(At(archive));
  if (!contents) return "<no archive>";
  std::string names = contents->Complete() ? "" : "<broke off>";
  for (const ArchiveEntry& entry : contents->Entries()) names += (names.empty() ? "" : " ") + entry.stored;
  return names;
}

std::string PackTest::Shell(const std::string& line) const {
  const std::string whole = "export LC_ALL=C.UTF-8; (" + line + "\n) 2>&1 || echo exit $?";
  Process shell;
  EXPECT_EQ(
      Start({"sh", {Argument().Text("-c"), Argument().Text(whole)}, At(), {}, At("shell output")}, &shell),
      0);
  shell.Wait(-1);
  return std::string(TrimRightSpaces(ReplaceChar(Contents("shell output"), '\n', " ")));
}

void PackTest::Set(std::string_view key, std::string_view value, std::string_view section) {
  ASSERT_EQ(MainSettings().Set(section, key, value), 0);
}

std::string PackTest::Noise(std::size_t size) {
  std::minstd_rand random(size);
  std::string bytes(size, '\0');
  for (char& byte : bytes) byte = static_cast<char>(random() >> 8);
  return bytes;
}

}  // namespace archives
