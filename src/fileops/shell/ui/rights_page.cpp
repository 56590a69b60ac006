#include "fileops/shell/ui/rights_page.h"

#include <QFormLayout>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <algorithm>
#include <span>
#include <utility>

#include "fileops/job/ui/command_steps.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_text.h"

namespace shell {
namespace {

constexpr std::uint32_t kReadBit = 4, kWriteBit = 2, kExecuteBit = 1, kSetUserBit = 04000,
                        kSetGroupBit = 02000, kStickyBit = 01000;

std::uint32_t BitsOf(const Rights& rights, const std::optional<Account>& account) {
  if (!account) return rights.mode;
  const auto entry = rights.named.find(*account);
  return entry == rights.named.end() ? 0 : entry->second;
}

QPushButton* MakeButton(int text) {
  auto* button = new QPushButton(ToQt(LoadLangString(text)));
  button->setAutoDefault(false);
  return button;
}

}  // namespace

RightsPage::RightsPage(std::vector<Rights> entries)
    : entries_(std::move(entries)),
      owner_(MakeAccountLine(&Rights::owner, false)),
      group_(MakeAccountLine(&Rights::group, true)),
      grid_(new QGridLayout),
      lastCell_(group_) {
  auto* page = new QVBoxLayout(this);
  auto* accounts = new QFormLayout;
  accounts->addRow(MakeLabel(LoadLangString(text::kOwnerLabel), owner_), owner_);
  accounts->addRow(MakeLabel(LoadLangString(text::kGroupLabel), group_), group_);
  page->addLayout(accounts);
  page->addLayout(grid_);
  AddRow(LoadLangString(text::kOwnerRow), 6);
  AddRow(LoadLangString(text::kGroupRow), 3);
  AddRow(LoadLangString(text::kOthersRow), 0);
  for (const Rights& entry : entries_)
    for (const auto& named : entry.named) AddNamedRow(named.first);

  auto *adding = new QHBoxLayout, *special = new QHBoxLayout;
  for (const bool group : {false, true}) {
    QPushButton* add = MakeButton(group ? text::kAddGroup : text::kAddUser);
    connect(add, &QPushButton::clicked, this, [this, group] { AskForAccount(group); });
    adding->addWidget(add);
  }
  special->addWidget(MakeBit(text::kSetUserId, kSetUserBit));
  special->addWidget(MakeBit(text::kSetGroupId, kSetGroupBit));
  if (std::ranges::all_of(entries_, &Rights::folder))
    special->addWidget(MakeBit(text::kOnlyOwnersDelete, kStickyBit));
  for (QHBoxLayout* row : {adding, special}) {
    row->addStretch();
    page->addLayout(row);
  }
  page->addStretch();
}

void RightsPage::FocusOwner() {
  owner_->setFocus();
  owner_->selectAll();
}

QLineEdit* RightsPage::MakeAccountLine(std::uint32_t Rights::*member, bool group) {
  const std::uint32_t id = entries_[0].*member;
  const bool same = std::ranges::all_of(entries_, [&](const Rights& each) { return each.*member == id; });
  auto* line = new QLineEdit(same ? ToQt(NameOfAccount({group, id})) : QString());
  line->setProperty("Before", line->text());
  if (!same) line->setPlaceholderText(ToQt(LoadLangString(text::kMixed)));
  connect(line, &QLineEdit::textChanged, this, [this] { touched_ = true; });
  return line;
}

QCheckBox* RightsPage::MakeBit(int text, std::uint32_t value, std::optional<Account> account) {
  const std::size_t having =
      std::ranges::count_if(entries_, [&](const Rights& each) { return BitsOf(each, account) & value; });
  const Qt::CheckState state = having == 0                 ? Qt::Unchecked
                               : having == entries_.size() ? Qt::Checked
                                                           : Qt::PartiallyChecked;
  auto* box = new CheckBox(ToQt(LoadLangString(text)));
  box->setTristate(state == Qt::PartiallyChecked);
  box->setCheckState(state);
  connect(box, &QCheckBox::clicked, this, [this] { touched_ = true; });
  bits_.push_back({box, state, value, account});
  return box;
}

std::vector<QWidget*> RightsPage::AddRow(const std::string& label, int shift,
                                         std::optional<Account> account) {
  std::vector<QWidget*> cells{MakeLabel(label), MakeBit(text::kRightToRead, kReadBit << shift, account),
                              MakeBit(text::kRightToWrite, kWriteBit << shift, account),
                              MakeBit(text::kRightToExecute, kExecuteBit << shift, account)};
  if (account) cells.push_back(MakeButton(text::kRemove));
  const int row = grid_->rowCount();
  for (std::size_t column = 0; column < cells.size(); ++column)
    grid_->addWidget(cells[column], row, static_cast<int>(column));
  for (QWidget* cell : std::span(cells).subspan(1)) setTabOrder(std::exchange(lastCell_, cell), cell);
  return cells;
}

void RightsPage::AddNamedRow(Account account) {
  if (!shown_.insert(account).second) return;
  const std::vector<QWidget*> cells = AddRow(
      FormatText(account.group ? text::kNamedGroupRow : text::kUserRow, NameOfAccount(account)), 0, account);
  for (QWidget* cell : cells) cell->show();  // now, so that they count and can take the focus
  connect(static_cast<QPushButton*>(cells.back()), &QPushButton::clicked, this, [=, this] {
    for (QWidget* cell : cells) cell->hide();
    std::erase_if(bits_, [&](const Bit& bit) { return bit.account == account; });
    shown_.erase(account);
    added_.erase(account);
    removed_.insert(account);
    touched_ = true;
  });
}

void RightsPage::AskForAccount(bool group) {
  TextQuestion question{
      .caption = "Zarvane",
      .prompt = RemoveAmpersand(LoadLangString(group ? text::kGroupLabel : text::kUserName)),
      .text = {}};
  if (InputDialog(window(), question) != kOk || question.text.empty()) return;
  const std::optional<Account> account = FindOrTell(question.text, group);
  if (!account || shown_.contains(*account)) return;
  AddNamedRow(*account);
  removed_.erase(*account);
  added_.insert(*account);
  for (const Bit& bit : bits_)
    if (bit.account == account && bit.value == kReadBit) {
      bit.box->setChecked(true);
      bit.box->setFocus();
    }
  touched_ = true;
  // A dialog with a least width of its own does not widen by itself.
  const int missing = layout()->sizeHint().width() - width();
  if (missing > 0) window()->setMinimumWidth(window()->width() + missing);
}

std::optional<Account> RightsPage::FindOrTell(const std::string& name, bool group) {
  const std::optional<Account> account = FindAccount(name, group);
  if (!account) Warn(window(), FormatText(text::kNoSuchAccount, name));
  return account;
}

std::optional<RightsChange> RightsPage::Change() {
  RightsChange change{.removed = removed_};
  for (const bool group : {false, true}) {
    const QLineEdit& line = *(group ? group_ : owner_);
    if (line.text().isEmpty() || line.text() == line.property("Before").toString()) continue;
    const std::optional<Account> account = FindOrTell(FromQt(line.text()), group);
    if (!account) return std::nullopt;
    (group ? change.group : change.owner) = account->id;
  }
  for (const Account& account : added_) change.named[account] = {};
  for (const Bit& bit : bits_) {
    const Qt::CheckState state = bit.box->checkState();
    if (state == bit.before || state == Qt::PartiallyChecked) continue;
    BitChange& bits = bit.account ? change.named[*bit.account] : change.mode;
    (state == Qt::Checked ? bits.set : bits.clear) |= bit.value;
  }
  return change;
}

}  // namespace shell
