// Which icon an entry gets. The window turns the answer into a picture (panels/ui/panel_icons.h).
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
  DropFolder,
  DropArchive,
  Archive,
  HiddenFile,
  Up,
  HiddenFolder,
  Link,  // a file that leads elsewhere
  FolderLink,
  EncodedFile,
  SharedFolder,
};
constexpr int kStandardIcons = 13;
// A folder of the user's own icons holds them as 14.png and so on; the large ones have numbers of their own.
int IconNumber(StandardIcon icon, bool large);

enum class IconSource { Standard, OfType, OwnFile, OfPlace };
struct IconChoice {
  IconSource source;
  StandardIcon standard;  // stands until the icon of the type, the file or the plug-in is there, or for good
  bool operator==(const IconChoice&) const = default;
};

struct IconPlace {
  PlaceKind kind = PlaceKind::Folder;
  VolumeKind volume = VolumeKind::Fixed;
};
IconChoice ChooseIcon(const tfileitem& item, const IconPlace& place, const Settings& settings);
// For IconSource::OfPlace: what icon themes call the drive, server or special folder that an entry stands
// for.
const char* ThemeNameOfPlace(const tfileitem& item);
