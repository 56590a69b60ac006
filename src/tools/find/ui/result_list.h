// The hits of a search as rows, below its summary once it has ended.
#pragma once

#include <string>
#include <vector>

#include "foundation/ui/controls/list_control.h"
#include "tools/find/hit.h"

namespace tools {

class ResultList : public ListControl {
 public:
  ResultList();
  void Clear();
  void Append(std::vector<Hit> hits);
  void ShowFinal(std::vector<Hit> hits, std::string summary, bool duplicates);  // the cursor keeps its hit

  const std::vector<Hit>& Hits() const { return hits_; }
  const Hit* Chosen() const { return HitAt(ChosenRow()); }  // null: none, or the summary
  bool ShowsDuplicates() const { return duplicates_; }
  std::string Details() const;  // of the chosen row

 private:
  const Hit* HitAt(int row) const;
  void Paint(QPainter& painter, int row, const QRect& place, RowLook look);

  std::vector<Hit> hits_;
  std::string summary_;
  bool duplicates_ = false;
  int widest_ = 0;  // of the rows drawn so far
};

}  // namespace tools
