#include "archives/unpack/unpacker_choice.h"

#include "archives/formats/outside_reader.h"
#include "foundation/files/launch.h"
#include "foundation/settings.h"

namespace archives {
namespace {

constexpr struct Row {
  int type;
  const char *builtInKey, *programKey, *program, *passwordSwitch;
} kRows[] = {
    {kZip, "InternalUnzip", "UnZIP", "pkunzip.exe", " -s"}, {kArj, "InternalUnarj", "ARJ", "arj.exe", " -g"},
    {kLha, "InternalUnlzh", "LHA", "lha.exe", nullptr},     {kRar, "InternalUnrar", "RAR", "rar.exe", " -p"},
    {kAce, "InternalUnace", "ACE", "ace32.exe", " -p"},     {kUc2, nullptr, "UC2", "uc.exe", nullptr}};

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
  const std::string program =
      ParseStoredCommand(settings.Get("Packer", row->programKey, row->program)).program;
  facts.packerFound = program.find('\\') == program.npos ? !FindProgram(program).empty() : IsProgram(program);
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
  const bool better = wholeSet || (facts.encrypted && facts.type != kZip) ||
                      (!facts.allDecodable && (byLibrary || !facts.wholeArchive));
  return better && facts.packerFound ? Unpacker::Outside : Unpacker::BuiltIn;
}

}  // namespace archives
