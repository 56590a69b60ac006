#include "archives/ui/packed_file_dialog.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QTabWidget>

#include "foundation/texts.h"
#include "foundation/ui/named_controls.h"
#include "foundation/work/operation_host.h"

namespace archives {
namespace {

constexpr int kArchivesHelp = 145;
constexpr int kForm = 5420, kCaptionTag = 1, kPageTag = 2, kFirstRowTag = 3, kCloseTag = 12, kOpenTag = 13,
              kAllTag = 14;

constexpr struct {
  const char* name;
  std::string PackedFileInfo::*text;
  bool lineBelow = false;
} kRows[] = {
    {"packed_file", &PackedFileInfo::file, true},   {"packed_packer", &PackedFileInfo::packer},
    {"packed_orgsize", &PackedFileInfo::size},      {"packed_packedsize", &PackedFileInfo::packedSize},
    {"packed_compression", &PackedFileInfo::ratio}, {"packed_method", &PackedFileInfo::method, true},
    {"packed_date", &PackedFileInfo::date},         {"packed_time", &PackedFileInfo::time},
    {"packed_attr", &PackedFileInfo::attributes}};

QWidget* MakePage(const PackedFileInfo& info) {
  auto* page = new QWidget;
  auto* grid = new QGridLayout(page);
  grid->setColumnStretch(1, 1);
  int line = 0, tag = kFirstRowTag;
  for (const auto& row : kRows) {
    QLabel* value = Named(MakeText(info.*row.text), row.name);
    value->setTextInteractionFlags(Qt::TextSelectableByMouse);
    grid->addWidget(TaggedLabel(tag++), line, 0, Qt::AlignTop);
    grid->addWidget(value, line++, 1);
    if (!row.lineBelow) continue;
    auto* rule = new QFrame;
    rule->setFrameStyle(QFrame::HLine | QFrame::Sunken);
    grid->addWidget(rule, line++, 0, 1, 2);
  }
  return page;
}

}  // namespace

PackedFileChoice ShowPackedFileInfo(QWidget* window, const PackedFileInfo& info) {
  enum { kOpen = kFirstAnswer, kOpenWithAll };
  Dialog dialog({}, "TDLGPACKERINFO");
  SetTag(&dialog, kCaptionTag);
  auto* pages = new QTabWidget;
  pages->addTab(MakePage(info), {});
  SetTag(pages, kPageTag);
  dialog.Body()->addWidget(pages);
  dialog.AddButton("id_Unpackandstart", LoadLangString(kForm + kOpenTag), kOpen);
  dialog.AddButton("Button1", LoadLangString(kForm + kAllTag), kOpenWithAll);
  QPushButton* close = dialog.AddButton("Close", LoadLangString(kForm + kCloseTag), kCancel);
  close->setDefault(true);
  close->setFocus();
  dialog.SetHelp(kArchivesHelp);
  Translate(&dialog, kForm);
  const int answer = ShowFormModal(dialog, window);
  return answer == kOpen          ? PackedFileChoice::Open
         : answer == kOpenWithAll ? PackedFileChoice::UnpackAllAndOpen
                                  : PackedFileChoice::Close;
}

}  // namespace archives
