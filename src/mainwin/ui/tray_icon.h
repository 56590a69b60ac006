// With the setting trayIcon a minimised main window hides in the desktop's tray, where its icon shows how far
// an operation is. Without a tray the window is never hidden.
#pragma once

#include <QDeadlineTimer>
#include <QObject>
#include <QTimer>
#include <memory>
#include <string_view>

class QMenu;
class QSystemTrayIcon;

class TrayIcon : public QObject {
 public:
  explicit TrayIcon(QWidget& window);
  ~TrayIcon() override;

  void ShowTrayProgress(int percent);      // 100: the normal picture and tip
  void SetTrayTip(std::string_view text);  // "": the window's title
  void RemoveTrayIcon();

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  void ShowTrayIcon();
  void MakeMenu();
  void CreateSwitchWindow();
  void RestoreSoon();

  QWidget& window_;
  std::unique_ptr<QMenu> menu_;
  std::unique_ptr<QSystemTrayIcon> icon_;  // null while the window is not in the tray
  std::unique_ptr<QWidget> switchWindow_;  // stands for the hidden window in the desktop's Alt+Tab list
  // KWin lists a Wayland window only when it has had the keyboard once. This first activation may come late.
  QTimer appearing_;
  QDeadlineTimer settled_;
  bool appeared_ = true;
  QTimer watch_;  // the tray may go away
};
