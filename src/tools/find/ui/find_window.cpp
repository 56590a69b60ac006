#include "tools/find/ui/find_window.h"

#include <QApplication>
#include <QClipboard>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QPushButton>
#include <QScreen>
#include <QShortcut>
#include <algorithm>
#include <mutex>
#include <utility>

#include "fileops/shell/ui/shell_menu.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/background_job.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/gui_host.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_text.h"
#include "foundation/work/event_sound.h"
#include "panels/drawing/path_display.h"
#include "panels/load.h"
#include "panels/place_provider.h"
#include "panels/result_list.h"
#include "platform/paths.h"
#include "tools/find/search.h"
#include "tools/find/search_start.h"
#include "tools/find/ui/find_pages.h"
#include "tools/find/ui/result_list.h"
#include "tools/job/ui/form_parts.h"
#include "viewer/search_state.h"
#include "viewer/ui/zivuri_window.h"

namespace tools {

namespace {

constexpr int kForm = 5600;
constexpr int kLook = 40, kDoubleClick = 500, kPatience = 2000;  // milliseconds
constexpr char kPlace[] = "Search";

std::string lastSearchName;

// What the user has taken from the search: nothing, one path, or the whole list.
struct FindOutcome {
  std::string goTo = {};
  std::optional<tfilecollection> list = {};
  PanelListKind kind = PanelListKind::SearchResults;
};

// Shared with the worker, which may outlive the window.
struct SearchUnderWay {
  Progress progress;
  std::mutex mutex;
  std::vector<Hit> fresh;
};

SearchOrder OrderFromPanel(const SearchOptions& options) {
  const PanelState& panel = Panel(ActivePanel());
  SearchOrder order{
      .options = options,
      .panelPath = panel.GetPanelPath(),
      .belowSelected = panel.view != PanelView::Tree && panel.listKind == PanelListKind::Location,
      .withHidden = CurrentSettings()->showHiddenSystem,
      .order = {.type = panel.sortType, .descending = panel.sortDescending, .dirsByName = true}};
  order.options.searchIn = StartOnDisk(options.searchIn);
  for (int row = 0; options.onlySelected && row < panel.List().Count(); ++row)
    if (panel.Has(row)) order.selected.push_back(PathOfEntry(panel, panel.List()[row]));
  return order;
}

class TFindFile : public Dialog {
 public:
  explicit TFindFile(const FindPages::Setup& setup)
      : Dialog({}, "TFindFile"), pages(new FindPages(setup)), defines_(setup.defines) {
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    MinimizesMainWindow();
    SetWidth(90);
    SetTag(this, 1);
    MakeTop();
    MakeResultPanel();
    AddKeys();
    Translate(this, kForm);
    pages->Translated();
    if (defines_) setWindowTitle(ToQt(LoadLangString(text::kDefineSelection)));
    ShowState();
    connect(&timer_, &QTimer::timeout, this, [this] { Look(); });
    resultHeight_ = MainSettings().GetInt(GetResolutionKey(), "SearchDY", 20 * fontMetrics().height());
    LoadWindowPos(*this, kPlace);
  }
  ~TFindFile() override {
    if (search_) search_->progress.Cancel();
  }

  FindPages* const pages;
  FindOutcome outcome;

  bool CanClose(int result) override {
    if (search_) return Stop(), false;
    if (result == kCancel && ClickedJustNow()) return QApplication::beep(), false;
    IniFile file = MainSettings();
    const IniFile::Batch batch(file);
    pages->SaveHistories();
    SaveWindowPos(*this, kPlace);
    NoteResultHeight();
    (void)file.Set(GetResolutionKey(), "SearchDY", std::to_string(resultHeight_));
    return true;
  }

  void setVisible(bool visible) override {
    Dialog::setVisible(visible);
    if (visible && resultPanel_->isHidden()) ShowResultPanel(false);
  }

 private:
  QPushButton* MakeButton(const char* name, int tag, std::function<void()> click) {
    auto* button = MakeControl<QPushButton>(name, tag);
    connect(button, &QPushButton::clicked, this, std::move(click));
    return button;
  }

