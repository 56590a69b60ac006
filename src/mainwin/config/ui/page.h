// One page of the configuration dialog: controls, each bound to an option. Loading shows the values in force;
// saving writes those that the user has changed, and no others. Texts are given by their numbers.
#pragma once

#include <QBoxLayout>
#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <memory>
#include <vector>

#include "foundation/listeners.h"
#include "mainwin/config/options.h"

class TZARVANE;
class UserInput;

namespace config {

using Action = std::function<void()>;

// How a value is taken from controls and put into them.
template <class T>
struct Control {
  std::function<T()> read;
  std::function<void(const T&)> show;
};

class Page : public QWidget {
 public:
  Page(TZARVANE& window, UserInput& input) : Window(window), Input(input) {}

  TZARVANE& Window;
  UserInput& Input;
  QVBoxLayout* const Body = new QVBoxLayout(this);
  int Renewals = 0;  // after any change on this page

  // For those who fill the page
  template <class T>
  void Bind(Control<T> control, Option<T> option) {
    auto shown = std::make_shared<T>();
    rows_.push_back({[=] { control.show(option.get()); }, [=] { *shown = control.read(); },
                     [=] { return !(control.read() == *shown); },
                     [=](Changes& changes) { option.set(changes, control.read()); }});
  }
  QCheckBox* Check(QBoxLayout* in, const char* name, int text, Option<bool> option);
  QLineEdit* Edit(const char* name, Option<std::string> option);
  QSpinBox* Number(const char* name, int highest, Option<int> option);
  QComboBox* List(const char* name, int text, Option<int> option);  // an item for each line of the text
  void EnableWhile(std::vector<QWidget*> controls, std::function<bool()> condition);
  void Grey(QWidget* control, int why, std::function<bool()> condition);  // the tooltip says why
  void Touched();  // for changes that no control reports

  Listeners OnTouch;     // something has changed, also by loading
  Listeners OnLanguage;  // for texts and fonts that Translate does not set
  Listeners BeforeSave;  // the last moment to ask the user
  Listeners OnLeave;     // before saving and at the end: takes a preview back

  // For the dialog
  void Finish(Action changed);  // when it is filled
  void Load();
  bool Loaded() const { return loaded_; }
  void Save(Changes& changes);

 private:
  struct Row {
    Action show, remember;
    std::function<bool()> changed;
    std::function<void(Changes&)> save;
    bool tried = false;  // saved since it was shown, by an attempt that may have failed halfway
  };
  std::vector<Row> rows_;
  Action changed_;
  bool loaded_ = false;
};

// Controls that are not bound yet.
struct Choice {
  const char* name;
  int text, value;
};
QBoxLayout* Group(QBoxLayout* in, int title);  // gives its inside
QBoxLayout* Indented(QBoxLayout* in);
QBoxLayout* Line(QBoxLayout* in, std::initializer_list<QWidget*> controls = {});
QBoxLayout* Column(QBoxLayout* in);
QFormLayout* Form(QBoxLayout* in);
QLabel* AddRow(QFormLayout* form, int text, std::initializer_list<QWidget*> controls);
QLabel* Label(int text, QWidget* buddy = nullptr);
QLabel* Remark(int text);  // wraps
QCheckBox* CheckBox(const char* name, int text);
QButtonGroup* Radios(QBoxLayout* in, std::initializer_list<Choice> choices);
QSpinBox* SpinBox(const char* name, int highest);
QPushButton* Button(const char* name, int text, Action act);
QPushButton* MoreButton(const char* name, Action act);  // ">>"
bool BrowseProgram(QLineEdit& line);                    // false: the user gave up
void Exclusive(QCheckBox* one, QCheckBox* other);       // checking one unchecks the other

Control<bool> ValueOf(QCheckBox* box);
Control<int> ValueOf(QButtonGroup* radios);
Control<int> ValueOf(QSpinBox* box);
Control<std::string> ValueOf(QLineEdit* line);

}  // namespace config
