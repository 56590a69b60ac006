#include "panels/ui/panel_icons.h"

#include <QApplication>
#include <QFile>
#include <QMimeDatabase>
#include <QPainter>
#include <QPointer>
#include <QTimer>
#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/ui/qt_text.h"
#include "panels/model/shell_place.h"
#include "panels/ui/drawn_icons.h"
#include "panels/ui/icon_loader.h"
#include "panels/ui/type_icon.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

// IconIndex: the generation of the cache above, the number of the picture below.
constexpr int kNumberBits = 24;
constexpr std::uint32_t kNumber = (1u << kNumberBits) - 1;
constexpr std::size_t kMostPictures = 20000;  // icons of single files add up

std::string NameOf(StandardIcon icon) {
  return "s" + std::to_string(static_cast<int>(icon));
}

// Types are remembered by extension and by what stands in when they have no icon.
std::string NameOf(const IconChoice& choice, std::string_view ext) {
  return "t" + std::to_string(static_cast<int>(choice.standard)) + "." + Lower(ext);
}

bool IsThemeInstalled(const QString& theme) {
  const QStringList folders = QIcon::themeSearchPaths();
  return !theme.isEmpty() && std::ranges::any_of(folders, [&](const QString& folder) {
    return QFile::exists(folder + "/" + theme + "/index.theme");
  });
}

// Null for an unknown type, `plain` for a known one without an icon.
QIcon TypeIcon(std::string_view ext, const QIcon& plain) {
  if (const QIcon own = UserIconOfType(ext); !own.isNull()) return own;
  const QMimeDatabase types;
  const QMimeType type = types.mimeTypeForFile("x." + ToQt(ext), QMimeDatabase::MatchExtension);
  // The icons that themes have for any text or data are so pale that files look disabled: those keep our own.
  if (type.isDefault()) return {};
  if (type.name() == "text/plain") return plain;
  for (const QString& name : {type.iconName(), type.genericIconName()})
    if (name != "text-x-generic" && name != "application-x-generic" && QIcon::hasThemeIcon(name))
      return QIcon::fromTheme(name);
  return plain;
}

QIcon IconOf(const LoadedIcon& loaded) {
  return loaded.picture.isNull() ? QIcon::fromTheme(ToQt(loaded.name))
                                 : QIcon(QPixmap::fromImage(loaded.picture));
}

}  // namespace

// Desktops that name no theme, or one that is missing, still have another one installed, as a rule.
PanelIcons::PanelIcons(QObject* parent) : QObject(parent) {
  const QString fallback = QIcon::fallbackThemeName();
  if (fallback == "hicolor" || !IsThemeInstalled(fallback)) QIcon::setFallbackThemeName("Adwaita");
}

PanelIcons::~PanelIcons() {
  if (loader_) loader_->Terminate();  // the thread ends later by itself; it uses nothing of this object
}

PanelIcons& PanelIcons::Instance() {
  static QPointer<PanelIcons> icons;
  if (!icons) icons = new PanelIcons(qApp);
  return *icons;
}

void PanelIcons::Forget() {
  generation_ = generation_ % 255 + 1;
  pictures_.clear();
  keys_.clear();
  wantedTypes_.clear();
  for (PluginPictures& known : ofPlugins_) known = {};
  Q_EMIT Changed();
}

QIcon PanelIcons::Standard(StandardIcon icon, int size) const {
  const QIcon own = IconOfLibrary(IconNumber(icon, size > 16));
  return own.isNull() ? DrawnIcon(icon) : own;
}

std::uint32_t PanelIcons::Add(const std::string& name, const QIcon& icon) {
  pictures_.push_back({icon, {}, 0});
  return keys_[name] = static_cast<std::uint32_t>(pictures_.size() - 1);
}

// The icon of one file, or the standard one until the loader has found it.
std::uint32_t PanelIcons::AddOwn(const IconChoice& choice, const std::string& path, int size) {
  const std::uint32_t number = Add(path, Standard(choice.standard, size));
  if (CurrentSettings()->iconsInThread)
    pictures_[number].wanted = path;
  else if (const QIcon own = IconOf(LoadDesktopEntryIcon(path)); !own.isNull())
    pictures_[number].icon = own;
  return number;
}

PanelIcons::Shown* PanelIcons::PluginPicture(const tfileitem& item, const EntryPlace& place, int size) {
  PluginPictures& known = ofPlugins_[place.side];
  const bool inPlugin = place.kind.kind == PlaceKind::Plugin;
  if (const std::string_view folder = inPlugin ? place.folder : ""; known.folder != folder)
    known = {std::string(folder)};
  if (!inPlugin || item.IsParent() || (item.Marks & mark::kDrawnOpen)) return nullptr;
  const std::string path = known.folder + item.Name + (item.IsDir() ? "\\" : "");
  if (const auto found = known.byPath.find(path); found != known.byPath.end()) return found->second;
  RequestOwn(path, place, size);
  return nullptr;
}

