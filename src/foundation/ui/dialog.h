// The base of every dialog, and how dialogs are shown. A dialog blocks only the window it belongs to.
#pragma once

#include <QBoxLayout>
#include <QDialog>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

class QLabel;
class QPushButton;

// Made without a parent; showing it puts it over the right window. Results: 1 OK, 2 Cancel, Esc or closing,
// or the number of the button that ended it.
class Dialog : public QDialog {
 public:
  explicit Dialog(std::string_view title = {}, std::string_view name = {});  // name: objectName
  ~Dialog() override;

  // What the dialog shows goes into Body(); the buttons stand in one row below it, in the order of the calls.
  QVBoxLayout* Body() { return body_; }
  // `tag` is the number of its text. A result of 0 leaves the dialog open: connect to clicked(). The first
  // button with result 1 is the default one. `atLeft` puts it at the other end of the row (Help, Tree ...).
  QPushButton* AddButton(const char* name, int tag, int result = 0, bool atLeft = false);
  QPushButton* AddButton(const char* name, std::string_view text, int result = 0, bool atLeft = false);
  void AddOkCancel();  // the buttons OK and Cancel (texts 4001 and 4002)
  void OpensTree(QPushButton* button, std::function<void()> choose);  // a click or F10 runs `choose`

  // Asked by every button with a result, Esc and the close box, not by the end of the program.
  virtual bool CanClose(int result);
  void End(int result) { done(result); }

  void SetWidth(int characters) { width_ = characters; }  // at least; other sizes come from the controls
  void OnlyTells() { onlyTells_ = true; }  // when the user works elsewhere, it leaves the keyboard there
  void MinimizesMainWindow();              // has a minimise box, which minimises the main window
  void SetHelp(int topic) { helpTopic_ = topic; }  // F1
  void AddHelpButton(int topic);

  void done(int result) override;
  void reject() override;
  void setVisible(bool visible) override;

 protected:
  void changeEvent(QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void Finish(int result);  // without asking
  // What stands above the buttons scrolls when the screen has no room for it. To be called when it grows.
  void ScrollIfTooLarge();

 private:
  friend int ShowFormModal(Dialog& dialog, QWidget* window);
  friend void ShowFormLater(Dialog* dialog, QWidget* window, std::function<void(int)> ended);
  friend void EndAllDialogs();
  void Open(QWidget* window, std::function<void(int)> ended, bool worksElsewhere = false);
  void Arrange();

  QVBoxLayout* body_;
  QHBoxLayout* buttons_;
  std::function<void(int)> ended_;
  QPushButton* treeButton_ = nullptr;
  int leftButtons_ = 0, helpTopic_ = 0, width_ = 0;
  bool hasDefault_ = false, running_ = false, onlyTells_ = false;
};

// Shows the dialog over `window` and its topmost dialog, blocks that one only, and returns the result. The
// dialog is hidden then and its controls can be read. Without a window the dialog's own parent is blocked,
// without a parent nothing is.
int ShowFormModal(Dialog& dialog, QWidget* window);
// The same without waiting: `ended` gets the result, and the dialog is deleted after it.
void ShowFormLater(Dialog* dialog, QWidget* window, std::function<void(int)> ended);
// While one lives, dialogs come by themselves and not after a key or a click. The user may be typing then:
// they take keys only once that has paused.
class DialogsComeByThemselves {
 public:
  DialogsComeByThemselves();
  ~DialogsComeByThemselves();
  DialogsComeByThemselves(const DialogsComeByThemselves&) = delete;
};
// For the toolkit's own dialogs (fonts, colours, files): 1 or 2.
int ShowToolkitDialog(QDialog& dialog, QWidget* window);

QWidget* TopmostDialog(QWidget* window);  // `window` itself when no dialog is open over it
bool DialogIsOpenOver(QWidget* window);   // what "a modal window is open" means
// Makes `window` and its topmost dialog the ones that `dialog` blocks. Showing a dialog does it by itself.
void PutOver(QDialog& dialog, QWidget* window);

// The program ends: every open dialog ends with kCancel without being asked, every new one at once.
void EndAllDialogs();

// What the dialogs need from above.
void SetMainWindow(QWidget* window);  // minimised for dialogs with a minimise box
QWidget* MainWindow();                // nullptr in tests and before it exists
void MinimizeMainWindow();
// For a window that has a place of its own to go to, as in the desktop's tray.
void SetMinimizing(std::function<void()> minimize);
void SetHelpHook(std::function<void(int topic, QWidget* over)> show);
void ShowHelpTopic(int topic, QWidget* over);  // through that hook, for windows that are no dialogs

// A label that shows its text as it is. With a buddy, "&" marks the key that leads to it.
QLabel* MakeLabel(std::string_view text, QWidget* buddy = nullptr);
// A label for sentences: they wrap, long paths too.
QLabel* MakeText(std::string_view text);
// Buttons of one group look best when none is wider than the others.
void SameWidth(const std::vector<QWidget*>& buttons);
