#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/config/ui/pages.h"

namespace config {

void CopyDeletePage(Page& page) {
  QBoxLayout* buffers = Group(page.Body, text::kBufferSizes);
  QFormLayout* form = Form(buffers);
  QSpinBox *same = SpinBox("EdSmallSame", 999999), *other = SpinBox("EdSmallOther", 999999);
  AddRow(form, text::kBufferForSameDisk, {same});
  AddRow(form, text::kBufferForOtherDisks, {other});
  buffers->addWidget(Remark(text::kBufferHint));
  page.OnLanguage.Add([=] {
    for (QSpinBox* box : {same, other}) box->setSuffix(" " + ToQt(LoadLangString(text::kKiloLetter)));
  });
  page.Bind<CopySizes>({[=] {
                          return CopySizes{same->value(), other->value()};
                        },
                        [=](const CopySizes& sizes) {
                          same->setValue(sizes.same);
                          other->setValue(sizes.other);
                        }},
                       CopySizesOption());

  QBoxLayout* general = Group(page.Body, text::kGeneralCopyOptions);
  page.Check(general, "ChkCopyStamp", text::kCopyFolderDates,
             AbsentAt(false, {kConfiguration, "CopyDirTimeStamp"}, Member(&Settings::copyDirTimeStamp)));
  page.Check(general, "IdConf_trashcan", text::kDeleteToTrash, TrashOption());
}

}  // namespace config
