#include "mainwin/placement.h"

#include <algorithm>

#include "foundation/settings.h"

namespace {

constexpr int kUnset = -100;
constexpr int kReach = 40;  // so much of the title must be on a screen
constexpr int kFrame = 50;  // the title bar, and as much below a centred window

struct Size {
  int width, height;
};

Size DefaultSize(const Rect& screen, int charWidth) {
  const Size least = screen.width >= 1280   ? Size{960, 600}
                     : screen.width >= 1024 ? Size{800, 600}
                     : screen.width >= 800  ? Size{750, 550}
                                            : Size{600, 400};
  const auto scaled = [&](int length, int room) {
    return std::min(std::max(length, length * charWidth / kSmallCharWidth), room - kFrame);
  };
  return {scaled(least.width, screen.width), scaled(least.height, screen.height)};
}

bool CanBeReached(const Rect& window, const Rect& screen) {
  const int width = std::min(window.Right(), screen.Right()) - std::max(window.x, screen.x);
  return width >= kReach && window.y >= screen.y && window.y <= screen.Bottom() - kReach;
}

}  // namespace

Rect OntoScreen(Rect window, const std::vector<Rect>& screens) {
  for (const Rect& screen : screens)
    if (CanBeReached(window, screen)) return window;
  const Rect& screen = screens.front();
  window.width = std::min(window.width, screen.width);
  window.height = std::min(window.height, screen.height);
  window.x = std::clamp(window.x, screen.x, screen.Right() - window.width);
  window.y = std::clamp(window.y, screen.y, screen.Bottom() - window.height);
  return window;
}

Placement LoadPlacement(const std::string& section, const std::vector<Rect>& screens, int charWidth) {
  const IniFile file = MainSettings();
  const Rect& screen = screens.front();
  const Size size = DefaultSize(screen, charWidth);
  Placement placement;
  Rect& window = placement.normal;
  window = {file.GetInt(section, "x", kUnset), file.GetInt(section, "y", kUnset),
            std::max(file.GetInt(section, "dx", size.width), 1),
            std::max(file.GetInt(section, "dy", size.height), 1)};
  if (window.x == kUnset || window.y == kUnset) {
    window.x = screen.x + (screen.width - window.width) / 2;
    window.y = screen.y + (screen.height - window.height) / 2;
  }
  window = OntoScreen(window, screens);
  placement.maximized = file.GetInt(section, "maximized", 0) != 0;

  const auto divider = [&](const char* key, int fallback) {
    return std::clamp(file.GetInt(section, key, fallback), 0, 1000);
  };
  const int files = divider("Divider", 500);
  placement.dividers = {files, divider("DividerQuickView", files), divider("DividerComments", files)};
  return placement;
}

void SavePlacement(const std::string& section, const Placement& placement) {
  IniFile file = MainSettings();
  IniFile::Batch batch(file);
  std::vector<std::pair<const char*, int>> values = {
      {"maximized", placement.maximized},
      {"dx", placement.normal.width},
      {"dy", placement.normal.height},
      {"Divider", placement.dividers.files},
      {"DividerQuickView", placement.dividers.quickView},
      {"DividerComments", placement.dividers.comments},
  };
  if (placement.positionKnown)
    values.insert(values.end(), {{"x", placement.normal.x}, {"y", placement.normal.y}});
  for (const auto& [key, value] : values) {
    [[maybe_unused]] const IoError error = file.Set(section, key, std::to_string(value));
  }
}
