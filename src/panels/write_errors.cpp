#include "panels/write_errors.h"

#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "panels/load.h"

void TellIfUnwritten(IoError error, std::string_view file) {
  constexpr int kCannotWrite = 65, kErrorCaption = 1402;
  if (error == 0) return;
  PanelHost().Box({.text = FormatText(kCannotWrite, ShortPath(file)),
                   .caption = LoadLangString(kErrorCaption),
                   .icon = BoxIcon::Error});
}
