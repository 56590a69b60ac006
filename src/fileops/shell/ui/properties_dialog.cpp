#include "fileops/shell/ui/properties_dialog.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QTabWidget>
#include <QTimer>
#include <algorithm>

#include "fileops/count_tree.h"
#include "fileops/job/ui/command_steps.h"
#include "fileops/shell/shares.h"
#include "fileops/shell/shell_folders.h"
#include "fileops/shell/ui/rights_page.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text/shown_time.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "foundation/work/worker_thread.h"
#include "panels/model/shell_place.h"
#include "panels/refresh.h"
#include "panels/result_list.h"
#include "platform/desktop/desktop_folders.h"
#include "platform/desktop/trash.h"
#include "platform/drives/volumes.h"
#include "platform/files/links.h"
#include "platform/paths.h"

namespace shell {
namespace {

constexpr int kPropertiesHelp = 141;

using Paths = std::vector<std::string>;

struct Facts {
  std::vector<std::pair<int, std::string>> lines;  // by the text of their label
  bool counts = true, mayShare = false, hasLinks = false;
  std::string share;
  std::vector<Rights> rights;
  std::map<std::string, Rights> rightsByPath;
};

std::string BytesText(std::uint64_t bytes) {
  return FormatText(text::kBytesCount, Int64ToStrSep(static_cast<std::int64_t>(bytes)));
}

std::string TimeText(FileTime time) {
  const DosTime packed = FileTimeToPacked(time);
  return FormatDosDate(packed, true) + " " + ShownTime(packed, true);
}

void LookAtDrive(const std::string& root, Facts& facts) {
  Volume volume;
  facts.counts = false;
  facts.lines = {{text::kNameLabel, root}};
  if (VolumeOf(root, volume) != 0) return;
  facts.lines = {{text::kNameLabel, root + " " + volume.label},
                 {text::kTypeLabel, volume.system},
                 {text::kSizeLabel, BytesText(volume.total)},
                 {text::kFreeSpaceLabel, BytesText(volume.free)}};
}

void LookAtEntry(const std::string& path, Facts& facts) {
  Entry entry, link;
  const bool there = Stat(path, entry) == 0;
  facts.counts = entry.IsFolder() && !entry.link;
  facts.lines = {
      {text::kNameLabel, DisplayName(NameOf(path))},
      {text::kTypeLabel, entry.IsFolder() ? LoadLangString(text::kFolderType) : TypeDescriptionOf(path)},
      {text::kFolderLabel, DisplayName(FolderOf(path))}};
  if (const std::string origin = TouchesTrash(path) ? OriginOfTrashed(path) : ""; !origin.empty()) {
    facts.lines[0].second = DisplayName(NameOf(origin));
    facts.lines[2] = {text::kDeletedFromLabel, DisplayName(FolderOf(origin))};
  }
  if (std::string target; ReadLinkText(path, target, link) == 0)
    facts.lines.emplace_back(text::kLinkTargetLabel, target);
  if (!there) return;
  facts.lines.emplace_back(text::kModifiedLabel, TimeText(entry.modified));
  facts.lines.emplace_back(text::kAccessedLabel, TimeText(entry.accessed));
  if (!entry.IsFolder()) facts.lines.emplace_back(text::kSizeLabel, BytesText(entry.size));
}

Facts LookAt(const Paths& paths, Progress& progress) {
  Facts facts;
  const std::string& first = paths[0];
  if (paths.size() > 1) {
    const auto beside = [&](const std::string& path) { return FolderOf(path) == FolderOf(first); };
    if (std::ranges::all_of(paths, beside))
      facts.lines = {{text::kFolderLabel, DisplayName(FolderOf(first))}};
  } else {
    IsRootPath(first) ? LookAtDrive(first, facts) : LookAtEntry(first, facts);
  }
  for (std::size_t i = 0; i < paths.size() && progress.GoOn(); ++i) {
    if (Rights rights; ReadRights(paths[i], rights) == 0)
      facts.rights.push_back(facts.rightsByPath[paths[i]] = rights);
    if (Entry entry; StatItself(paths[i], entry) == 0) facts.hasLinks |= entry.link;
  }
  facts.mayShare = paths.size() == 1 && !facts.rights.empty() && facts.rights[0].folder;
  if (facts.mayShare) facts.share = ShareNameOf(first);
  return facts;
}

std::string WhyRightsStay(IoError error) {
  constexpr std::pair<IoError, int> kReasons[] = {
      {io::kDenied, text::kOnlyOwnerMayChange},
      {io::kReadOnlyVolume, text::kDriveIsReadOnly},
      {io::kNotSupported, text::kDriveKeepsNoPermissions},
      {io::kNotFound, text::kEntryGoneOrReplaced},
      {io::kNoPath, text::kEntryGoneOrReplaced},
  };
  for (const auto& [known, reason] : kReasons)
    if (known == error) return LoadLangString(reason);
  return error == io::kNoProgram ? FormatText(text::kToolNotInstalled, "pkexec")
                                 : FormatText(text::kErrorNumber, error);
}

class Counter : public TMiniThread {
 public:
  explicit Counter(Paths paths) : paths_(std::move(paths)) {}
  TreeSum sum;
  std::stop_source stop;

