#include "foundation/ui/controls/speed_limit_row.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>

#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "platform/ascii.h"

namespace {

constexpr char kSection[] = "General", kKey[] = "SpeedLimit";

// Kilobytes as typed, in bytes; 0 for what is no sensible number.
std::int64_t LimitOf(const std::string& text) {
  constexpr double kMost = 1e12;
  const double kilobytes = SafeStrToFloat(text);
  return kilobytes > 0 && kilobytes < kMost ? static_cast<std::int64_t>(kilobytes * 1024) : 0;
}

}  // namespace

SpeedLimitRow::SpeedLimitRow(std::shared_ptr<Progress> progress) {
  auto* box = Named(new QCheckBox(ToQt(LoadLangStringQuiet(text::kSpeedLimit))), "SpeedLimitBox");
  auto* number = Named(new QLineEdit(ToQt(MainSettings().Get(kSection, kKey, "5.0"))), "SpeedLimit");
  number->setFixedWidth(fontMetrics().averageCharWidth() * 9);
  auto* row = new QHBoxLayout(this);
  row->setContentsMargins(0, 0, 0, 0);
  row->addStretch();
  row->addWidget(box);
  row->addWidget(number);
  row->addWidget(MakeLabel(std::string(Trimmed(FormatText(text::kKbytesPerSecond, std::string())))));
  const auto apply = [=] {
    const std::string text = FromQt(number->text());
    const std::int64_t limit = box->isChecked() ? LimitOf(text) : 0;
    progress->SetSpeedLimit(limit);
    if (limit > 0) (void)MainSettings().Set(kSection, kKey, text);  // the limit holds without it
  };
  connect(box, &QCheckBox::toggled, this, apply);
  connect(number, &QLineEdit::textChanged, this, apply);
}
