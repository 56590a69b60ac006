#include "foundation/work/warn.h"

#include <utility>

void Warn(OperationHost& host, std::string text, std::string caption) {
  host.Beep(BeepKind::Warning);
  host.Box({.text = std::move(text), .caption = std::move(caption), .icon = BoxIcon::Warning});
}
