#include "tools/sync/ui/sync_window.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QMenu>
#include <QPushButton>
#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/access_letters.h"
#include "foundation/ui/await.h"
#include "foundation/ui/background_job.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/gui_host.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_text.h"
#include "panels/drawing/path_display.h"
#include "panels/model/inner_archives.h"
#include "panels/place_provider.h"
#include "panels/refresh.h"
#include "platform/files/changing.h"
#include "remote/connections/slots.h"
#include "tools/compare/ui/compare_command.h"
#include "tools/job/ui/form_parts.h"
#include "tools/job/ui/tool_job.h"
#include "tools/print/ui/print_window.h"
#include "tools/sync/ui/sync_fields.h"
#include "tools/sync/ui/sync_list.h"
#include "tools/sync/ui/sync_options.h"
#include "viewer/ui/zivuri_window.h"

namespace tools {

namespace {

constexpr int kForm = 6250, kHelp = 700;
constexpr int kTick = 40, kSecondEscape = 500, kPatience = 2000;  // milliseconds
constexpr char kPlace[] = "Sync";

// The comparison by content. Its worker has a copy of the rows, as the user goes on choosing in the window's.
struct Judging {
  explicit Judging(TreeComparison comparison) : copy(std::move(comparison)) {}
  TreeComparison copy;
  std::atomic<std::size_t> done = 0;  // the rows before this one no longer change
  std::size_t shown = 0;
};

class TCmpForm : public Dialog {
 public:
  TCmpForm(const std::array<std::string, 2>& paths, const std::string& server) : Dialog({}, "TCmpForm") {
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    MinimizesMainWindow();
    SetTag(this, 1);
    SetHelp(kHelp);
    compare_ = MakeButton("CompareButton", 2, [this] { CompareFields(); });
    synchronize_ = MakeButton("SyncButton", 3, [this] { Run(); });
    fields_ = new SyncFields(paths, server, compare_, synchronize_,
                             MakeButton("CloseButton", 21, [this] { End(kCancel); }));
    fields_->OnOption = [this] {
      compare_->setDefault(true);
      outdated_ = true;
      synchronize_->setEnabled(false);
    };
    fields_->OnShown = [this] { Refill(); };
    list_ = new SyncList;
    list_->OnChanged = [this] { edited_ = true; };
    list_->OnOpenPair = [this] { ComparePair(); };
    list_->OnMenu = [this](const QPoint& at) { ShowMenu(at); };
    status_ = MakeControl<PaintPanel>("StatusBar1");
    status_->setMinimumHeight(fontMetrics().height() + 2);
    status_->SetText(LoadLangString(text::kPressCompare));
    Body()->addWidget(fields_);
    Body()->addWidget(list_, 1);
    Body()->addWidget(status_);
    MakeMenu();
    Translate(this, kForm);
    GiveMenuLetters(*menu_);
    list_->LoadColumns();
    compare_->setDefault(true);
    compare_->setFocus();
    synchronize_->setEnabled(false);
    connect(&timer_, &QTimer::timeout, this, [this] { Tick(); });
    resize(fontMetrics().averageCharWidth() * 150, fontMetrics().height() * 34);
    LoadWindowPos(*this, kPlace);
  }
  ~TCmpForm() override {
    if (progress_) progress_->Cancel();
  }

  bool CanClose(int) override {
    if (progress_) return Stop(), false;
    const IniFile::Batch batch(MainSettings());
    fields_->Save();
    list_->SaveColumns();
    SaveWindowPos(*this, kPlace);
    return true;
  }

 protected:
  // Esc throws away no choices, and one that was meant for a comparison closes nothing.
  void keyPressEvent(QKeyEvent* event) override {
    const bool justStopped = stopped_.isValid() && !stopped_.hasExpired(kSecondEscape);
    if (event->key() != Qt::Key_Escape || progress_ || !(edited_ || justStopped))
      Dialog::keyPressEvent(event);
  }

 private:
  QPushButton* MakeButton(const char* name, int tag, std::function<void()> click) {
    auto* button = MakeControl<QPushButton>(name, tag);
    connect(button, &QPushButton::clicked, this, std::move(click));
    return button;
  }

