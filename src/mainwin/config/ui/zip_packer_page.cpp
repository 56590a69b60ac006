#include <QApplication>

#include "archives/archive_entry.h"
#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/named_controls.h"
#include "mainwin/config/ui/pages.h"
#include "mainwin/config/zip_nt.h"
#include "platform/paths.h"

namespace config {
namespace {

struct Recognised {
  std::string program;  // "": it cannot be read
  const ZipNtBuild* build = nullptr;
};

Recognised Recognise(QLineEdit& line) {
  return Await(line.window(), [command = LineText(line)](Progress&) {
    const std::string program = InstalledProgram(command);
    Fingerprint print;
    if (program.empty() || TakeFingerprint(program, print) != 0) return Recognised();
    return Recognised{program, FindZipNtBuild(print)};
  });
}

// Gives the value of zipnt for the packer in the line, which may become a patched copy.
int AcceptZipNt(QLineEdit& line, const Recognised& packer) {
  QWidget* window = line.window();
  const auto ask = [=](int text) {
    return Box(window, LoadLangString(text), "Zarvane", BoxButtons::YesNo, BoxIcon::Question) == kYes;
  };
  if (packer.program.empty()) {
    Box(window, LoadLangString(text::kNeedsZipNtForSpaces), LoadLangString(text::kFileNotFound),
        BoxButtons::Ok, BoxIcon::Warning);
    return 1;
  }
  if (!packer.build) return ask(text::kNeedsZipNtForSpaces) ? kOtherZipNt : 0;
  if (!packer.build->patchAt) return packer.build->kind;
  if (!ask(text::kPatchZipNt)) return 0;
  const bool patched =
      Await(window, [&](Progress&) { return PatchZipNt(packer.program, *packer.build); }) == 0;
  if (const std::string copy = PatchedCopyOf(packer.program); patched)
    SetLineText(line, copy.find(' ') == copy.npos ? copy : AddQuotes(copy));
  Box(window, LoadLangString(patched ? text::kZipNtPatched : text::kPatchFailed));
  return patched ? packer.build->kind : 0;
}

// Gives the box "Use internal ZIP packer".
QCheckBox* AddPrograms(Page& page, QFormLayout* form) {
  QCheckBox* internal = CheckBox("zip_internalpack", text::kUseInternalZip);
  QCheckBox* zipNt = CheckBox("zip_zipnt", text::kUseZipNt);
  auto kind = std::make_shared<int>();
  const auto show = [=, &page](int value) {
    *kind = value;
    zipNt->setChecked(value != 0);
    page.Touched();
  };
  page.Bind<int>({[=] { return *kind; }, show}, NumberKey({kPacker, "zipnt"}, 0));
  page.Bind(ValueOf(internal), FlagKey({kPacker, "InternalZip"}, true));

  QLineEdit* packer = AddPacker(
      page, form, {"zip_packer", text::kZipPacker, PackerOption("ZIP", "pkzip.exe", archives::kZip)},
      [=, &page] {
        QLineEdit& line = *page.findChild<QLineEdit*>("zip_packer");
        const Recognised chosen = Recognise(line);
        show(chosen.build ? AcceptZipNt(line, chosen) : 0);
      });
  QObject::connect(zipNt, &QCheckBox::clicked, &page,
                   [=](bool on) { show(on ? AcceptZipNt(*packer, Recognise(*packer)) : 0); });
  page.Grey(zipNt, text::kZipHasOwnCommandLine, [=] { return IsHostZip(LineText(*packer)); });
  auto* boxes = new QHBoxLayout;
  form->addRow("", boxes);
  boxes->addWidget(internal);
  boxes->addWidget(zipNt);

  AddPacker(page, form,
            {"zip_extract", text::kZipUnpacker, PackerOption("UnZIP", "pkunzip.exe", archives::kZip, true)});
  QCheckBox* unzip = CheckBox("zip_useinternal", text::kUseInternalUnzip);
  form->addRow("", unzip);
  page.Bind(ValueOf(unzip), FlagKey({kPacker, "InternalUnzip"}, true));
  return internal;
}

void AddLevel(Page& page, QBoxLayout* in) {
  constexpr int kOther = 10;
  QButtonGroup* levels = Radios(in, {{"internalzip_default", text::kNormalCompression, 6},
                                     {"internalzip_max", text::kMaximumCompression, 9},
                                     {"internalzip_min", text::kFastestCompression, 1},
                                     {"internalzip_other", text::kOtherCompression, kOther}});
  QSpinBox* level = SpinBox("internalzip_value", 9);
  in->removeWidget(levels->button(kOther));
  Line(in, {levels->button(kOther), level, Label(text::kCompressionNoneHint)});
  QObject::connect(levels, &QButtonGroup::idToggled, level, [=](int chosen, bool on) {
    if (on && chosen != kOther) level->setValue(chosen);
  });
  QObject::connect(level, &QSpinBox::valueChanged, levels, [=](int value) {
    if (value != levels->checkedId()) levels->button(kOther)->setChecked(true);
  });
  const auto show = [=](int value) {
    level->setValue(value);
    levels->button(levels->button(level->value()) ? level->value() : kOther)->setChecked(true);
  };
  page.Bind<int>({ValueOf(level).read, show}, NumberKey({kPacker, "InternalZipRate"}, 6));
}

void AddWorkFolder(Page& page, QBoxLayout* in) {
  QButtonGroup* own = Radios(in, {{"internalzip_settemp", text::kDefaultTempFolder, false},
                                  {"internalzip_otherdir", text::kOtherTempFolder, true}});
  auto* folder = MakeControl<QLineEdit>("internalzip_tempdir");
  Indented(in)->addWidget(folder);
  QObject::connect(folder, &QLineEdit::textEdited, own, [=] { own->button(true)->setChecked(true); });
  QObject::connect(own->button(true), &QAbstractButton::clicked, folder, [=] { folder->setFocus(); });
  const Control<std::string> control{[=] { return own->checkedId() ? LineText(*folder) : std::string(); },
                                     [=](const std::string& path) {
                                       own->button(!path.empty())->setChecked(true);
                                       SetLineText(*folder, path);
                                     }};
  const Option<std::string> option = TextKey({kPacker, "InternalzipTemp"});
  page.Bind(control, option);
  page.BeforeSave.Add([=, &page] {
    const std::string typed = control.read();
    if (typed.empty() || typed == option.get()) return;
    if (Await(page.window(), [&](Progress&) { return IsDirectory(TypedPath(ExpandPercentVars(typed))); }))
      return;
    QApplication::beep();
    Box(page.window(), FormatText(text::kInvalidPath, ShortPath(typed)), "Zarvane", BoxButtons::Ok,
        BoxIcon::Warning);
    control.show(option.get());
  });
}

}  // namespace

void ZipPackerPage(Page& page) {
  QCheckBox* internal = AddPrograms(page, Form(Group(page.Body, text::kZip)));
  QBoxLayout* level = Group(page.Body, text::kZipCompression);
  AddLevel(page, level);
  QBoxLayout* folder = Group(page.Body, text::kZipTempFolder);
  AddWorkFolder(page, folder);
  QBoxLayout* more = Group(page.Body, text::kAdditionalSettings);
  QCheckBox* date = page.Check(more, "zip_setdate", text::kZipDateOfNewestFile,
                               FlagKey({kPacker, "ZipSetDateToNewest"}, false));
  QBoxLayout* damaged = Line(more);
  page.Check(damaged, "zip_openpartial", text::kOpenPartialZip, Member(&Settings::openPartial));
  page.Check(damaged, "zip_keepdamaged", text::kKeepDamagedFiles, Member(&Settings::noDelete));
  page.EnableWhile({level->parentWidget(), folder->parentWidget(), date},
                   [=] { return internal->isChecked(); });
}

}  // namespace config