  void MakeTop() {
    auto* buttons = new QVBoxLayout;
    auto* top = new QHBoxLayout;
    Body()->addLayout(top);
    top->addWidget(pages, 1);
    top->addLayout(buttons);
    buttons->addWidget(start_ = MakeButton("id_startsearch", text::kStartSearch, [this] { StartClicked(); }));
    buttons->addWidget(MakeButton("Cancel", text::kCancel, [this] { End(kCancel); }));
    buttons->addWidget(
        MakeButton("id_GlobalHelp", text::kHelp, [this] { ShowHelpTopic(pages->HelpTopic(), this); }));
    buttons->addStretch(1);
    start_->setDefault(true);
    SetHelp(pages->HelpTopic());
    connect(pages, &QTabWidget::currentChanged, this, [this] { SetHelp(pages->HelpTopic()); });
  }

  void MakeResultPanel() {
    list_ = MakeControl<ResultList>("id_ResultBox");
    list_->OnDoubleClick = [this](int) { GoToFile(); };
    list_->OnChange = [this] {
      if (!search_) status_->SetText(list_->Details());
    };
    list_->OnKey = [this](QKeyEvent& event) {
      if (!search_ && (event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter)) {
        GoToFile();
        return true;
      }
      if (!event.matches(QKeySequence::Copy)) return false;
      QApplication::clipboard()->setText(ToQt(PathsOfHits(list_->Hits())));
      return true;
    };
    list_->OnRelease = [this](QMouseEvent& event) {
      const int row = list_->List().RowAt(event.pos().x(), event.pos().y());
      if (event.button() != Qt::RightButton || row < 0) return;
      list_->Selection().Set(row, row, true);
      ShowResultContextMenu(event.pos());
    };
    status_ = MakeControl<PaintPanel>("id_StatusPanel");
    status_->setMinimumHeight(fontMetrics().height() + 2);
    view_ = MakeButton("id_view", 61, [this] { View(); });
    newSearch_ = MakeButton("id_NewSearch", 62, [this] { NewSearch(); });
    goTo_ = MakeButton("id_gotopath", 63, [this] { GoToFile(); });
    feed_ = MakeButton("id_WorkWithFound", 64, [this] { FeedToPanel(); });
    resultPanel_ = MakeControl<QWidget>("id_ResultPanel");
    auto* column = new QVBoxLayout(resultPanel_);
    column->setContentsMargins({});
    column->addWidget(TaggedLabel(60 /* Search results */, list_));
    column->addWidget(list_, 1);
    column->addLayout(RowOf({view_, newSearch_, goTo_, feed_}));
    column->addWidget(status_);
    Body()->addWidget(resultPanel_, 1);
    resultPanel_->hide();
  }

  void AddKeys() {
    const auto add = [this](const char* keys, std::function<void()> run) {
      connect(new QShortcut(QKeySequence(keys), this), &QShortcut::activated, this, std::move(run));
    };
    const auto turn = [this](int by) {
      return [this, by] {
        pages->setCurrentIndex((pages->currentIndex() + pages->count() + by) % pages->count());
      };
    };
    add("F3", [this] { View(); });
    for (const char* keys : {"Menu", "Shift+F10"}) add(keys, [this] { ShowResultContextMenu({100, 0}); });
    for (const char* keys : {"Ctrl+Tab", "Ctrl+PgDown"}) add(keys, turn(1));
    for (const char* keys : {"Ctrl+Shift+Tab", "Ctrl+PgUp"}) add(keys, turn(-1));
  }

  void NoteResultHeight() {
    if (!resultPanel_->isHidden() && !isMaximized()) resultHeight_ = resultPanel_->height();
  }

  // Without it only the width of the window can change.
  void ShowResultPanel(bool shown) {
    NoteResultHeight();
    resultPanel_->setVisible(shown);
    ScrollIfTooLarge();
    layout()->activate();
    setMaximumHeight(shown ? QWIDGETSIZE_MAX : sizeHint().height());
    if (isMaximized()) return;
    const QRect room = screen()->availableGeometry();
    const int frame = frameGeometry().height() - height();
    const int wanted = sizeHint().height() + (shown ? resultHeight_ - resultPanel_->sizeHint().height() : 0);
    resize(width(), std::min(wanted, room.height() - frame));
    if (y() + frame + height() > room.bottom())
      move(x(), room.top() + (room.height() - frame - height()) / 2);
  }

