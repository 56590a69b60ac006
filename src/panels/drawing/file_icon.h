// Which icon an entry gets, by its data alone. PanelIcons (panels/ui/panel_icons.h) turns that into a
// picture.
#pragma once

#include "panels/model/file_item.h"
#include "panels/model/location.h"
#include "platform/drives/volumes.h"
#include "platform/files/file.h"

struct Settings;

enum class StandardIcon {
  Folder,
  Program,
  File,
  DropFolder,   // drawn as open: mark::kDrawnOpen
  DropArchive,  // the same
  Archive,
  HiddenFile,
  Up,
  HiddenFolder,
  Link,  // a shortcut or desktop entry
  FolderLink,
  EncodedFile,
  SharedFolder,
};
constexpr int kStandardIcons = 13;
// A folder of the user's own icons holds them as 14.png and so on; the large ones have numbers of their own.
int IconNumber(StandardIcon icon, bool large);

enum class IconSource {
  Standard,
  OfType,   // of its file type, from the desktop
  OwnFile,  // named in the file itself, a desktop entry
  OfPlace,  // of a shell folder or drive: ThemeNameOfPlace
};
struct IconChoice {
  IconSource source;
  StandardIcon standard;  // shown until the other one is found, or for good when there is none
  bool operator==(const IconChoice&) const = default;
};

struct IconPlace {
  PlaceKind kind = PlaceKind::Folder;
  VolumeKind volume = VolumeKind::Fixed;
};
IconChoice ChooseIcon(const tfileitem& item, const IconPlace& place, const Settings& settings);
// For IconSource::OfPlace: the name that icon themes have for the drive, server or shell folder.
const char* ThemeNameOfPlace(const tfileitem& item);
