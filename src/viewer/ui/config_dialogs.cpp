#include "viewer/ui/config_dialogs.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <algorithm>
#include <tuple>

#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/wrapping_row.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/font_dialog.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "viewer/plugins/ui/plugin_list_dialog.h"
#include "viewer/print/ui/print_dialog.h"
#include "viewer/ui/fonts_and_colors.h"

namespace viewer {
namespace {

constexpr int kConfigForm = 5840, kConfigHelp = 330, kPrintForm = 6300, kPrintHelp = 600;
constexpr char kNoFont[] = "...";

void ChooseZivuriFont(QWidget* owner, FontKind kind, QPushButton& button, QCheckBox& standard) {
  const std::string old = button.text() == kNoFont ? StoredFont(kind) : FromQt(button.text());
  const QFont before = MakeZivuriFont(kind, old);
  const auto font = AskForFont(owner, before, {.fixedWidthOnly = IsFixedFont(kind), .italic = true});
  if (!font) return;
  standard.setChecked(false);
  if (*font == before && !old.empty()) return;  // its text may tell a size that no QFont keeps
  FontSpec spec = SpecOfFont(*font, kind);
  spec.charset = ParseFontSpec(old).charset;  // the dialog knows none
  button.setText(ToQt(WriteFontSpec(spec)));
}

// Each control comes with the key that it is saved under. OK writes them all at once.
class SettingsDialog : public Dialog {
 public:
  explicit SettingsDialog(std::string_view name) : Dialog({}, name) {
    Body()->addLayout(columns_);
    StartColumn();
  }

  bool CanClose(int result) override {
    if (result != kOk) return true;
    IniFile settings = MainSettings();
    IniFile::Batch batch(settings);
    IoError error = 0;
    for (const auto& [key, value] : values_)
      if (!error) error = settings.Set(kSection, key, value());
    return SettingsSaved(this, error ? error : batch.Write());
  }

 protected:
  void Saves(std::string key, std::function<std::string()> value) {
    values_.emplace_back(std::move(key), std::move(value));
  }

  QGridLayout* AddGroup(const char* name, int tag) {
    auto* group = MakeControl<QGroupBox>(name, tag);
    column_->addWidget(group);
    return new QGridLayout(group);
  }

  // The groups that follow stand in a new column, right of the others.
  void StartColumn() {
    column_ = new QVBoxLayout;
    columns_->addLayout(column_);
  }

  // `name` is that of the controls, without "Default" and "Button".
  void AddFont(QGridLayout& grid, FontKind kind, const QString& name, int tag, int defaultTag) {
    const std::string stored = StoredFont(kind);
    auto* button = Named(new QPushButton(stored.empty() ? kNoFont : ToQt(stored)), name + "Button");
    auto* standard = Named(new QCheckBox, name + "Default", defaultTag);
    button->setAutoDefault(false);
    standard->setChecked(stored.empty());
    const int row = grid.rowCount();
    grid.addWidget(Named(TaggedLabel(tag, button), name + "Label"), row, 0);
    grid.addWidget(standard, row, 1);
    grid.addWidget(button, row, 2);
    grid.setColumnStretch(2, 1);
    connect(button, &QPushButton::clicked, this,
            [=, this] { ChooseZivuriFont(this, kind, *button, *standard); });
    Saves(FontKey(kind),
          [=] { return standard->isChecked() || button->text() == kNoFont ? "" : FromQt(button->text()); });
  }

  void Finish(int form, int help) {
    SetTag(this, 1);
    AddOkCancel();
    AddHelpButton(help);
    Translate(this, form);
  }

 private:
  std::vector<std::pair<std::string, std::function<std::string()>>> values_;
  QHBoxLayout* columns_ = new WrappingRow;
  QVBoxLayout* column_ = nullptr;
};

class TLISTCONF : public SettingsDialog {
 public:
  TLISTCONF() : SettingsDialog("TLISTCONF") {
    AddStartup();
    QGridLayout& fonts = *AddGroup("Font", 4);
    AddFont(fonts, FontKind::Ansi, "id_Ansi", 5, 8);
    AddFont(fonts, FontKind::Ascii, "id_Ascii", 6, 8);
    AddFont(fonts, FontKind::Variable, "id_Variable", 7, 8);
    QGridLayout& widths = *AddGroup("GroupBox1", 9);
    AddNumber(widths, 0, kTextWidth, new QLineEdit, "id_TextWidth", 10);
    AddNumber(widths, 2, kBinaryWidth, new QLineEdit, "id_BinaryWidth", 11);
    StartColumn();
    auto* spin = new QSpinBox;
    spin->setRange(kSearchGoBack.least, kSearchGoBack.most);
    AddNumber(*AddGroup("GroupBox2", 12), 0, kSearchGoBack, spin, "id_SearchFromTop", 13);
    AddSwitches();
    Finish(kConfigForm, kConfigHelp);
    connect(AddButton("LSButton", text::kPluginsButton, 0, true), &QPushButton::clicked, this,
            [this] { ZivuriPluginListDialog(this); });
  }

