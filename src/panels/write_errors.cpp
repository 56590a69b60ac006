#include "panels/write_errors.h"

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/load.h"
#include "platform/paths.h"

std::string AccessDeniedText(std::string_view shown, bool folder) {
  return FormatText(folder ? text::kAccessDeniedOnFolder : text::kAccessDeniedOnFile, shown);
}

bool IsVolumeFault(IoError error) {
  return error == io::kFault || error == io::kNoMedium || error == io::kNoPath;
}

std::string UnwrittenText(IoError error, std::string_view file) {
  const std::string name = ShortPath(file);
  if (error == io::kDiskFull) return TextAbout(text::kDiskFull, name);
  if (error == io::kFileExists || error == io::kAlreadyExists)
    return TextAbout(text::kNameExistsInFolder, name);
  if (error == io::kDenied) return FormatText(text::kNoRightToWrite, name);
  return FormatText(IsVolumeFault(error) ? text::kCannotWriteVolumeFails : text::kCannotWrite, name);
}

void TellIfUnwritten(IoError error, std::string_view file) {
  if (error == 0) return;
  PanelHost().Box({.text = UnwrittenText(error, file),
                   .caption = LoadLangString(text::kErrorMark),
                   .icon = BoxIcon::Error});
}