  void MakeMenu() {
    menu_ = new QMenu(this);
    const auto add = [this](const char* name, int tag, std::function<void()> run,
                            const char* keys = nullptr) {
      QAction* action = menu_->addAction("");
      action->setObjectName(name);
      SetTag(action, tag);
      if (keys) action->setShortcut(QKeySequence(keys)), addAction(action);
      connect(action, &QAction::triggered, this, [this, run] {
        if (comparison_ && !progress_) run();
      });
      return action;
    };
    const auto apply = [this](RowAction action) { return [this, action] { list_->Apply(action); }; };
    add("Selectforcopying1", 11, apply(RowAction::Default));
    add("Unselect1", 12, apply(RowAction::Unselect));
    add("Selectforcopyingleftright1", 13, apply(RowAction::ToRight));
    add("Selectforcopyingrightleft1", 14, apply(RowAction::ToLeft));
    add("Reversecopydirection1", 15, apply(RowAction::Reverse));
    menu_->addSeparator();
    add(
        "Viewleft1", 16, [this] { View(kLeft); }, "F3");
    add(
        "Viewright1", 17, [this] { View(kRight); }, "Shift+F3");
    comparePair_ = add("Compareleftright1", 18, [this] { ComparePair(); });
    setDates_ = add("SetLocalTimeToRemote", 22, [this] { SetLocalDates(); });
    add("Printselected1", 29, [this] { Print(); });
    menu_->addSeparator();
    add("Deleteleft1", 19, [this] { Delete(kLeft); });
    add("Deleteright1", 20, [this] { Delete(kRight); });
  }

  void ShowMenu(const QPoint& at) {
    comparePair_->setEnabled(!comparison_->HasRemoteSide());
    setDates_->setVisible(comparison_->HasRemoteSide());
    menu_->popup(at);
  }

  // Comparing

  void CompareFields() {
    if (progress_) return QApplication::beep();
    const SyncRequest request = fields_->TakeRequest();
    outdated_ = false;
    Compare(request);
  }

  void Compare(const SyncRequest& request) {
    if (progress_) return QApplication::beep();
    Take(std::nullopt);
    const auto host = std::make_shared<GuiHost>(this);
    Begin([this, request, host](Progress& progress) -> std::function<void()> {
      auto result =
          std::make_shared<std::optional<TreeComparison>>(CompareDirectories(request, progress, *host));
      return [this, result] { Listed(std::move(*result)); };
    });
  }

  void Listed(std::optional<TreeComparison> result) {
    Take(std::move(result));
    if (!comparison_) return QApplication::beep();
    list_->box->setFocus();
    synchronize_->setDefault(true);
    if (!comparison_->request.rules.byContent) return;
    judging_ = std::make_shared<Judging>(*comparison_);
    Begin([this, judging = judging_](Progress& progress) -> std::function<void()> {
      CompareContents(judging->copy, progress, [&](std::size_t row) { judging->done = row + 1; });
      return [this] { Refill(); };
    });
  }

  void ShowJudged() {
    if (!judging_) return;
    for (std::size_t& row = judging_->shown; row < judging_->done; ++row)
      comparison_->rows[row].state = judging_->copy.rows[row].state;
    list_->box->List().AllChanged();
  }

  void Begin(std::function<std::function<void()>(Progress&)> job) {
    progress_ = std::make_shared<Progress>();
    stopped_.invalidate();
    worker_.Start([this, job, progress = progress_](std::stop_token) {
      return [this, afterwards = job(*progress)] {
        Idle();
        afterwards();
      };
    });
    timer_.start(kTick);
    setCursor(Qt::BusyCursor);
  }

  void Idle() {
    ShowJudged();
    judging_.reset();
    progress_.reset();
    timer_.stop();
    unsetCursor();
  }

  void Stop() {
    if (!stopped_.isValid()) stopped_.start();
    progress_->Cancel();
  }

  void Tick() {
    status_->SetText(progress_->State().text);
    ShowJudged();
    if (!stopped_.isValid() || !stopped_.hasExpired(kPatience)) return;
    worker_.Cancel();  // it hangs in the system, and ends alone
    Idle();
    ShowCount();
  }

