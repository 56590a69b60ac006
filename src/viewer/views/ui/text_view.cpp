#include "viewer/views/ui/text_view.h"

#include <QApplication>
#include <QClipboard>
#include <QPainter>
#include <QScrollBar>
#include <QWheelEvent>
#include <algorithm>

#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_text.h"
#include "viewer/formats/links.h"
#include "viewer/print/ui/print_contents.h"

namespace viewer {
namespace {

constexpr int kThumbSteps = 1000, kSidewaysPage = 20;
constexpr Position kMostCopied = 256 << 20;

Position Share(Position whole, Position part, Position of) {
  return of > 0 ? static_cast<Position>(static_cast<long double>(whole) * part / of) : 0;
}

int ColumnsOf(const Line& line, const TextFormat& format, int tabWidth) {
  if (format.IsGrid() || line.bytes.find('\t') == line.bytes.npos) return 0;
  int columns = 0;
  for (const Character& each : CharactersOf(line, format))
    columns += each.shown == '\t' ? tabWidth - columns % tabWidth : 1;
  return columns;
}

}  // namespace

TextView::TextView(QWidget* pane, LoadedText text, ViewMode mode, const Options& options)
    : View(pane), text_(std::move(text)), options_(options), mode_(mode) {
  text_.contents->FetchThrough([this](const std::function<Contents::Block()>& read) {
    return AwaitOrLeave(this, [read](Progress&) { return read(); });
  });
  setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
  horizontalScrollBar()->setPageStep(kSidewaysPage);
  viewport()->setCursor(Qt::IBeamCursor);
  viewport()->setMouseTracking(text_.html != nullptr);
  connect(verticalScrollBar(), &QScrollBar::actionTriggered, this, &TextView::BarMoved);
  connect(&dragTimer_, &QTimer::timeout, this, &TextView::Drag);
  search_.OnProgress = [this](const ProgressState& state) { OnPercent(std::max(state.overall, 0)); };
}

void TextView::Release() {
  View::Release();
  EndSearch();
  dragTimer_.stop();
  OnReadError = [](IoError) {};
}

bool TextView::Can(Action action) const {
  return action == Action::Wrap ? !format_.IsGrid() : action != Action::Fit && action != Action::FullScreen;
}

// Layout

void TextView::Use(const Look& look) {
  look_ = look;
  font_ = LineFont(MakeZivuriFont(look.font), options_.tabWidth, viewport());
  format_ = text_.Format(mode_, look.font, options_, look.wrap);
  end_.reset();
  widest_ = 0;
  ShowFrom(top_);
}

void TextView::SetMode(ViewMode mode) {
  mode_ = mode;
  selection_ = {};
  match_.reset();
  dragAnchor_.reset();
  horizontalScrollBar()->setValue(0);
  Use(look_);
}

int TextView::Rows() const {
  return std::max(viewport()->height() / font_.height, 1);
}

Position TextView::MaxTopPos() {
  // Laying out the end reads it, and may find that the file has grown or shrunk.
  for (int tries = 2; tries > 0 && !(end_ && end_->size == text_.contents->Size() && end_->rows == Rows());
       --tries) {
    const Position size = text_.contents->Size();
    end_ = End{size, Layout().MaxTopPos(Rows()), Rows()};
  }
  return end_->maxTop;
}

void TextView::ShowFrom(Position at) {
  SetTop(at > 0 ? Layout().LineStartOf(at) : 0);
}

void TextView::SetTop(Position top) {
  if (top > 0) top = std::min(top, MaxTopPos());
  std::vector<Line> page;
  for (Position at = top; at < text_.contents->Size() && std::ssize(page) <= Rows(); at = page.back().next) {
    page.push_back(Layout().LineAt(at));
    widest_ = std::max(widest_, ColumnsOf(page.back(), format_, options_.tabWidth));
  }
  if (top > 0 && top >= text_.contents->Size() && top > MaxTopPos()) return SetTop(top);  // it has shrunk
  top_ = top;
  page_ = std::move(page);
  format_.hexDigits = text_.HexDigits();
  SetBars();
  TellPercent();
  viewport()->update();
  if (const IoError error = text_.contents->TakeError())
    QTimer::singleShot(0, this, [this, error] { OnReadError(error); });
}

void TextView::SetBars() {
  const Position size = text_.contents->Size(), shown = PageEnd() - top_;
  const bool whole = top_ == 0 && std::ssize(page_) <= Rows();
  QScrollBar& bar = *verticalScrollBar();
  bar.setRange(0, whole ? 0 : kThumbSteps);
  if (std::exchange(sizeForThumb_, size) != size || top_ == 0)
    bar.setPageStep(static_cast<int>(Share(kThumbSteps, shown, std::max(size - shown, shown / 20))));
  if (!bar.isSliderDown()) bar.setValue(top_ ? static_cast<int>(Share(kThumbSteps, top_, MaxTopPos())) : 0);

  constexpr int kHexColumns = 68;  // behind the offset
  const double cell = mode_ == ViewMode::Hex ? font_.hexDigitWidth : font_.charWidth;
  const int columns =
      mode_ == ViewMode::Hex ? format_.hexDigits + kHexColumns : std::max(format_.lineWidth, widest_);
  const int room = viewport()->width() / format_.Unit();  // the letters of UTF-16 are often wide ones
  horizontalScrollBar()->setRange(
      0, std::max(static_cast<int>((columns * cell - room) / font_.charWidth) + 2, 0));
}

void TextView::TellPercent() {
  const Position size = text_.contents->Size();
  OnPercent(size ? static_cast<int>(std::min<Position>(Share(100, PageEnd(), size), 100)) : 100);
}

void TextView::resizeEvent(QResizeEvent*) {
  SetTop(top_);
}

// Scrolling

void TextView::ScrollLines(int lines) {
  if (lines > 0 && top_ >= MaxTopPos()) text_.contents->MeasureAgain();
  SetTop(Layout().Step(top_, lines));
}

void TextView::Scroll(Action step) {
  if (step == Action::Left || step == Action::Right) return View::Scroll(step);
  if (step == Action::Top) return SetTop(0);
  if (step == Action::Bottom) {
    text_.contents->MeasureAgain();
    return SetTop(MaxTopPos());
  }
  const int lines = step == Action::PageUp || step == Action::PageDown ? Rows() : 1;
  ScrollLines(step == Action::LineUp || step == Action::PageUp ? -lines : lines);
}

void TextView::BarMoved(int action) {
  QScrollBar& bar = *verticalScrollBar();
  const int thumb = bar.sliderPosition();
  if (action == QScrollBar::SliderSingleStepAdd) return Scroll(Action::LineDown);
  if (action == QScrollBar::SliderSingleStepSub) return Scroll(Action::LineUp);
  if (action == QScrollBar::SliderPageStepAdd) return Scroll(Action::PageDown);
  if (action == QScrollBar::SliderPageStepSub) return Scroll(Action::PageUp);
  SetTop(thumb == kThumbSteps ? MaxTopPos() : Layout().PrevLineStart(Share(MaxTopPos(), thumb, kThumbSteps)));
}

void TextView::wheelEvent(QWheelEvent* event) {
  if (event->angleDelta().y() == 0) return View::wheelEvent(event);
  wheel_ += event->angleDelta().y() * QApplication::wheelScrollLines();
  const int lines = wheel_ / QWheelEvent::DefaultDeltasPerStep;
  wheel_ %= QWheelEvent::DefaultDeltasPerStep;
  if (!Searching()) ScrollLines(-lines);
}

// The percentage in the menu is that of the end of the page.
void TextView::GoToPercent(int percent) {
  const Position at = Share(text_.contents->Size(), percent, 100);
  SetTop(percent == 100 ? MaxTopPos() : Layout().Step(Layout().LineStartOf(at), -(Rows() + 1)));
}

void TextView::GotoAnchor(std::string_view name) {
  if (!text_.html) return;
  if (const auto at = FindAnchor(text_.html->anchors, name)) SetTop(Layout().PrevLineStart(*at));
}

// Painting

double TextView::Origin() const {
  return (1 - horizontalScrollBar()->value()) * font_.charWidth;
}

PaintedLine TextView::Painted(const Line& line) const {
  Marks marks{selection_, match_.value_or(Range())};
  if (text_.html) marks.links = text_.html->links;
  return {CharactersOf(line, format_, marks), format_.IsGrid(), font_};
}

void TextView::paintEvent(QPaintEvent* event) {
  View::paintEvent(event);
  QPainter painter(viewport());
  for (int row = 0; row < std::ssize(page_); ++row)
    Painted(page_[row]).Draw(painter, QPointF(Origin(), row * font_.height), Colors());
}

// Commands

void TextView::SelectAll() {
  selection_ = {0, text_.contents->Size()};
  viewport()->update();
}

void TextView::Copy() {
  const Position count = selection_.end - selection_.begin;
  if (count <= 0 || count > kMostCopied) {
    ::Box(this, LoadLangString(count <= 0 ? text::kNothingSelected : text::kNotEnoughMemory), "Zivuri",
          BoxButtons::Ok, BoxIcon::Error);
    return;
  }
  const auto text =
      AwaitOrLeave(this, [source = Shown(), from = selection_.begin, count, format = format_](Progress&) {
        SourceReader reader(source);
        const QString copied = ToQt(CopiedText(reader.Read(from, count), format));
        return std::pair(copied, reader.Error());
      });
  if (text) text->second ? OnReadError(text->second) : QApplication::clipboard()->setText(text->first);
}

void TextView::Print(const std::string& path) {
  PrintText(this, path, {Shown(), format_, look_.font, options_.tabWidth, selection_});
}

// "Next" goes on from the match while that is on the screen, else from the page.
void TextView::Find(const SearchRequest& request, bool next) {
  if (!MakePattern(request, format_).Valid()) {
    if (!request.regex) return QApplication::beep();
    ::Box(this, LoadLangString(text::kRegexError), "Zarvane", BoxButtons::Ok, BoxIcon::Warning);
    return;
  }
  Position from = request.backwards ? PageEnd() - 1 : top_;
  if (next && match_ && match_->begin >= top_ && match_->begin < PageEnd())
    from = match_->begin + (request.backwards ? -1 : 1) * format_.Unit();
  sought_ = request.text;
  searching_.emplace();
  viewport()->setCursor(Qt::BusyCursor);
  search_.Start([source = Shown(), format = format_, request,
                 from](Progress& progress) { return Search(source, format, request, from, progress); },
                [this](const SearchResult& result) { ShowResult(result); });
}

void TextView::EndSearch() {
  search_.Cancel();
  searching_.reset();
  viewport()->setCursor(Qt::IBeamCursor);
  TellPercent();
}

void TextView::AbortSearch() {
  if (Searching()) ShowResult({SearchResult::Stopped});
}

void TextView::ShowResult(const SearchResult& result) {
  EndSearch();
  if (result.end == SearchResult::Found) {
    match_ = result.match;
    if (match_->end > text_.contents->Size()) text_.contents->MeasureAgain();
    SetTop(Layout().Step(Layout().LineStartOf(match_->begin), -std::min(options_.searchGoBack, Rows() - 1)));
    return window()->isMinimized() ? QApplication::beep() : void();
  }
  if (result.end == SearchResult::ReadError) return OnReadError(io::kDenied);
  if (result.end == SearchResult::NotFound) match_.reset();
  viewport()->update();
  QApplication::beep();
  TellAbout(this, result.end == SearchResult::Stopped ? text::kSearchAborted : text::kNotFound, sought_);
}

}  // namespace viewer
