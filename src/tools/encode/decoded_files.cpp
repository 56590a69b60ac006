#include "tools/encode/decoded_files.h"

#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "platform/paths.h"

namespace tools {

bool DecodedFiles::Open(std::string_view nameInData, const Kind& kind) {
  CommitLast();
  if (writeFailed_) return false;
  const std::string name = NameFromContents(nameInData);
  const auto isInput = [this](const std::string& path) { return input_.IsOfSet(path); };
  const auto create = [this](const std::string& path, bool replaces) {
    return file_.emplace().Create(path, replaces);
  };
  open_ = name.empty()
              ? CreateNumbered(kind)
              : AskForOutputName(
                    host_, {.folders = known_, .path = folder_ + name, .isInput = isInput, .take = create});
  if (!open_) {
    file_.reset();
    writeFailed_ |= known_.Swapped(folder_);
    return false;
  }
  damaged_ = false;
  folder_ = FolderOf(file_->Path());
  progress_.Text(kind.title + DisplayName(NameOf(input_.Path())) + "->" + DisplayName(NameOf(file_->Path())));
  return true;
}

bool DecodedFiles::CreateNumbered(const Kind& kind) {
  for (int number = 0; number < 1000; ++number) {
    const std::string path = folder_ + kind.stem + FillPlaceholders("%03i", {number}) + kind.extension;
    if (PathExists(path)) continue;
    writeFailed_ = file_.emplace().Create(path, false) != 0;
    return !writeFailed_;
  }
  return false;
}

void DecodedFiles::Write(std::string_view bytes) {
  file_->Write(bytes);
  writeFailed_ = file_->Failed();
}

void DecodedFiles::Complain(DecodeCode code) {
  // A file that was closed is whole, unless its checksum says otherwise.
  if (open_ || code == kWrongChecksum) damaged_ = true;
  if (!complaint_ || code < complaint_) complaint_ = code;
}

void DecodedFiles::CommitLast() {
  if (!file_) return;
  if ((damaged_ ? file_->CommitDamaged() : file_->Commit()) != 0) writeFailed_ = true;
  folders_.emplace(FolderOf(file_->Path()));
  file_.reset();
}

ToolResult DecodedFiles::Finish() {
  if (!open_) CommitLast();
  int code = complaint_;
  if (!code && folders_.empty()) code = kNothingDecoded;
  if (writeFailed_) code = kWriteError;
  if (input_.Code()) code = input_.Code();
  return {code, input_.Path(), folders_};
}

}  // namespace tools
