// What shows one file inside the viewer's pane. This base shows nothing. Keys are the pane's: a view gets
// what they mean. A view may be replaced while one of its boxes is open, so it touches nothing after one.
#pragma once

#include <QAbstractScrollArea>
#include <QPointer>
#include <functional>
#include <string>

#include "viewer/keys.h"
#include "viewer/search_state.h"
#include "viewer/text_format.h"

class QMenu;

namespace viewer {

// The switches of the menu that change how a view shows its file.
struct Look {
  FontKind font = FontKind::Ansi;
  bool wrap = true, fit = false;
};

class View : public QAbstractScrollArea {
 public:
  explicit View(QWidget* pane);

  // How far the text has been read, or how much of its own size a picture has. -1: there is no such figure.
  std::function<void(int percent)> OnPercent = [](int) {};
  std::function<void()> OnEnded = [] {};  // the file was played to its end
  virtual void Release();                 // it is no longer shown, and is deleted soon

  virtual bool Can(Action /*action*/) const { return false; }  // asked for what not every view can do
  virtual std::string Name() const { return {}; }              // of a plug-in
  virtual void Use(const Look& /*look*/) {}
  virtual void Scroll(Action step) { ScrollArea(*this, step); }
  virtual void GoToPercent(int /*percent*/) {}

  virtual bool HasSelection() const { return false; }
  virtual void SelectAll() {}
  virtual void Copy() {}
  virtual void AddToMenu(QMenu& /*menu*/, const QPoint& /*global*/) {}
  virtual void Print(const std::string& /*path*/) {}

  virtual void Find(const SearchRequest& /*request*/, bool /*next*/) {}
  virtual bool Searching() const { return false; }
  virtual void AbortSearch() {}

 protected:
  void TellEnded();
  static void ScrollArea(QAbstractScrollArea& area, Action step);
  // For views that consist of another widget. A foreign one leaves the viewer's own keys to the pane.
  void FillWith(QWidget* inner, bool foreign);

  void keyPressEvent(QKeyEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  QPointer<QWidget> inner_;
};

}  // namespace viewer