  void Take(std::optional<TreeComparison> comparison) {
    list_->Show(nullptr, false, 0);
    comparison_ = std::move(comparison);
    if (comparison_) list_->Show(&comparison_->rows, comparison_->request.rules.asymmetric, fields_->Shown());
    edited_ = false;
    ShowCount();
  }

  void Refill() {
    if (!comparison_) return;
    list_->Refill(fields_->Shown());
    ShowCount();
  }

  void ShowCount() {
    const auto files =
        std::ranges::count_if(list_->Visible(), [&](int row) { return !comparison_->rows[row].IsHeading(); });
    status_->SetText(comparison_ ? LoadLangString(text::kFilesFound) + ' ' + std::to_string(files) : "");
    synchronize_->setEnabled(files > 0 && !outdated_);
  }

  // What is done with the rows

  void Operate(const std::function<void(Operation&)>& work) {
    const auto job = [&](OperationHost& host, const std::shared_ptr<Progress>& progress) {
      Operation operation(host, progress);
      work(operation);
      operation.Finish();
    };
    RunToolJob(this, job, [this](std::shared_ptr<Progress> progress) {
      OpenProgress(std::move(progress), this, {.layout = ProgressLayout::TwoBars});
    });
  }

  void CompareAgain() { Compare(SyncRequest(comparison_->request)); }

  void Run() {
    if (!comparison_ || progress_) return QApplication::beep();
    const std::vector<int> rows = list_->Visible();
    if (!ShowSyncOptions(this, *comparison_, rows, choices_)) return;
    Operate([&](Operation& operation) { Synchronize(*comparison_, rows, choices_, operation); });
    fields_->TakeHourOffset(comparison_->request.hourOffset);
    CompareAgain();
  }

  void Delete(Side side) {
    const std::vector<int> rows = list_->Selected();
    const bool invertsTrash = QApplication::keyboardModifiers().testFlag(Qt::ShiftModifier);
    const SyncSide& where = *comparison_->sides[side];
    std::vector<int> gone;
    Operate([&](Operation& operation) {
      DeleteSideFiles(*comparison_, rows, side, invertsTrash, operation);
      for (const int row : rows)
        if (Entry entry;
            where.IsFolder() && comparison_->rows[row].has[side] &&
            StatItself(where.PathOf(comparison_->rows[row].files[side].name), entry) == io::kNotFound)
          gone.push_back(row);
    });
    if (!where.IsFolder()) return CompareAgain();
    std::vector<SyncRow>& all = comparison_->rows;
    std::vector<bool> emptied(all.size());
    for (const int row : gone)
      emptied[row] = !LoseFile(all[row], side, comparison_->request.rules.asymmetric);
    std::vector<SyncRow> kept;
    for (std::size_t row = 0; row < all.size(); ++row)
      if (!emptied[row]) kept.push_back(std::move(all[row]));
    const int top = list_->box->List().Top(), cursor = list_->box->Cursor();
    all = std::move(kept);
    const bool edited = edited_;
    Take(TreeComparison(std::move(*comparison_)));
    edited_ = edited;
    ListState& lines = list_->box->List();
    lines.SetTop(top);
    if (lines.Count() > 0)
      VisitRow(lines, list_->box->Selection(), SelectMode::Extended, std::min(cursor, lines.Count() - 1), {});
  }

  LocalContents Fetch(Side side, const std::vector<SyncFile>& files) {
    LocalContents contents;
    Operate([&](Operation& operation) {
      contents = comparison_->sides[side]->ContentsOfFiles(files, operation);
    });
    return contents;
  }

  void View(Side side) {
    std::vector<SyncFile> files;
    for (const int row : list_->Selected())
      if (comparison_->rows[row].has[side]) files.push_back(comparison_->rows[row].files[side]);
    if (files.empty()) return QApplication::beep();
    LocalContents contents = Fetch(side, files);
    std::vector<std::string> paths;
    for (const LocalFile& file : contents.files) paths.push_back(file.path);
    if (!paths.empty())
      viewer::OpenZivuri(std::move(paths), std::move(contents.copies),
                         TextOfPlace(comparison_->sides[side]->base));
  }

