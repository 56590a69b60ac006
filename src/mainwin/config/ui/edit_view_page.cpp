#include "fileops/shell/ui/associate_dialog.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/config/ui/pages.h"
#include "viewer/ui/config_dialogs.h"

namespace config {
namespace {

constexpr int kF3 = text::kKeyF3, kShiftF3 = text::kKeyShiftF3, kAltF3 = text::kKeyAltF3;
// The keys of the three viewers, by the one that F3 starts.
constexpr int kKeys[3][3] = {{kF3, kShiftF3, kAltF3}, {kShiftF3, kF3, kAltF3}, {kAltF3, kShiftF3, kF3}};

void AddViewers(Page& page, QBoxLayout* in) {
  QBoxLayout* both = Line(in);
  QButtonGroup* viewers = Radios(Column(both), {{"IdConfonefile", text::kViewFileUnderCursor, 0},
                                                {"IdConfmultiple", text::kViewSelectedFiles, 1},
                                                {"IdConfexternalview", text::kExternalViewer, 2}});
  page.Bind(ValueOf(viewers), Member(&Settings::viewerType));
  both->addStretch();
  QBoxLayout* keys = Column(both);
  for (int viewer = 0; viewer < 3; ++viewer) {
    QLabel* key = MakeLabel("");
    keys->addWidget(key);
    page.OnTouch.Add([=] { key->setText(ToQt(LoadLangString(kKeys[viewers->checkedId()][viewer]))); });
  }
}

}  // namespace

void EditViewPage(Page& page) {
  QBoxLayout* viewing = Group(page.Body, text::kViewerForF3);
  AddViewers(page, viewing);
  QLineEdit* outside = page.Edit("IdConfview", Member(&Settings::viewer));
  Line(Indented(viewing), {outside, MoreButton("id_conf_find1", [=] { BrowseProgram(*outside); })});
  Line(viewing, {Button("Button2", text::kConfigureViewer, [&] { viewer::ShowZivuriConfig(page.window()); }),
                 Button("IdConfAssociateViewer", text::kAssociations, [&] {
                   shell::ShowAssociateDlg(page.window(), {.kind = shell::AssociationKind::Viewers});
                 })});

  QLineEdit* editor = page.Edit("IdConfed", EditorOption());
  AddRow(Form(Group(page.Body, text::kEditorForF4)), text::kEditorLabel,
         {editor, MoreButton("id_conf_find2", [=] { BrowseProgram(*editor); })});
}

}  // namespace config
