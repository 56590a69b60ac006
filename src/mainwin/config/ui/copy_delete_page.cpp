#include "foundation/texts.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/config/ui/pages.h"

namespace config {

void CopyDeletePage(Page& page) {
  constexpr int kKilobytes = 1451;
  QBoxLayout* buffers = Group(page.Body, 5235 /* Buffer sizes */);
  QFormLayout* form = Form(buffers);
  QSpinBox *same = SpinBox("EdSmallSame", 999999), *other = SpinBox("EdSmallOther", 999999);
  AddRow(form, 5236 /* Source+Target on same disk: */, {same});
  AddRow(form, 5237 /* Source+Target on different disks: */, {other});
  buffers->addWidget(Remark(5238 /* Files are copied in pieces of at ... */));
  page.OnLanguage.Add([=] {
    for (QSpinBox* box : {same, other}) box->setSuffix(" " + ToQt(LoadLangString(kKilobytes)));
  });
  page.Bind<CopySizes>({[=] {
                          return CopySizes{same->value(), other->value()};
                        },
                        [=](const CopySizes& sizes) {
                          same->setValue(sizes.same);
                          other->setValue(sizes.other);
                        }},
                       CopySizesOption());

  QBoxLayout* general = Group(page.Body, 5239 /* General Copy+Delete options */);
  page.Check(general, "ChkCopyStamp", 5240 /* Copy date/time of directories */,
             AbsentAt(false, {kConfiguration, "CopyDirTimeStamp"}, Member(&Settings::copyDirTimeStamp)));
  page.Check(general, "IdConf_trashcan", 5241 /* F8/Del deletes to the trash ... */, TrashOption());
}

}  // namespace config
