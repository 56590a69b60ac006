#include "mainwin/saved_column_stops.h"

#include <charconv>
#include <vector>

#include "foundation/mul_div.h"
#include "foundation/settings.h"
#include "foundation/text/short_text.h"

namespace {

// In the order of the text that the section of the resolution keeps.
constexpr struct {
  const char* key;
  int ColumnStops::*stop;
  int fallback;
} kStops[] = {
    {"0", &ColumnStops::sizeEnd, 90},    {"1", &ColumnStops::dateStart, 93},
    {"3", &ColumnStops::attrStart, 152}, {"4", &ColumnStops::ext, 42},
    {"6", &ColumnStops::window, 0},      {"5", &ColumnStops::commentStart, 93},
};

void Shift(ColumnStops& stops, int by) {
  for (int ColumnStops::*stop : {&ColumnStops::sizeEnd, &ColumnStops::dateStart, &ColumnStops::attrStart})
    stops.*stop += by;
  if (stops.ext >= 0) stops.ext += by;
}

}  // namespace

std::optional<SavedStops> LoadTabstops(const std::string& section, int charWidth, int window, int screen) {
  const IniFile file = MainSettings();
  const std::string ofResolution = file.Get(section, "Tabstops");
  if (ofResolution.empty() && file.Section("Tabstops").empty()) return {};

  SavedStops saved;
  saved.adjust = file.GetInt("Tabstops", "AdjustWidth", 1) != 0;
  const auto pixels = [&](int units) { return units < 0 ? -1 : MulDiv(units, charWidth, 4); };
  for (const auto& each : kStops)
    saved.stops.*each.stop = pixels(file.GetInt("Tabstops", each.key, each.fallback));
  if (file.GetInt(section, "maximized", 0))
    saved.stops.window = screen;
  else
    saved.stops.window = file.GetInt(section, "dx", saved.stops.window);

  const std::vector<std::string_view> numbers = Split(ofResolution, ',');
  for (std::size_t i = 0; i < numbers.size() && i < std::size(kStops); ++i) {
    int units = 0;
    if (std::from_chars(numbers[i].data(), numbers[i].data() + numbers[i].size(), units).ec == std::errc())
      saved.stops.*kStops[i].stop = pixels(units);
  }
  if (!file.GetInt("Configuration", "Aligned extension", 1)) saved.stops.ext = -1;
  if (saved.stops.window <= 0) saved.stops.window = window;
  return saved;
}

void SaveTabstops(const std::string& section, int charWidth, const SavedStops& saved) {
  IniFile file = MainSettings();
  IniFile::Batch batch(file);
  const auto set = [&](const std::string& in, const char* key, const std::string& value) {
    [[maybe_unused]] const IoError error = file.Set(in, key, value);
  };
  std::string all;
  for (const auto& each : kStops) {
    const int value = saved.stops.*each.stop;
    const std::string units = value < 0 ? "-1" : std::to_string(MulDiv(value, 4, charWidth));
    set("Tabstops", each.key, units);
    all += (all.empty() ? "" : ",") + units;
  }
  set(section, "Tabstops", all);
  set("Tabstops", "AdjustWidth", saved.adjust ? "1" : "0");
  set("Configuration", "Aligned extension", saved.stops.ext < 0 ? "0" : "1");
}

ColumnStops StopsInForce(const SavedStops& saved, int charWidth, int window, bool vertical) {
  ColumnStops stops = saved.stops;
  if (vertical) Shift(stops, window / 2);
  return saved.adjust ? AdjustStops(stops, charWidth, window) : stops;
}

ColumnStops StopsToSave(ColumnStops inForce, int window, bool vertical) {
  if (vertical) Shift(inForce, -(window / 2));
  inForce.window = window;
  return inForce;
}
