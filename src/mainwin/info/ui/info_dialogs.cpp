#include "mainwin/info/ui/info_dialogs.h"

#include <QApplication>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>
#include <QShortcut>
#include <QTabWidget>

#include "foundation/files/file_version.h"
#include "foundation/text/number_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "mainwin/actions/item_rules.h"
#include "platform/desktop/network.h"
#include "platform/drives/volume_label.h"
#include "platform/paths.h"
#include "platform/system_info.h"

namespace {

constexpr int kPropertiesHelp = 141, kVolumeLabelHelp = 230;
constexpr int kSystemTexts = 5700, kVersionTexts = 5800, kLabelTexts = 5820;
constexpr int kPageHelp[] = {230, 232, 240};

struct Row {
  const char* name;
  std::string value;
};

// The captions get the tags from `tag` on. Values can be selected and copied.
QWidget* MakePage(const std::vector<Row>& rows, int& tag) {
  auto* page = new QWidget;
  auto* form = new QFormLayout(page);
  form->setHorizontalSpacing(18);
  for (const Row& row : rows) {
    QLabel* value = Named(MakeText(row.value.empty() ? "-" : row.value), row.name);
    value->setTextInteractionFlags(Qt::TextSelectableByMouse);
    form->addRow(TaggedLabel(tag++), value);
  }
  return page;
}

std::string Kilobytes(std::uint64_t bytes) {
  return bytes ? Int64ToStrSep(static_cast<std::int64_t>(bytes / 1024)) + " " +
                     LoadLangString(text::kKiloLetter)
               : "";
}

std::string Resolution(const QScreen& screen) {
  constexpr int kMostCountedBits = 20;
  const QSize size = screen.size() * screen.devicePixelRatio();
  const std::string colors = screen.depth() > kMostCountedBits
                                 ? "16m (" + std::to_string(screen.depth()) + " bit)"
                                 : std::to_string(1 << screen.depth());
  return std::to_string(size.width()) + "x" + std::to_string(size.height()) + "x" + colors;
}

std::vector<Row> Hardware(const SystemInfo& info, const QScreen& screen) {
  return {{"info_cpu", info.processor},
          {"info_bios", info.bios},
          {"info_display", FromQt(QGuiApplication::platformName())},
          {"info_resolution", Resolution(screen)},
          {"info_printer", info.printer},
          {"info_com", std::to_string(info.serialPorts)},
          {"info_lpt", std::to_string(info.parallelPorts)},
          {"info_memory", Kilobytes(info.memory)}};
}

std::vector<Row> Software(const SystemInfo& info) {
  const std::string share =
      info.memory ? " (" + std::to_string(info.freeMemory * 100 / info.memory) + " %)" : "";
  const std::uint64_t up = info.secondsUp;
  return {{"info_winmode", info.system},
          {"info_winversion", info.kernel},
          {"info_swapfile", Kilobytes(info.swap)},
          {"info_freemem", Kilobytes(info.freeMemory) + share},
          {"info_wintime", FormatText(text::kUptime, up / 3600, up / 60 % 60, up % 60)},
          {"info_tempdir", HostPath(KnownDir(Known::Temporary))}};
}

std::vector<Row> Network(const SystemInfo& info) {
  std::vector<std::string> providers = GetNetworkProviderNames();
  providers.resize(2, LoadLangString(text::kAbsent));
  return {{"id_NetType", providers[0]},        {"id_NetType2", providers[1]},
          {"id_Netusername", info.user},       {"id_NetComputername", info.computer},
          {"id_NetWorkgroup", info.workgroup}, {"id_NetRemark", info.comment}};
}

class TVOLLABELDLG : public Dialog {
 public:
  explicit TVOLLABELDLG(const Volume& volume) : Dialog({}, "TVOLLABELDLG"), old_(volume.label) {
    SetTag(this, 1);
    line_->setObjectName("idLabelName");
    line_->setMaxLength(std::max<int>(LongestLabel(volume), ToQt(old_).size()));
    line_->setText(ToQt(old_));
    line_->selectAll();
    Body()->addWidget(TaggedLabel(2, line_));
    Body()->addWidget(line_);
    SetHelp(kVolumeLabelHelp);
    AddOkCancel();
    SetWidth(40);
    Translate(this, kLabelTexts);
  }
  std::string Label() const { return FromQt(line_->text()); }

