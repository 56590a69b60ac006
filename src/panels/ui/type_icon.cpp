#include "panels/ui/type_icon.h"

#include <QPixmap>

#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "foundation/text/short_text.h"
#include "foundation/ui/qt_text.h"
#include "platform/desktop/file_types.h"
#include "platform/files/contents.h"
#include "platform/files/entry.h"
#include "platform/paths.h"

QIcon IconOfValue(std::string_view value) {
  constexpr std::uint64_t kLargest = 4 << 20;
  if (const std::size_t comma = value.rfind(',');
      comma != value.npos && ParseInteger(value.substr(comma + 1)))
    value = value.substr(0, comma);
  const std::string path = TypedPath(ExpandPercentVars(RemoveQuotes(value)));
  if (!IsAbsolutePath(path)) return QIcon::fromTheme(ToQt(path));
  Entry entry;
  std::string bytes;
  QPixmap picture;
  if (Stat(path, entry) == 0 && entry.size <= kLargest && ReadContents(path, bytes) == 0)
    picture.loadFromData(QByteArray::fromStdString(bytes));
  return picture.isNull() ? QIcon() : QIcon(picture);
}

QIcon UserIconOfType(std::string_view extension) {
  if (UserFileTypes().SubKeys({}).empty()) return {};  // spares reading the desktop's types
  const std::string key = "." + std::string(extension);
  const auto value = UserFileTypes().Get(FileTypes().Get(key).value_or(key) + "\\DefaultIcon");
  return value && !value->empty() ? IconOfValue(*value) : QIcon();
}
