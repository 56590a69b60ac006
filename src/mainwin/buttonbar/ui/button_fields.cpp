#include "mainwin/buttonbar/ui/button_fields.h"

#include <QFormLayout>
#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QStyle>

#include "foundation/text/path_text.h"
#include "foundation/ui/controls/list_control.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/shades.h"
#include "mainwin/buttonbar/ui/button_icons.h"
#include "mainwin/menus/ui/command_box.h"

namespace {

constexpr int kCell = 36, kIcon = 24;
constexpr char kIconFilter[] = "!*.png;*.svg;*.xpm;*.ico;*.desktop";

}  // namespace

void ShowAsIconRow(ListControl& list, std::function<QIcon(int row)> iconOf) {
  list.List().SetRowHeight(kCell);
  list.List().SetColumnWidth(kCell);
  list.setFixedHeight(kCell + list.style()->pixelMetric(QStyle::PM_ScrollBarExtent) + 2 * list.frameWidth() +
                      2);
  list.PaintRow = [&list, iconOf](QPainter& painter, int row, const QRect& place, RowLook look) {
    if (look.selected) {  // lightly, or blue icons would vanish in it
      QColor accent = list.palette().color(QPalette::Active, QPalette::Highlight);
      PaintFrame(painter, place, accent);
      accent.setAlpha(look.focused ? 80 : 35);
      painter.fillRect(place, accent);
    }
    const int margin = (kCell - kIcon) / 2;
    if (const QIcon icon = iconOf(row); !icon.isNull())
      icon.paint(&painter, place.x() + margin, place.y() + margin, kIcon, kIcon);
    else
      painter.fillRect(place.x() + kCell / 2, place.y() + margin, 1, kIcon,
                       Faint(list.palette().text().color(), 110));
  };
}

ButtonFields::ButtonFields()
    : command_(MakeControl<CommandBox>("id_btn_command")),
      parameters_(MakeControl<QLineEdit>("id_btn_param")),
      path_(MakeControl<QLineEdit>("id_btn_startpath")),
      iconFile_(MakeControl<QLineEdit>("id_btn_iconfilename")),
      tooltip_(MakeControl<QLineEdit>("id_btn_ToolTip")),
      icons_(MakeControl<ListControl>("id_btn_icon")),
      iconIndex_(MakeControl<QLabel>("id_btn_iconindex")),
      subBar_(MakeFormButton("id_btn_findbar", 11)) {
  QPushButton *findProgram = MakeFormButton("id_btn_find1"), *findIcon = MakeFormButton("id_btn_iconfile");
  iconIndex_->setFixedWidth(findIcon->maximumWidth());
  iconIndex_->setAlignment(Qt::AlignCenter);
  subBar_->setEnabled(false);
  auto* form = new QFormLayout(this);
  form->setContentsMargins(0, 0, 0, 0);
  AddFormRow(*form, 12, command_, {findProgram, subBar_});
  AddFormRow(*form, 13, parameters_);
  AddFormRow(*form, 14, path_);
  AddFormRow(*form, 15, iconFile_, {findIcon});
  AddFormRow(*form, 16, icons_, {iconIndex_});
  AddFormRow(*form, 17, tooltip_);
  ShowAsIconRow(*icons_, [this](int row) { return pictures_[row]; });
  connect(findProgram, &QPushButton::clicked, this, &ButtonFields::BrowseProgram);
  connect(findIcon, &QPushButton::clicked, this, [this] {
    if (BrowseFileIntoEdit(*iconFile_, kIconFilter)) SetIcon({LineText(*iconFile_)});
  });
  Connect();
}

