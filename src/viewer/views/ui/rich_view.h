// Shows rich text.
#pragma once

#include <memory>

#include "viewer/formats/rich_text.h"
#include "viewer/views/ui/view.h"

class QTextEdit;

namespace viewer {

class RichView : public View {
 public:
  RichView(QWidget* pane, RichText text, int searchGoBack);

  bool Can(Action action) const override;
  void Use(const Look& look) override;
  void Scroll(Action step) override;
  bool HasSelection() const override;
  void SelectAll() override;
  void Copy() override;
  void Print(const std::string& path) override;
  void Find(const SearchRequest& request, bool next) override;

 private:
  const std::shared_ptr<const RichText> text_;
  const int searchGoBack_;
  QTextEdit* const edit_;
};

}  // namespace viewer
