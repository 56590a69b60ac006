// The path above each list: a click gives its panel the keyboard, a second slow one edits the path in place,
// a double click opens the hotlist, the right button held down the history. The status lines take clicks,
// too.
#pragma once

#include <QObject>

#include "foundation/ui/controls/controls.h"
#include "panels/model/side.h"

class QMouseEvent;
class TZARVANE;

class PathBars : public QObject {
 public:
  explicit PathBars(TZARVANE& window);
  void ShowButtons(bool on);  // for hotlist and history, at the end of each path
  void SetCaptions();         // after a change of the language
  void EditPath(Side side);

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  struct Bar {
    InEdit* editor = nullptr;
    FlatButton *hotlist = nullptr, *history = nullptr;
  };
  void Make(Side side);
  void Click(Side side, bool onPath);
  void ShowHistory(Side side, int where);
  bool LeaveEditor(Side side, LeaveReason reason, const std::string& text);

  TZARVANE& window_;
  Bar bars_[2];
  Side side_ = kLeft;  // of the timers that run
  bool pressed_ = false;
  std::int64_t activated_ = 0;
};
