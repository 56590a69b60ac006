#include "foundation/ui/dialogs/font_dialog.h"

#include <QCheckBox>
#include <QFontComboBox>
#include <QFontInfo>
#include <QGridLayout>
#include <QLabel>
#include <QSpinBox>

#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/work/operation_host.h"

namespace {

constexpr int kTitle = text::kFontTitle, kFamily = text::kFontLabel, kSize = text::kSizeColumn,
              kBold = text::kBold, kItalic = text::kItalic;
constexpr int kSmallest = 5, kLargest = 48;  // points

class FontDialog : public Dialog {
 public:
  FontDialog(const QFont& font, const FontOffer& offer)
      : Dialog(LoadLangString(kTitle), "FontDialog"), font_(font) {
    family_->setEditable(false);
    if (offer.fixedWidthOnly) family_->setFontFilters(QFontComboBox::MonospacedFonts);
    family_->setCurrentFont(font);  // an alias such as "Monospace" shows the family that it stands for
    size_->setRange(kSmallest, kLargest);
    size_->setValue(qRound(QFontInfo(font).pointSizeF()));
    bold_->setChecked(font.bold());
    italic_->setChecked(font.italic());
    italic_->setVisible(offer.italic);
    shown_ = {family_->currentText(), size_->value()};

    auto* grid = new QGridLayout;
    grid->addWidget(MakeLabel(LoadLangString(kFamily), family_), 0, 0);
    grid->addWidget(family_, 0, 1, 1, 3);
    grid->addWidget(MakeLabel(LoadLangString(kSize), size_), 1, 0);
    grid->addWidget(size_, 1, 1);
    grid->addWidget(bold_, 1, 2);
    grid->addWidget(italic_, 1, 3);
    Body()->addLayout(grid);
    Body()->addWidget(example_);
    example_->setFixedHeight(3 * fontMetrics().height());
    example_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    AddOkCancel();

    const auto show = [this] { example_->setFont(Chosen()); };
    connect(family_, &QComboBox::currentTextChanged, this, show);
    connect(size_, &QSpinBox::valueChanged, this, show);
    for (QCheckBox* box : {bold_, italic_}) connect(box, &QCheckBox::toggled, this, show);
    show();
  }

  QFont Chosen() const {
    QFont font = font_;
    if (family_->currentText() != shown_.family) font.setFamilies({family_->currentFont().family()});
    if (size_->value() != shown_.size) font.setPointSize(size_->value());
    if (bold_->isChecked() != font_.bold()) font.setBold(bold_->isChecked());
    if (italic_->isChecked() != font_.italic()) font.setItalic(italic_->isChecked());
    return font;
  }

 private:
  const QFont font_;
  struct {
    QString family;
    int size = 0;
  } shown_;  // at first
  QFontComboBox* const family_ = MakeControl<QFontComboBox>("FontFamily");
  QSpinBox* const size_ = MakeControl<QSpinBox>("FontSize");
  QCheckBox* const bold_ = Named(new QCheckBox(ToQt(LoadLangString(kBold))), "FontBold");
  QCheckBox* const italic_ = Named(new QCheckBox(ToQt(LoadLangString(kItalic))), "FontItalic");
  QLabel* const example_ = MakeLabel("AaBbCc 0123456789 äöüéàç");
};

}  // namespace

std::optional<QFont> AskForFont(QWidget* owner, const QFont& font, const FontOffer& offer) {
  FontDialog dialog(font, offer);
  return ShowFormModal(dialog, owner) == kOk ? std::optional(dialog.Chosen()) : std::nullopt;
}
