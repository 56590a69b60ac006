#include "archives/pack/pack_error.h"

#include <map>

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"

namespace archives {
namespace {

std::string TextOf(PackError error, std::string_view archive) {
  static const std::map<PackError, int> texts = {{pack::kCannotReadOld, text::kCannotReadOldZip},
                                                 {pack::kCannotWrite, text::kCannotWriteNewZip},
                                                 {pack::kOldDamaged, text::kOldZipDamaged},
                                                 {pack::kDoesNotFit, text::kOutOfMemory},
                                                 {pack::kAborted, text::kPackAborted},
                                                 {pack::kCannotReadSource, text::kCannotReadFile},
                                                 {pack::kCompressorFailed, text::kCompressionFailed},
                                                 {pack::kNoTempFile, text::kNoTemporaryFile},
                                                 {pack::kSourcesStay, text::kPackedFilesNotDeleted},
                                                 {pack::kVerifyAborted, text::kVerifyAborted},
                                                 {pack::kNoFiles, text::kNoFilesFound},
                                                 {pack::kFileTooLarge, text::kFileTooLargeToPack},
                                                 {pack::kCannotRename, text::kRenameFailed},
                                                 {pack::kChangedMeanwhile, text::kArchiveChangedByOthers}};
  if (error == pack::kVerifyFailed) return FormatText(text::kCrcErrorFileDeleted, ShortPath(archive));
  const auto text = texts.find(error);
  return text == texts.end() ? FormatText(text::kUnknownError, error) : LoadLangString(text->second);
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
           ForPacker(LoadLangString(text::kErrorCreatingZip), packer));
  const bool byUser = error == pack::kAborted || error == pack::kVerifyAborted || error == pack::kDeclined;
  return byUser ? PackOutcome::Cancelled : PackOutcome::Failed;
}

PackError Refuse(OperationHost& host, std::string text, std::string_view caption) {
  host.Beep(BeepKind::Warning);
  host.Box({.text = std::move(text), .caption = std::string(caption), .icon = BoxIcon::Warning});
  return pack::kTold;
}

}  // namespace archives
