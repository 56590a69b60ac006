// The base of every dialog, and how dialogs are shown. A dialog blocks only the window it belongs to.
#pragma once

#include <QDialog>
#include <functional>
#include <string>
#include <string_view>

class QHBoxLayout;
class QLabel;
class QPushButton;
class QVBoxLayout;

// Made without a parent; showing it puts it over the right window. Results: 1 OK, 2 Cancel, Esc or closing,
// or the number of the button that ended it.
class Dialog : public QDialog {
 public:
  explicit Dialog(std::string_view title = {}, std::string_view name = {});  // name: objectName
  ~Dialog() override;

  // What the dialog shows goes into Body(); the buttons stand in one row below it, in the order of the calls.
  QVBoxLayout* Body() { return body_; }
  // `tag` is the number of its text. A result of 0 leaves the dialog open: connect to clicked(). The first
  // button with result 1 is the default one. `atLeft` puts it to the other side of the row (Help, Tree ...).
  QPushButton* AddButton(const char* name, int tag, int result = 0, bool atLeft = false);
  QPushButton* AddButton(const char* name, std::string_view text, int result = 0, bool atLeft = false);
  void AddOkCancel();  // the buttons OK and Cancel (texts 4001 and 4002)

  // Asked by every button with a result, Esc and the close box, not by the end of the program.
  virtual bool CanClose(int result);
  void End(int result) { done(result); }

  void MinimizesMainWindow();  // the minimise box is there and minimises the main window instead
  void SetHelp(int topic);     // F1

  // Called once, when the dialog has ended. Set by whoever shows it.
  std::function<void(int)> Ended;

  void done(int result) override;
  void reject() override;
  void changeEvent(QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  friend void EndAllDialogs();
  void Finish(int result);
  QPushButton* Insert(QPushButton* button, const char* name, int result, bool atLeft);

  QVBoxLayout* body_;
  QHBoxLayout* buttons_;
  int helpTopic_ = 0;
  bool running_ = false;
};

// Shows the dialog over `window` and its topmost dialog, blocks that one only, and returns the result. The
// dialog is hidden then and its controls can be read. Without a window the dialog's own parent is blocked,
// without a parent nothing is.
int ShowFormModal(Dialog& dialog, QWidget* window);
// The same without waiting: `ended` gets the result, and the dialog is deleted after it.
void ShowFormLater(Dialog* dialog, QWidget* window, std::function<void(int)> ended);

QWidget* TopmostDialog(QWidget* window);  // `window` itself when no dialog is open over it
bool DialogIsOpenOver(QWidget* window);   // what "a modal window is open" means

// The program ends: every open dialog ends with 2 without being asked, every new one answers 2 at once.
void EndAllDialogs();

// What the dialogs need from above.
void SetMainWindow(QWidget* window);  // minimised for dialogs with a minimise box
QWidget* MainWindow();                // nullptr in tests and before it exists
void SetHelpHook(std::function<void(int topic, QWidget* over)> show);

// A label that shows its text as it is. With a buddy, "&" marks the key that leads to it.
QLabel* MakeLabel(std::string_view text, QWidget* buddy = nullptr);
QLabel* MakeLabel(int tag, QWidget* buddy = nullptr);  // translated with its form
