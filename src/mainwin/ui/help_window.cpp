#include "mainwin/ui/help_window.h"

#include <QPointer>
#include <QScreen>
#include <QShortcut>
#include <QTextBrowser>
#include <QUrl>

#include "foundation/text/program_variables.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/gui_host.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_text.h"
#include "platform/files/contents.h"
#include "platform/paths.h"

namespace {

// Ctrl+F asks for a text, F3 goes to the next place.
class HelpPage : public QTextBrowser {
 public:
  HelpPage() {
    const auto onKey = [this](const QKeySequence& key, auto handler) {
      connect(new QShortcut(key, this), &QShortcut::activated, this, handler);
    };
    onKey(Qt::Key_Escape, [this] { close(); });
    onKey(QKeySequence::Find, [this] { Ask(); });
    onKey(Qt::Key_F7, [this] { Ask(); });
    onKey(Qt::Key_F3, [this] { sought_.isEmpty() ? Ask() : Find(); });
  }

 private:
  void Ask() {
    TextQuestion question{
        .caption = "Zarvane", .prompt = LoadLangString(text::kFindInHelp), .text = FromQt(sought_)};
    if (GuiHost(this).AskText(question) != kOk || question.text.empty()) return;
    sought_ = ToQt(question.text);
    Find();
  }

  void Find() {
    if (find(sought_)) return;
    const QTextCursor here = textCursor();
    moveCursor(QTextCursor::Start);  // once more from the top
    if (find(sought_)) return;
    setTextCursor(here);
    TellAbout(this, text::kNotFound, FromQt(sought_));
  }

  QString sought_;
};

}  // namespace

// A window of its own, so that it stays readable while a dialog is open.
void ShowHelp(int topic, QWidget* over) {
  static QPointer<QTextBrowser> page;
  if (!page) {
    const std::string file = GetProgramDir() + "zarvane.html";
    std::string text;
    if (ReadContents(file, text) != 0) {
      Box(over, FormatText(text::kCannotRead, DisplayName(file)), "Zarvane", BoxButtons::Ok, BoxIcon::Error);
      return;
    }
    page = new HelpPage;
    page->setObjectName("Help");
    page->setAttribute(Qt::WA_DeleteOnClose);
    page->setWindowTitle("Zarvane - " + ToQt(LoadLangString(text::kHelp)).remove('&'));
    page->setOpenExternalLinks(true);
    page->document()->setDocumentMargin(16);
    // Not every dark theme has a colour for links.
    if (page->palette().base().color().lightnessF() < 0.5)
      page->document()->setDefaultStyleSheet("a { color: #7db8ff }");
    page->setHtml(ToQt(text));
    const QSize wanted(page->fontMetrics().averageCharWidth() * 124, page->fontMetrics().height() * 46);
    page->resize(wanted.boundedTo(page->screen()->availableSize() * 0.95));
  }
  page->setWindowModality(Qt::NonModal);
  page->show();
  page->setFocus();
  page->raise();
  page->activateWindow();
  page->scrollToAnchor(topic ? QString::number(topic) : "contents");
}
