// The bar of buttons below the menu. It shows one bar file, runs its entries, and lets the user change them
// from its menu. Its face is one picture, which is kept from run to run.
#pragma once

#include <QImage>
#include <QWidget>
#include <functional>
#include <string>
#include <vector>

#include "foundation/work/messages.h"
#include "mainwin/buttonbar/bar_cache.h"
#include "mainwin/buttonbar/bar_layout.h"
#include "mainwin/dragging/drop_rules.h"

class QTimer;

class TButtonBar : public QWidget {
 public:
  explicit TButtonBar(QWidget* parent = nullptr);

  void Show(bool on);  // the first time with the main bar
  void LoadBar(std::string file);
  void Configure();       // the editor for the whole bar
  int Height(int width);  // in a window of this width; 0: not shown
  QRect ButtonRect(int index) const;

  // For drags from the panels. (-1, -1) ends the highlight.
  DropSpot DropTest(const QPoint& point);
  void DropOnButton(const QPoint& point);
  void AddDroppedButton(const QPoint& point);

  std::function<const Menu&()> MenuInUse;  // for the tooltips
  std::function<void()> OnResized;         // Height gives another answer now
  std::function<void()> OnUsed;            // the keyboard belongs back in the panel

 protected:
  bool event(QEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override { mousePressEvent(event); }

 private:
  BarCache Cache() const;
  void MakeStrip(bool useCache);
  void RenderStrip(const std::vector<QIcon>& icons);
  void RenderWithIconFiles();

  int ButtonAt(const QPoint& point) const;  // -1 for separators, too
  void SetHovered(int index);
  void ShowTooltip();
  std::string Tooltip(int index) const;
  void Run(int index, const Modifiers& held, bool dropped = false);
  void ShowMenu(const QPoint& point);
  void Change(int index);
  void Copy(int index) const;
  void Delete(int index, bool ask);
  void Insert(int index, UserEntry entry);
  void Save(const UserEntries& entries);

  std::string file_;
  UserEntries entries_;
  std::vector<int> commands_;
  BarStyle style_;
  BarLayout layout_;
  QImage strip_;
  QTimer *tipTimer_, *iconTimer_;
  int hovered_ = -1, pressed_ = -1;
  bool on_ = false, tipShown_ = false;
};
