#include "archives/unpack/unpacker_choice.h"

#include "archives/formats/outside_reader.h"
#include "archives/packers/packer_commands.h"
#include "foundation/settings.h"

namespace archives {
namespace {

constexpr struct Row {
  int type;
  const char *builtInKey, *passwordSwitch;
} kRows[] = {{kZip, "InternalUnzip", " -s"}, {kArj, "InternalUnarj", " -g"}, {kLha, "InternalUnlzh", nullptr},
             {kRar, "InternalUnrar", " -p"}, {kAce, "InternalUnace", " -p"}, {kUc2, nullptr, nullptr}};

const Row* RowOf(int type) {
  for (const Row& row : kRows)
    if (row.type == type) return &row;
  return nullptr;
}

}  // namespace

bool HasOutsidePacker(int type) {
  return RowOf(type) != nullptr;
}

bool OptionsHavePassword(int type, std::string_view options) {
  const Row* row = RowOf(type);
  return row && row->passwordSwitch && (" " + std::string(options)).find(row->passwordSwitch) != options.npos;
}

void LookAtPackers(UnpackFacts& facts) {
  const Row* row = RowOf(facts.type);
  if (!row) return;
  const IniFile settings = MainSettings();
  facts.builtInWanted = row->builtInKey && settings.GetInt("Packer", row->builtInKey, 1) != 0;
  facts.packerFound = IsInstalled(PackerProgramFor(facts.type, PackerVerb::Unpack));
  facts.unarFound = Unar::Installed();
}

Unpacker ChooseUnpacker(const UnpackFacts& facts) {
  if (!HasOutsidePacker(facts.type)) return Unpacker::BuiltIn;
  const bool byLibrary = facts.type == kRar || facts.type == kAce;
  const bool wholeSet = facts.wholeArchive && facts.volumes && facts.type != kZip;
  const bool libraryMissing = byLibrary && !facts.unarFound && (facts.encrypted || !facts.allDecodable);
  if (!facts.builtInWanted || facts.hasOptions || libraryMissing || (wholeSet && facts.type != kRar))
    return Unpacker::Outside;
  // Without their packer, these unpack as much as can be, and tell of the rest.
  const bool better = wholeSet || (facts.encrypted && facts.type != kZip) || !facts.allDecodable;
  return better && facts.packerFound ? Unpacker::Outside : Unpacker::BuiltIn;
}

}  // namespace archives
