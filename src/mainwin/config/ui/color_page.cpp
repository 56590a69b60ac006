#include <QApplication>
#include <QPainter>
#include <algorithm>

#include "foundation/text/number_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/controls/list_control.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/config/ui/color_rules_dialog.h"
#include "mainwin/config/ui/pages.h"
#include "mainwin/ui/main_window.h"
#include "panels/ui/row_paint.h"
#include "viewer/options.h"

namespace config {
namespace {

constexpr int kDefault = -1, kWhite = 0xFFFFFF;
constexpr int kPalette[] = {kDefault, kWhite,   0xC0C0C0, 0x808080, 0x000000, 0x0000FF,
                            0x000080, 0x00FF00, 0x008000, 0xFF0000, 0x800000, 0x00FFFF,
                            0x008080, 0xFFFF00, 0x808000, 0xFF00FF, 0x800080};
constexpr int kCustom = std::size(kPalette);

// "default", sixteen colours, and one of the user's own, which the button More chooses.
class ColorBox : public QComboBox {
 public:
  ColorBox(Page& page, const char* name) {
    setObjectName(name);
    setIconSize({4 * fontMetrics().height(), fontMetrics().height() - 2});
    setMaxVisibleItems(kCustom + 1);
    for (int item = 0; item <= kCustom; ++item) {
      addItem({});
      SetItem(item, item == kCustom ? kWhite : kPalette[item]);
    }
    page.OnLanguage.Add([this] { setItemText(0, ToQt(LoadLangString(text::kDefaultColor))); });
    connect(this, &QComboBox::currentIndexChanged, this, [this] { Tell(); });
    More = MoreButton("id_ChooseColor", [this, &page] {
      if (const auto color = ChooseColor(window(), Color(), Usual())) SetColor(*color);
      Tell();
      page.Touched();
    });
  }

  int Color() const { return currentData().toInt(); }
  void SetColor(int color) {
    int item = color == kWhite ? kCustom : std::ranges::find(kPalette, std::max(color, kDefault)) - kPalette;
    if (item == kCustom) SetItem(kCustom, color);
    setCurrentIndex(item);
  }

  QPushButton* More;
  Action OnChosen;
  std::function<QColor()> Usual;  // what "default" stands for now