void ButtonFields::Connect() {
  const std::pair<QLineEdit*, std::string UserEntry::*> lines[] = {
      {parameters_, &UserEntry::param}, {path_, &UserEntry::path}, {tooltip_, &UserEntry::title}};
  for (const auto& each : lines)
    connect(each.first, &QLineEdit::textChanged, this,
            [this, each] { Store(each.second, LineText(*each.first)); });
  connect(command_, &QComboBox::editTextChanged, this, [this] {
    // Without an icon the entry would be a separator.
    const bool first = !showing_ && entry_.cmd.empty() && entry_.icon.empty();
    Store(&UserEntry::cmd, command_->Value());
    if (first && !entry_.cmd.empty()) SetIcon({kIconByKind});
  });
  connect(command_, &QComboBox::activated, this, [this] {
    if (entry_.icon.empty() || (entry_.icon == kIconByKind && command_->Value().starts_with("cm_")))
      SetIcon({kIconLibrary});
  });
  connect(iconFile_, &QLineEdit::editingFinished, this, [this] {
    if (LineText(*iconFile_) != IconName::Read(entry_.icon).file) SetIcon({LineText(*iconFile_)});
  });
  connect(subBar_, &QPushButton::clicked, this, &ButtonFields::EditSubBar);
  icons_->OnChange = [this] {
    if (const IconName name = IconName::Read(entry_.icon); name.InLibrary())
      SetIcon({name.file, icons_->Cursor()});
  };
}

void ButtonFields::SetSubBarEditor(std::function<bool(std::string& file)> edit) {
  editSubBar_ = std::move(edit);
  subBar_->setEnabled(true);
}

void ButtonFields::Show(const UserEntry& entry) {
  entry_ = entry;
  showing_ = true;
  SetLineText(*command_, entry.cmd);
  SetLineText(*parameters_, entry.param);
  SetLineText(*path_, entry.path);
  SetLineText(*tooltip_, entry.title);
  showing_ = false;
  ShowIcons();
}

void ButtonFields::FocusCommand() {
  command_->setFocus();
}

bool ButtonFields::LeaveIconFile() {
  if (!iconFile_->hasFocus()) return false;
  icons_->setFocus();
  return true;
}

void ButtonFields::Store(std::string UserEntry::*field, std::string value) {
  if (showing_) return;
  entry_.*field = std::move(value);
  if (OnChange) OnChange();
}

void ButtonFields::SetIcon(const IconName& name) {
  Store(&UserEntry::icon, name.Text());
  ShowIcons();
  if (OnIconChange) OnIconChange();
}

void ButtonFields::ShowIcons() {
  const IconName name = IconName::Read(entry_.icon);
  SetLineText(*iconFile_, name.file);
  std::vector<QIcon> pictures;
  for (int i = 0; name.InLibrary() && i < LibraryIconCount(); ++i) pictures.push_back(LibraryIcon(i));
  if (!name.InLibrary() && !name.file.empty())
    pictures = LoadButtonIcons(window(), {entry_}).value_or(pictures);
  pictures_ = std::move(pictures);
  icons_->SetCount(std::ssize(pictures_));
  const int row = name.InLibrary() ? name.index : 0;
  if (row >= 0 && row < std::ssize(pictures_)) icons_->Selection().Set(row, row, true);
  iconIndex_->setText(name.InLibrary() ? QString::number(name.index) : QString());
}

void ButtonFields::BrowseProgram() {
  const std::string file = command_->Browse();
  if (file.empty()) return;
  const UserEntry proposed = ButtonForFile(file);
  SetLineText(*path_, proposed.path);
  SetIcon(IconName::Read(proposed.icon));
}

void ButtonFields::EditSubBar() {
  std::string file = entry_.cmd.empty() ? BarFilePath("default.bar") : BarFilePath(entry_.cmd);
  if (entry_.cmd.empty() || ReadBar(file).empty()) {
    if (!ShowOpenDialog(window(), file, "*.bar", {}, NewName::Allowed)) return;
  }
  const std::string_view name = NameOf(file);
  file = std::string(FolderOf(file)).append(name.substr(0, name.rfind('.'))) + ".bar";
  if (!editSubBar_(file)) return;
  SetLineText(*command_, file);
  if (entry_.icon == kIconByKind || entry_.icon.empty()) SetIcon({kIconLibrary, kSubBarIcon});
}
