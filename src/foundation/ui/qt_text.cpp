#include "foundation/ui/qt_text.h"

QString ShownText(std::string_view text) {
  return ToQt(text).replace("\r\n", "\n").replace('\r', '\n');
}

QString WithoutMnemonic(std::string_view name) {
  return ToQt(name).replace("&", "&&");
}
