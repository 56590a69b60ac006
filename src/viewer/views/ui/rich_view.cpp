#include "viewer/views/ui/rich_view.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScrollBar>
#include <QTextEdit>

#include "foundation/text/short_text.h"
#include "foundation/ui/qt_text.h"
#include "viewer/print/ui/print_contents.h"
#include "viewer/ui/fonts_and_colors.h"

namespace viewer {
namespace {

constexpr int kMargin = 8;

class Edit : public QTextEdit {
 public:
  using QTextEdit::QTextEdit;

 protected:
  void keyPressEvent(QKeyEvent* event) override { event->ignore(); }
};

// The toolkit lays out a paragraph in one go and in quadratic time, so an endless one is broken.
void Append(QTextCursor& cursor, const QString& words, const QTextCharFormat& format) {
  constexpr int kLongestParagraph = 8192, kPiece = 1024;
  for (qsizetype at = 0; at < words.size(); at += kPiece) {
    if (cursor.positionInBlock() > kLongestParagraph && !words[at].isLowSurrogate()) cursor.insertBlock();
    cursor.insertText(words.mid(at, kPiece), format);
  }
}

// Black is what most writers mean by "no colour": it takes the reader's own.
void Fill(QTextDocument& document, const RichText& text, const std::stop_token& stop = {}) {
  document.setUndoRedoEnabled(false);
  QTextCursor cursor(&document);
  cursor.beginEditBlock();
  for (const auto& [words, style] : text) {
    if (stop.stop_requested()) break;
    QTextCharFormat format;
    format.setFontWeight(style.bold ? QFont::Bold : QFont::Normal);
    format.setFontItalic(style.italic);
    format.setFontUnderline(style.underline);
    format.setFontPointSize(style.halfPoints / 2.0);
    if (style.color > 0) format.setForeground(QColor(static_cast<QRgb>(style.color)));
    Append(cursor, ToQt(words), format);
  }
  cursor.endEditBlock();
}

void KeepOnly(QTextDocument& document, int begin, int end) {
  for (const auto& [at, towards] : {std::pair(end, QTextCursor::End), std::pair(begin, QTextCursor::Start)}) {
    QTextCursor cursor(&document);
    cursor.setPosition(at);
    cursor.movePosition(towards, QTextCursor::KeepAnchor);
    cursor.removeSelectedText();
  }
}

}  // namespace

RichDocument::RichDocument(RichText runs, const std::stop_token& stop)
    : text(std::make_shared<RichText>(std::move(runs))), document(std::make_unique<QTextDocument>()) {
  document->setDocumentMargin(kMargin);
  Fill(*document, *text, stop);
  document->moveToThread(nullptr);
}

RichView::RichView(QWidget* pane, RichDocument rich, int searchGoBack)
    : View(pane), text_(std::move(rich.text)), searchGoBack_(searchGoBack), edit_(new Edit(viewport())) {
  edit_->setReadOnly(true);
  edit_->setFrameShape(QFrame::NoFrame);
  edit_->setContextMenuPolicy(Qt::NoContextMenu);
  rich.document->moveToThread(thread());
  rich.document->setParent(edit_);
  edit_->setDocument(rich.document.release());
  FillWith(edit_, false);
}

bool RichView::Can(Action action) const {
  return action != Action::Fit && action != Action::FullScreen && action != Action::GoToPercent;
}

void RichView::Use(const Look& look) {
  QPalette colors = edit_->palette();
  colors.setColor(QPalette::Base, Colors().back);
  colors.setColor(QPalette::Text, Colors().text);
  edit_->setPalette(colors);
  edit_->setLineWrapMode(look.wrap ? QTextEdit::WidgetWidth : QTextEdit::NoWrap);
  OnPercent(-1);
}

void RichView::Scroll(Action step) {
  ScrollArea(*edit_, step);
}

bool RichView::HasSelection() const {
  return edit_->textCursor().hasSelection();
}

void RichView::SelectAll() {
  edit_->selectAll();
}

void RichView::Copy() {
  edit_->copy();
}

void RichView::Print(const std::string& path) {
  const QTextCursor cursor = edit_->textCursor();
  PrintRichText(this, path, HasSelection(),
                [text = text_, begin = cursor.selectionStart(), end = cursor.selectionEnd()](
                    QTextDocument& document, bool selectionOnly) {
                  Fill(document, *text);
                  if (selectionOnly) KeepOnly(document, begin, end);
                });
}

void RichView::Find(const SearchRequest& request, bool next) {
  QTextDocument::FindFlags flags;
  flags.setFlag(QTextDocument::FindBackward, request.backwards);
  flags.setFlag(QTextDocument::FindCaseSensitively, request.caseSensitive);
  flags.setFlag(QTextDocument::FindWholeWords, request.wholeWords);
  const QRect page = edit_->viewport()->rect();
  const int from =
      next && HasSelection()
          ? edit_->textCursor().selectionStart() + !request.backwards
          : edit_->cursorForPosition(request.backwards ? page.bottomRight() : page.topLeft()).position();
  const QTextCursor found = edit_->document()->find(ToQt(UnescapeText(request.text)), from, flags);
  if (found.isNull()) return QApplication::beep();
  edit_->setTextCursor(found);
  const QRect line = edit_->cursorRect(found);
  const int above = std::min(searchGoBack_ * line.height(), std::max(page.height() - line.height(), 0));
  edit_->verticalScrollBar()->setValue(edit_->verticalScrollBar()->value() + line.top() - above);
}

}  // namespace viewer
