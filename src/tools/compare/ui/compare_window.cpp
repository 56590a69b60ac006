#include "tools/compare/ui/compare_window.h"

#include <QApplication>
#include <QBoxLayout>
#include <QCheckBox>
#include <QCloseEvent>
#include <QFontDatabase>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QPushButton>
#include <QScreen>
#include <QSplitter>
#include <QToolTip>
#include <utility>

#include "fileops/job/typed_names.h"
#include "foundation/settings.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/access_letters.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/controls/wrapping_row.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/dialogs/font_dialog.h"
#include "foundation/ui/keys.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "platform/paths.h"
#include "viewer/ui/search_dialog.h"

namespace tools {

namespace {

constexpr int kCompareForm = 6200, kCompareHelp = 570;
constexpr char kConfiguration[] = "Configuration";

enum class Picture { Find, FindNext, Vertical };

QIcon DrawnIcon(Picture picture, const QColor& color) {
  QPixmap pixmap(64, 64);
  pixmap.fill(Qt::transparent);
  QPainter painter(&pixmap);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QPen(color, 6, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  if (picture == Picture::Vertical) {
    painter.drawRect(8, 8, 48, 48);
    painter.drawLine(8, 32, 56, 32);
  } else {
    painter.drawEllipse(QPoint(26, 26), 19, 19);
    painter.drawLine(41, 41, 58, 58);
  }
  if (picture == Picture::FindNext) painter.drawPolyline(QPolygon({{18, 23}, {26, 32}, {34, 23}}));
  painter.end();
  return QIcon(pixmap);
}

std::string WithWhatIsIgnored(const std::string& text, const TextRules& rules) {
  if (!rules.ignoreRepeatedSpaces) return rules.ignoreCase ? FormatText(text::kIgnoringCase, text) : text;
  return FormatText(rules.ignoreCase ? text::kIgnoringCaseAndBlanks : text::kIgnoringBlanks, text);
}

bool ControlHeld() {
  return QApplication::keyboardModifiers() & Qt::ControlModifier;
}

}  // namespace

void TellOutcome(QWidget* window, CompareResult::Outcome outcome, const BySide<ComparedFile>& files) {
  BoxText box{.caption = LoadLangString(text::kCompare)};
  switch (outcome) {
    case CompareResult::Different:
      return;
    case CompareResult::Identical:
      box.text = LoadLangString(text::kFilesAreIdentical) + "\n" + DisplayName(files[kLeft].Name()) + "\n" +
                 DisplayName(files[kRight].Name());
      break;
    case CompareResult::Stopped:
      box.text = LoadLangString(text::kAbortedByUser);
      break;
    case CompareResult::LeftMissing:
      box.text = LoadLangString(text::kLeftFileNotFound);
      break;
    case CompareResult::RightMissing:
      box.text = LoadLangString(text::kRightFileNotFound);
      break;
    case CompareResult::LeftDenied:
    case CompareResult::RightDenied:
      box.text = FormatText(text::kAccessDeniedOnFile,
                            DisplayName(files[outcome == CompareResult::LeftDenied ? kLeft : kRight].Name()));
      break;
    case CompareResult::TooLarge:
      box.text = LoadLangString(text::kSearchOutOfMemory) + "\n\n" + LoadLangString(text::kFilesAreDifferent);
      box.icon = BoxIcon::Warning;
      break;
    case CompareResult::ReadError:
      box = {.text = LoadLangString(text::kReadError), .icon = BoxIcon::Error};
      break;
  }
  Box(window, box);
}

CompareWindow::CompareWindow(const BySide<ComparedFile>& files, const std::optional<ComparedBytes>& bytes,
                             std::vector<WorkFolder> copies)
    : opened_(files), splitter_(new QSplitter), status_(MakeLabel({})), copies_(std::move(copies)) {
  setObjectName("FileCompForm");
  SetTag(this, 1);
  auto* all = new QVBoxLayout(this);
  all->setContentsMargins(4, 4, 4, 2);
  all->setSpacing(4);
  all->addLayout(MakeButtons());
  all->addWidget(splitter_, 1);
  all->addWidget(status_);
  status_->setObjectName("Panel2");
  splitter_->setLayoutDirection(Qt::LeftToRight);  // the left file stays on the left
  for (const Side side : kSides) splitter_->addWidget(MakePane(side));
  connect(splitter_, &QSplitter::splitterMoved, this, [this] { DividerMoved(); });
  Translate(this, kCompareForm);
  GiveAccessLetters(*this);

  const IniFile settings = MainSettings();
  caseSensitive_->setChecked(settings.GetInt(kConfiguration, "CompareCaseSensitive", 0));
  vertical_->setChecked(settings.GetInt(kConfiguration, "CompareVertical", 0));
  const QSize wanted(fontMetrics().averageCharWidth() * 150, fontMetrics().height() * 36);
  resize(wanted.boundedTo(screen()->availableSize() * 0.95));
  if (LoadWindowPos(*this, "Compare"))
    divider_ = std::clamp(settings.GetInt(GetResolutionKey(), "CompareDivider", divider_), 0, 1000);
  Arrange();
  LoadFont();
  Show(nullptr);
  names_[files[kLeft].path.empty() ? kLeft : kRight]->setFocus();
  if (!bytes) return;
  binary_->setChecked(bytes->result == FilesCompared::DifferentBinary);
  unicode_->setChecked(bytes->marks.bothUtf16);
  lists_.List(kLeft)->setFocus();
  DoCompare(bytes, [this] { GoToDifference(true, [this] { CountDifferences(); }); });
}

// The lists go before the object that they call.
CompareWindow::~CompareWindow() {
  for (const Side side : kSides) lists_.List(side)->OnScroll = nullptr;
  delete splitter_;
}

QLayout* CompareWindow::MakeButtons() {
  auto* row = new WrappingRow;
  const auto add = [&](QAbstractButton* button, const char* name, int tag,
                       const std::function<void()>& click = {}) {
    button->setObjectName(name);
    SetTag(button, tag);
    if (click) connect(button, &QAbstractButton::clicked, this, click);
    row->addWidget(button);
    return button;
  };
  const auto small = [&](Picture picture, int tip) {
    auto* button = new FlatButton;
    button->setIcon(DrawnIcon(picture, palette().color(QPalette::ButtonText)));
    button->setToolTip(ToQt(LoadLangString(tip)));
    return button;
  };
  add(new QPushButton, "CompareButton", 2, [this] { DoCompare({}); });
  next_ = add(new QPushButton, "SearchButton", 3, [this] { GoToDifference(true); });
  previous_ = add(new QPushButton, "PrevSearchButton", 4, [this] { GoToDifference(false); });
  add(new QPushButton, "Button1", 5, [this] { ChooseFont(); });
  add(small(Picture::Find, text::kFindTip), "EditFind", 0, [this] { Find(ControlHeld()); });
  add(small(Picture::FindNext, text::kFindNextTip), "EditFindNext", 0, [this] { FindNext(ControlHeld()); });
  vertical_ = add(small(Picture::Vertical, text::kVerticalArrangement), "WindowsAboveEachOther", 0,
                  [this] { Arrange(); });
  vertical_->setCheckable(true);

  std::string binary = RemoveAmpersand(LoadLangString(text::kBinary));
  if (binary.ends_with(':')) binary.pop_back();
  add(caseSensitive_ = new QCheckBox, "CaseSensitiveCheck", text::kCaseSensitive);
  add(binary_ = new QCheckBox(ToQt(binary)), "BinaryCheck", 0);
  add(unicode_ = new QCheckBox, "UnicodeCheck", text::kUnicode);
  row->addStretch(1);
  return row;
}

QWidget* CompareWindow::MakePane(Side side) {
  QLineEdit* name = names_[side] = MakeControl<QLineEdit>(side == kLeft ? "LeftEdit" : "RightEdit");
  SetLineText(*name, opened_[side].Name());
  connect(name, &QLineEdit::textChanged, this, [this] {
    worker_.Cancel();
    searching_.reset();
    stamps_.reset();
    Show(nullptr);
  });
  auto* browse = Named(new FlatButton(nullptr, false), side == kLeft ? "LeftButton" : "RightButton");
  browse->setText(">>");
  connect(browse, &QAbstractButton::clicked, this, [name] { BrowseFileIntoEdit(*name, "*.*"); });

  auto* pane = new QWidget;
  pane->setMinimumSize(1, 1);
  auto* grid = new QGridLayout(pane);
  grid->setContentsMargins({});
  grid->setSpacing(2);
  grid->addWidget(name, 0, 0);
  grid->addWidget(browse, 0, 1);
  grid->addWidget(lists_.List(side), 1, 0, 1, 2);
  return pane;
}

void CompareWindow::Arrange() {
  splitter_->setOrientation(vertical_->isChecked() ? Qt::Vertical : Qt::Horizontal);
  lists_.List(kRight)->List().SetVerticalBar(vertical_->isChecked());
  PlaceDivider();
}

void CompareWindow::PlaceDivider() {
  constexpr int kScale = 100;  // sizes beyond any screen are shared out in proportion
  splitter_->setSizes({divider_ * kScale, (1000 - divider_) * kScale});
}

void CompareWindow::DividerMoved() {
  const QList<int> sizes = splitter_->sizes();
  divider_ = 1000 * sizes[0] / std::max(sizes[0] + sizes[1], 1);
  if (QApplication::keyboardModifiers() & (Qt::ControlModifier | Qt::ShiftModifier)) {
    divider_ = divider_ > 824 ? 1000 : (divider_ + 125) / 250 * 250;
    PlaceDivider();
  }
  QToolTip::showText(QCursor::pos(), QString("%1.%2 %").arg(divider_ / 10).arg(divider_ % 10), splitter_, {},
                     1000);
}

void CompareWindow::LoadFont() {
  const IniFile settings = MainSettings();
  const std::string section = GetResolutionKey(),
                    family = settings.Get(section, "CompFontName", "Courier New");
  QFont font = FontExists(family) ? QFont(ToQt(family)) : QFontDatabase::systemFont(QFontDatabase::FixedFont);
  font.setStyleHint(QFont::TypeWriter);
  const int size = settings.GetInt(section, "Compfontsize", 0);
  font.setPointSize(size > 0 ? size : 8);
  font.setWeight(static_cast<QFont::Weight>(
      std::clamp(settings.GetInt(section, "CompFontStyle", QFont::Normal), 100, 900)));
  lists_.SetFont(font);
}

void CompareWindow::ChooseFont() {
  const auto font = AskForFont(this, lists_.List(kLeft)->font(), {.fixedWidthOnly = true});
  if (!font) return;
  lists_.SetFont(*font);
  IniFile settings = MainSettings();
  const IniFile::Batch batch(settings);
  const Pairs values = {{"CompFontName", FromQt(font->family())},
                        {"Compfontsize", std::to_string(font->pointSize())},
                        {"CompFontStyle", std::to_string(font->weight())}};
  for (const auto& [key, value] : values)
    (void)settings.Set(GetResolutionKey(), key, value);  // unsaved, it still holds for this run
}

// All that must happen when the window goes, also at the end of the program, where nothing is deleted any
// more.
void CompareWindow::Release() {
  if (std::exchange(released_, true)) return;
  worker_.Cancel();
  stampWorker_.Cancel();
  searching_.reset();
  Show(nullptr);
  copies_.clear();
  IniFile settings = MainSettings();
  const IniFile::Batch batch(settings);
  SaveWindowPos(*this, "Compare");
  // What is not kept is no reason to disturb anybody.
  (void)settings.Set(GetResolutionKey(), "CompareDivider", std::to_string(divider_));
  (void)settings.Set(kConfiguration, "CompareCaseSensitive", std::to_string(caseSensitive_->isChecked()));
  (void)settings.Set(kConfiguration, "CompareVertical", std::to_string(vertical_->isChecked()));
}

void CompareWindow::CloseAll() {
  for (QWidget* window : QApplication::topLevelWidgets())
    if (auto* compare = dynamic_cast<CompareWindow*>(window)) {
      compare->Release();
      compare->hide();
    }
}

void CompareWindow::closeEvent(QCloseEvent* event) {
  if (worker_.Running()) {
    worker_.Stop();
    return event->ignore();
  }
  Release();
  deleteLater();
}

void CompareWindow::changeEvent(QEvent* event) {
  if (event->type() == QEvent::ActivationChange && isActiveWindow()) CheckForChanges();
  QWidget::changeEvent(event);
}

void CompareWindow::keyPressEvent(QKeyEvent* event) {
  const Modifiers held = HeldKeys(event->modifiers());
  switch (event->key()) {
    case Qt::Key_Escape:
      if (held.None() && !event->isAutoRepeat()) close();
      return;
    case Qt::Key_Return:
    case Qt::Key_Enter: {
      auto* button = qobject_cast<QPushButton*>(focusWidget());
      return button ? button->click() : DoCompare({});
    }
    case Qt::Key_F1:
      return ShowHelpTopic(kCompareHelp, this);
    case Qt::Key_F:
      if (held.ctrl) Find(false);
      return;
    case Qt::Key_F7:
      return Find(held.ctrl);
    case Qt::Key_F3:
    case Qt::Key_F5:
      return FindNext(held.ctrl);
    default:
      QWidget::keyPressEvent(event);
  }
}

// A line that still names the origin of a copy means that copy.
BySide<ComparedFile> CompareWindow::Files() const {
  BySide<ComparedFile> files;
  for (const Side side : kSides) {
    const std::string line = LineText(*names_[side]);
    if (!line.empty() && line == opened_[side].origin)
      files[side] = opened_[side];
    else if (!line.empty())
      files[side].path = FullPath(SpellTypedNames(line));
  }
  return files;
}

BySide<std::string> CompareWindow::Paths() const {
  const BySide<ComparedFile> files = Files();
  BySide<std::string> paths;
  for (const Side side : kSides) paths[side] = files[side].path;
  return paths;
}

int CompareWindow::CodePage() const {
  const int page = CharsetToCodePage(MainSettings().GetInt(GetResolutionKey(), "CompCharSet", 0));
  return page ? page : AnsiCodePage();
}

void CompareWindow::Start(BackgroundJob::Job job) {
  setCursor(Qt::BusyCursor);
  worker_.Start([this, job = std::move(job)](std::stop_token stop) {
    return [this, afterwards = job(stop)] {
      unsetCursor();
      afterwards();
    };
  });
}

void CompareWindow::Show(std::shared_ptr<const Comparison> comparison) {
  comparison_ = std::move(comparison);
  lists_.Show(comparison_);
  for (QAbstractButton* button : {next_, previous_}) button->setEnabled(comparison_ != nullptr);
  difference_ = -1;
  searchPlace_ = {};
  status_->clear();
  unsetCursor();
}

// The differences are counted then, unless something else is to follow.
void CompareWindow::DoCompare(const std::optional<ComparedBytes>& bytes,
                              const std::function<void()>& afterwards) {
  if (worker_.Running()) return;
  Show(nullptr);
  stamps_.reset();
  status_->setText(ToQt(LoadLangString(text::kPressEscToAbort)));
  const IniFile settings = MainSettings();
  const TextRules rules{
      .ignoreCase = !caseSensitive_->isChecked(),
      .ignoreRepeatedSpaces = settings.GetInt(kConfiguration, "CompareIgnoreRepSpace", 1) != 0,
      .codePage = CodePage(),
      .tabWidth = std::clamp(settings.GetInt("Zivuri", "TabWidth", 8), 1, 256)};
  const CompareRequest request{Paths(), binary_->isChecked(), unicode_->isChecked(), rules, bytes};
  Start([=, this](std::stop_token stop) {
    const auto stamps = GetFileStamps(request.paths);  // first: a change while they are read must be noticed
    return [=, this, result = CompareFiles(request, stop)] {
      stamps_ = stamps;
      comparedAsUtf16_ = request.utf16;
      Show(result.comparison);
      if (!comparison_) return TellOutcome(this, result.outcome, Files());
      lists_.List(kLeft)->setFocus();
      afterwards ? afterwards() : CountDifferences();
    };
  });
}

void CompareWindow::CountDifferences() {
  status_->setText(ToQt(LoadLangString(text::kPressEscToAbort)));
  Start([this, comparison = comparison_](std::stop_token stop) {
    Scan scan{stop};
    const int count = comparison->CountDifferences(scan);
    std::string text = FormatText(text::kDifferencesFound, count);
    if (const auto* lines = dynamic_cast<const TextComparison*>(comparison.get())) {
      text = WithWhatIsIgnored(text, lines->Rules());
      if (count == 0) text = FormatText(text::kNotSameBytes, text);
    } else if (count == 0) {
      text = LoadLangString(text::kFilesAreDifferent);  // beyond the last row that a list can have
    }
    if (scan.BrokeOff()) text = scan.readError ? LoadLangString(text::kReadError) : "";
    return [this, text] { status_->setText(ToQt(text)); };
  });
}

void CompareWindow::GoToDifference(bool next, const std::function<void()>& afterwards) {
  constexpr int kRowsAbove = 2;
  if (worker_.Running() || !comparison_) return;
  int from = difference_ + (next ? 1 : -1);
  if (from < lists_.Top() || from > lists_.Below()) from = lists_.Top();
  Start([=, this, comparison = comparison_](std::stop_token stop) {
    Scan scan{stop};
    const auto row =
        next ? comparison->FindNextDifference(from, scan) : comparison->FindPreviousDifference(from, scan);
    return [=, this] {
      if (row) lists_.ShowRow(difference_ = *row, *row - kRowsAbove);
      if (!row) QApplication::beep();
      if (afterwards && !stop.stop_requested()) afterwards();
    };
  });
}

void CompareWindow::CheckForChanges() {
  if (!stamps_ || released_ || worker_.Running() || stampWorker_.Running()) return;
  stampWorker_.Start([this, paths = Paths()](std::stop_token) {
    return [this, stamps = GetFileStamps(paths)] {
      if (!stamps_ || std::exchange(*stamps_, stamps) == stamps) return;
      if (Box(this, LoadLangString(text::kFilesModifiedRecompare), LoadLangString(text::kCompare),
              BoxButtons::YesNo, BoxIcon::Question) != kYes)
        return;
      DoCompare({}, [this, top = lists_.Top()] {
        lists_.ShowRow(top, top);
        CountDifferences();
      });
    };
  });
}

void CompareWindow::Find(bool backwards) {
  if (worker_.Running() || !comparison_) return;
  viewer::SearchRequest request = viewer::LastSearch();
  request.backwards = backwards;
  if (!viewer::SearchTextDlg(this, LoadLangString(text::kSearch), false, request) || request.text.empty() ||
      !comparison_)
    return;
  request.regex = false;
  backwards_ = std::exchange(request.backwards, false);
  viewer::LastSearch() = request;
  searched_ = true;
  searchPlace_ = SearchPlace::InView(*comparison_, lists_.Top(), lists_.Below(), backwards_);
  Search();
}

void CompareWindow::FindNext(bool reverse) {
  if (worker_.Running() || !comparison_) return;
  if (!searched_) {
    QApplication::beep();
    return Find(reverse);
  }
  backwards_ ^= reverse;
  if (!searchPlace_.Visible(*comparison_, lists_.Top(), lists_.Below()))
    searchPlace_ = SearchPlace::InView(*comparison_, lists_.Top(), lists_.Below(), backwards_);
  Search();
}

void CompareWindow::Search() {
  const viewer::SearchRequest& request = viewer::LastSearch();
  const TextPattern pattern(request.text, {.caseSensitive = request.caseSensitive,
                                           .wholeWords = request.wholeWords,
                                           .hex = request.hex,
                                           .utf16 = comparedAsUtf16_,
                                           .codePage = CodePage()});
  if (!pattern.Valid()) return QApplication::beep();
  searching_.emplace();
  Start([this, pattern, comparison = comparison_, from = searchPlace_,
         backwards = backwards_](std::stop_token stop) {
    Scan scan{stop};
    const SearchPlace found = SearchBothFiles(*comparison, pattern, from, backwards, scan);
    return [=, this] { ShowFound(found, scan); };
  });
}

void CompareWindow::ShowFound(const SearchPlace& found, const Scan& scan) {
  searching_.reset();
  if (!scan.BrokeOff()) {
    searchPlace_ = found;
    lists_.SetMarks(found.marks);
  }
  const bool hit = !scan.BrokeOff() && found.row >= 0;
  if (!hit || isMinimized()) QApplication::beep();
  if (hit) {
    const int top = std::max(found.row - MainSettings().GetInt("Zivuri", "SearchGoBack", 3), 0);
    lists_.ShowRow(top, top);
    lists_.List(kLeft)->List().Reveal(found.row);
    lists_.List(kLeft)->setFocus();
  } else if (scan.readError) {
    Box(this, LoadLangString(text::kReadError), "Zarvane", BoxButtons::Ok, BoxIcon::Warning);
  } else {
    TellAbout(this, scan.BrokeOff() ? text::kSearchAborted : text::kNotFound, viewer::LastSearch().text);
  }
}

}  // namespace tools