  void ShowState() {
    start_->setText(ToQt(LoadLangString(defines_  ? text::kSave
                                        : search_ ? text::kStop
                                                  : text::kStartSearch)));
    newSearch_->setEnabled(!search_);
    EnableAll({view_, goTo_}, !search_ && startFound_);
    const auto inPlugin = [](const Hit& hit) { return IsPluginFsPath(hit.Name); };
    feed_->setEnabled(!search_ && startFound_ && !inArchives_ &&
                      std::ranges::none_of(list_->Hits(), inPlugin));
    setCursor(search_ ? Qt::BusyCursor : Qt::ArrowCursor);
  }

  bool ClickedJustNow() const { return clicked_.isValid() && !clicked_.hasExpired(kDoubleClick); }

  void StartClicked() {
    if (search_) return Stop();
    if (pages->LoadIfListHasFocus()) return;
    if (defines_) {
      if (pages->Save()) End(kOk);
    } else if (ClickedJustNow()) {
      QApplication::beep();
    } else {
      Start();
    }
  }

  void Start() {
    if (!pages->CheckDates()) return;
    clicked_.start();
    stopped_.invalidate();
    pages->RememberInputs();
    const SearchOptions options = pages->Read();
    lastSearchName = options.searchFor;
    if (!options.text.empty())
      viewer::LastSearch() = {options.text, options.caseSensitive, options.wholeWords, options.hexText,
                              options.textIsRegex};
    duplicates_ = options.duplicates.on;
    inArchives_ = options.searchArchives;
    onlySelected_ = options.onlySelected;
    list_->Clear();
    if (resultPanel_->isHidden()) ShowResultPanel(true);
    MarkOperationStart();
    search_ = std::make_shared<SearchUnderWay>();
    SearchOrder order = OrderFromPanel(options);
    order.host = std::make_shared<GuiHost>(this);
    worker_.Start([this, search = search_, order = std::move(order)](std::stop_token) {
      auto result = std::make_shared<SearchResult>(RunSearch(order, search->progress, [&](const Hit& hit) {
        const std::lock_guard lock(search->mutex);
        search->fresh.push_back(hit);
      }));
      return [this, result] { Ended(std::move(*result)); };
    });
    timer_.start(kLook);
    ShowState();
  }

  void Stop() {
    clicked_.start();
    if (!stopped_.isValid()) stopped_.start();
    search_->progress.Cancel();
  }

  void Look() {
    std::unique_lock lock(search_->mutex);
    std::vector<Hit> fresh = std::exchange(search_->fresh, {});
    lock.unlock();
    list_->Append(std::move(fresh));
    status_->SetText(DisplayName(search_->progress.State().text));
    if (!stopped_.isValid() || !stopped_.hasExpired(kPatience)) return;
    worker_.Cancel();  // it hangs in the system, and ends alone
    Ended({.hits = list_->Hits(),
           .stopped = true,
           .inArchives = std::ranges::any_of(list_->Hits(), &Hit::InArchive)});
  }

  void Ended(SearchResult result) {
    timer_.stop();
    search_.reset();
    startFound_ = result.startFound;
    inArchives_ = inArchives_ || result.inArchives;
    const std::string summary =
        SearchSummary(result) + (onlySelected_ ? LoadLangString(text::kOnlyInSelection) : "");
    list_->ShowFinal(std::move(result.hits), summary, duplicates_);
    status_->SetText(summary);
    ShowState();
    if (!PlayEventSound(kSearchComplete)) QApplication::beep();
    if (startFound_) return list_->setFocus();
    Box(this, LoadLangString(text::kSearchPathNotFound), "Zarvane", BoxButtons::Ok, BoxIcon::Warning);
  }

  void NewSearch() {
    list_->Clear();
    ShowResultPanel(false);
    pages->FocusName();
  }

  void Refuse(int text) {
    QApplication::beep();
    Box(this, LoadLangString(text), "Zarvane", BoxButtons::Ok, BoxIcon::Information);
  }

