#include "viewer/plugins/ui/plugin_list_dialog.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QToolButton>
#include <algorithm>

#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "platform/paths.h"
#include "viewer/plugins/plugin_host.h"
#include "viewer/ui/config_dialogs.h"

namespace viewer {
namespace {

constexpr int kViewerPluginsHelp = 330, kFileSystemPluginsHelp = 635;
constexpr int kPluginForm = 6840;

class TFsPluginConfigForm : public Dialog {
 public:
  TFsPluginConfigForm(PluginKind kind, const PluginHost& host)
      : Dialog({}, "TFsPluginConfigForm"), kind_(kind), host_(host), lines_(ReadPluginList(kind)) {
    list_->installEventFilter(this);
    SetTag(this, 1);
    QLabel* label = Named(TaggedLabel(2, list_), "PluginLabel");
    Body()->addWidget(label);
    auto* row = new QHBoxLayout;
    row->addWidget(list_, 1);
    row->addLayout(MakeButtons());
    Body()->addLayout(row, 1);
    SetHelp(ForViewer() ? kViewerPluginsHelp : kFileSystemPluginsHelp);
    AddOkCancel();
    SetWidth(80);
    Translate(this, kPluginForm);
    if (ForViewer()) {
      setWindowTitle(ToQt(LoadLangString(text::kViewerPlugins)));
      label->setText(windowTitle());
    }
    ShowLines(0);
  }

  bool CanClose(int result) override {
    if (result != kOk || !changed_) return true;
    if (!SettingsSaved(this, WritePluginList(kind_, lines_))) return false;
    host_.reload();
    return true;
  }

 protected:
  bool eventFilter(QObject* object, QEvent* event) override {
    if (object != list_ || event->type() != QEvent::KeyPress || !ForViewer())
      return Dialog::eventFilter(object, event);
    const auto& key = *static_cast<QKeyEvent*>(event);
    if (!(key.modifiers() & Qt::ShiftModifier) || (key.key() != Qt::Key_Up && key.key() != Qt::Key_Down))
      return false;
    Move(key.key() == Qt::Key_Up ? -1 : 1);
    return true;
  }

 private:
  bool ForViewer() const { return kind_ == PluginKind::Viewer; }

  QLayout* MakeButtons() {
    auto* column = new QVBoxLayout;
    const auto add = [&](const char* name, int tag, void (TFsPluginConfigForm::*run)()) {
      auto* button = MakeControl<QPushButton>(name, tag);
      button->setAutoDefault(false);
      connect(button, &QPushButton::clicked, this, run);
      column->addWidget(button);
    };
    add("AddButton", 3, &TFsPluginConfigForm::Add);
    add("RemoveButton", 4, &TFsPluginConfigForm::Remove);
    if (!ForViewer()) add("RenameBtn", 5, &TFsPluginConfigForm::Rename);
    for (const int by : {-1, 1}) {
      if (!ForViewer()) break;
      auto* arrow = new QToolButton;
      arrow->setArrowType(by < 0 ? Qt::UpArrow : Qt::DownArrow);
      connect(arrow, &QToolButton::clicked, this, [this, by] { Move(by); });
      column->addWidget(arrow);
    }
    column->addStretch();
    return column;
  }

  void ShowLines(int current) {
    list_->clear();
    for (const PluginLine& line : lines_)
      list_->addItem(ToQt(ForViewer() ? DisplayName(line.path) + '\t' + line.detect
                                      : line.name + "  -  " + DisplayName(line.path)));
    list_->setCurrentRow(std::min(current, list_->count() - 1));
  }
  void Changed(int current) {
    changed_ = true;
    ShowLines(current);
  }

  // Asks again until the name can be used. False: the user gave up.
  bool AskName(std::string& name, int own) {
    TextQuestion question{
        .caption = "Zarvane", .prompt = RemoveAmpersand(LoadLangString(text::kRename)), .text = name};
    do {
      if (InputDialog(this, question) != kOk || question.text.empty()) return false;
    } while (!IsFreePluginName(lines_, question.text, own));
    name = question.text;
    return true;
  }

  void Add() {
    PluginLine line;
    if (!ShowOpenDialog(this, line.path, ForViewer() ? "*.qlx" : "*.qfx", LoadLangString(text::kBrowse)))
      return;
    if (const std::string refusal = host_.test(line.path, line.name); !refusal.empty()) {
      Warn(this, refusal);
      return;
    }
    if (ForViewer() && std::ranges::count(lines_, line.path, &PluginLine::path) > 0) return;
    if (!ForViewer() && !IsFreePluginName(lines_, line.name) && !AskName(line.name, -1)) return;
    lines_.push_back(std::move(line));
    Changed(list_->count());
  }

  void Remove() {
    const int row = list_->currentRow();
    if (row < 0) return QApplication::beep();
    lines_.erase(lines_.begin() + row);
    Changed(row);
  }

  void Rename() {
    if (const int row = list_->currentRow(); row >= 0 && AskName(lines_[row].name, row)) Changed(row);
  }

  void Move(int by) {
    const int row = list_->currentRow();
    if (row < 0 || row + by < 0 || row + by >= list_->count()) return;
    std::swap(lines_[row], lines_[row + by]);
    Changed(row + by);
  }

  const PluginKind kind_;
  const PluginHost host_;
  PluginLines lines_;
  QListWidget* const list_ = MakeControl<QListWidget>("PluginListbox");
  bool changed_ = false;
};

}  // namespace

void FsPluginListDialog(QWidget* parent, const PluginHost& host) {
  TFsPluginConfigForm dialog(PluginKind::FileSystem, host);
  ShowFormModal(dialog, parent);
}

void ZivuriPluginListDialog(QWidget* parent) {
  const auto test = [](const std::string& path, std::string&) { return TestZivuriPlugin(path); };
  TFsPluginConfigForm dialog(PluginKind::Viewer, {test, UnloadZivuriPlugins});
  ShowFormModal(dialog, parent);
}

}  // namespace viewer