 private:
  // The last choice is saved as 0, the others from 1 on.
  QButtonGroup* AddChoices(QGridLayout& grid, int chosen) {
    constexpr int kChoices = 4;
    auto* choices = new QButtonGroup(this);
    for (int column = 0; column < kChoices; ++column) {
      auto* button = new QRadioButton;  // the texts follow the title's
      grid.addWidget(button, 0, column);
      choices->addButton(button, (column + 1) % kChoices);
    }
    choices->button(chosen)->setChecked(true);
    return choices;
  }

  void AddStartup() {
    const Options options = ReadOptions();
    const auto* mode = AddChoices(*AddGroup("id_DisplayAtStartup", 2),
                                  options.startMode ? static_cast<int>(*options.startMode) : 0);
    const auto* font = AddChoices(*AddGroup("id_FontAtStartup", 3),
                                  options.startFont ? static_cast<int>(*options.startFont) : 0);
    Saves("Startup", [=] {
      const int both = mode->checkedId() + 16 * font->checkedId();
      return both ? std::to_string(both) : "";
    });
  }

  template <class Field>
  void AddNumber(QGridLayout& grid, int column, const NumberKey& number, Field* field, const char* name,
                 int tag) {
    if constexpr (std::is_same_v<Field, QSpinBox>)
      field->setValue(number.Read());
    else
      field->setText(QString::number(number.Read()));
    grid.addWidget(TaggedLabel(tag, field), 0, column);
    grid.addWidget(Named(field, name), 0, column + 1);
    Saves(number.key, [=] { return std::to_string(number.Parse(FromQt(field->text()))); });
  }

  void AddSwitches() {
    constexpr struct {
      const char *name, *key;
    } kSwitches[] = {
        {"id_bmpstartup", "BmpStartup"}, {"id_multimedia", "Multimedia"}, {"id_rtf", "RTF"},
        {"id_iview", "IView"},           {"id_HTMLasText", "HTMLasText"}, {"id_linkbraces", "LinkBraces"}};
    QGridLayout& grid = *AddGroup("GroupBox3", 14);
    grid.setRowStretch(std::size(kSwitches), 1);
    grid.parentWidget()->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    for (int row = 0; const auto& each : kSwitches) {
      auto* box = MakeControl<QCheckBox>(each.name, 15 + row);
      box->setChecked(MainSettings().GetInt(kSection, each.key, 1));
      grid.addWidget(box, row++, 0);
      Saves(each.key, [box] { return box->isChecked() ? "1" : "0"; });
    }
  }
};

class TPrintConfDlg : public SettingsDialog {
 public:
  TPrintConfDlg() : SettingsDialog("TPrintConfDlg") {
    auto* printer = Named(new QPushButton(WithoutMnemonic(CurrentPrinterName())), "PrinterButton");
    printer->setAutoDefault(false);
    connect(printer, &QPushButton::clicked, this, [=, this] {
      ShowPrinterSetup(this);
      printer->setText(WithoutMnemonic(CurrentPrinterName()));
    });
    AddGroup("Printer", 2)->addWidget(printer);
    QGridLayout& fonts = *AddGroup("Font", 8);
    AddFont(fonts, FontKind::PrintFixed, "id_Printer", 13, 15);
    AddFont(fonts, FontKind::PrintVariable, "id_PrinterVar", 14, 15);
    AddMargins();
    Finish(kPrintForm, kPrintHelp);
  }

 private:
  void AddMargins() {
    const double unit = UserLocale().inches ? kUnitsPerInch : 10;
    const Margins margins = ReadMargins();
    QGridLayout& grid = *AddGroup("Margins", 3);
    grid.setColumnMinimumWidth(3, fontMetrics().height());  // between the two columns of fields
    for (int i = 0; const auto& [key, margin] : kMarginKeys) {
      const QString side = QString(key).remove("Margin");
      auto* edit = Named(new QLineEdit(QString::number(margins.*margin / unit, 'f', 2)), side + "Edit");
      const int row = i / 2, column = 4 * (i % 2);
      grid.addWidget(TaggedLabel(4 + i++, edit), row, column);
      grid.addWidget(edit, row, column + 1);
      grid.addWidget(MakeLabel(LoadLangString(UserLocale().inches ? text::kInches : text::kMillimetres)), row,
                     column + 2);
      Saves(key, [=] {
        const double typed = std::clamp(SafeStrToFloat(FromQt(edit->text())), 0.0, 10'000.0);
        return std::to_string(static_cast<int>(typed * unit + 1e-6));
      });
    }
  }
};

}  // namespace

bool ShowZivuriConfig(QWidget* parent) {
  TLISTCONF dialog;
  return ShowFormModal(dialog, parent ? parent : MainWindow()) == kOk;
}

bool ShowPrintConfig(QWidget* parent) {
  if (!parent) parent = MainWindow();
  Printers(parent);
  TPrintConfDlg dialog;
  return ShowFormModal(dialog, parent) == kOk;
}

bool SettingsSaved(QWidget* over, IoError error) {
  if (error)
    Box(over, LoadLangString(text::kWriteError), DisplayName(MainSettings().Path()), BoxButtons::Ok,
        BoxIcon::Warning);
  return !error;
}

}  // namespace viewer