 protected:
  void Execute() override {
    const CountOptions options{.stop = stop.get_token()};
    if (paths_.size() == 1) return (void)CountDirTree(paths_[0], options, sum);
    std::vector<FileData> entries;
    for (std::size_t i = 0; i < paths_.size() && !stop.stop_requested(); ++i)
      entries.push_back(EntryAt(paths_[i]));
    CountEntries({}, entries, options, sum);
  }

 private:
  const Paths paths_;
};

class PropertiesDialog : public Dialog {
 public:
  PropertiesDialog(const Paths& paths, const Facts& facts, PropertiesPage page)
      : Dialog(
            FormatText(text::kPropertiesOf, paths.size() == 1 ? facts.lines[0].second
                                                              : FormatText(text::kFileCount, paths.size())),
            "Properties"),
        paths_(paths),
        shown_(facts.rightsByPath),
        shared_(facts.share) {
    auto* tabs = new QTabWidget;
    Body()->addWidget(tabs);
    const auto add = [&](QWidget* widget, int title, bool current) {
      tabs->addTab(widget, ToQt(LoadLangString(title)));
      if (current) tabs->setCurrentWidget(widget);
    };
    add(MakeGeneralPage(facts), text::kGeneralPage, true);
    if (!facts.rights.empty())
      add(rights_ = new RightsPage(facts.rights), text::kPermissionsPage,
          page == PropertiesPage::Permissions || page == PropertiesPage::Owner);
    if (rights_ && facts.hasLinks)
      rights_->layout()->addWidget(MakeText(LoadLangString(text::kPermissionsOfLinkTarget)));
    if (facts.mayShare) add(MakeSharingPage(), text::kSharingPage, page == PropertiesPage::Sharing);
    SetHelp(kPropertiesHelp);
    AddOkCancel();
    SetWidth(56);
    Translate(this, 0);
    if (rights_ && page == PropertiesPage::Owner) rights_->FocusOwner();
  }
  ~PropertiesDialog() override {
    if (counter_) counter_->stop.request_stop();
  }

  bool CanClose(int result) override { return result != kOk || (SaveRights() && SaveSharing()); }

 private:
  QWidget* MakeGeneralPage(const Facts& facts) {
    auto* page = new QWidget;
    auto* lines = new QGridLayout(page);  // a form layout cuts the last line of long names
    lines->setColumnStretch(1, 1);
    const auto add = [&](int label, const std::string& value) {
      QLabel* shown = MakeText(value);
      shown->setTextInteractionFlags(Qt::TextSelectableByMouse);
      const int row = lines->rowCount();
      lines->addWidget(MakeLabel(LoadLangString(label)), row, 0, Qt::AlignTop);
      lines->addWidget(shown, row, 1, Qt::AlignTop);
      return shown;
    };
    for (const auto& [label, value] : facts.lines) add(label, value);
    if (facts.counts) {
      QLabel* size = add(text::kSizeLabel, LoadLangString(text::kCounting));
      Count(size, add(text::kContainsLabel, {}));
    }
    lines->setRowStretch(lines->rowCount(), 1);
    return page;
  }

  void Count(QLabel* size, QLabel* contents) {
    constexpr int kLookMs = 40;
    counter_ = std::make_shared<Counter>(paths_);
    counter_->Resume();
    auto* timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, [=, this] {
      if (!counter_->Finished()) return;
      timer->stop();
      size->setText(ToQt(BytesText(counter_->sum.size)));
      contents->setText(ToQt(FormatText(text::kFilesAndFolders, counter_->sum.files, counter_->sum.folders)));
    });
    timer->start(kLookMs);
  }

