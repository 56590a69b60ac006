// What a list is about, without its window: rows, cursor, top row, selection and the arithmetic of geometry.
// The list control (foundation/ui/list_control.h) draws it and turns input into calls.
#pragma once

#include <functional>
#include <vector>

// Which rows are selected. Panels answer from the marks on their items, all other lists from RowBits.
class RowSelection {
 public:
  virtual ~RowSelection() = default;
  virtual bool Has(int row) const = 0;
  virtual void Set(int first, int last, bool on) = 0;  // both included, in either order, clipped to the list
  virtual int Count() const = 0;
};
