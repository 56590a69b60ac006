#include "mainwin/config/special_options.h"

#include <algorithm>

#include "archives/packers/packer_commands.h"
#include "foundation/files/launch.h"
#include "foundation/files/look_up.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "platform/ascii.h"

namespace config {

Option<bool> LayoutOption(bool LayoutSwitches::*on) {
  return {[=] { return LoadLayoutSettings().*on; }, FlagKey({"Layout", LayoutSwitchOf(on).key}, true).set};
}

Option<Symbols> SymbolsOption() {
  const auto get = [] {
    const auto s = CurrentSettings();
    const bool own = s->showIcons == Symbols::All && s->showExeAndLnkIcons;
    return Symbols{own ? Symbols::AllAndOwn : s->showIcons, s->showExeAndLnkIcons > 1, !s->iconsOnNet};
  };
  const auto set = [](Changes& changes, const Symbols& symbols) {
    const bool own = symbols.kind == Symbols::AllAndOwn;
    changes.Change([&](Settings& s) {
      s.showIcons = own ? Symbols::All : symbols.kind;
      s.showExeAndLnkIcons = own ? 1 + symbols.notOnRemovable : 0;
      s.iconsOnNet = !(own && symbols.notOnNet);
    });
  };
  return {get, set};
}

Option<bool> NameTipsOption() {
  const Option<bool> tips = Member(&Settings::fileTipWindows);
  return {tips.get, [=](Changes& changes, bool on) {
            changes.Set({kConfiguration, "Win32TipWindows"}, CurrentSettings()->win32TipWindows);
            tips.set(changes, on);
          }};
}

Option<bool> CountMarkedOption() {
  return {Member(&Settings::countMarked).get, [](Changes& changes, bool on) {
            changes.Change([=](Settings& s) {
              s.countSpace = s.countOnSpace;
              s.countMarked = on;
            });
          }};
}

Option<bool> CountSpaceOption() {
  return {Member(&Settings::countOnSpace).get, Member(&Settings::countSpace).set};
}

Option<TabRows> TabRowsOption() {
  const auto get = [] {
    const Settings::Tabs tabs = CurrentSettings()->tabs;
    return tabs.sameWidth ? TabRows::SameWidth : tabs.multiLine ? TabRows::Several : TabRows::One;
  };
  return {
      get, [](Changes& changes, TabRows rows) {
        constexpr int kSeveral = 1 << 1, kSameWidth = 1 << 2;
        const int bits = rows == TabRows::Several ? kSeveral : rows == TabRows::SameWidth ? kSameWidth : 0;
        Bits(kTabOptions, kSeveral | kSameWidth).set(changes, bits);
      }};
}

Option<bool> SaveCommandsOption() {
  const Option<bool> save = Member(&Settings::saveCommands);
  return {save.get, [=](Changes& changes, bool on) {
            save.set(changes, on);
            if (!on) changes.RemoveSection("Command line history");
          }};
}

Option<int> CommentTypeOption() {
  constexpr int kTypeBits = 3;
  return Bits(kComments, kTypeBits);
}

Option<std::string> EditorOption() {
  return {EditorCommand, Member(&Settings::editor).set};
}

Option<CopySizes> CopySizesOption() {
  const auto get = [] {
    const auto s = CurrentSettings();
    return CopySizes{s->copyBlockBytes / 1024, s->copyBlockBytesOther / 1024};
  };
  const auto set = [](Changes& changes, const CopySizes& sizes) {
    constexpr int kAnEighth = -1;
    const auto held = [](int size) { return std::clamp(size, kSmallestCopySize, kLargestCopySize); };
    const int same = held(sizes.same), other = held(sizes.other);
    AbsentAt(kSmallestCopySize, {kConfiguration, "CopyBlockSize"}, Member(&Settings::copyBlockSize))
        .set(changes, same);
    AbsentAt(kAnEighth, {kConfiguration, "CopyBlockSizeOther"}, Member(&Settings::copyBlockSizeOther))
        .set(changes, other == held(same / 8) ? kAnEighth : other);
  };
  return {get, set};
}

// Win95Delete above 0 sends everything to the trash, whatever UseTrash says.
Option<bool> TrashOption() {
  const Key always{kConfiguration, "Win95Delete"};
  return {[=] { return CurrentSettings()->useTrash || NumberKey(always, -1).get() > 0; },
          [=](Changes& changes, bool on) {
            Member(&Settings::useTrash).set(changes, on);
            changes.Set(always, "");
          }};
}

Option<int> TransferModeOption() {
  static constexpr std::string_view kModes = "XIA";
  return {[] { return static_cast<int>(kModes.find(CurrentSettings()->transferMode)); },
          [](Changes& changes, int mode) {
            changes.Change([=](Settings& s) { s.transferMode = kModes[mode]; });
          }};
}

std::optional<int> ParseIconSize(std::string_view text) {
  constexpr int kSmallest = 8, kLargest = 256;
  const auto size = ParseInteger(Trimmed(text.substr(0, text.find_first_of("xX"))));
  return size ? std::optional(std::clamp(*size, kSmallest, kLargest)) : std::nullopt;
}

Option<std::string> IconSizeOption(const std::string& section, std::function<int()> inForce) {
  return {[=] { return std::to_string(inForce()) + "x" + std::to_string(inForce()); },
          [=](Changes& changes, const std::string& text) {
            const auto size = ParseIconSize(text);
            if (!size) return;
            changes.Set({section, "Iconsize32"}, *size);
            changes.Set({section, "IconWin95"}, "");  // it would overrule the size
          }};
}

Option<std::string> PackerOption(const char* key, const char* usual, int type, bool unpacks) {
  const auto get = [=] {
    using archives::PackerVerb;
    const std::string stored = MainSettings().Get(kPacker, key, usual);
    if (stored != usual) return stored;
    const auto packer = archives::PackerProgramFor(type, unpacks ? PackerVerb::Unpack : PackerVerb::Add);
    const std::string found = FindProgram(packer.command.program);
    if (!found.empty()) return std::string(NameOf(found));
    const std::string& missing = packer.command.program;  // as Debian would call it: "rar"
    return HasExt(missing, "exe") ? missing.substr(0, missing.size() - 4) : missing;
  };
  return {get, TextKey({kPacker, key}).set};
}

std::string InstalledProgram(std::string_view command) {
  const std::string program = ParseStoredCommand(command).program;
  if (program.empty()) return {};
  if (IsBareName(program)) return FindProgram(program);
  return GetPathKind(program) == PathKind::File ? program : std::string();
}

bool IsHostZip(std::string_view command) {
  const std::string name = LowerAscii(NameOf(ParseStoredCommand(command).program));
  return name == "zip" || name == "zip.exe";
}

}  // namespace config