  QWidget* MakeSharingPage() {
    auto* page = new QWidget;
    auto* form = new QFormLayout(page);
    share_ = new QCheckBox(ToQt(LoadLangString(text::kShareThisFolder)));
    shareName_ = new QLineEdit(ToQt(shared_.empty() ? DisplayName(NameOf(paths_[0])) : shared_));
    share_->setChecked(!shared_.empty());
    shareName_->setEnabled(share_->isChecked());
    connect(share_, &QCheckBox::toggled, shareName_, &QWidget::setEnabled);
    form->addRow(share_);
    form->addRow(MakeLabel(LoadLangString(text::kShareName), shareName_), shareName_);
    return page;
  }

  bool SaveRights() {
    constexpr int kMostNames = 20;
    if (!rights_ || !rights_->Touched()) return true;
    const std::optional<RightsChange> change = rights_->Change();
    if (!change) return false;
    std::map<IoError, std::string> names;
    int failures = 0;
    Await(this, [&](Progress& progress) {
      for (std::size_t i = 0; i < paths_.size() && progress.GoOn(); ++i)
        if (const IoError error = ChangeRights(paths_[i], shown_[paths_[i]], *change);
            error && ++failures <= kMostNames)
          names[error] += "\r" + ShortPath(paths_[i]);
    });
    std::string failed;
    for (const auto& [error, list] : names) failed += "\r" + list + "\r" + WhyRightsStay(error);
    if (failures > kMostNames) failed += "\r... (" + FormatText(text::kFileCount, failures) + ")";
    if (failures > 0) Warn(this, LoadLangString(text::kPermissionsNotChanged) + failed);
    return failures == 0;
  }

  bool SaveSharing() {
    const std::string wanted = share_ && share_->isChecked() ? FromQt(shareName_->text()) : "";
    if (share_ && share_->isChecked() && !IsUsableShareName(wanted))
      return Warn(this, FormatText(text::kInvalidShareName, wanted)), false;
    if (wanted == shared_) return true;
    const ToolResult result = Await(this, [&](Progress&) {
      const ToolResult removed = shared_.empty() ? ToolResult() : DeleteUserShare(shared_);
      if (removed.Done()) shared_.clear();
      return removed.Done() && !wanted.empty() ? AddUserShare(wanted, paths_[0]) : removed;
    });
    if (!result.Done()) Warn(this, FailureOf(result));
    return result.Done();
  }

  const Paths paths_;
  std::map<std::string, Rights> shown_;
  std::string shared_;  // the name of its share
  std::shared_ptr<Counter> counter_;
  RightsPage* rights_ = nullptr;
  QCheckBox* share_ = nullptr;
  QLineEdit* shareName_ = nullptr;
};

}  // namespace

void ShowProperties(QWidget* window, const Paths& paths, PropertiesPage page) {
  const auto facts = AwaitOrLeave(window, [paths](Progress& progress) {
    Facts found = LookAt(paths, progress);
    return progress.GoOn() ? std::optional(std::move(found)) : std::nullopt;
  });
  if (!facts || !*facts) return;
  PropertiesDialog dialog(paths, **facts, page);
  if (ShowFormModal(dialog, window) == kOk) PlacesChanged();
}

bool ShowPropertiesOf(QWidget* window, Side side) {
  PanelState& panel = Panel(side);
  if (!ListsLocalFiles(panel) && panel.location.Kind() != PlaceKind::Shell) return false;
  const PanelEntries taken = TakeEntries(panel);
  Paths paths;
  for (std::size_t i = 0; i < taken.entries.size(); ++i) paths.push_back(taken.PathOf(i));
  if (paths.empty()) {  // "..", or a drive among the computer's entries
    const tfileitem* cursor = panel.CursorItem();
    const std::string_view entry = cursor ? IdListOf(*cursor) : "";
    const Location& here = panel.location;
    const std::string folder = !entry.empty()                 ? std::string(entry)
                               : cursor && cursor->IsParent() ? here.Parent().Path()
                                                              : here.Path();
    if (KindOfPath(folder) != PlaceKind::Folder) return false;
    paths.push_back(FullPath(folder));
  }
  ShowProperties(window, paths);
  return true;
}

}  // namespace shell