  void ComparePair() {
    const SyncRow* row = list_->CursorRow();
    if (!row || !row->IsPair() || comparison_->HasRemoteSide()) return QApplication::beep();
    const auto pair = row->files;
    BySide<ComparedFile> files;
    std::vector<WorkFolder> copies;
    for (const Side side : kSides) {
      LocalContents contents = Fetch(side, {pair[side]});
      if (contents.files.empty()) return QApplication::beep();
      files[side].path = contents.files[0].path;
      if (contents.copies.Path().empty()) continue;
      copies.push_back(std::move(contents.copies));
      files[side].origin =
          AddPathDelim(PathThroughArchives(comparison_->sides[side]->base)) + pair[side].name;
    }
    CompareByContent(this, files, std::move(copies));
  }

  void SetLocalDates() {
    const Side local = comparison_->sides[kLeft]->IsFolder() ? kLeft : kRight;
    const std::vector<int> rows = list_->Selected();
    bool changed = false;
    Operate([&](Operation&) {
      for (const int index : rows)
        if (const SyncRow& row = comparison_->rows[index];
            row.IsPair() && HasDate(row.files[Other(local)].time))
          changed |= SetTime(comparison_->sides[local]->PathOf(row.files[local].name),
                             PackedToFileTime(row.files[Other(local)].time)) == 0;
    });
    if (changed) CompareAgain();
  }

  void Print() {
    PrintedList list{.title = comparison_->request.paths[kLeft] + "<->" + comparison_->request.paths[kRight],
                     .kind = PrintKind::Synchronized};
    for (const int row : list_->Selected()) list.pairs.push_back(comparison_->rows[row]);
    PrintFileList(this, std::move(list));
  }

  SyncFields* fields_;
  SyncList* list_;
  PaintPanel* status_;
  QPushButton *compare_, *synchronize_;
  QMenu* menu_;
  QAction *comparePair_, *setDates_;
  std::optional<TreeComparison> comparison_;
  SyncChoices choices_;
  bool edited_ = false;
  // An option was changed after the comparison: the rows do not show what it asks for.
  bool outdated_ = false;
  std::shared_ptr<Progress> progress_;  // null: no comparison runs
  std::shared_ptr<Judging> judging_;
  QElapsedTimer stopped_;
  QTimer timer_;
  BackgroundJob worker_;
};

// The help follows when `form` is there, which would else raise the main window over it.
void WarnOfDatesOnce(QWidget* window, QWidget* form) {
  IniFile settings = MainSettings();
  if (!settings.GetInt("Configuration", "FirstFTPSync", 1)) return;
  (void)settings.Set("Configuration", "FirstFTPSync", "0");
  Box(window, LoadLangString(text::kSyncWithFtpWarning), "Zarvane", BoxButtons::Ok, BoxIcon::Warning);
  constexpr int kFormIsShownMs = 300;
  QTimer::singleShot(kFormIsShownMs, form, [form] { ShowHelpTopic(kHelp, form); });
}

}  // namespace

void SyncDirectories(QWidget* window) {
  std::array<std::string, 2> paths;
  for (const Side side : kSides) {
    const PanelState& panel = Panel(side);
    paths[side] = AddPathDelim(panel.AppendTreeCursorDir(panel.GetPanelFullPath()));
  }
  const auto supported = AwaitOrLeave(window, [paths](Progress&) {
    const auto left = OpenSide(paths[kLeft]), right = OpenSide(paths[kRight]);
    return left && right && CanBeCompared(*left, *right);
  });
  if (!supported) return;
  if (GuiHost host(window); !*supported) return TellUnsupportedPair(host);

  remote::ConnectionPtr connection = remote::ConnectionOf(Panel(kLeft).location);
  if (!connection) connection = remote::ConnectionOf(Panel(kRight).location);
  TCmpForm form(paths, connection ? connection->Settings().hostname : "");
  if (connection && connection->Abilities().CanConnectTwice()) WarnOfDatesOnce(window, &form);
  ShowFormModal(form, window);
  PlacesChanged();
}

}  // namespace tools
