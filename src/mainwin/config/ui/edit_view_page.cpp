#include "fileops/shell/ui/associate_dialog.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/config/ui/pages.h"
#include "viewer/ui/config_dialogs.h"

namespace config {
namespace {

constexpr int kF3 = 5225 /* F3 */, kShiftF3 = 5226 /* Shift+F3 */, kAltF3 = 5227 /* Alt+F3 */;
// The keys of the three viewers, by the one that F3 starts.
constexpr int kKeys[3][3] = {{kF3, kShiftF3, kAltF3}, {kShiftF3, kF3, kAltF3}, {kAltF3, kShiftF3, kF3}};

void AddViewers(Page& page, QBoxLayout* in) {
  QBoxLayout* both = Line(in);
  QButtonGroup* viewers =
      Radios(Column(both), {{"IdConfonefile", 5228 /* Internal Viewer with file under cursor */, 0},
                            {"IdConfmultiple", 5229 /* Internal Viewer with selected files */, 1},
                            {"IdConfexternalview", 5230 /* External Viewer: */, 2}});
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
  QBoxLayout* viewing = Group(page.Body, 5231 /* Viewer for F3 */);
  AddViewers(page, viewing);
  QLineEdit* outside = page.Edit("IdConfview", Member(&Settings::viewer));
  Line(Indented(viewing), {outside, MoreButton("id_conf_find1", [=] { BrowseProgram(*outside); })});
  Line(viewing, {Button("Button2", 5232 /* Configure internal viewer... */,
                        [&] { viewer::ShowZivuriConfig(page.window()); }),
                 Button("IdConfAssociateViewer", 5301 /* Associations... */, [&] {
                   shell::ShowAssociateDlg(page.window(), {.kind = shell::AssociationKind::Viewers});
                 })});

  QLineEdit* editor = page.Edit("IdConfed", EditorOption());
  AddRow(Form(Group(page.Body, 5233 /* Editor for F4 */)), 5234 /* Editor: */,
         {editor, MoreButton("id_conf_find2", [=] { BrowseProgram(*editor); })});
}

}  // namespace config
