#include "tools/rename/ui/rename_window.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "panels/model/shell_place.h"
#include "panels/refresh.h"
#include "platform/files/contents.h"
#include "tools/job/ui/form_parts.h"
#include "tools/job/ui/tool_job.h"
#include "tools/rename/rename_run.h"
#include "tools/rename/ui/rename_fields.h"
#include "tools/rename/ui/rename_list.h"
#include "viewer/ui/zivuri_window.h"

namespace tools {

namespace {

constexpr int kRenameForm = 6600, kRenameHelp = 620;

// What lasts until the program ends.
struct Memory {
  RenameSettings settings;
  UndoList undo;
};

Memory& Remembered() {
  static Memory memory;
  return memory;
}

std::string ActionText() {
  return RemoveAmpersand(LoadLangString(text::kRename));
}

// Without the steps over temporary names.
std::ptrdiff_t RenamedEntries(const UndoList& undo) {
  return std::ranges::count_if(undo.pairs, [](auto& pair) { return pair.nameBeforeRun.empty(); });
}

// Search results have no place of their own: their entries may lie anywhere below the root.
Location PlaceOfRenames(const PanelState& panel) {
  const std::string desktop = GetPanelShellDir(panel.location);
  return desktop.empty() ? PlaceOfEntries(panel) : Location{.path = desktop};
}

void TellSearchResults(const std::vector<PathChange>& changes) {
  for (const Side side : kSides)
    if (Panel(side).listKind != PanelListKind::Location) RenameInResults(Panel(side), changes);
}

}  // namespace

RenameWindow::RenameWindow(Location place, std::vector<RenameRow> rows, ListOrder order)
    : Dialog({}, "MultiRename"),
      place_(std::move(place)),
      fields_(new RenameFields),
      list_(new RenameList(std::move(rows), order)),
      seen_(LookAside([all = list_->Rows()](SeenFolders& folders) { folders = FoldersOf(all); })) {
  SetTag(this, 1);
  SetHelp(kRenameHelp);
  MinimizesMainWindow();
  setWindowFlag(Qt::WindowMaximizeButtonHint);
  Body()->addWidget(fields_);
  Body()->addWidget(list_, 1);
  Body()->addWidget(hint_ = TaggedLabel(2 /* Please press 'Start!' */));
  connect(start_ = AddButton("StartBtn", kRenameForm + 3), &QPushButton::clicked, this, [this] { Start(); });
  connect(undo_ = AddButton("UndoBtn", kRenameForm + 4), &QPushButton::clicked, this, [this] { Undo(); });
  connect(resultList_ = AddButton("ResultlistBtn", kRenameForm + 5), &QPushButton::clicked, this,
          [this] { ShowResultList(); });
  AddButton("CloseBtn", kRenameForm + 6, kCancel);
  Translate(this, kRenameForm);
  QFont bold = start_->font();
  bold.setBold(true);
  start_->setFont(bold);
  start_->setDefault(true);

  fields_->OnChange = [this] { list_->SetRule(RenameRule(fields_->Get())); };
  fields_->SampleForRange = [this](bool extension) { return list_->Sample(extension); };
  fields_->Fill();
  fields_->Set(Remembered().settings);
  resize(fontMetrics().averageCharWidth() * 140, fontMetrics().height() * 34);
  if (LoadWindowPos(*this, "Rename")) list_->SetTabs(MainSettings().Get(GetResolutionKey(), "RenameTabs"));
  EnableButtons();
  fields_->setFocus(Qt::OtherFocusReason);
}

void RenameWindow::Remember() {
  Remembered().settings = fields_->Get();
  IniFile settings = MainSettings();
  const IniFile::Batch batch(settings);
  fields_->RememberMask();
  SaveWindowPos(*this, "Rename");
  (void)settings.Set(GetResolutionKey(), "RenameTabs", list_->Tabs());  // no reason to disturb anybody
}

void RenameWindow::keyPressEvent(QKeyEvent* event) {
  event->key() == Qt::Key_F2 ? fields_->OpenSavedSettings() : Dialog::keyPressEvent(event);
}

void RenameWindow::EnableButtons() {
  const UndoList& undo = Remembered().undo;
  const bool canStart = !list_->Rows().empty();
  hint_->setEnabled(canStart);
  start_->setEnabled(canStart);
  undo_->setEnabled(!undo.pairs.empty() && undo.WorksFrom(place_));
  resultList_->setEnabled(!undo.pairs.empty());
}

// The worker has a copy of the rows: the list is painted meanwhile.
void RenameWindow::Start() {
  fields_->RememberMask();
  const RenameRule rule = list_->Rule();
  std::vector<RenameRow> rows = beforeRun_ = list_->Rows();
  std::vector<PathChange> changes;
  RunToolJob(this, ActionText(), [&](OperationHost& host, const auto& progress) {
    changes = RunRenames(place_, rows, seen_.get(), rule, Remembered().undo, host, *progress);
  });
  TellSearchResults(changes);
  list_->SetRows(std::move(rows));
  EnableButtons();
  TellNumber(text::kRenamed, RenamedEntries(Remembered().undo));
  if (std::ranges::any_of(list_->Rows(), &RenameRow::failed))
    Warn(this, LoadLangString(text::kBoldFilesNotRenamed));
  if (const auto fault = rule.FaultInExpression()) fields_->ShowFaultInExpression(*fault);
}

// In place of the hint: what is done has left the list, and the panels wait until this window closes.
void RenameWindow::TellNumber(int text, std::ptrdiff_t count) {
  if (count == 0) return;
  hint_->setText(ToQt(FormatText(text, count)));
  hint_->setEnabled(true);
}

void RenameWindow::Undo() {
  UndoList& undo = Remembered().undo;
  if (Box(this, undo.Question(), "Zarvane", BoxButtons::YesNo, BoxIcon::Question) != kYes) return;
  const auto renamed = RenamedEntries(undo);
  std::vector<RenameRow> rows = list_->Rows();
  std::vector<PathChange> changes;
  RunToolJob(this, ActionText(), [&](OperationHost& host, const auto& progress) {
    changes = UndoRenames(undo, rows, host, *progress);
  });
  TellSearchResults(changes);
  // Whoever takes all back wants to try another pattern.
  const bool all = RenamedEntries(undo) == 0 && !beforeRun_.empty();
  list_->SetRows(all ? std::move(beforeRun_) : std::move(rows));
  beforeRun_.clear();
  EnableButtons();
  TellNumber(text::kRenamedBack, renamed - RenamedEntries(undo));
}

void RenameWindow::ShowResultList() {
  WorkFolder folder = WorkFolder::Create();
  const std::string path = folder.Path() + "\\renlog.txt";
  if (folder.Path().empty() ||
      Await(this, [&](Progress&) { return ReplaceContents(path, Remembered().undo.Log()); }) != 0)
    return Warn(this, LoadLangString(text::kNoWindow));
  viewer::OpenZivuri({path}, std::move(folder));
}

void MultiRenameCommand(QWidget* window) {
  const PanelState& panel = Panel(ActivePanel());
  if (panel.location.IsArchive()) return QApplication::beep();
  auto taken = TakeEntriesOrTell(window, ActivePanel());
  if (!taken) return;
  std::vector<RenameRow> rows;
  for (FileData& entry : taken->entries) {
    entry.Name.insert(0, taken->folder);
    if (!IsCommentFile(entry.Name)) rows.push_back({std::move(entry)});
  }
  RenameWindow tool(PlaceOfRenames(panel), std::move(rows), panel.Order());
  ShowFormModal(tool, window);
  tool.Remember();
  PlacesChanged();  // the entries of search results lie anywhere
}

}  // namespace tools
