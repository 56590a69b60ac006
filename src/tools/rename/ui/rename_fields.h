// The upper half of the multi-rename window: masks, search and replace, case, counter, and the saved
// settings.
#pragma once

#include <QWidget>
#include <functional>

#include "foundation/controls/combo_history.h"
#include "tools/rename/rename_rule.h"

class QCheckBox;
class QComboBox;
class QGridLayout;
class QGroupBox;
class QLineEdit;

namespace tools {

class RenameFields : public QWidget {
 public:
  RenameFields();

  std::function<void()> OnChange;
  // A name to choose a range from; std::nullopt: the list is empty.
  std::function<std::optional<std::string>(bool extension)> SampleForRange;

  void Fill();  // after the texts were translated
  RenameSettings Get() const;
  void Set(const RenameSettings& settings);

  void ShowFaultInExpression(std::size_t position);
  void OpenSavedSettings();
  void RememberMask();

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  QGroupBox* MakeNameGroup();
  QGroupBox* MakeExtensionGroup();
  QGroupBox* MakeSearchGroup();
  QGroupBox* MakeCounterGroup();
  QWidget* MakeInserter(const char* name, int tag, QLineEdit* into, const char* text);
  QWidget* MakeRangeButton(const char* name, int tag, bool extension);
  QLayout* WithArrows(QLineEdit* number);
  void InsertRange(bool extension);
  void Changed();

  void ListSaved();
  void SavedChosen(int index);
  void SaveAs();
  void DeleteSaved();

  QComboBox *name_, *case_, *width_, *saved_;
  QLineEdit *extension_, *search_, *replace_, *start_, *step_;
  QCheckBox *regex_, *substitute_;
  ComboHistory history_;
  std::string savedName_;  // the entry that was loaded or saved last
  bool browsing_ = false;  // a key moves through the saved settings
};

}  // namespace tools