  void GoToFile() {
    if (search_) return;
    if (!list_->Chosen()) return Refuse(text::kNoItemSelected);
    outcome.goTo = list_->Chosen()->Name;
    End(kOk);
  }

  void FeedToPanel() {
    if (list_->Hits().empty()) return Refuse(text::kNothingFound);
    outcome = {.list = ListOfHits(list_->Hits()),
               .kind = list_->ShowsDuplicates() ? PanelListKind::Generated : PanelListKind::SearchResults};
    End(kOk);
  }

  void View() {
    if (!list_->Chosen() || list_->Chosen()->IsDir()) return QApplication::beep();
    const Hit hit = *list_->Chosen();
    if (!hit.InArchive() && !IsPluginFsPath(hit.Name)) return (void)viewer::OpenZivuri({hit.Name});
    FileData entry = hit;
    entry.Name = hit.InArchive() ? hit.NameInArchive() : NameOf(hit.Name);
    entry.Seq = hit.locator;
    const Location place = hit.InArchive() ? InArchive(hit.ArchiveFile(), FolderOf(entry.Name))
                                           : Location{.path = std::string(FolderOf(hit.Name))};
    GuiHost host(this);
    LocalContents contents = Await(this, [&](Progress& progress) {
      return ContentsOf(place, {&entry, 1}, progress, &host);
    });
    if (!contents.files.empty())
      viewer::OpenZivuri({contents.files[0].path}, std::move(contents.copies), TextOfPlace(place));
  }

  void ShowResultContextMenu(const QPoint& inList) {
    const Hit* hit = list_->Chosen();
    if (!hit || hit->InArchive() || IsPluginFsPath(hit->Name) ||
        !shell::ShowPathMenu(this, *hit, list_->viewport()->mapToGlobal(inList)))
      QApplication::beep();
  }

  const bool defines_;
  bool startFound_ = false, inArchives_ = false, duplicates_ = false;
  bool onlySelected_ = false;  // in the last search
  int resultHeight_ = 0;
  QPushButton *start_, *view_, *newSearch_, *goTo_, *feed_;
  QWidget* resultPanel_;
  ResultList* list_;
  PaintPanel* status_;
  QElapsedTimer clicked_, stopped_;
  QTimer timer_;
  std::shared_ptr<SearchUnderWay> search_;  // null: none runs
  BackgroundJob worker_;
};

FindOutcome ShowFindFiles(QWidget* window, const std::string& start) {
  const PanelState& panel = Panel(ActivePanel());
  const bool hasSelection = panel.SelectedCount() > 0 && !panel.location.IsArchive();
  TFindFile form({.hasSelection = hasSelection, .panelDir = panel.GetPanelDir()});
  SearchOptions options;
  options.searchFor = lastSearchName;
  options.searchIn = start;
  options.onlySelected = hasSelection;
  options.wholeWords = viewer::LastSearch().wholeWords;
  options.caseSensitive = viewer::LastSearch().caseSensitive;
  options.hexText = viewer::LastSearch().hex;
  options.textIsRegex = viewer::LastSearch().regex;
  form.pages->Fill(options);
  form.pages->ProposeText(viewer::LastSearch().text);
  form.pages->FocusName();
  ShowFormModal(form, window);
  return std::move(form.outcome);
}

}  // namespace

void FindFilesCommand(QWidget* window, bool inCursorDir, std::int64_t start) {
  const std::string folder = FindFilesStart(inCursorDir, start);
  if (folder.empty()) return ShowNotSupported(PanelHost());  // on a server
  FindOutcome outcome = ShowFindFiles(window, folder);
  if (outcome.list) ShowResultsInPanel(ActivePanel(), std::move(*outcome.list), outcome.kind);
  if (!outcome.goTo.empty()) GoToFoundFile(ActivePanel(), outcome.goTo);
}

std::optional<std::string> DefineSearchTemplate(QWidget* over, std::string_view name) {
  TFindFile form({.defines = true});
  form.pages->Fill({});
  form.pages->Load(std::string(name));
  ShowFormModal(form, over);
  return form.pages->SavedTemplate();
}

}  // namespace tools
