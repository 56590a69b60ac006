// A viewer in place of one panel, which follows the cursor of the other. No window waits for what it shows:
// the next move of the cursor drops it.
#pragma once

#include <QObject>
#include <optional>
#include <string>

#include "foundation/ui/background_job.h"
#include "panels/model/file_item.h"
#include "panels/place_provider.h"
#include "viewer/keys.h"

class TZARVANE;
namespace viewer {
class TZivuri;
}

class QuickView : public QObject {
 public:
  explicit QuickView(TZARVANE& window);

  void Open(Side feeding);
  void Close();

 private:
  // What the cursor stands on.
  struct Target {
    std::string path = {};  // a folder's ends in a backslash
    FileData entry = {};
    bool operator==(const Target& other) const;
  };
  Target UnderCursor() const;
  void CursorMayHaveMoved();
  void UpdateSoon();
  void Update();
  void Show(LocalContents contents);
  void ShowCaption();
  void Run(viewer::Action action);

  TZARVANE& window_;
  viewer::TZivuri* pane_ = nullptr;
  Side feeding_ = kLeft;
  int coveredTab_ = 0;  // choosing another one brings the panel back
  Target wanted_;
  std::optional<Target> shown_;
  std::string name_;  // for the caption
  BackgroundJob fetching_;
};
