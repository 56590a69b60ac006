#include "viewer/print/ui/print_contents.h"

#include <QAbstractTextDocumentLayout>
#include <QTextDocument>
#include <QWidget>
#include <algorithm>

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/qt_rect.h"
#include "platform/paths.h"
#include "viewer/ui/painted_line.h"

namespace viewer {
namespace {

constexpr int kSmallestArea = 100;  // for a line of rich text

// The view that asks may be gone after the dialog; its window is not.
void AskAndPrint(QWidget* view, const PrintOffer& offer,
                 const std::function<DrawPages(const PrintOrder&)>& pages) {
  QWidget* owner = view->window();
  const std::string name = DisplayName(NameOf(offer.path));
  if (const auto order = ShowPrintDialog(owner, offer))
    RunPrintJob(owner, *order, "Zivuri - " + name, name, pages(*order));
}

std::string DrawText(Paper& paper, const PrintedText& text, const PrintOrder& order, const QFont& face,
                     const Margins& margins) {
  const Rect area = PageArea(paper.Metrics(), margins);
  const LineFont font(face, text.tabWidth, paper.Device());
  const int columns = static_cast<int>(area.width / font.charWidth), rows = area.height / font.height;
  if (columns < 1 || rows < 1) return LoadLangString(text::kNoRoomOnPaper);
  TextFormat format = text.format;
  format.lineWidth = std::min(format.lineWidth, columns);
  Contents contents(text.source);
  LineLayout layout(contents, format);
  const ZivuriColors ink{.back = Qt::white, .text = Qt::black};
  int begun = 0;
  const auto place = [&](const Line& line, int page, int row) {
    std::vector<Character> characters = CharactersOf(line, format);
    if (std::ranges::all_of(characters,
                            [](const Character& each) { return each.shown == ' ' || each.shown == '\t'; }))
      return true;
    if (std::exchange(begun, page) != page && !paper.NewPage(page)) return false;
    PaintedLine(std::move(characters), format.IsGrid(), font)
        .Draw(paper.Painter(), QPointF(area.x, area.y + row * font.height), ink);
    return true;
  };
  Paginate(layout, order.selectionOnly ? text.selection : Range{0, contents.Size()}, rows, order.pages, place,
           paper.Stop());
  return contents.TakeError() ? LoadLangString(text::kDiskReadError) : "";
}

std::string DrawDocument(Paper& paper, QTextDocument& document, PageRange pages, const Margins& margins) {
  const Rect area = PageArea(paper.Metrics(), margins);
  if (area.width < kSmallestArea || area.height < kSmallestArea) return LoadLangString(text::kNoRoomOnPaper);
  document.documentLayout()->setPaintDevice(paper.Device());
  document.setDocumentMargin(0);
  document.setPageSize(QSizeF(area.width, area.height));
  for (int page = pages.first; page <= std::min(pages.last, document.pageCount()) && paper.NewPage(page);
       ++page) {
    QAbstractTextDocumentLayout::PaintContext context;
    context.palette.setColor(QPalette::Text, Qt::black);
    context.clip = QRectF(0, (page - 1.0) * area.height, area.width, area.height);
    QPainter& painter = paper.Painter();
    painter.setTransform(QTransform::fromTranslate(area.x, area.y - context.clip.top()));
    painter.setClipRect(context.clip);
    document.documentLayout()->draw(&painter, context);
  }
  return {};
}

}  // namespace

DrawPages PagesOfText(const PrintedText& text, const PrintOrder& order) {
  const QFont face =
      MakeZivuriFont(text.font == FontKind::Variable ? FontKind::PrintVariable : FontKind::PrintFixed);
  return [=, margins = ReadMargins()](Paper& paper) { return DrawText(paper, text, order, face, margins); };
}

void PrintText(QWidget* owner, const std::string& path, const PrintedText& text) {
  AskAndPrint(owner, {.path = path, .selection = !text.selection.Empty()},
              [&](const PrintOrder& order) { return PagesOfText(text, order); });
}

void PrintRichText(QWidget* owner, const std::string& path, bool hasSelection,
                   std::function<void(QTextDocument&, bool)> fill) {
  AskAndPrint(owner, {.path = path, .selection = hasSelection}, [&](const PrintOrder& order) {
    return [=, margins = ReadMargins()](Paper& paper) {
      QTextDocument document;
      fill(document, order.selectionOnly);
      return DrawDocument(paper, document, order.pages, margins);
    };
  });
}

// As large as on the screen, or as the paper allows.
void PrintPicture(QWidget* owner, const std::string& path, std::function<QImage()> decode, bool fit) {
  const double scale = double{kUnitsPerInch} / owner->logicalDpiX();
  AskAndPrint(owner, {.path = path, .pages = false}, [&](const PrintOrder&) {
    return [=, margins = ReadMargins()](Paper& paper) -> std::string {
      const QRectF area = ToQt(PageArea(paper.Metrics(), margins));
      if (area.isEmpty()) return LoadLangString(text::kNoRoomOnPaper);
      const QImage image = decode();
      if (image.isNull()) return LoadLangString(text::kDiskReadError);
      const QSizeF largest = QSizeF(image.size()).scaled(area.size(), Qt::KeepAspectRatio);
      const QSizeF size = fit ? largest : largest.boundedTo(QSizeF(image.size()) * scale);
      if (paper.NewPage(1)) paper.Painter().drawImage(QRectF(area.topLeft(), size), image);
      return {};
    };
  });
}

}  // namespace viewer
