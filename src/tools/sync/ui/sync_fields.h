// The upper part of the synchronise window: paths, masks, options, and which rows are shown.
#pragma once

#include <QWidget>
#include <array>
#include <functional>
#include <vector>

#include "foundation/controls/combo_history.h"
#include "tools/sync/sync_compare.h"

class QAbstractButton;
class QComboBox;
class QLineEdit;

namespace tools {

class SyncFields : public QWidget {
 public:
  // The paths are by Side. `server` is the host name of a connected side, or "". The buttons are placed among
  // the options.
  SyncFields(const std::array<std::string, 2>& paths, std::string server, QWidget* compare,
             QWidget* synchronize, QWidget* close);
  std::function<void()> OnOption;  // what is compared has changed
  std::function<void()> OnShown;   // a "Show" button was pressed

  void TakeHourOffset(double hours);  // which a run has found out
  SyncRequest TakeRequest();          // also saves the masks and the hour offset, to propose them next time
  int Shown() const;                  // bits of ShownRows
  void Save() const;

 private:
  QWidget* MakeShowGroup();
  QWidget* MakeTimeGroup();
  void FillMasks(const std::string& text);

  const std::string server_;
  std::array<QLineEdit*, 2> paths_;
  QComboBox* masks_;
  ComboHistory history_;
  QLineEdit* hours_;
  QAbstractButton* onlySelected_;
  std::vector<QAbstractButton*> options_, shown_;  // in the order of their bits in the settings
};

}  // namespace tools
