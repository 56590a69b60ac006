#include "panels/ui/tree_chooser.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QTimer>
#include <algorithm>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/controls/list_control.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "foundation/work/worker_thread.h"
#include "panels/model/panel_state.h"
#include "panels/tree/folder_tree.h"
#include "panels/tree/tree_cache.h"
#include "panels/ui/tree_lines.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

constexpr int kForm = 5080, kHelp = 210;
constexpr int kUnnoticed = 50, kLook = 40;  // milliseconds
constexpr int kLeastRows = 6, kUsualRows = 18;
constexpr char kPlace[] = "TreeDlg";

std::function<void(QWidget*, const FolderTree&)> printTree;

struct ShownTree {
  FolderTree tree;
  std::vector<std::string> names;  // as the search compares them
};

ShownTree Prepared(const std::string& root, std::vector<std::string> folders) {
  ShownTree shown{.tree = FolderTree(root, std::move(folders)), .names = {}};
  shown.names.reserve(shown.tree.Count());
  for (int row = 0; row < shown.tree.Count(); ++row)
    shown.names.push_back(FoldCase(DisplayName(shown.tree.Name(row))));
  return shown;
}

// Gives the tree from its cache, or piece by piece while it scans the drive.
class TreeReader : public TMiniThread {
 public:
  explicit TreeReader(std::string root) : root_(std::move(root)) {}
  Progress& State() { return progress_; }
  std::optional<ShownTree> Take() {
    std::lock_guard guard(mutex_);
    return std::exchange(latest_, std::nullopt);
  }

 protected:
  void Execute() override {
    auto cached = LoadTreeCache(root_);
    if (cached) return Give(std::move(*cached));
    ScannedTree scanned = ScanDirTree(root_, progress_, [this](auto folders) { Give(std::move(folders)); });
    if (scanned.complete) SaveTreeCache(root_, scanned.folders);
    Give(std::move(scanned.folders));
  }

 private:
  void Give(std::vector<std::string> folders) {
    ShownTree shown = Prepared(root_, std::move(folders));
    std::lock_guard guard(mutex_);
    latest_ = std::move(shown);
  }

  const std::string root_;
  Progress progress_;
  std::mutex mutex_;
  std::optional<ShownTree> latest_;
};

class TreeDialog : public Dialog {
 public:
  explicit TreeDialog(std::string_view start) : Dialog({}, "TCHANGETREEDLG") {
    root_ = AddBackslash(CutToRoot(start));
    wanted_ = DelBackslash(start.substr(std::min(root_.size(), start.size())));
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    SetTag(this, 1);
    MakeList();
    MakeBottom();
    AddHelpButton(kHelp);
    if (printTree)
      connect(AddButton("PrintBtn", text::kPrintButton, 0, true), &QPushButton::clicked, this,
              [this] { printTree(this, shown_.tree); });
    AddOkCancel();
    Translate(this, kForm);
    connect(&timer_, &QTimer::timeout, this, [this] { Tick(); });
    resize(sizeHint() + QSize(0, list_->List().RowHeight() * (kUsualRows - kLeastRows)));
    Show(Prepared(root_, {}));
    Read();
  }
  ~TreeDialog() override { reader_->State().Cancel(); }

  std::string Chosen() const {
    const int row = list_->Cursor();
    return row == 0 ? root_ : shown_.tree.FullPath(row) + "\\";
  }

