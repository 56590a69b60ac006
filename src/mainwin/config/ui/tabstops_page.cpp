#include <algorithm>

#include "foundation/mul_div.h"
#include "foundation/text_ids.h"
#include "mainwin/config/ui/pages.h"
#include "mainwin/ui/main_window.h"

namespace config {
namespace {

constexpr struct {
  const char* name;
  int text;
  int ColumnStops::*stop;
} kStops[] = {
    {"id_tabExt", text::kExtensionColumn, &ColumnStops::ext},
    {"id_tabSize", text::kSizeColumn, &ColumnStops::sizeEnd},
    {"id_TabDate", text::kDateColumn, &ColumnStops::dateStart},
    {"id_TabAttr", text::kAttributesColumn, &ColumnStops::attrStart},
    {"id_TabComments", text::kCommentsColumn, &ColumnStops::commentStart},
};

// The stops for panels side by side at the window's present width, in quarters of a letter.
struct Quarters {
  ColumnStops stops;
  bool adjust = true;
  bool operator==(const Quarters&) const = default;
};

ColumnStops Scaled(ColumnStops stops, int times, int by) {
  for (const auto& each : kStops)
    if (stops.*each.stop >= 0) stops.*each.stop = MulDiv(stops.*each.stop, times, by);
  return stops;
}

Quarters InQuarters(const TZARVANE& window, const SavedStops& saved) {
  const int charWidth = window.Panels[kLeft]->CharWidth();
  return {Scaled(StopsInForce(saved, charWidth, window.width(), false), 4, charWidth), saved.adjust};
}

SavedStops InPixels(const TZARVANE& window, const Quarters& quarters) {
  // Rounded ones would count as the user's own, which no longer make room for long names.
  const SavedStops usual{.stops = window.Panels[kLeft]->FittingStops(), .adjust = quarters.adjust};
  const ColumnStops rounded = InQuarters(window, usual).stops;
  if (std::ranges::all_of(kStops,
                          [&](const auto& each) { return quarters.stops.*each.stop == rounded.*each.stop; }))
    return usual;
  const ColumnStops stops = Scaled(quarters.stops, window.Panels[kLeft]->CharWidth(), 4);
  return {StopsToSave(stops, window.width(), false), quarters.adjust};
}

Option<Quarters> StopsOption(TZARVANE& window) {
  return {[&] { return InQuarters(window, window.Stops()); },
          [&](Changes& changes, const Quarters& quarters) {
            if (changes.renewals & kRenewFonts) window.UseFonts();  // the letters have another width now
            changes.renewals &= ~kRenewFonts;
            window.SaveStops(InPixels(window, quarters));
          }};
}

Control<Quarters> AddStops(Page& page, QBoxLayout* in) {
  QButtonGroup* aligned =
      Radios(Group(in, text::kShowExtensions), {{"id_confExtAfterName", text::kExtensionsAfterName, false},
                                                {"id_confExtAligned", text::kExtensionsAligned, true}});
  QBoxLayout* group = Group(in, text::kTabstopsInQuarters);
  QFormLayout* form = Form(group);
  std::vector<QSpinBox*> edits;
  for (const auto& each : kStops) AddRow(form, each.text, {edits.emplace_back(SpinBox(each.name, 99999))});
  QCheckBox* adjust = CheckBox("id_AdjustWidth", text::kAdjustTabstops);
  group->addWidget(adjust);
  page.EnableWhile({edits.front()}, [=] { return aligned->checkedId() == 1; });

  const auto read = [=] {
    Quarters quarters{.stops = {}, .adjust = adjust->isChecked()};
    for (std::size_t i = 0; i < edits.size(); ++i) quarters.stops.*kStops[i].stop = edits[i]->value();
    if (!aligned->checkedId()) quarters.stops.ext = -1;
    return quarters;
  };
  const auto show = [=, &window = page.Window](Quarters quarters) {
    ValueOf(aligned).show(quarters.stops.ext >= 0);
    if (quarters.stops.ext < 0)  // ready for "aligned": as far before the size as it is by default
    {
      const ColumnStops usual = InQuarters(window, {window.Panels[kLeft]->FittingStops()}).stops;
      quarters.stops.ext = quarters.stops.sizeEnd - (usual.sizeEnd - usual.ext);
    }
    for (std::size_t i = 0; i < edits.size(); ++i) edits[i]->setValue(quarters.stops.*kStops[i].stop);
    adjust->setChecked(quarters.adjust);
  };
  return {read, show};
}

// Shows its stops in the panels at once, until the dialog is left or saved.
QPushButton* DefaultButton(Page& page, const Control<Quarters>& control) {
  TZARVANE& window = page.Window;
  auto kept = std::make_shared<std::optional<SavedStops>>();
  page.OnLeave.Add([=, &window] {
    if (const auto stops = std::exchange(*kept, std::nullopt)) window.ShowStops(*stops);
  });
  return Button("id_TabDefaults", text::kDefaultTabstops, [=, &window] {
    if (!*kept) *kept = window.Stops();
    Quarters usual = InQuarters(window, {window.Panels[kLeft]->FittingStops()});
    usual.stops.commentStart = control.read().stops.commentStart;
    control.show(usual);
    window.ShowStops(InPixels(window, usual));
  });
}

}  // namespace

void TabstopsPage(Page& page) {
  page.Renewals = kRenewLists;
  const Control<Quarters> stops = AddStops(page, page.Body);
  page.Bind(stops, StopsOption(page.Window));
  Line(page.Body, {DefaultButton(page, stops)});

  QBoxLayout* formats = Group(page.Body, text::kDatesAndSizes);
  QBoxLayout* dates = Line(formats);
  page.Check(dates, "id_ShowCentury", text::kShowCentury, Member(&Settings::showCentury));
  page.Check(dates, "id_UseAMPMFormat", text::kUse12HourFormat,
             AbsentAt(false, {kConfiguration, "ShowAMPM"}, Member(&Settings::showAmPm)));
  constexpr int kSizeStyles = text::kSizeStyles;
  QFormLayout* sizes = Form(formats);
  AddRow(sizes, text::kSizeDisplay, {page.List("id_sizeDisplay", kSizeStyles, Member(&Settings::sizeStyle))});
  AddRow(sizes, text::kSizeInFooter,
         {page.List("id_size_footer", kSizeStyles, Member(&Settings::sizeFooter))});
}

}  // namespace config
