// The three pages of the search dialog: they are filled from one SearchOptions and read into one.
#pragma once

#include <QTabWidget>
#include <array>
#include <optional>
#include <string>

#include "foundation/controls/combo_history.h"
#include "panels/model/search_options.h"

class PaintPanel;
class QCheckBox;
class QComboBox;
class QLineEdit;
class QPushButton;
class TextListControl;

namespace tools {

class FindPages : public QTabWidget {
 public:
  struct Setup {
    bool defines = false;       // a selection is defined: no place and no duplicates
    bool hasSelection = false;  // "only selected" can be chosen
    std::string panelDir = {};
  };
  explicit FindPages(Setup setup);
  void Translated();  // after Translate, before Fill

  SearchOptions Read() const;
  void Fill(const SearchOptions& options);
  void ProposeText(const std::string& text);  // without asking for it
  void FocusName();
  int HelpTopic() const;

  bool CheckDates();      // false: one cannot be read. It has the keyboard then
  void RememberInputs();  // in the boxes' histories
  void SaveHistories();

  void Load(const std::string& name);
  bool LoadIfListHasFocus();
  bool Save();  // asks for the name
  // The one that was saved last, "" when some were only deleted.
  const std::optional<std::string>& SavedTemplate() const { return savedTemplate_; }

 private:
  struct HistoryBox {
    const char* section;
    QComboBox* box = nullptr;
    ComboHistory history = {};
    void Show();
  };
  QWidget* MakeGeneralPage();
  QWidget* MakeAdvancedPage();
  QWidget* MakeSavedPage();
  QCheckBox* MakeBox(const char* name, int tag, QWidget* focusWhenOn = nullptr);
  void ShowChoices(const SearchOptions& options);
  void Enable();
  void FillPreviousList(const std::string& chosen);
  void Describe();
  void LoadChosen();
  void DeleteChosen();

  const Setup setup_;
  SearchOptions shown_;
  std::string lastTemplate_;
  std::optional<std::string> savedTemplate_;
  bool filling_ = false;

  HistoryBox name_{"SearchName"}, in_{"SearchIn"}, text_{"SearchText"};
  QPushButton* drives_;
  QCheckBox *findText_, *onlySelected_, *byDate_, *byAge_, *bySize_, *byAttributes_;
  QCheckBox *duplicates_, *sameName_, *sameSize_, *sameContents_, *compressed_;
  std::vector<std::pair<QCheckBox*, bool SearchOptions::*>> plainBoxes_;
  std::array<QCheckBox*, 5> attributes_;
  QWidget *textOptions_, *dateFields_, *ageFields_, *sizeFields_, *attributeFields_, *duplicateFields_;
  QLineEdit *dateFrom_, *dateTo_, *age_, *size_;
  QComboBox *ageUnit_, *comparison_, *sizeUnit_;
  TextListControl* previous_;
  PaintPanel* description_;
};

}  // namespace tools
