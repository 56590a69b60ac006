#include "foundation/ui/line_text.h"

#include <QComboBox>
#include <QLineEdit>

#include "foundation/controls/line_spelling.h"
#include "foundation/ui/qt_text.h"

namespace {

constexpr char kKeeperName[] = "SpellingKeeper";

// A child of the line that follows its changes.
class SpellingKeeper : public QObject {
 public:
  explicit SpellingKeeper(QLineEdit& line) : QObject(&line) {
    setObjectName(kKeeperName);
    connect(&line, &QLineEdit::textChanged, this, [this, &line](const QString& text) {
      spelling.Edited(FromQt(text));
      const QString shown = ToQt(spelling.Shown());
      if (shown == text) return;
      const qsizetype behindCursor = text.size() - line.cursorPosition();
      line.setText(shown);
      line.setCursorPosition(static_cast<int>(shown.size() - behindCursor));
    });
    if (auto* box = qobject_cast<QComboBox*>(line.parent())) {
      const auto take = [this, box](int index) {
        const QVariant item = box->itemData(index);
        if (item.isValid() && box->itemText(index) == box->currentText())
          spelling = LineSpelling(FromQt(item.toString()));
      };
      connect(box, &QComboBox::currentIndexChanged, this, take);
    }
  }
  LineSpelling spelling;
};

SpellingKeeper* FindKeeper(const QLineEdit& line) {
  return static_cast<SpellingKeeper*>(line.findChild<QObject*>(kKeeperName, Qt::FindDirectChildrenOnly));
}

SpellingKeeper& KeeperOf(QLineEdit& line) {
  SpellingKeeper* keeper = FindKeeper(line);
  return keeper ? *keeper : *new SpellingKeeper(line);
}

}  // namespace

void SetLineText(QLineEdit& line, std::string_view text) {
  LineSpelling& spelling = KeeperOf(line).spelling;
  spelling = LineSpelling(text);
  line.setText(ToQt(spelling.Shown()));
}

std::string LineText(const QLineEdit& line) {
  const SpellingKeeper* keeper = FindKeeper(line);
  if (!keeper) return FromQt(line.text());
  LineSpelling spelling = keeper->spelling;
  spelling.Edited(FromQt(line.text()));  // the line's signals may be blocked, or on their way
  return spelling.Spelled();
}

void SetLineText(QComboBox& box, std::string_view text) {
  SetLineText(*box.lineEdit(), text);
}

std::string LineText(const QComboBox& box) {
  return LineText(*box.lineEdit());
}

void AddLineItem(QComboBox& box, std::string_view text) {
  KeeperOf(*box.lineEdit());
  box.addItem(ToQt(LineSpelling(text).Shown()), ToQt(text));
}

std::string LineItem(const QComboBox& box, int index) {
  const QVariant item = box.itemData(index);
  return FromQt(item.isValid() ? item.toString() : box.itemText(index));
}
