#include "mainwin/config/ui/config_dialog.h"

#include <QShortcut>
#include <QStackedWidget>

#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/access_letters.h"
#include "foundation/ui/controls/list_control.h"
#include "foundation/ui/controls/page_scroller.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "mainwin/config/ui/pages.h"
#include "mainwin/config/ui/renewal.h"
#include "mainwin/ui/main_window.h"
#include "panels/write_errors.h"

namespace config {
namespace {

constexpr int kTextBase = 5100;

constexpr struct PageInfo {
  int command;
  void (*fill)(Page&);
  int title, line;  // the text that holds its title, and which of its lines
  bool indented;
  int help;
} kPages[] = {
    {cm_ConfigLayout, LayoutPage, text::kOptionPages, 0, false, 120},
    {cm_ConfigDisplay, DisplayPage, text::kOptionPages, 2, true, 320},
    {cm_ConfigFont, FontPage, text::kOptionPages, 5, true, 180},
    {cm_ConfigColor, ColorPage, text::kOptionPages, 6, true, 190},
    {cm_ConfigTabstops, TabstopsPage, text::kOptionPages, 10, true, 260},
    {cm_ConfigFolderTabs, FolderTabsPage, text::kFolderTabs, 0, true, 264},
    {cm_ConfigLanguage, LanguagePage, text::kOptionPages, 3, true, 350},
    {cm_ConfigOperation, OperationPage, text::kOptionPages, 1, false, 300},
    {cm_ConfigEditView, EditViewPage, text::kOptionPages, 4, true, 250},
    {cm_ConfigCopyDelete, CopyDeletePage, text::kCopyAndDelete, 0, true, 266},
    {cm_ConfigFTP, FtpPage, text::kOptionPages, 11, true, 262},
    {cm_ConfigPacker, PackerPage, text::kOptionPages, 8, false, 170},
    {cm_ConfigZipPacker, ZipPackerPage, text::kOptionPages, 9, true, 290},
    {cm_ConfigMisc, MiscPage, text::kOptionPages, 7, false, 220},
};
constexpr int kPageCount = std::size(kPages);

QString TitleOf(const PageInfo& page) {
  const auto line = [&](const std::string& titles) { return ShownText(titles).split('\n').value(page.line); };
  const QString title = line(LoadLangString(page.title));
  return title.isEmpty() ? line(BuiltInText(page.title)) : title;  // a translation may have fewer
}

class TDLGCONFIGALL : public Dialog {
 public:
  TDLGCONFIGALL(TZARVANE& window, UserInput& input, int page)
      : Dialog("", "TDLGCONFIGALL"), window_(window), overMainWindow_(!DialogIsOpenOver(&window)) {
    SetTag(this, 1);
    MakeFrame();
    for (const PageInfo& info : kPages) {
      pages_.push_back(new Page(window, input));
      notebook_->addWidget(new PageScroller(pages_.back()));
      info.fill(*pages_.back());
      pages_.back()->Finish([this] { apply_->setEnabled(true); });
    }
    MakeButtons();
    UseLanguage();
    ShowPage(page);
  }

  void setVisible(bool visible) override {
    if (visible && !isVisible()) FitPages();
    Dialog::setVisible(visible);
  }

  bool CanClose(int result) override {
    if (result == kOk) SaveAll();
    for (Page* page : pages_) page->OnLeave.Notify();
    return true;
  }

 private:
  void MakeFrame() {
    categories_->setObjectName("CategoryList");
    categories_->OnChange = [this] { ShowPage(categories_->Cursor()); };
    title_->setObjectName("TitlePanel");
    notebook_->setObjectName("Notebook");
    QBoxLayout* both = Line(Body());
    both->setSpacing(fontMetrics().height() * 2 / 3);
    both->addWidget(categories_);
    QBoxLayout* right = Column(both);
    right->setSpacing(fontMetrics().height() / 3);
    right->addWidget(title_);
    right->addWidget(notebook_, 1);
    const std::pair<const char*, int> steps[] = {{"Ctrl+Tab", 1},
                                                 {"Ctrl+PgDown", 1},
                                                 {"Ctrl+Shift+Tab", -1},
                                                 {"Ctrl+PgUp", -1},
                                                 {"Ctrl+Shift+PgDown", -1}};
    for (const auto& step : steps)
      connect(new QShortcut(QKeySequence(step.first), this), &QShortcut::activated, this,
              [=, this] { ShowPage((notebook_->currentIndex() + step.second + kPageCount) % kPageCount); });
  }

