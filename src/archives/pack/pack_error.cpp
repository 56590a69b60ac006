#include "archives/pack/pack_error.h"

#include <map>

#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "platform/ascii.h"

namespace archives {
namespace {

constexpr int kErrorCreatingZip = 1133, kUnknownError = 1132, kCrcError = 176;

std::string TextOf(PackError error, std::string_view archive) {
  static const std::map<PackError, int> texts = {
      {pack::kCannotReadOld, 1120},    {pack::kCannotWrite, 1121},      {pack::kOldDamaged, 1122},
      {pack::kDoesNotFit, 1123},       {pack::kAborted, 1124},          {pack::kCannotReadSource, 1125},
      {pack::kCompressorFailed, 1127}, {pack::kNoTempFile, 1129},       {pack::kSourcesStay, 1130},
      {pack::kVerifyAborted, 1138},    {pack::kNoFiles, 611},           {pack::kFileTooLarge, 1354},
      {pack::kCannotRename, 1198},     {pack::kChangedMeanwhile, 30404}};
  if (error == pack::kVerifyFailed) return FormatText(kCrcError, ShortPath(archive));
  const auto text = texts.find(error);
  return text == texts.end() ? FormatText(kUnknownError, error) : LoadLangString(text->second);
}

// The texts speak of ZIP.
std::string ForPacker(std::string text, int packer) {
  const char* name = packer == kGz ? "GZ" : packer == kTar ? "TAR" : packer == kTgz ? "TGZ" : nullptr;
  const std::size_t at = LowerAscii(text).find("zip");
  return name && at != text.npos ? text.replace(at, 3, name) : text;
}

}  // namespace

PackOutcome ShowZipError(OperationHost& host, PackError error, std::string_view archive, int packer) {
  if (error == 0) return PackOutcome::Done;
  if (error != pack::kTold && error != pack::kDeclined)
    Refuse(host, ForPacker(TextOf(error, archive), packer),
           ForPacker(LoadLangString(kErrorCreatingZip), packer));
  const bool byUser = error == pack::kAborted || error == pack::kVerifyAborted || error == pack::kDeclined;
  return byUser ? PackOutcome::Cancelled : PackOutcome::Failed;
}

PackError Refuse(OperationHost& host, std::string text, std::string_view caption) {
  host.Beep(BeepKind::Warning);
  host.Box({.text = std::move(text), .caption = std::string(caption), .icon = BoxIcon::Warning});
  return pack::kTold;
}

}  // namespace archives
