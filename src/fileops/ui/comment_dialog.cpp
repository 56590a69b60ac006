#include "fileops/ui/comment_dialog.h"

#include <QCheckBox>
#include <QFontDatabase>
#include <QKeyEvent>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTextCursor>
#include <algorithm>

#include "fileops/guards/seen_folders.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/gui_host.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "foundation/work/messages.h"
#include "foundation/work/operation_host.h"
#include "panels/model/file_comments.h"
#include "panels/model/panel_state.h"
#include "panels/refresh.h"
#include "panels/result_list.h"
#include "panels/write_errors.h"
#include "platform/paths.h"

namespace {

constexpr int kCommentForm = 6830, kCommentHelp = 690, kMostOfDescriptIon = 510;

// Takes no more than a number of characters: what was typed or pasted beyond it goes again.
class Memo : public QPlainTextEdit {
 public:
  explicit Memo(int most) {
    setObjectName("CmntMemo");
    setTabChangesFocus(true);
    if (!most) return;
    connect(document(), &QTextDocument::contentsChange, this,
            [this](int at, int, int added) { end_ = at + added; });
    connect(this, &QPlainTextEdit::textChanged, this, [this, most] {
      int length = document()->characterCount() - 1;  // without the end of the last paragraph
      if (length <= most) return;
      QTextCursor surplus(document());
      surplus.setPosition(std::min(end_, length));
      surplus.movePosition(QTextCursor::Left, QTextCursor::KeepAnchor, length - most);
      surplus.removeSelectedText();
    });
  }

 private:
  int end_ = 0;
};

class CommentDialog : public Dialog {
 public:
  explicit CommentDialog(const EditedComment& comment) : Dialog({}, "CmtEditForm") {
    memo_ = new Memo(comment.descriptIon ? kMostOfDescriptIon : 0);
    memo_->installEventFilter(this);
    SetTag(this, 1);
    QLabel* label = TaggedLabel(2 /* Edit comment for */);
    QLabel* name = Named(MakeText(DisplayName(comment.name)), "CmntFileName");
    oemFont_ = MakeControl<QCheckBox>("OemFontCheck", 3);
    oemFont_->setEnabled(comment.oem);
    connect(oemFont_, &QCheckBox::toggled, this, [this](bool on) {
      memo_->setFont(on ? QFontDatabase::systemFont(QFontDatabase::FixedFont) : font());
    });
    for (QWidget* widget : std::initializer_list<QWidget*>{label, name, memo_, oemFont_})
      Body()->addWidget(widget);
    AddHelpButton(kCommentHelp);
    AddOkCancel();
    Translate(this, kCommentForm);
    auto* ok = findChild<QPushButton*>("OK");
    ok->setText("F2 " + ok->text());
    oemFont_->setChecked(comment.oem && MainSettings().GetInt("Configuration", "CmtOemFont", 1) == 1);
    memo_->setMinimumHeight(fontMetrics().lineSpacing() * 8);
    SetWidth(60);
    memo_->setPlainText(ShownText(comment.text));
    memo_->setFocus();
  }

  std::string Text() const { return FromQt(memo_->toPlainText()); }

  bool CanClose(int result) override {
    // A font that is not remembered is no reason to disturb anybody.
    if (result == kOk && oemFont_->isEnabled())
      (void)MainSettings().Set("Configuration", "CmtOemFont", oemFont_->isChecked() ? "1" : "0");
    return true;
  }

 protected:
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::KeyPress) return false;
    auto& key = *static_cast<QKeyEvent*>(event);
    bool enter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    if (!enter || !(key.modifiers() & Qt::ControlModifier)) return false;
    End(kOk);
    return true;
  }
  void keyPressEvent(QKeyEvent* event) override {
    event->key() == Qt::Key_F2 ? End(kOk) : Dialog::keyPressEvent(event);
  }

 private:
  Memo* memo_;
  QCheckBox* oemFont_;
};

}  // namespace

bool EditComment(QWidget* window, EditedComment comment,
                 const std::function<std::string(const std::string& text)>& save) {
  std::string hidden;
  if (std::size_t end = comment.text.find('\4'); comment.descriptIon && end != std::string::npos) {
    hidden = comment.text.substr(end);
    comment.text.resize(end);
  }
  for (;;) {
    CommentDialog dialog(comment);
    if (ShowFormModal(dialog, window) != kOk) return false;
    comment.text = dialog.Text();
    const std::string failure = save(comment.text + hidden);
    if (failure.empty()) return true;
    Box(window, failure, "Zarvane", BoxButtons::Ok, BoxIcon::Warning);
  }
}

void EditFileComment(QWidget* window) {
  const PanelState& panel = Panel(ActivePanel());
  GuiHost host(window);
  if (!ListsLocalFiles(panel)) return ShowNotSupported(host);
  const tfileitem* item = panel.CursorItem();
  if (!item || item->IsParent() || item->IsTreeRoot()) {
    host.Beep(BeepKind::Default);
    Box(window, LoadLangString(text::kNoFilesSelected), "Zarvane", BoxButtons::Ok, BoxIcon::Information);
    return;
  }
  const std::string path = PathOfEntry(panel, *item);
  const std::string name(NameOf(path));
  SeenFolders seen;
  FileComments comments = Await(window, [&](Progress&) {
    seen.NoteIfNew(FolderOf(path));
    return FileComments(FolderOf(path));
  });
  const std::string old = comments.Get(name);
  const auto save = [&](const std::string& text) {
    if (text == old) return std::string();
    comments.Set(name, text);
    const IoError error = Await(window, [&](Progress&) {
      const std::optional<HeldPath> file = seen.HoldUnlessSwapped(comments.File());
      return file ? comments.SaveSparing(FolderOf(file->Reach()), false) : io::kNoPath;
    });
    if (!comments.Understood()) return FormatText(text::kCommentFileStays, ShortPath(comments.File()));
    if (error) return UnwrittenText(error, comments.File());
    return comments.Changed(name) ? FormatText(text::kCommentChangedByOthers, DisplayName(name))
                                  : std::string();
  };
  const EditedComment comment{.name = name,
                              .text = old,
                              .oem = comments.IsOem(),
                              .descriptIon = comments.FileKind() == FileComments::Kind::DescriptIon};
  if (EditComment(window, comment, save)) PlacesChanged({{.path = std::string(FolderOf(path))}});
}