 private:
  void Tell() {
    if (OnChosen) OnChosen();
  }
  void SetItem(int item, int color) {
    setItemData(item, color);
    if (color == kDefault) return;
    QPixmap swatch(iconSize() * devicePixelRatio());
    swatch.fill(FromNumber(color));
    QPainter painter(&swatch);
    PaintFrame(painter, swatch.rect(), QColor(Qt::gray));
    painter.end();
    QIcon icon(swatch);
    icon.addPixmap(swatch, QIcon::Selected);
    setItemIcon(item, icon);
  }
};

Option<int> ColorOption(const Key& key) {
  const auto get = [=] {
    const IniFile file = MainSettings();
    const int color = key.section == kColors
                          ? ReadColor(file, key.name)
                          : ParseInteger(file.Get(key.section, key.name)).value_or(kDefault);
    return std::max(color, kDefault);
  };
  return {get, NumberKey(key, kDefault).set};
}

constexpr struct {
  const char* name;
  int text;
  const char* key;
  int PanelColors::*color;
  QPalette::ColorRole usual;
} kPanelColors[] = {
    {"id_ForeColor", text::kFontColorLabel, "ForeColor", &PanelColors::fore, QPalette::Text},
    {"id_BackColor", text::kBackgroundLabel, "BackColor", &PanelColors::back, QPalette::Base},
    {"id_MarkColor", text::kMarkColorLabel, "MarkColor", &PanelColors::mark, QPalette::Text},
    {"id_CursorColor", text::kCursorColorLabel, "CursorColor", &PanelColors::cursor, QPalette::Highlight},
    {"id_CursorFontColor", text::kCursorFontLabel, "CursorText", &PanelColors::cursorText, QPalette::Base},
};

// Gives the colours as the controls have them at that moment.
std::function<PanelColors()> AddPanelColors(Page& page, QBoxLayout* in) {
  QFormLayout* form = Form(in);
  std::vector<ColorBox*> boxes;
  for (const auto& each : kPanelColors) {
    auto* box = boxes.emplace_back(new ColorBox(page, each.name));
    AddRow(form, each.text, {box, box->More});
    page.Bind<int>({[=] { return box->Color(); }, [=](int color) { box->SetColor(color); }},
                   ColorOption({kColors, each.key}));
  }
  QCheckBox* cursor =
      page.Check(in, "id_CursorInverted", text::kInvertedCursor, FlagKey({kColors, "InverseCursor"}, false));
  QCheckBox* selection = page.Check(in, "id_MarkInverted", text::kInvertedSelection,
                                    FlagKey({kColors, "InverseSelection"}, false));
  QObject::connect(cursor, &QCheckBox::clicked, selection, [=] { selection->setChecked(false); });
  QObject::connect(selection, &QCheckBox::clicked, cursor, [=] { cursor->setChecked(false); });
  page.EnableWhile({boxes.back(), boxes.back()->More},
                   [=] { return cursor->isChecked() || selection->isChecked(); });
  const auto colorsNow = [=] {
    PanelColors colors{.inverseCursor = cursor->isChecked(), .inverseSelection = selection->isChecked()};
    for (std::size_t i = 0; i < boxes.size(); ++i) colors.*kPanelColors[i].color = boxes[i]->Color();
    return ColorsInForce(colors);
  };
  for (std::size_t i = 0; i < boxes.size(); ++i)
    boxes[i]->Usual = [=] {
      const PanelColors colors = colorsNow();
      const int color = colors.*kPanelColors[i].color;
      const QPalette desktop = QApplication::palette();
      return color >= 0 ? FromNumber(color)
                        : ListPalette(colors, desktop, desktop).color(kPanelColors[i].usual);
    };
  return colorsNow;
}

void PaintPreview(QPainter& painter, const QRect& place, const PanelColors& colors) {
  constexpr struct {
    int text;
    bool selected, cursor;
  } kRows[] = {{text::kExampleMark, true, false},
               {text::kExampleText, false, false},
               {text::kExampleCursor, false, true},
               {text::kExampleMarkAndCursor, true, true}};
  const QPalette list = ListPalette(colors, QApplication::palette(), QApplication::palette());
  painter.fillRect(place, list.base());
  PaintFrame(painter, place, list.mid());
  const int height = painter.fontMetrics().height() + 4;
  QRect row(place.left() + 6, place.center().y() - 2 * height, place.width() - 12, height);
  for (const auto& each : kRows) {
    const RowPaint paint = PaintOf(colors, list, kDefault, each.selected, each.cursor);
    painter.fillRect(row, paint.back);
    painter.setPen(paint.ink);
    for (int shift = 0; shift <= paint.bold; ++shift)
      painter.drawText(row.adjusted(4 + shift, 0, 0, 0), Qt::AlignVCenter, ToQt(LoadLangString(each.text)));
    if (paint.frame.isValid()) PaintFrame(painter, row, paint.frame);
    row.translate(0, height);
  }
}

void AddColorsByType(Page& page, QBoxLayout* in, const std::function<PanelColors()>& colors) {
  const Option<bool> option =
      AbsentAt(true, {kConfiguration, "ColorFilters"}, Member(&Settings::colorFilters));
  QCheckBox* on = CheckBox("id_ColorTypesEnabled", 0);
  page.Bind(ValueOf(on), option);
  QPushButton* define = Button("Button3", text::kDefineColorsByType, [=, &page] {
    if (!ShowColorsByTypeDialog(page.window(), colors())) return;
    on->setChecked(true);
    page.Window.UseColors();
  });
  Line(in, {on, define});
}

// Headings have no key.
constexpr struct {
  int text;
  const char *section = nullptr, *key = nullptr;
  QPalette::ColorRole usual = QPalette::Text;
} kOthers[] = {
    {text::kViewerColors},
    {text::kTextColor, viewer::kSection, "FgColor"},
    {text::kBackgroundColor, viewer::kSection, "BgColor", QPalette::Base},
    {text::kSelectedText, viewer::kSection, "FgSelColor", QPalette::HighlightedText},
    {text::kSelectedBackground, viewer::kSection, "BgSelColor", QPalette::Highlight},
    {text::kLinkColor, viewer::kSection, "LinkColor", QPalette::Link},
    {text::kCompareColors},
    {text::kTextDifferences, kColors, "CompareText"},
    {text::kTextDifferencesSelected, kColors, "CompareTextSel"},
    {text::kBinaryDifferences, kColors, "CompareBinary"},
    {text::kBinaryDifferencesSelected, kColors, "CompareBinarySel"},
};
constexpr int kOtherCount = std::size(kOthers);

void AddOthers(Page& page, QBoxLayout* in) {
  auto values = std::make_shared<std::vector<int>>(kOtherCount, kDefault);
  auto* which = MakeControl<QComboBox>("id_OtherName");
  which->setMaxVisibleItems(kOtherCount);
  for (int i = 0; i < kOtherCount; ++i) {
    which->addItem({});
    page.OnLanguage.Add(
        [=] { which->setItemText(i, (kOthers[i].key ? " " : "") + ToQt(LoadLangString(kOthers[i].text))); });
    if (!kOthers[i].key) continue;
    const Key key{kOthers[i].section, kOthers[i].key};
    page.Bind<int>({[=] { return (*values)[i]; }, [=](int color) { (*values)[i] = color; }},
                   Renewing(kRenewOtherColors, AbsentAt(kDefault, key, ColorOption(key))));
  }
  auto* box = new ColorBox(page, "id_OtherColor");
  box->Usual = [=] { return QApplication::palette().color(kOthers[which->currentIndex()].usual); };
  box->OnChosen = [=] { (*values)[which->currentIndex()] = box->Color(); };
  QObject::connect(which, &QComboBox::currentIndexChanged, box, [=](int i) { box->SetColor((*values)[i]); });
  page.EnableWhile({box, box->More}, [=] { return kOthers[which->currentIndex()].key != nullptr; });
  Line(in, {which, box, box->More});
}

}  // namespace

void ColorPage(Page& page) {
  page.Renewals = kRenewLists;
  QBoxLayout* lists = Group(page.Body, text::kFileLists);
  QBoxLayout* both = Line(lists);
  const std::function<PanelColors()> colors = AddPanelColors(page, Column(both));
  auto* preview = MakeControl<PaintPanel>("id_colorexample");
  preview->setMinimumWidth(9 * page.fontMetrics().height());
  preview->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
  preview->OnPaint = [=](QPainter& painter, const QRect&) {
    PaintPreview(painter, preview->rect(), colors());
    return true;
  };
  both->addWidget(preview, 1);
  page.OnTouch.Add([=] { preview->update(); });
  AddColorsByType(page, lists, colors);
  AddOthers(page, Group(page.Body, text::kOtherColors));
}

}  // namespace config
