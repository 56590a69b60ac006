#include "remote/ui/server_type_dialog.h"

#include <QFontDatabase>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPushButton>
#include <array>

#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text/shown_time.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "panels/write_errors.h"
#include "platform/ascii.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "remote/listing/html_index.h"
#include "remote/listing/list_parsers.h"
#include "remote/listing/list_templates.h"
#include "remote/remote_names.h"

namespace remote {
namespace {

constexpr int kServerTypeForm = 6400, kTitleTag = 1, kFirstFieldTag = 7, kServerTypeHelp = 462;
constexpr std::size_t kMostShown = 32765;  // bytes of the listing

bool MayOverwrite(QWidget* window, const std::string& name) {
  return Box(window, LoadLangString(text::kOverwriteServerType), name, BoxButtons::YesNo,
             BoxIcon::Question) == kYes;
}

void TellNotSaved(QWidget* window, const std::string& name, IoError error) {
  Box(window,
      error == io::kAlreadyExists ? LoadLangString(text::kNameUsedForOther)
                                  : UnwrittenText(error, FtpSettings().Path()),
      name, BoxButtons::Ok, BoxIcon::Warning);
}

std::vector<std::string> LinesOf(const SampleListing& listing) {
  std::vector<std::string> lines;
  const std::string_view raw = listing.raw.substr(0, kMostShown);
  if (listing.fromProxy)
    for (const HtmlIndexLine& line : HtmlIndexLines(raw, PathToServer(listing.directory)))
      lines.push_back(line.ForTemplates());
  else
    for (const std::string_view line : ListingLines(raw)) lines.emplace_back(line);
  return lines;
}

std::string DateText(DosTime time) {
  if (!HasDate(time)) return "?";
  return FormatDosDate(time, true) + (IsDateOnly(time) ? "" : "  " + ShownTime(time, true));
}

std::string KindText(const ListEntry& entry) {
  std::string text = entry.IsFolder() ? "<DIR>  " : "";
  if (entry.mode) text += (entry.IsLink() ? "L" : "") + IntToOctal(entry.mode, 3);
  return text.empty() ? "-" : text;
}

class ServerTypeDialog : public Dialog {
 public:
  ServerTypeDialog(const DefinedServerType& type, const SampleListing& listing)
      : Dialog({}, "hostdefinedlg"),
        lines_(LinesOf(listing)),
        editing_(!type.name.empty() && type.name != kDefineNewType) {
    Arrange();
    title_ = windowTitle();
    for (const std::string& line : lines_) raw_->addItem(ToQt(TextFromFile(line)));
    raw_->setCurrentRow(lines_.size() >= 3 ? 2 : 0);
    const auto changed = [this] { modified_ = true, Preview(); };
    connect(first_, &QLineEdit::textChanged, this, changed);
    connect(more_, &QPlainTextEdit::textChanged, this, changed);
    connect(raw_, &QListWidget::currentRowChanged, this, [this] { Preview(); });
    ShowTemplates(type.templates);
    if (editing_) TakeName(type.name);
    modified_ = !editing_;
    Preview();
  }

  DefinedServerType Type() const {
    DefinedServerType type{name_};
    for (const QString& line : (first_->text() + '\n' + more_->toPlainText()).split('\n', Qt::SkipEmptyParts))
      type.templates.push_back(FromQt(line.startsWith(' ') ? '-' + line.mid(1) : line));
    return type;
  }

  bool CanClose(int result) override {
    if (result != kOk) return true;
    if (!first_->text().isEmpty()) return !modified_ || Save();
    Box(this, LoadLangString(text::kNeedsFirstDefinition), FromQt(windowTitle()), BoxButtons::Ok,
        BoxIcon::Warning);
    return false;
  }

 private:
  void Arrange() {
    const auto add = [this](QWidget* widget, const char* name, int tag, int stretch) {
      widget->setObjectName(name);
      Body()->addWidget(TaggedLabel(tag, widget));
      Body()->addWidget(widget, stretch);
    };
    add(first_, "id_defstring1", 2, 0);
    add(raw_, "id_RawList", 3, 1);
    add(more_, "id_defstring2plus", 4, 0);
    more_->setTabChangesFocus(true);
    more_->setLineWrapMode(QPlainTextEdit::NoWrap);
    more_->setMaximumHeight(fontMetrics().lineSpacing() * 5);
    ArrangePreview();
    AddHelpButton(kServerTypeHelp);
    QPushButton* load = AddButton("Button4", kServerTypeForm + 5, 0, true);
    connect(load, &QPushButton::clicked, this,
            [this, load] { OfferTypes(load->mapToGlobal(load->rect().bottomLeft())); });
    AddOkCancel();
    SetTag(this, kTitleTag);
    Translate(this, kServerTypeForm);
    for (QWidget* widget : std::initializer_list<QWidget*>{first_, raw_, more_})
      widget->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    SetWidth(100);
    first_->setFocus();
  }

