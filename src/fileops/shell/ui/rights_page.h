// The page of the properties that edits owner, mode and access list of one or several entries. What differs
// between them is shown as mixed, and stays so unless the user changes it.
#pragma once

#include <QWidget>
#include <optional>
#include <vector>

#include "platform/desktop/access_list.h"

class QCheckBox;
class QGridLayout;
class QLineEdit;

namespace shell {

class RightsPage : public QWidget {
 public:
  explicit RightsPage(std::vector<Rights> entries);
  void FocusOwner();
  bool Touched() const { return touched_; }
  std::optional<RightsChange> Change();  // empty: an account is unknown, and the user was told

 private:
  struct Bit {
    QCheckBox* box;
    Qt::CheckState before;
    std::uint32_t value;
    std::optional<Account> account;  // none: a bit of the mode
  };
  QLineEdit* MakeAccountLine(std::uint32_t Rights::*member, bool group);
  QCheckBox* MakeBit(int text, std::uint32_t value, std::optional<Account> account = {});
  std::vector<QWidget*> AddRow(const std::string& label, int shift, std::optional<Account> account = {});
  void AddNamedRow(Account account);
  void AskForAccount(bool group);
  std::optional<Account> FindOrTell(const std::string& name, bool group);

  const std::vector<Rights> entries_;
  QLineEdit *owner_, *group_;
  QGridLayout* grid_;
  QWidget* lastCell_;  // in the order of the Tab key
  std::vector<Bit> bits_;
  std::set<Account> shown_, added_, removed_;
  bool touched_ = false;
};

}  // namespace shell
