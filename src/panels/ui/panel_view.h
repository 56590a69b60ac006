// The widget of one panel: drive box, path, column header, file list, status line. It draws a PanelState and
// follows its changes. The main window connects its parts with what clicks and keys do (mainwin/input/ui/).
#pragma once

#include <QFont>
#include <QWidget>
#include <functional>
#include <memory>
#include <optional>
#include <string_view>

#include "foundation/ui/controls/controls.h"
#include "foundation/ui/controls/drive_box.h"
#include "foundation/ui/controls/header_control.h"
#include "foundation/ui/controls/list_control.h"
#include "panels/drawing/column_stops.h"
#include "panels/drawing/file_icon.h"
#include "panels/drawing/panel_colors.h"
#include "panels/drawing/row_layout.h"
#include "panels/model/panel_state.h"
#include "panels/tree/tree_row.h"

class QBoxLayout;
class QTimer;

// Which parts are shown, by the keys of [Layout].
struct PanelParts {
  bool driveCombo = true, curDir = true, tabHeader = true, statusBar = true;
  bool interfaceFlat = true;
};

class PanelWidget : public QWidget {
 public:
  PanelWidget(PanelState& panel, Side side, QWidget* parent = nullptr);
  ~PanelWidget() override;

  // LeftDrives, LeftInfo, LeftRoot, LeftParent, LeftPath, LeftHeader, LeftList, LeftSize, or Right...
  DriveBox* Drives;
  PaintPanel* Info;
  FlatButton *Root, *Parent;
  PaintPanel* Path;
  HeaderControl* Header;
  ListControl* List;
  PaintPanel* Size;
  QBoxLayout* PathRow;  // for buttons at the right end of the path
  QBoxLayout* TabSlot;  // for the folder tabs, above the path

  void SetParts(const PanelParts& parts);
  void SetActive(bool active);  // the active panel has another colour behind its path
  // Shows another widget, such as the quick view, in place of header, list and status line. Null: shows them
  // again.
  void SetCover(QWidget* cover);
  void SetCoverCaption(std::string_view caption);
  QWidget* Cover() const { return cover_; }
  bool CoverHasFocus() const { return cover_ && cover_->isAncestorOf(window()->focusWidget()); }
  void SetListFont(const QFont& font, int iconSize = 16);
  void SetStops(const ColumnStops& stops);
  ColumnStops FittingStops() const;  // the default: computed from the list's font
  const ColumnStops& Stops() const { return stops_; }
  // The user has moved a column; give the other panel the same stops.
  std::function<void(const ColumnStops&)> OnStopsChanged;
  int CharWidth() const;  // of an average letter in the list's font
  int TextStart() const;  // where names begin in a row

  void SettingsChanged();        // takes over colours, formats and icons
  void PlaceChanged();           // shows the path, view and sort order that the panel has now
  void UpdateInfo();             // reads label and free space in a worker, which a dead volume may hold up
  std::function<void()> OnInfo;  // path or info line show another text
  Listeners OnList;              // the list shows other entries, another cursor or selection
  // Fills the drive box: "[-c-]" for each drive and each character of `others`, which are connections and
  // "\".
  void FillDrives(std::string_view others = {});
  void ShowDrive();  // selects the panel's drive in the box

  // The lines of a row in tree view. At first PanelTreeRow; tests set another function.
  std::function<TreeRow(int row)> TreeRowAt;

  // The width of a row's whole name, for the tip over it; -1: it is not cut.
  int MeasureTruncatedItem(int row) const;
  int NameEnd(int row) const;    // where the room for its name and extension ends
  int TextStart(int row) const;  // where the name begins in its row

 protected:
  void resizeEvent(QResizeEvent* event) override;
  void changeEvent(QEvent* event) override;

 private:
  class VolumeWorker;
  void MakeParts();
  void LayOut();
  void SetCaptions();
  void ListChanged();
  void PaintEntry(QPainter& painter, int row, const QRect& place, RowLook look);
  void PaintPieces(QPainter& painter, const RowLayout& layout, const QRect& place, bool bold) const;
  bool PaintStatus(QPainter& painter);
  void TakeVolume();
  ColumnStops ShownStops() const;
  RowStyle Style(int width) const;
  struct Widest {
    int name;        // where it ends, with some room behind it
    int extAndSize;  // the longest extension and the biggest size
  };
  const Widest& MeasureList();
  int BriefColumn();
  int DateWidth() const;
  RowLayout LayoutOf(int row) const;
  int TextWidthOf(std::string_view text) const;
  int Indent(int row) const;
  void PaintIcon(QPainter& painter, int row, const QPoint& corner, int height);

  PanelState& panel_;
  const Side side_;
  PanelParts parts_;
  QWidget* cover_ = nullptr;
  PanelColors colors_;
  ColumnStops stops_;
  int iconSize_ = 16;
  bool active_ = false, made_ = false;
  std::uint32_t shownList_ = 0;
  int shownCount_ = -1;
  std::optional<Widest> widest_;  // measured once for a list
  bool usualStops_ = false;       // the user has set none
  std::string folder_;
  IconPlace iconPlace_;
  std::shared_ptr<VolumeWorker> volume_;
  QTimer* volumeTimer_;
};