  void ArrangePreview() {
    constexpr const char* kFields[] = {"id_filename",  "id_filesize", "id_datetime",
                                       "id_directory", "id_errors",   "id_defstringused"};
    auto* group = Tagged(6, new QGroupBox);
    auto* grid = new QGridLayout(group);
    for (int i = 0; const char* name : kFields) {
      fields_[i] = MakeLabel("");
      fields_[i]->setObjectName(name);
      fields_[i]->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
      grid->addWidget(TaggedLabel(kFirstFieldTag + i), i % 3, i / 3 * 2);
      grid->addWidget(fields_[i], i % 3, i / 3 * 2 + 1);
      ++i;
    }
    grid->setColumnStretch(1, 2);
    grid->setColumnStretch(3, 1);
    Body()->addWidget(group);
  }

  void ShowTemplates(const std::vector<std::string>& templates) {
    QStringList lines;
    for (const std::string& line : templates) lines << ToQt(line);
    first_->setText(lines.value(0));
    first_->setCursorPosition(0);
    more_->setPlainText(lines.mid(1).join('\n'));
  }

  void TakeName(const std::string& name) {
    name_ = name;
    setWindowTitle(title_ + " - " + ToQt(name));
  }

  void Preview() {
    const auto line = [this](std::size_t row) { return row < lines_.size() ? lines_[row] : std::string(); };
    const std::size_t row = raw_->currentRow();
    const TemplateFit fit =
        BestTemplateFit(line(row), line(row + 1), Type().templates, UnpackDosTime(CurrentDosTime()));
    const std::string texts[] = {fit.Fits() ? TextFromFile(fit.entry.name) : "error",
                                 fit.entry.size == kUnknownSize ? "?" : Int64ToStrSep(fit.entry.size),
                                 DateText(fit.entry.time),
                                 KindText(fit.entry),
                                 std::to_string(fit.errors),
                                 std::to_string(fit.index)};
    for (std::size_t i = 0; i < fields_.size(); ++i) fields_[i]->setText(ToQt(texts[i]));
  }

  bool Save() {
    TextQuestion question{
        .caption = FromQt(title_), .prompt = LoadLangString(text::kSaveServerTypeAs), .text = name_};
    if (InputDialog(this, question) != kOk) return false;
    const DefinedServerType type{std::string(Trimmed(question.text)), Type().templates};
    if (type.name.empty() || (IsServerType(type.name) && !MayOverwrite(this, type.name))) return false;
    if (const IoError error = SaveServerType(type)) return TellNotSaved(this, type.name, error), false;
    name_ = type.name;
    return true;
  }

  void LoadStored(const std::string& name) {
    ShowTemplates(LoadServerType(name).templates);
    if (editing_) return;
    TakeName(name);
    modified_ = false;
  }

  void OfferTypes(const QPoint& at) {
    QMenu menu(this);
    for (const std::string& name : ServerTypeNames())
      menu.addAction(WithoutMnemonic(name), this, [this, name] { LoadStored(name); });
    if (!menu.isEmpty()) menu.addSeparator();
    const QAction* import = menu.addAction(ToQt(LoadLangString(text::kImportFromFile)));
    for (const DefinedServerType& sample : SampleServerTypes())
      menu.addAction(ToQt(sample.name + " (" + LoadLangString(text::kSample) + ")"), this,
                     [this, sample] { ShowTemplates(sample.templates); });
    if (menu.exec(at) == import && ImportServerTypes(this)) OfferTypes(at);
  }

  const std::vector<std::string> lines_;
  const bool editing_;  // the caller has named the type
  bool modified_ = false;
  std::string name_;
  QString title_;
  QLineEdit* first_ = new QLineEdit;
  QPlainTextEdit* more_ = new QPlainTextEdit;
  QListWidget* raw_ = new QListWidget;
  std::array<QLabel*, 6> fields_{};
};

}  // namespace

bool ShowServerTypeDialog(QWidget* window, DefinedServerType& type, const SampleListing& listing) {
  ServerTypeDialog dialog(type, listing);
  if (ShowFormModal(dialog, window) != kOk) return false;
  type = dialog.Type();
  return true;
}

bool ImportServerTypes(QWidget* window) {
  std::string path;
  if (!ShowOpenDialog(window, path, "*.ini", LoadLangString(text::kBrowse))) return false;
  const ImportedTypes imported =
      ImportServerTypes(IniFile(path), [&](const std::string& name) { return MayOverwrite(window, name); });
  for (const auto& [name, error] : imported.refused) TellNotSaved(window, name, error);
  return imported.any;
}

}  // namespace remote
