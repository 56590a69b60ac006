#include <QGuiApplication>
#include <QPainter>

#include "foundation/text_ids.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/font_dialog.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/work/operation_host.h"
#include "mainwin/config/ui/pages.h"
#include "mainwin/ui/fonts.h"
#include "mainwin/ui/main_window.h"
#include "panels/ui/drawn_icons.h"

namespace config {
namespace {

constexpr char kExample[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZ abcdefghijklmnopqrstuvwxyz äöüéàç";

// What the settings keep of a font.
struct FontChoice {
  QString name;
  int size = 0, weight = 0;
  bool operator==(const FontChoice&) const = default;

  static FontChoice Of(const QFont& font) {
    return {font.family(), font.pointSize() > 0 ? font.pointSize() : QFontInfo(font).pointSize(),
            font.weight()};
  }
  QFont Font() const { return {name, size, weight}; }
  QString Description() const {
    return name + "," + QString::number(size) + (weight >= QFont::Medium ? ",b" : "");
  }
};

// `ending`: of the font's keys.
Option<FontChoice> FontOption(const std::string& section, const std::string& ending,
                              QFont WindowFonts::*font) {
  return {[=] { return FontChoice::Of(LoadFonts(section).*font); },
          [=](Changes& changes, const FontChoice& choice) {
            changes.Set({section, "FontName" + ending}, FromQt(choice.name));
            changes.Set({section, "FontSize" + ending}, choice.size);
            changes.Set({section, "FontWeight" + ending}, choice.weight);
          }};
}

void AddFont(Page& page, const char* name, int title, Option<FontChoice> option) {
  auto choice = std::make_shared<FontChoice>();
  QLabel* description = MakeLabel("");
  auto* example = new PaintPanel;
  example->setFixedHeight(2 * page.fontMetrics().height());
  example->OnPaint = [=](QPainter& painter, const QRect&) {
    painter.setFont(choice->Font());
    painter.drawText(example->rect(), Qt::AlignVCenter | Qt::TextSingleLine, kExample);
    return true;
  };
  const auto show = [=](const FontChoice& font) {
    *choice = font;
    description->setText(font.Description());
    example->update();
  };
  page.Bind<FontChoice>({[=] { return *choice; }, show}, std::move(option));
  QPushButton* change = Button(name, text::kChangeFont, [=, &page] {
    const auto font = AskForFont(page.window(), choice->Font(), {});
    if (!font) return;
    show(FontChoice::Of(*font));
    page.Touched();
  });
  QBoxLayout* group = Group(page.Body, title);
  Line(group, {change, description});
  group->addWidget(example);
}

void AddIconSize(Page& page) {
  auto* size = MakeControl<QComboBox>("idiconsize");
  MakeEditable(*size);
  size->setMinimumContentsLength(8);
  size->addItems({"16x16", "32x32"});
  auto* example = MakeControl<PaintPanel>("id_iconexample");
  example->setFixedSize(64, 64);
  example->OnPaint = [=](QPainter& painter, const QRect&) {
    const int pixels = ParseIconSize(FromQt(size->currentText())).value_or(0);
    const int corner = (example->width() - pixels) / 2;
    painter.fillRect(example->rect(), example->palette().base());
    ProgramIcon().paint(&painter, QRect(corner, corner, pixels, pixels));
    return true;
  };
  page.OnTouch.Add([=] { example->update(); });
  const std::string section = page.Window.Section();
  page.Bind<std::string>({[=] { return FromQt(size->currentText()); },
                          [=](const std::string& text) { size->setEditText(ToQt(text)); }},
                         IconSizeOption(section, [=] { return LoadFonts(section).iconSize; }));
  Line(Group(page.Body, text::kSymbolSize), {size, example});
}

}  // namespace

void FontPage(Page& page) {
  const std::string& section = page.Window.Section();
  page.Renewals = kRenewFonts;
  const Option<FontChoice> list = FontOption(section, "", &WindowFonts::list),
                           window = FontOption(section, "Window", &WindowFonts::window);
  // A window's font that was never saved would follow the lists' one.
  AddFont(page, "ChangeFont1", text::kFileListFont, {list.get, [=](Changes& changes, const FontChoice& font) {
                                                       window.set(changes, window.get());
                                                       list.set(changes, font);
                                                     }});
  AddFont(page, "ChangeFont2", text::kMainWindowFont, window);
  AddFont(page, "ChangeFont3", text::kDialogFont, FontOption(section, "Dialog", &WindowFonts::dialog));
  AddIconSize(page);
}

}  // namespace config
