#include "tools/sync/ui/sync_fields.h"

#include <QGridLayout>
#include <QGroupBox>
#include <QPainter>

#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/qt_text.h"
#include "panels/model/panel_state.h"
#include "tools/job/ui/form_parts.h"
#include "tools/sync/ui/sync_options.h"
#include "tools/sync/ui/sync_symbol.h"

namespace tools {

namespace {

constexpr char kSection[] = "Configuration", kMasks[] = "Selection", kTimeZones[] = "TimeZone";
enum Option { kSubfolders, kByContent, kIgnoreDates, kAsymmetric };

int BitsOf(const std::vector<QAbstractButton*>& buttons) {
  int bits = 0;
  for (std::size_t i = 0; i < buttons.size(); ++i) bits |= buttons[i]->isChecked() << i;
  return bits;
}

void SetBits(const std::vector<QAbstractButton*>& buttons, int bits) {
  for (std::size_t i = 0; i < buttons.size(); ++i) buttons[i]->setChecked(bits >> i & 1);
}

QIcon IconOf(SyncSymbol symbol, const QPalette& palette) {
  constexpr int kSize = 48;
  QPixmap picture(kSize, kSize);
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  PaintSyncSymbol(
      painter, symbol, picture.rect(),
      SyncColorsOn(palette.color(QPalette::Button).lightness() < 128, palette.color(QPalette::ButtonText)));
  painter.end();
  return picture;
}

}  // namespace

SyncFields::SyncFields(const std::array<std::string, 2>& paths, std::string server, QWidget* compare,
                       QWidget* synchronize, QWidget* close)
    : server_(std::move(server)) {
  std::array<QWidget*, 2> browse;
  for (const Side side : kSides) {
    paths_[side] = MakeControl<QLineEdit>(side == kLeft ? "LeftEdit" : "RightEdit");
    browse[side] = MakeBrowseButton(side == kLeft ? "leftButton" : "rightButton", paths_[side]);
    SetLineText(*paths_[side], paths[side]);
  }
  masks_ = MakeControl<ComboBox>("WildCards");
  MakeEditable(*masks_);
  masks_->setMinimumContentsLength(12);
  masks_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
  history_.Load(kMasks, MainSettings());
  FillMasks("*.*");

  options_ = {MakeControl<QCheckBox>("SubdirBox", 4), MakeControl<QCheckBox>("contentbox", 5),
              MakeControl<QCheckBox>("IgnoreDates", 6), MakeControl<QCheckBox>("AsymmetricBox", 30)};
  SetBits(options_, MainSettings().GetInt(kSection, "SyncFlags", 0));
  options_[kAsymmetric]->setChecked(false);  // it deletes, so the user ticks it each time
  if (!server_.empty()) options_[kByContent]->setChecked(false);
  options_[kByContent]->setEnabled(server_.empty());
  onlySelected_ = MakeControl<QCheckBox>("OnlySelectedBox", 27);
  QLabel* inMainWindow = TaggedLabel(28 /* in main window */);
  connect(onlySelected_, &QCheckBox::toggled, this, [=, this](bool on) {
    for (const Side side : kSides) {
      if (on) SetLineText(*paths_[side], paths[side]);
      EnableAll({paths_[side], browse[side]}, !on);
    }
  });
  onlySelected_->setChecked(Panel(kLeft).SelectedCount() + Panel(kRight).SelectedCount() > 0);
  EnableAll({onlySelected_, inMainWindow}, onlySelected_->isChecked());
  for (QAbstractButton* box : options_) connect(box, &QCheckBox::clicked, this, [this] { OnOption(); });
  connect(onlySelected_, &QCheckBox::clicked, this, [this] { OnOption(); });
  for (QLineEdit* line : {paths_[kLeft], paths_[kRight], masks_->lineEdit()})
    connect(line, &QLineEdit::textChanged, this, [this] { OnOption(); });

  auto* column = new QVBoxLayout(this);
  column->setContentsMargins({});
  auto* sides = new QWidget;  // over the columns of the list, in every language
  sides->setLayoutDirection(Qt::LeftToRight);
  sides->setLayout(RowOf({paths_[kLeft], browse[kLeft], masks_, paths_[kRight], browse[kRight]}));
  sides->layout()->setContentsMargins({});
  column->addWidget(sides);
  auto* row = new WrappingRow;
  column->addLayout(row);
  auto* grid = new QGridLayout;
  grid->setRowMinimumHeight(1, close->sizeHint().height());  // level with it
  grid->addWidget(compare, 0, 0);
  for (int i = 0; i < std::ssize(options_); ++i) grid->addWidget(options_[i], i % 2, 1 + i / 2);
  grid->addWidget(onlySelected_, 0, 3);
  grid->addWidget(inMainWindow, 1, 3);
  row->addLayout(grid);
  row->addWidget(MakeShowGroup());
  row->addWidget(MakeTimeGroup());
  row->addStretch(1);
  auto* buttons = new QVBoxLayout;
  buttons->addWidget(synchronize);
  buttons->addWidget(close);
  row->addLayout(buttons);
}

QWidget* SyncFields::MakeShowGroup() {
  constexpr struct {
    const char* name;
    SyncSymbol symbol;
    int tag, hint;
  } kButtons[] = {{"LRShown", SyncSymbol::ToRight, 0, text::kFilesToCopyRight},
                  {"EQShown", SyncSymbol::Equal, 0, text::kEqualFiles},
                  {"NOTEQSHOWN", SyncSymbol::Unequal, 0, text::kUnequalFiles},
                  {"RLShown", SyncSymbol::ToLeft, 0, text::kFilesToCopyLeft},
                  {"DupShown", SyncSymbol::None, 8, text::kFilesOnBothSides},
                  {"SingShown", SyncSymbol::None, 9, text::kFilesOnOneSide}};
  auto* group = MakeControl<QGroupBox>("Show", 7);
  group->setLayoutDirection(Qt::LeftToRight);  // its arrows point to the sides
  auto* row = new QHBoxLayout(group);
  row->setSpacing(2);
  row->setContentsMargins(4, 4, 4, 4);
  for (const auto& each : kButtons) {
    auto* button = MakeControl<QToolButton>(each.name, each.tag);
    if (each.tag == 0) button->setIcon(IconOf(each.symbol, palette()));
    button->setCheckable(true);
    button->setToolTip(ToQt(LoadLangString(each.hint)));
    connect(button, &QToolButton::clicked, this, [this] { OnShown(); });
    row->addWidget(shown_.emplace_back(button));
  }
  SetBits(shown_, MainSettings().GetInt(kSection, "SyncButtons", -1));
  return group;
}

QWidget* SyncFields::MakeTimeGroup() {
  auto* group = MakeControl<QGroupBox>("TimezoneGrp", 23);
  hours_ = MakeControl<QLineEdit>("DeltaT");
  hours_->setText(
      ToQt(HoursText(server_.empty() ? 0 : SafeStrToFloat(FtpSettings().Get(kTimeZones, server_)))));
  connect(hours_, &QLineEdit::textChanged, this, [this] { OnOption(); });
  hours_->setMaximumWidth(6 * fontMetrics().averageCharWidth());
  group->setToolTip(ToQt(LoadLangString(text::kTimeZoneDifference)));
  group->setLayout(
      RowOf({TaggedLabel(24 /* offset */), TaggedLabel(25 /* dT= */), hours_, TaggedLabel(26 /* h */)}));
  group->layout()->setContentsMargins(4, 4, 4, 4);
  if (server_.empty()) group->hide();
  return group;
}

void SyncFields::FillMasks(const std::string& text) {
  masks_->clear();
  for (const std::string& entry : history_.Entries()) AddLineItem(*masks_, entry);
  SetLineText(*masks_, text);
}

SyncRequest SyncFields::TakeRequest() {
  SyncRequest request{.masks = LineText(*masks_),
                      .subfolders = options_[kSubfolders]->isChecked(),
                      .rules = {.ignoreDates = options_[kIgnoreDates]->isChecked(),
                                .asymmetric = options_[kAsymmetric]->isChecked(),
                                .byContent = options_[kByContent]->isChecked()},
                      .hourOffset = SafeStrToFloat(FromQt(hours_->text()))};
  for (const Side side : kSides) {
    request.paths[side] = LineText(*paths_[side]);
    for (int row = 0; onlySelected_->isChecked() && row < Panel(side).List().Count(); ++row)
      if (Panel(side).Has(row)) request.rules.selected.emplace(Panel(side).List()[row].LastPart());
  }
  if (!request.masks.empty() && request.masks != "*.*") {
    history_.Add(request.masks);
    (void)history_.Save(kMasks, MainSettings());
    FillMasks(request.masks);
  }
  TakeHourOffset(request.hourOffset);
  return request;
}

void SyncFields::TakeHourOffset(double hours) {
  if (server_.empty()) return;
  if (SafeStrToFloat(FromQt(hours_->text())) != hours) {
    const QSignalBlocker isNoNewOption(hours_);
    hours_->setText(ToQt(HoursText(hours)));
  }
  (void)FtpSettings().Set(kTimeZones, server_, hours ? HoursText(hours) : "");
}

int SyncFields::Shown() const {
  return BitsOf(shown_);
}

void SyncFields::Save() const {
  (void)MainSettings().Set(kSection, "SyncFlags", std::to_string(BitsOf(options_)));
  (void)MainSettings().Set(kSection, "SyncButtons", std::to_string(Shown()));
}

}  // namespace tools
