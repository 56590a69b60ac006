#include "panels/write_errors.h"

#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "panels/load.h"
#include "platform/paths.h"

bool IsVolumeFault(IoError error) {
  return error == io::kFault || error == io::kNoMedium || error == io::kNoPath;
}

std::string UnwrittenText(IoError error, std::string_view file) {
  constexpr int kCannotWrite = 65, kDiskFull = 66, kVolumeFails = 30208;
  const std::string name = ShortPath(file);
  if (error == io::kDiskFull) return LoadLangString(kDiskFull) + "\r" + name;
  return FormatText(IsVolumeFault(error) ? kVolumeFails : kCannotWrite, name);
}

void TellIfUnwritten(IoError error, std::string_view file) {
  constexpr int kErrorCaption = 1402;
  if (error == 0) return;
  PanelHost().Box(
      {.text = UnwrittenText(error, file), .caption = LoadLangString(kErrorCaption), .icon = BoxIcon::Error});
}
