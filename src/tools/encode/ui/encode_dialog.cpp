#include "tools/encode/ui/encode_dialog.h"

#include <QButtonGroup>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>
#include <utility>

#include "foundation/ui/named_controls.h"
#include "foundation/ui/translate.h"

namespace tools {

namespace {

constexpr int kEncodeForm = 6040, kEncodeHelp = 530;

std::optional<qint64> NumberIn(const QLineEdit& line) {
  bool isNumber = false;
  const qint64 number = line.text().toLongLong(&isNumber);
  return isNumber ? std::optional(std::clamp<qint64>(number, 0, 1ll << 50)) : std::nullopt;
}

class EncodeDialog : public FolderDialog {
 public:
  EncodeDialog(const FolderQuestion& question, const EncodeRequest& request)
      : FolderDialog(question, "CodeBox", kEncodeHelp) {
    auto* row = new QHBoxLayout;
    row->addWidget(MakeEncodings());
    row->addLayout(MakeSizes(), 1);
    Body()->addLayout(row);
    QWidget* before = line_;
    for (QWidget* next : std::initializer_list<QWidget*>{encodings_.button(0), encodings_.button(1),
                                                         encodings_.button(2), lines_, bytes_})
      setTabOrder(std::exchange(before, next), next);
    Translate(this, kEncodeForm);
    encodings_.button(static_cast<int>(request.encoding))->setChecked(true);
    if (request.linesPerFile > 0 && request.linesPerFile != kNoLineLimit)
      lines_->setText(QString::number(request.linesPerFile));
    ShowBytes();
    connect(&encodings_, &QButtonGroup::idToggled, this, [this] { ShowBytes(); });
    connect(lines_, &QLineEdit::textEdited, this, [this] { ShowBytes(); });
    connect(bytes_, &QLineEdit::textEdited, this, [this] { ShowLines(); });
  }

  Encoding Chosen() const { return static_cast<Encoding>(encodings_.checkedId()); }
  int Lines() const {
    return static_cast<int>(std::min<qint64>(NumberIn(*lines_).value_or(kNoLineLimit), kNoLineLimit));
  }

 private:
  QWidget* MakeEncodings() {
    auto* group = MakeControl<QGroupBox>("EncodeAs", 1);
    auto* column = new QVBoxLayout(group);
    for (const Encoding encoding : {Encoding::Mime, Encoding::Uue, Encoding::Xxe}) {
      auto* button = new QRadioButton;  // the texts follow the title's
      encodings_.addButton(button, static_cast<int>(encoding));
      column->addWidget(button);
    }
    return group;
  }

  QLayout* MakeSizes() {
    auto* form = new QFormLayout;
    form->setFormAlignment(Qt::AlignBottom);
    form->addRow(TaggedLabel(2, lines_), lines_);
    form->addRow(TaggedLabel(3, bytes_), bytes_);
    form->addRow(TaggedLabel(4 /* header size is not counted */));
    return form;
  }

  void ShowBytes() {
    const auto lines = NumberIn(*lines_);
    bytes_->setText(lines ? QString::number(*lines * EncodedLineLength(Chosen())) : QString());
  }

  void ShowLines() {
    const auto bytes = NumberIn(*bytes_);
    lines_->setText(bytes ? QString::number(*bytes / EncodedLineLength(Chosen())) : QString());
  }

  QButtonGroup encodings_;
  QLineEdit* const lines_ = MakeControl<QLineEdit>("LinesPerFile");
  QLineEdit* const bytes_ = MakeControl<QLineEdit>("BytesPerFile");
};

}  // namespace

bool ShowEncodeBox(QWidget* window, const FolderQuestion& question, EncodeRequest& request) {
  EncodeDialog dialog(question, request);
  if (ShowFormModal(dialog, window) != kOk) return false;
  request.folder = TypedTarget(dialog.Folder());
  request.encoding = dialog.Chosen();
  request.linesPerFile = dialog.Lines();
  return true;
}

}  // namespace tools