  bool CanClose(int result) override {
    const auto fault = result == kOk && Label() != old_ ? FaultOfLabel(Label()) : std::nullopt;
    if (fault) Box(this, *fault, "Zarvane", BoxButtons::Ok, BoxIcon::Warning);
    return !fault;
  }

 private:
  const std::string old_;
  QLineEdit* const line_ = new QLineEdit;
};

}  // namespace

void ShowSystemInfo(QWidget* window) {
  const SystemInfo info = Await(window, [](Progress&) { return LookAtSystem(); });
  Dialog dialog({}, "TINFODLG");
  SetTag(&dialog, 1);
  auto* pages = MakeControl<QTabWidget>("TabbedNotebook1", 2);
  int tag = 3;
  pages->addTab(MakePage(Hardware(info, *window->screen()), tag), {});
  pages->addTab(MakePage(Software(info), tag), {});
  pages->addTab(MakePage(Network(info), tag), {});
  dialog.Body()->addWidget(pages);
  dialog.AddButton("Ok", text::kOk, kOk);
  dialog.AddHelpButton(kPageHelp[0]);
  dialog.SetWidth(68);
  QObject::connect(pages, &QTabWidget::currentChanged, &dialog,
                   [&](int page) { dialog.SetHelp(kPageHelp[page]); });
  constexpr std::pair<const char*, int> kPageKeys[] = {
      {"Ctrl+Tab", 1}, {"Ctrl+PgDown", 1}, {"Ctrl+Shift+Tab", -1}, {"Ctrl+PgUp", -1}};
  for (const auto& [keys, step] : kPageKeys)
    new QShortcut(QKeySequence(keys), &dialog, [pages, step = step] {
      pages->setCurrentIndex((pages->currentIndex() + step + pages->count()) % pages->count());
    });
  Translate(&dialog, kSystemTexts);
  ShowFormModal(dialog, window);
}

bool VolumeLabelDialog(QWidget* window, const std::string& folder) {
  const auto volume = AwaitOrLeave(window, [folder](Progress&) {
    Volume found;
    return VolumeOf(folder, found) == 0 ? found : Volume();
  });
  if (!volume || volume->root.empty()) return false;
  TVOLLABELDLG dialog(*volume);
  if (ShowFormModal(dialog, window) != kOk) return false;
  const std::string label = dialog.Label();
  if (label != volume->label && Await(window, [&](Progress&) { return SetVolumeLabel(*volume, label); }) != 0)
    Box(window, FormatText(text::kAccessDeniedOnFile, label), "Zarvane", BoxButtons::Ok, BoxIcon::Warning);
  return true;
}

void ShowVersionInfo(QWidget* window, const std::string& file) {
  auto texts = AwaitOrLeave(window, [file](Progress&) { return FileVersionTexts(file, UserSpeaksGerman()); });
  if (!texts) return;
  const bool none = texts->empty();
  Dialog dialog({}, "TVERSIONINFODLG");
  SetTag(&dialog, 1);
  int tag = 2;
  QWidget* page = MakePage({{"id_verFilename", DisplayName(file)},
                            {"id_verFileDescription", none ? LoadLangString(text::kNoVersionInformation)
                                                           : (*texts)["FileDescription"]},
                            {"id_verCompany", (*texts)["CompanyName"]},
                            {"id_verFileVersion", (*texts)["FileVersion"]},
                            {"id_verProductName", (*texts)["ProductName"]},
                            {"id_verProductVersion", (*texts)["ProductVersion"]},
                            {"id_verCopyright", (*texts)["LegalCopyright"]}},
                           tag);
  page->layout()->setContentsMargins(0, 0, 0, 0);
  dialog.Body()->addWidget(page);
  dialog.AddButton("Ok", text::kOk, kOk);
  dialog.SetWidth(68);
  dialog.SetHelp(kPropertiesHelp);
  Translate(&dialog, kVersionTexts);
  ShowFormModal(dialog, window);
}