  void MakeButtons() {
    AddHelpButton(kPages[0].help);
    AddOkCancel();
    apply_ = AddButton("Apply", text::kApply);
    apply_->setEnabled(false);
    apply_->setAutoDefault(false);
    connect(apply_, &QPushButton::clicked, this, [this] { Apply(); });
    // Without a text of their own they follow every change of the language, also back to English.
    for (auto* button : findChildren<QPushButton*>(Qt::FindDirectChildrenOnly)) button->setText({});
  }

  void UseLanguage() {
    Translate(this, kTextBase);
    for (Page* page : pages_) page->OnLanguage.Notify();
    QFont heading = font();
    heading.setBold(true);
    title_->setFont(heading);
    std::vector<std::string> titles;
    int width = 0;
    for (const PageInfo& info : kPages) {
      const QString title = (info.indented ? "  " : "") + TitleOf(info);
      titles.push_back(FromQt(title));
      width = std::max(width, fontMetrics().horizontalAdvance(title + "MMM"));
    }
    categories_->SetTexts(std::move(titles));
    categories_->setFixedWidth(width);
  }

  // As large as the largest page needs, and no larger than the screen.
  void FitPages() {
    for (QLayout* each : findChildren<QLayout*>()) each->invalidate();
    for (QWidget* each : findChildren<QWidget*>()) each->updateGeometry();  // hidden ones keep old hints
    const QSize margins = QSize(1, 1) * fontMetrics().height();
    resize((sizeHint() + margins).boundedTo(RoomForWindow(*this)));
  }

  void ShowPage(int index) {
    if (!pages_[index]->Loaded()) pages_[index]->Load();
    notebook_->setCurrentIndex(index);
    categories_->Choose(index);
    title_->setText(TitleOf(kPages[index]));
    SetHelp(kPages[index].help);
  }

  bool SaveAll() {
    if (const WriteFailure failure = ProbeSettings(); failure.error) {
      TellIfUnwritten(failure.error, failure.file);
      return false;
    }
    std::vector<Page*> shown = pages_;
    std::erase_if(shown, [](const Page* page) { return !page->Loaded(); });
    for (Page* page : shown) page->BeforeSave.Notify();
    for (Page* page : shown) page->OnLeave.Notify();

    const auto before = CurrentSettings();
    std::optional<Changes> changes(std::in_place);
    for (Page* page : shown) page->Save(*changes);
    const WriteFailure failure = changes->Write();
    const int renewals = changes->renewals;
    changes.reset();

    TellIfUnwritten(failure.error, failure.file);
    Renew(window_, renewals, *before, overMainWindow_);
    return !failure.error;
  }

  void Apply() {
    if (!SaveAll()) return;
    const QFont font = this->font();
    const std::string title = FromQt(windowTitle());
    UseLanguage();
    for (Page* page : pages_)
      if (page->Loaded()) page->Load();
    ShowPage(notebook_->currentIndex());
    GiveAccessLetters(*this);
    if (font != this->font() || title != FromQt(windowTitle())) FitPages();
    if (apply_->hasFocus()) categories_->setFocus();
    apply_->setEnabled(false);
  }

  TZARVANE& window_;
  const bool overMainWindow_;
  TextListControl* const categories_ = new TextListControl;
  QLabel* const title_ = MakeLabel("");
  QStackedWidget* const notebook_ = new QStackedWidget;
  QPushButton* apply_ = nullptr;
  std::vector<Page*> pages_;
};

}  // namespace

Subsystem Configuration(TZARVANE& window, UserInput& input) {
  Subsystem door;
  for (int page = 0; page < kPageCount; ++page) {
    const auto show = [&window, &input, page](const UserCommand&) {
      TDLGCONFIGALL dialog(window, input, page);
      ShowFormModal(dialog, &window);
    };
    door.Add({{kPages[page].command, show}});
    if (kPages[page].command == cm_ConfigLanguage) door.Add({{cm_ChangeMainMenu, show}});
  }
  return door;
}

}  // namespace config
