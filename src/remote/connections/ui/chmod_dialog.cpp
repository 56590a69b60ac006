#include "remote/connections/ui/chmod_dialog.h"

#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QRegularExpression>

#include "foundation/ui/controls/controls.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/translate.h"
#include "foundation/work/operation_host.h"

namespace remote {
namespace {

constexpr int kBits = 9, kTexts = 5040, kCaptionTag = 1, kGrayTag = 11, kHelp = 560;

class TChmodForm : public Dialog {
 public:
  explicit TChmodForm(int mode) : Dialog({}, "ChmodForm"), number_(new QLineEdit) {
    SetTag(this, kCaptionTag);
    auto* groups = new QHBoxLayout;
    groups->addWidget(MakeGroup(15, "O", 6));
    groups->addWidget(MakeGroup(16, "G", 3));
    groups->addWidget(MakeGroup(17, "WW", 0));
    number_->setObjectName("ChmodEdit");
    number_->setMaxLength(3);
    number_->setFixedWidth(fontMetrics().averageCharWidth() * 8);
    auto* below = new QHBoxLayout;
    below->addWidget(TaggedLabel(kGrayTag), 1);
    below->addWidget(number_);
    Body()->addLayout(groups);
    Body()->addLayout(below);
    AddOkCancel();
    AddHelpButton(kHelp);
    Translate(this, kTexts);

    for (CheckBox* box : boxes_) box->setTristate(mode == kUnknownMode);
    ShowMode(mode);
    ShowNumber();
    connect(number_, &QLineEdit::textEdited, this, [this](const QString& text) {
      if (text.contains(QRegularExpression("^[0-7]{3}$"))) ShowMode(text.toInt(nullptr, 8));
    });
    number_->selectAll();
    number_->setFocus();
  }

  int BitsThatAre(Qt::CheckState state) const {
    int bits = 0;
    for (int bit = 0; bit < kBits; ++bit) bits |= (boxes_[bit]->checkState() == state) << bit;
    return bits;
  }

 private:
  QGroupBox* MakeGroup(int tag, const QString& prefix, int lowestBit) {
    constexpr struct {
      const char* name;
      int bit, tag;
    } kRights[] = {{"_R", 2, 18}, {"_W", 1, 19}, {"_X", 0, 20}};
    auto* group = Tagged(tag, new QGroupBox);
    auto* column = new QVBoxLayout(group);
    for (const auto& right : kRights) {
      auto* box = boxes_[lowestBit + right.bit] = Named(new CheckBox, prefix + right.name, right.tag);
      connect(box, &QCheckBox::clicked, this, [this] { ShowNumber(); });
      column->addWidget(box);
    }
    return group;
  }

  void ShowMode(int mode) {
    for (int bit = 0; bit < kBits; ++bit)
      boxes_[bit]->setCheckState(mode == kUnknownMode ? Qt::PartiallyChecked
                                 : mode >> bit & 1    ? Qt::Checked
                                                      : Qt::Unchecked);
  }

  void ShowNumber() {
    number_->setText(BitsThatAre(Qt::PartiallyChecked)
                         ? "---"
                         : QString::number(BitsThatAre(Qt::Checked), 8).rightJustified(3, '0'));
  }

  CheckBox* boxes_[kBits];
  QLineEdit* number_;
};

}  // namespace

int RunChmodDialog(QWidget* window, int& mode, int& keep) {
  TChmodForm form(mode);
  if (ShowFormModal(form, window) != kOk) return kCancel;
  mode = form.BitsThatAre(Qt::Checked);
  keep = form.BitsThatAre(Qt::PartiallyChecked);
  return kOk;
}

}  // namespace remote
