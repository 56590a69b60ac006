// Shows contents as lines of text, bytes or hex digits. It keeps the lines of the page, so that painting and
// the mouse never read the disk.
#pragma once

#include <QTimer>
#include <optional>
#include <vector>

#include "foundation/ui/background_job.h"
#include "viewer/loading.h"
#include "viewer/search.h"
#include "viewer/ui/painted_line.h"
#include "viewer/views/ui/view.h"

class ListTip;

namespace viewer {

class TextView : public View {
 public:
  TextView(QWidget* pane, LoadedText text, ViewMode mode, const Options& options);

  std::function<void(const std::string& target)> OnLink;
  std::function<void(IoError error)> OnReadError;

  const Source& Shown() const { return text_.contents->From(); }
  Position Top() const { return top_; }
  Range Selection() const { return selection_; }
  std::optional<Range> Match() const { return match_; }
  void SetMode(ViewMode mode);  // among those that show the file's own bytes
  void ShowFrom(Position at);   // the line that holds it comes to the top
  void GotoAnchor(std::string_view name);

  void Release() override;
  bool Can(Action action) const override;
  void Use(const Look& look) override;
  void Scroll(Action step) override;
  void GoToPercent(int percent) override;
  bool HasSelection() const override { return !selection_.Empty(); }
  void SelectAll() override;
  void Copy() override;
  void AddToMenu(QMenu& menu, const QPoint& global) override;
  void Print(const std::string& path) override;
  void Find(const SearchRequest& request, bool next) override;
  bool Searching() const override { return searching_.has_value(); }
  void AbortSearch() override;

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  bool viewportEvent(QEvent* event) override;

 private:
  // text_view.cpp
  LineLayout Layout() const { return {*text_.contents, format_}; }
  int Rows() const;  // whole ones
  Position MaxTopPos();
  Position PageEnd() const { return page_.empty() ? top_ : page_.back().next; }
  void SetTop(Position top);
  void ScrollLines(int lines);
  void BarMoved(int action);
  void SetBars();
  void TellPercent();
  double Origin() const;
  PaintedLine Painted(const Line& line) const;
  void EndSearch();
  void ShowResult(const SearchResult& result);

  // text_view_mouse.cpp
  Position PosFromPoint(const QPoint& point) const;
  std::optional<Position> CharacterAt(const QPoint& point) const;
  std::string LinkAt(const QPoint& point) const;  // its target; "" where there is none
  std::string TargetOf(const Link& link) const;
  void Drag();

  const LoadedText text_;
  const Options options_;
  ViewMode mode_;
  Look look_;
  TextFormat format_;
  LineFont font_;

  Position top_ = 0;
  std::vector<Line> page_;
  struct End {  // MaxTopPos() for this size of the contents and so many rows
    Position size, maxTop;
    int rows;
  };
  std::optional<End> end_;
  int widest_ = 0;  // columns of the lines shown so far: tabs make them wider than the line width
  int wheel_ = 0;   // the part of a line that the wheel has turned so far

  Range selection_;
  std::optional<Position> dragAnchor_;
  QPoint dragPoint_;
  QTimer dragTimer_{this};
  ListTip* tip_ = nullptr;

  std::optional<Range> match_;
  std::string sought_;  // for the messages of the search
  std::optional<RunningSearch> searching_;
  BackgroundJob search_{this};
  Position sizeForThumb_ = 0;
};

}  // namespace viewer
