#include "foundation/work/warn.h"

#include <utility>

#include "foundation/texts.h"

void Warn(OperationHost& host, std::string text, std::string caption) {
  host.Beep(BeepKind::Warning);
  host.Box({.text = std::move(text), .caption = std::move(caption), .icon = BoxIcon::Warning});
}

void Warn(OperationHost& host, int text, std::string caption) {
  Warn(host, LoadLangString(text), std::move(caption));
}

void WarnAbout(OperationHost& host, int text, std::string_view what) {
  Warn(host, TextAbout(text, what), LoadLangString(text));
}
