// The fields of one button, for both editors.
#pragma once

#include <QIcon>
#include <QWidget>
#include <functional>
#include <string>

#include "mainwin/buttonbar/bar_file.h"

class CommandBox;
class ListControl;
class QLabel;
class QLineEdit;
class QPushButton;

class ButtonFields : public QWidget {
 public:
  ButtonFields();
  void Show(const UserEntry& entry);
  const UserEntry& Value() const { return entry_; }
  void FocusCommand();
  bool LeaveIconFile();  // true: the keyboard was there, and has moved on to the icons

  std::function<void()> OnChange;      // by the user
  std::function<void()> OnIconChange;  // after OnChange
  // Lets the user edit the bar that `file` names; true when he accepted. Without it there is no such button.
  void SetSubBarEditor(std::function<bool(std::string& file)> edit);

 private:
  void Connect();
  void Store(std::string UserEntry::*field, std::string value);
  void SetIcon(const IconName& name);
  void ShowIcons();
  void BrowseProgram();
  void EditSubBar();

  UserEntry entry_;
  CommandBox* command_;
  QLineEdit *parameters_, *path_, *iconFile_, *tooltip_;
  ListControl* icons_;
  QLabel* iconIndex_;
  QPushButton* subBar_;
  std::vector<QIcon> pictures_;
  std::function<bool(std::string& file)> editSubBar_;
  bool showing_ = false;
};

// Makes a list one row of square cells, each with an icon.
void ShowAsIconRow(ListControl& list, std::function<QIcon(int row)> iconOf);
