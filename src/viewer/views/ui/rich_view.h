// Shows rich text.
#pragma once

#include <QTextDocument>
#include <memory>

#include "viewer/formats/rich_text.h"
#include "viewer/views/ui/view.h"

class QTextEdit;

namespace viewer {

// Made in a worker: filling a document takes seconds for a large file.
struct RichDocument {
  RichDocument(RichText runs, const std::stop_token& stop);

  std::shared_ptr<const RichText> text;
  std::unique_ptr<QTextDocument> document;  // belongs to no thread yet
};

class RichView : public View {
 public:
  RichView(QWidget* pane, RichDocument rich, int searchGoBack);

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