void PanelIcons::TakePluginIcon(const LoadedIcon& loaded) {
  for (PluginPictures& known : ofPlugins_) {
    if (known.folder != FolderOf(DelBackslash(loaded.path))) continue;
    Shown* picture = known.byPath[loaded.path] =
        loaded.picture.isNull() ? nullptr : &known.byName[loaded.name];
    if (picture && picture->icon.isNull()) picture->icon = QIcon(QPixmap::fromImage(loaded.picture));
  }
}

// Called at each painting of the row: IconQueue drops requests for rows that were scrolled out of view.
void PanelIcons::RequestOwn(const std::string& path, const EntryPlace& place, int size) {
  if (!loader_) {
    loader_ = std::make_shared<IconLoader>(askPlugin_, size <= 16);
    loader_->Resume();
  }
  PanelIconQueue().Request({place.side, place.listing, place.row, path});
}

std::uint32_t PanelIcons::KeyOf(const tfileitem& item, const EntryPlace& place, int size) {
  const IconChoice choice = ChooseIcon(item, place.kind, *CurrentSettings());
  const bool single = choice.source == IconSource::OwnFile;
  const bool type = choice.source == IconSource::OfType && !item.GetExt().empty();
  std::string name = NameOf(choice.standard);
  if (type) name = NameOf(choice, item.GetExt());
  if (choice.source == IconSource::OfPlace) name = ThemeNameOfPlace(item);
  if (single) name = IsAbsolutePath(item.Name) ? item.Name : std::string(place.folder) + item.Name;
  if (single && (item.Flags & flag::kHasPath)) name = IdListOf(item);
  if (const auto known = keys_.find(name); known != keys_.end()) return known->second;
  if (single) return AddOwn(choice, name, size);
  if (choice.source == IconSource::OfPlace)
    return Add(name, QIcon::fromTheme(ToQt(name), Standard(choice.standard, size)));
  const std::uint32_t number = Add(name, Standard(choice.standard, size));
  if (type) {
    if (wantedTypes_.empty()) QTimer::singleShot(0, this, &PanelIcons::FindType);
    // Known types are opened, not run, even if they came from a stick on which every file may be executed.
    const bool program = choice.standard == StandardIcon::Program;
    wantedTypes_.push_back({name, Standard(program ? StandardIcon::File : choice.standard, size)});
  }
  return number;
}

// One type between two paint events: the first look into a theme can take a while.
void PanelIcons::FindType() {
  if (wantedTypes_.empty()) return;
  const auto [name, plain] = std::move(wantedTypes_.back());
  wantedTypes_.pop_back();
  const QIcon icon = TypeIcon(std::string_view(name).substr(name.find('.') + 1), plain);
  if (const auto known = keys_.find(name); known != keys_.end() && !icon.isNull()) {
    pictures_[known->second] = {icon, {}, 0};
    Q_EMIT Changed();
  }
  if (!wantedTypes_.empty()) QTimer::singleShot(0, this, &PanelIcons::FindType);
}

void PanelIcons::Collect() {
  if (!loader_) return;
  for (const LoadedIcon& loaded : loader_->TakeLoaded()) {
    if (IsPluginFsPath(loaded.path)) TakePluginIcon(loaded);
    const auto known = keys_.find(loaded.path);
    if (known == keys_.end()) continue;
    pictures_[known->second].wanted.clear();
    if (const QIcon icon = IconOf(loaded); !icon.isNull()) pictures_[known->second] = {icon, {}, 0};
  }
  Q_EMIT Changed();
}

PanelIcons::Shown& PanelIcons::OwnPicture(tfileitem& item, const EntryPlace& place, int size) {
  if (pictures_.size() > kMostPictures) Forget();
  std::uint32_t number = item.IconIndex & kNumber;
  // An entry has the icon of an open one only while it is marked.
  if (item.IconIndex >> kNumberBits != generation_ || (item.Marks & mark::kDrawnOpen)) {
    number = KeyOf(item, place, size);
    if (!(item.Marks & mark::kDrawnOpen)) item.IconIndex = generation_ << kNumberBits | number;
  }
  Shown& picture = pictures_[number];
  if (!picture.wanted.empty()) RequestOwn(picture.wanted, place, size);
  return picture;
}

QPixmap PanelIcons::Picture(tfileitem& item, const EntryPlace& place, int size, qreal scale) {
  Shown* const ofPlugin = PluginPicture(item, place, size);
  Shown& picture = ofPlugin ? *ofPlugin : OwnPicture(item, place, size);
  const int pixels = qRound(size * scale);
  if (picture.size != pixels) {
    picture.drawn = picture.icon.pixmap(QSize(size, size), scale);
    picture.size = pixels;
  }
  return picture.drawn;
}
