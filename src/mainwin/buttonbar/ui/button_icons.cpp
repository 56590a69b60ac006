#include "mainwin/buttonbar/ui/button_icons.h"

#include <QBuffer>
#include <QImageReader>
#include <QMimeDatabase>
#include <algorithm>

#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "foundation/text/short_text.h"
#include "foundation/ui/await.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/buttonbar/bar_file.h"
#include "mainwin/menus/run_entry.h"
#include "panels/drawing/icon_queue.h"
#include "panels/ui/drawing.h"
#include "panels/ui/drawn_icons.h"
#include "platform/files/contents.h"
#include "platform/files/entry.h"
#include "platform/paths.h"
#include "platform/process/programs.h"

namespace {

using namespace drawing;

// Middle tones, which stand out from a light and from a dark bar.
constexpr unsigned kLine = 0xFF3B8BE0, kSlate = 0xFF5C6878, kSky = 0xFFDCECFC;

Drawing Window() {
  return {{kInk, "R 1 2 14 12 1.5"}, {kWhite, "R 2 3 12 10 0.6"}};
}

Drawing OpenBox() {
  return {{0xFFB98350, "R 2 9 12 6 1"},
          {0xFFD4A371, "R 1 7 14 3 0.8"},
          {0xFF8F5F35, "R 2 10 12 0.7 0 R 6 12 4 1 0.5"}};
}

Drawing SmallBar() {
  return {{kInk, "R 1 1 14 6 1.2"},
          {kWhite, "R 2 2 12 4 0.5"},
          {kBlue, "R 3 3 2 2 0.4"},
          {kAmberDark, "R 7 3 2 2 0.4"},
          {kGreen, "R 11 3 2 2 0.4"}};
}

// Users' bars hold these indexes: new drawings go to the end.
const std::vector<Drawing>& Library() {
  static const std::vector<Drawing> drawings = {
      // 0 read again
      {{kGreen, "M 13.2 9.8 Q 11.9 13.5 8 13.5 Q 2.8 13.2 2.5 8 Q 2.8 2.8 8 2.5 Q 10.6 2.5 12.2 4.6", 1.9},
       {kGreen, "M 14.6 1.6 L 14.6 7 L 9.2 7 Z"}},
      // 1 brief view
      Joined(
          Window(),
          {{kBlue, "R 3 5 4 1 0 R 3 7 4 1 0 R 3 9 4 1 0 R 3 11 3 1 0 R 9 5 4 1 0 R 9 7 4 1 0 R 9 9 3 1 0"}}),
      // 2 full view
      Joined(Window(),
             {{kBlue, "R 2 3 12 2 0"},
              {kSlate, "R 3 7 5 1 0 R 3 9 5 1 0 R 3 11 5 1 0"},
              {0xFF9AA6B6, "R 9 7 1 1 0 R 9 9 1 1 0 R 9 11 1 1 0 R 11 7 2 1 0 R 11 9 2 1 0 R 11 11 2 1 0"}}),
      // 3 tree
      {{kInk, "R 3 5 1 9 0 R 3 8 5 1 0 R 3 13 5 1 0"},
       {kAmberDark, "R 1 1 7 4 0.8 R 8 6 7 4 0.8 R 8 11 7 4 0.8"},
       {kAmber, "R 1 2 7 3 0.8 R 8 7 7 3 0.8 R 8 12 7 3 0.8"}},
      // 4 quick view
      Joined(Sheet(), {{kBlue, "M 1.5 10 Q 8.5 2.6 15.5 10 Q 8.5 17.4 1.5 10 Z"},
                       {kWhite, "O 8.5 10 2.6"},
                       {0xFF1F4E86, "O 8.5 10 1.4"}}),
      // 5 branch view
      {{kInk, "M 4.5 3 L 4.5 13 M 11.5 4 Q 11.5 9 4.5 10", 1.4},
       {kLine, "O 4.5 3 2.2 O 4.5 13 2.2"},
       {kGreen, "O 11.5 4 2.2"}},
      // 6 hidden files
      {{0x22FFFFFF, "R 3 1 11 14 1"},
       {0xFF8692A3,
        "R 3 1 3 1 0 R 7 1 3 1 0 R 11 1 3 1 0 R 3 14 3 1 0 R 7 14 3 1 0 R 11 14 3 1 0 R 3 1 1 3 0 R 3 5 1 2 "
        "0 "
        "R 3 9 1 2 0 R 3 12 1 3 0 R 13 1 1 3 0 R 13 5 1 2 0 R 13 9 1 2 0 R 13 12 1 3 0"},
       {kLine, "O 8.5 10.5 1.5"}},
      // 7 invert the selection
      Joined(Window(), {{kBlue, "R 2 3 12 5 0"},
                        {kWhite, "R 4 4 8 1 0 R 4 6 6 1 0"},
                        {kSlate, "R 4 9 8 1 0 R 4 11 6 1 0"}}),
      // 8 back, 9 forward
      {{kLine, "M 13.5 8 L 3 8 M 7.5 3.2 L 2.7 8 L 7.5 12.8", 2}},
      {{kLine, "M 2.5 8 L 13 8 M 8.5 3.2 L 13.3 8 L 8.5 12.8", 2}},
      // 10 hotlist
      Star(),
      // 11 pack, 12 unpack
      Joined(OpenBox(), {{kGreen, "M 7 0 L 9 0 L 9 3 L 12 3 L 8 7.4 L 4 3 L 7 3 Z"}}),
      Joined(OpenBox(), {{kLine, "M 7 7 L 9 7 L 9 4 L 12 4 L 8 0 L 4 4 L 7 4 Z"}}),
      // 13 connect
      {{kBlue, "O 8 8 7"},
       {0xFFCFE6FF, "M 8 1.6 Q 2.4 8 8 14.4 Q 13.6 8 8 1.6 M 2.2 5.5 L 13.8 5.5 M 2.2 10.5 L 13.8 10.5",
        0.9}},
      // 14 a sub-bar, 15 the way back from one
      Joined(SmallBar(), {{kLine, "M 4.5 10 L 8 13.5 L 11.5 10", 2}}),
      Joined(SmallBar(), {{kLine, "M 4.5 13.5 L 8 10 L 11.5 13.5", 2}}),
      // 16 find
      {{kInk, "M 10.2 10.2 L 14 14", 2.4}, {kSky, "O 6.5 6.5 4.4"}, {kLine, "O 6.5 6.5 4.5", 1.6}},
      // 17 rename
      {{0xFF8692A3, "R 1 2 9 1.5 0.5 R 1 6 6 1.5 0.5 R 1 10 3 1.5 0.5"},
       {kAmber, "M 6.2 11.4 L 12 5.6 L 14.4 8 L 8.6 13.8 Z"},
       {0xFFD9534F, "M 12 5.6 L 13 4.6 Q 13.6 4 14.2 4.6 L 15.4 5.8 Q 16 6.4 15.4 7 L 14.4 8 Z"},
       {kInk, "M 6.2 11.4 L 8.6 13.8 L 5 15 Z"}},
      // 18 synchronise
      {{kGreen, "M 2.5 5 L 13 5 M 10.3 2 L 13.3 5 L 10.3 8", 1.8},
       {kLine, "M 13.5 11 L 3 11 M 5.7 8 L 2.7 11 L 5.7 14", 1.8}},
      // 19 terminal
      {{kInk, "R 1 2 14 12 1.5"},
       {0xFF2B333F, "R 2 3 12 10 0.6"},
       {0xFF7EE0A0, "M 4.2 5.8 L 6.6 8 L 4.2 10.2", 1.3},
       {kWhite, "R 8 10 4 1 0"}},
  };
  return drawings;
}

// What a worker can find out about an icon value.
struct FoundIcon {
  QImage picture = {};
  QStringList themeNames = {};
};

std::string ReadSmall(const std::string& path) {
  constexpr std::uint64_t kLargest = 16 << 20;
  Entry entry;
  std::string bytes;
  return Stat(path, entry) == 0 && entry.size <= kLargest && ReadContents(path, bytes) == 0 ? bytes : "";
}

QImage ReadPicture(const std::string& path) {
  constexpr QSize kLargest(128, 128);
  QByteArray bytes = QByteArray::fromStdString(ReadSmall(path));
  QBuffer buffer(&bytes);
  QImageReader reader(&buffer);
  if (reader.format().startsWith("svg") || reader.size().width() > kLargest.width())
    reader.setScaledSize(reader.size().scaled(kLargest, Qt::KeepAspectRatio));
  return reader.read();
}

FoundIcon FindIcon(const std::string& value) {
  const std::string name = StoredPath(IconName::Read(value).file);
  const std::string path = IsAbsolutePath(name) ? name : GetProgramDir() + name;
  if (HasExt(path, "desktop")) {
    const std::string icon = DesktopEntryIcon(ReadSmall(path));
    return icon.starts_with('/') ? FoundIcon{ReadPicture(ProgramPath(icon))}
                                 : FoundIcon{.themeNames = {ToQt(icon)}};
  }
  const QString last = ToQt(NameOf(name));
  const QMimeType type = QMimeDatabase().mimeTypeForFile(last, QMimeDatabase::MatchExtension);
  if (type.isDefault() || IsProgram(path)) return {.themeNames = {last}};
  return {type.name().startsWith("image/") ? ReadPicture(path) : QImage(),
          {last, type.iconName(), type.genericIconName()}};
}

QIcon IconFrom(const FoundIcon& found, const UserEntry& entry) {
  if (!found.picture.isNull()) return QPixmap::fromImage(found.picture);
  for (const QString& name : found.themeNames)
    if (QIcon::hasThemeIcon(name)) return QIcon::fromTheme(name);
  return QuickButtonIcon(entry);
}

}  // namespace

