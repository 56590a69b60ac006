#include "mainwin/ui/bars/bottom_rows.h"

#include <QApplication>
#include <QPainter>
#include <QTimer>

#include "commands/commands.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/keys.h"
#include "foundation/ui/qt_rect.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/shades.h"

namespace {

constexpr int kFirstText = text::kF3View, kCommandLineRows = 5;
constexpr struct {
  const char* name;
  int command;
} kKeys[kKeyButtons] = {{"idbList", cm_View},   {"idbEdit", cm_Edit},          {"idbCopy", cm_Copy},
                        {"idbRenmov", cm_Move}, {"idbMkdir", cm_NewDirectory}, {"idbDelete", cm_Delete},
                        {"idbExit", cm_Exit}};

}  // namespace

BottomRows::BottomRows() : CurDir(new PaintPanel(this)), CmdLine(new ComboBox(this)) {
  setObjectName("BottomPanel");
  setLayoutDirection(Qt::LeftToRight);  // as commands and paths run
  OnPaint = [this](QPainter& painter, const QRect&) {
    if (lines_) PaintLines(painter);
    return true;
  };
  CurDir->setObjectName("CurDir");
  CurDir->SetAlignment(Qt::AlignRight);
  CmdLine->setObjectName("CmdLine");
  CmdLine->setEditable(true);
  CmdLine->setInsertPolicy(QComboBox::NoInsert);
  CmdLine->setMaxVisibleItems(kCommandLineRows);
  CmdLine->installEventFilter(this);
  connect(CmdLine, &QComboBox::editTextChanged, this, [this] {
    if (OnTyping) OnTyping();
  });
  for (int i = 0; i < kKeyButtons; ++i) {
    keys_[i] = new FlatButton(this);
    keys_[i]->setObjectName(kKeys[i].name);
    connect(keys_[i], &QToolButton::clicked, this, [command = kKeys[i].command] {
      ExecuteCommand({.number = command, .modifiers = HeldKeys(QApplication::keyboardModifiers())});
    });
  }
  SetCaptions();
}

// The name of the key stays when there is no room for the rest.
void BottomRows::SetCaptions() {
  constexpr int kMargins = 6;
  for (int i = 0; i < kKeyButtons; ++i)
    keys_[i]->setText(keys_[i]->fontMetrics().elidedText(ToQt(LoadLangString(kFirstText + i)), Qt::ElideRight,
                                                         keys_[i]->width() - kMargins));
}

void BottomRows::Show(const LayoutSwitches& layout) {
  lines_ = layout.interfaceFlat && layout.keyButtons;
  for (FlatButton* key : keys_) {
    key->SetFlat(layout.interfaceFlat);
    key->setVisible(layout.keyButtons);
  }
}

void BottomRows::Place(const Frame& frame, bool commandLine) {
  setGeometry(ToQt(frame.bottom));
  CurDir->setGeometry(ToQt(frame.curDir));
  CmdLine->setGeometry(ToQt(frame.commandLine));
  CurDir->setVisible(commandLine);
  CmdLine->setVisible(commandLine);
  for (int i = 0; i < kKeyButtons; ++i) keys_[i]->setGeometry(ToQt(frame.keys[i]));
  SetCaptions();
}

void BottomRows::PaintLines(QPainter& painter) const {
  constexpr int kShorter = 4;
  const QColor line = Faint(palette().windowText().color(), 45);
  for (int i = 1; i < kKeyButtons; ++i) {
    const QRect key = keys_[i]->geometry();
    painter.fillRect(QRect(key.left() - 1, key.top() + kShorter, 1, key.height() - 2 * kShorter), line);
  }
}

bool BottomRows::eventFilter(QObject*, QEvent* event) {
  // After the event: hiding the row in the middle of a change of focus would confuse the toolkit.
  if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut)
    QTimer::singleShot(0, this, [this] {
      if (OnTyping) OnTyping();
    });
  return false;
}