  bool CanClose(int result) override {
    const bool next = result == kOk && (QApplication::keyboardModifiers() & Qt::ControlModifier);
    if (next)
      Search(typed_, list_->Cursor() + 1);
    else
      SaveWindowPos(*this, kPlace);
    return !next;
  }

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    if (!OnKey(*event)) Dialog::keyPressEvent(event);
  }

 private:
  void MakeList() {
    list_ = MakeControl<ListControl>("TreeListbox");
    if (const QWidget* panel = MainWindow() ? MainWindow()->findChild<ListControl*>("LeftList") : nullptr)
      list_->setFont(panel->font());
    list_->List().SetRowHeight(std::max(list_->fontMetrics().height() + 4, 16));
    list_->setMinimumSize(list_->fontMetrics().averageCharWidth() * 50,
                          list_->List().RowHeight() * kLeastRows);
    list_->PaintRow = [this](QPainter& painter, int row, const QRect& place, RowLook look) {
      PaintFolder(painter, row, place, look);
    };
    list_->OnKey = [this](QKeyEvent& event) { return OnKey(event); };
    list_->OnText = [this](const QString& text) { Type(text); };
    list_->OnDoubleClick = [this](int) { End(kOk); };
    list_->OnChange = [this] {
      wanted_ = shown_.tree.Path(list_->Cursor());
      ShowCurrent();
    };
    Body()->addWidget(list_, 1);
  }

  void MakeBottom() {
    current_ = MakeControl<PaintPanel>("treecurrent");
    current_->setMinimumHeight(fontMetrics().height() + 2);
    typedBox_ = MakeControl<PaintPanel>("TreeQuick");
    typedBox_->setFrameShape(QFrame::StyledPanel);
    typedBox_->setMinimumWidth(fontMetrics().averageCharWidth() * 20);
    auto* quick = Named(TaggedLabel(4), "Quicksearch");
    rescan_ = Named(TaggedLabel(5), "F2rescantree");
    reading_ = MakeLabel("");
    reading_->hide();
    auto* row = new QHBoxLayout;
    for (QWidget* widget : std::initializer_list<QWidget*>{quick, typedBox_, rescan_, reading_})
      row->addWidget(widget);
    row->addStretch(1);
    Body()->addWidget(current_);
    Body()->addLayout(row);
  }

  // A tree from the cache is there before the window is.
  void Read() {
    reader_ = std::make_shared<TreeReader>(root_);
    reader_->Resume();
    reader_->WaitFor(kUnnoticed);
    timer_.start(kLook);
    Tick();
  }

  void Tick() {
    const bool done = reader_->Finished();
    if (std::optional<ShownTree> tree = reader_->Take()) Show(std::move(*tree));
    const std::string text = reader_->State().State().text;
    reading_->setText(ShownText(text));
    const bool reads = !done && !text.empty();
    (reads ? rescan_ : reading_)->hide();  // first: room for both would widen the window
    (reads ? reading_ : rescan_)->show();
    if (done) timer_.stop();
  }

  void Show(ShownTree tree) {
    shown_ = std::move(tree);
    const int above = list_->Cursor() - list_->List().Top();
    const int height = list_->List().RowHeight(), letter = list_->fontMetrics().averageCharWidth();
    int width = 0;  // about: nobody measures a hundred thousand names
    for (int row = 0; row < shown_.tree.Count(); ++row)
      width = std::max(width, TreeIndent(shown_.tree.Depth(row), height) +
                                  static_cast<int>(shown_.names[row].size() + 4) * letter);
    list_->SetCount(shown_.tree.Count());
    list_->List().SetContentWidth(width);
    const int row = shown_.tree.Find(wanted_);
    list_->List().SetTop(row - above);
    Choose(row);
    list_->List().AllChanged();
  }

  void Choose(int row) {
    list_->Selection().Set(row, row, true);
    list_->List().SetCursor(row);
    ShowCurrent();
  }

  static std::string InBrackets(const std::string& name) {
    return CurrentSettings()->dirBrackets ? "[" + name + "]" : name;
  }

  void ShowCurrent() {
    const int row = list_->Cursor();
    current_->SetText(row == 0 ? root_ : InBrackets(DisplayName(shown_.tree.Path(row))));
  }

  void PaintFolder(QPainter& painter, int row, const QRect& place, RowLook look) const {
    list_->PaintRowBackground(painter, place, look);
    QPalette colors = list_->palette();
    if (look.selected) {
      const auto group = look.focused ? QPalette::Active : QPalette::Inactive;
      colors.setColor(QPalette::Base, colors.color(group, QPalette::Highlight));
      colors.setColor(QPalette::Text, colors.color(QPalette::HighlightedText));
    }
    TreeRow lines = shown_.tree.TreeRowOf(row);
    lines.expanded = false;  // all is shown, so there are no boxes
    PaintTreeLines(painter, place, lines, colors);
    const std::string name = DisplayName(shown_.tree.Name(row));
    const int indent = TreeIndent(lines.depth, place.height()) + 3;
    painter.drawText(place.adjusted(indent, 0, 0, 0), Qt::AlignVCenter | Qt::TextSingleLine,
                     ToQt(row == 0 ? name : InBrackets(name)));
  }

  // Keys and search

  bool OnKey(QKeyEvent& event) {
    const bool control = event.modifiers() & Qt::ControlModifier;
    switch (event.key()) {
      case Qt::Key_Return:
      case Qt::Key_Enter:
        if (control) Search(typed_, list_->Cursor() + 1);
        return control;
      case Qt::Key_Escape:
        return StopSomething();
      case Qt::Key_F2:
        Rescan();
        return true;
      case Qt::Key_R:
        if (control) Rescan();
        return control;
      case Qt::Key_Backspace:
        SetTyped(typed_.chopped(std::min<qsizetype>(typed_.size(), 1)));
        return true;
      case Qt::Key_Space:
        Type(" ");
        return true;
      case Qt::Key_Up:
      case Qt::Key_Down:
      case Qt::Key_Left:
      case Qt::Key_Right:
      case Qt::Key_PageUp:
      case Qt::Key_PageDown:
        SetTyped({});
        return false;
      default:
        if (event.key() >= Qt::Key_F3 && event.key() <= Qt::Key_F12) SetTyped({});
        return false;
    }
  }

  // Esc ends what goes on, one after the other: the search, the scan, the dialog.
  bool StopSomething() {
    const bool scanning = !reader_->Finished();
    if (typed_.isEmpty() && scanning) reader_->State().Cancel();
    const bool stopped = scanning || !typed_.isEmpty();
    SetTyped({});
    return stopped;
  }

  void Rescan() {
    reader_->State().Cancel();
    DeleteTreeCache(root_);
    SetTyped({});
    Show(Prepared(root_, {}));
    Read();
  }

  void SetTyped(const QString& text) {
    typed_ = text;
    typedBox_->SetText(FromQt(text));
  }

  void Type(const QString& text) { Search(typed_ + text.toLower(), list_->Cursor()); }

  // A character that no folder matches is not added to the text.
  void Search(const QString& text, int from) {
    const std::string wanted = FoldCase(FromQt(text));
    const int count = shown_.tree.Count();
    for (int i = 0; i < count; ++i) {
      const int row = (from + i) % count;
      if (!shown_.names[row].starts_with(wanted)) continue;
      SetTyped(text);
      wanted_ = shown_.tree.Path(row);
      return Choose(row);
    }
  }

  std::string root_, wanted_;  // the folder to stand on, as soon as it is there
  ShownTree shown_;
  std::shared_ptr<TreeReader> reader_;
  QTimer timer_;
  QString typed_;
  ListControl* list_;
  PaintPanel *current_, *typedBox_;
  QLabel *rescan_, *reading_;
};

}  // namespace

std::optional<std::string> ShowTreeDialog(QWidget* window, std::string_view start) {
  TreeDialog dialog(start);
  LoadWindowPos(dialog, kPlace);
  return ShowFormModal(dialog, window) == kOk ? std::optional(dialog.Chosen()) : std::nullopt;
}

std::optional<std::string> ChooseDirWithTree(QWidget* window, std::string_view path) {
  std::string start = TypedPath(path);
  const auto isLocal = [](std::string_view place) {
    return IsAbsolutePath(place) && !IsPluginFsPath(place) && !IsUncServer(place);
  };
  for (const Side side : {Other(ActivePanel()), ActivePanel()})
    if (!isLocal(start)) start = Panel(side).GetPanelDir();
  if (!isLocal(start)) start = CurrentDir();
  return ShowTreeDialog(window, start);
}

void SetTreePrinter(std::function<void(QWidget* over, const FolderTree& tree)> print) {
  printTree = std::move(print);
}