int LibraryIconCount() {
  return static_cast<int>(Library().size());
}

QIcon LibraryIcon(int index) {
  return IconOf(Library()[index]);
}

QIcon QuickButtonIcon(const UserEntry& entry) {
  const IconName name = IconName::Read(entry.icon);
  if (name.InLibrary() && name.index >= 0 && name.index < LibraryIconCount()) return LibraryIcon(name.index);
  const std::string cmd = RemoveQuotes(entry.cmd);
  if (PlaceOfCommand(entry.cmd)) return DrawnIcon(StandardIcon::Folder);
  if (HasExt(cmd, "bar")) return LibraryIcon(kSubBarIcon);
  const bool program =
      NameOf(cmd).find('.') == cmd.npos || HasExt(cmd, "exe") || HasExt(cmd, "sh") || HasExt(cmd, "desktop");
  return DrawnIcon(program ? StandardIcon::Program : StandardIcon::File);
}

bool NeedsIconFile(const UserEntry& entry) {
  const IconName name = IconName::Read(entry.icon);
  return !name.file.empty() && !name.InLibrary() && name.file != kIconByKind;
}

std::optional<std::vector<QIcon>> LoadButtonIcons(QWidget* window, const UserEntries& entries) {
  std::optional<std::vector<FoundIcon>> found(entries.size());
  if (std::ranges::any_of(entries, NeedsIconFile))
    found = AwaitOrLeave(window, [entries](Progress&) {
      std::vector<FoundIcon> all;
      for (const UserEntry& entry : entries)
        all.push_back(NeedsIconFile(entry) ? FindIcon(entry.icon) : FoundIcon());
      return all;
    });
  if (!found) return std::nullopt;
  std::vector<QIcon> icons;
  for (std::size_t i = 0; i < entries.size(); ++i) icons.push_back(IconFrom((*found)[i], entries[i]));
  return icons;
}
