// The one control for lists. It draws a ListState and turns keys and mouse into calls; rows are painted by
// their owner and nothing is kept per row, so a million of them cost no more than a hundred.
#pragma once

#include <QAbstractScrollArea>
#include <functional>
#include <string>
#include <vector>

#include "foundation/controls/list_state.h"

class QLineEdit;

struct RowLook {
  bool selected, cursor, focused;  // focused: the list has the keyboard
};

// A frame of one pixel inside the rectangle; drawn lines would miss it at scales like 150 %.
void PaintFrame(QPainter& painter, const QRect& place, const QBrush& brush);

class ListControl : public QAbstractScrollArea {
 public:
  explicit ListControl(QWidget* parent = nullptr, SelectMode mode = SelectMode::Single);
  ~ListControl() override;

  // Shows rows and selection that live elsewhere and outlive the control, as those of a panel.
  void Show(ListState& list, RowSelection& selection);
  ListState& List() { return *list_; }
  RowSelection& Selection() { return *selection_; }
  int Cursor() const { return list_->Cursor(); }
  int ChosenRow() const;  // the row under the cursor when it is selected, else -1

  // For lists with a selection of their own: keep it in step with the rows.
  void SetCount(int rows);  // new content, nothing selected
  void InsertRows(int at, int rows);
  void RemoveRows(int at, int rows);

  std::function<void(QPainter& painter, int row, const QRect& place, RowLook look)> PaintRow;
  void PaintRowBackground(QPainter& painter, const QRect& place, RowLook look) const;  // in system colours

  // Asked first; true: all is done.
  std::function<bool(QKeyEvent& event)> OnKey;
  std::function<bool(QMouseEvent& event)> OnPress;  // also for the second press of a double click
  std::function<void(QMouseEvent&event)> OnMove, OnRelease;
  std::function<void(const QString& text)> OnText;  // what was typed
  std::function<QLineEdit*()> ComposingLine;        // shows what an input method has not completed yet
  std::function<void(int row)> OnDoubleClick;
  std::function<void()> OnChange;  // the user moved the cursor
  std::function<void()> OnScroll;  // top row or offset changed, whoever did it
  std::function<void()> OnUpdate;  // anything that can be seen of the list changed
  std::function<void(bool on)> OnFocus;

  void SetGuide(int x);  // a vertical line over the rows while a column is being resized; -1: none

 protected:
  bool event(QEvent* event) override;
  void changeEvent(QEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void scrollContentsBy(int dx, int dy) override;
  void keyPressEvent(QKeyEvent* event) override;
  void inputMethodEvent(QInputMethodEvent* event) override;
  QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void focusInEvent(QFocusEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;
  void Visit(int row, RowVisit visit);  // as the user does

 private:
  struct Shown {
    int top, offset, cursor, count, width, height, rowHeight, columnWidth;
    bool SameShape(const Shown& other) const;
  };
  Shown StateNow() const;
  void FitWindow();
  void SetBars();
  void Update(int first, int last);
  void UpdateRows(int first, int last);
  bool MovePixels(const Shown& before);
  void ByUser(const std::function<void()>& act);
  QLineEdit* VisibleComposingLine() const;
  bool MoveBy(QKeyEvent& event);

  ListState own_;
  RowBits bits_;
  CursorSelection underCursor_{own_};
  ListState* list_ = &own_;
  RowSelection* selection_;
  SelectMode mode_;
  Shown shown_{};
  int wheel_ = 0, guide_ = -1, fontHeight_;
  bool settingBars_ = false;
};

// A list of plain texts for dialogs. A typed letter goes to the next text that begins with it.
class TextListControl : public ListControl {
 public:
  explicit TextListControl(QWidget* parent = nullptr, SelectMode mode = SelectMode::Single);
  void SetTexts(std::vector<std::string> texts);
  const std::vector<std::string>& Texts() const { return texts_; }
  void Choose(int row);  // selects it and moves the cursor there

 protected:
  void changeEvent(QEvent* event) override;

 private:
  void Measure();
  void GoToLetter(const QString& typed);

  std::vector<std::string> texts_;
};
