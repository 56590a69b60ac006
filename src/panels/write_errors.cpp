#include "panels/write_errors.h"

#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "panels/load.h"
#include "platform/paths.h"

std::string UnwrittenText(IoError error, std::string_view file) {
  constexpr int kCannotWrite = 65, kDiskFull = 66;
  const std::string name = ShortPath(file);
  return error == io::kDiskFull ? LoadLangString(kDiskFull) + "\r" + name : FormatText(kCannotWrite, name);
}

void TellIfUnwritten(IoError error, std::string_view file) {
  constexpr int kErrorCaption = 1402;
  if (error == 0) return;
  PanelHost().Box(
      {.text = UnwrittenText(error, file), .caption = LoadLangString(kErrorCaption), .icon = BoxIcon::Error});
}
