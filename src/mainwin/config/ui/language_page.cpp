#include "foundation/language_file.h"
#include "foundation/text_ids.h"
#include "foundation/ui/controls/list_control.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/named_controls.h"
#include "mainwin/actions/edit_file.h"
#include "mainwin/config/languages.h"
#include "mainwin/config/ui/pages.h"
#include "mainwin/menus/menu_script.h"
#include "mainwin/ui/main_window.h"

namespace config {
namespace {

void BindLanguages(Page& page, TextListControl* list, QLineEdit* menu) {
  auto languages = std::make_shared<std::vector<Language>>();
  const auto show = [=, &page](const std::string& file) {
    *languages =
        Languages(LanguageFolder(), MainSettings().GetInt(page.Window.Section(), "FontCharsetDialog", 1));
    std::vector<std::string> titles;
    for (const Language& language : *languages) titles.push_back(language.title);
    list->SetTexts(std::move(titles));
    list->Choose(FindLanguage(*languages, file));
  };
  page.Bind<std::string>({[=] { return (*languages)[list->Cursor()].file; }, show},
                         Renewing(kRenewLanguage, Member(&Settings::languageIni)));
  list->OnChange = [=, &page] {
    SetLineText(*menu, (*languages)[list->Cursor()].MenuFile());
    page.Touched();
  };
}

// After the user has edited the file, the menu is read again although its name is the same.
QPushButton* EditButton(Page& page, QLineEdit* menu) {
  auto edited = std::make_shared<bool>();
  page.Bind<bool>({[=] { return *edited; }, [=](bool on) { *edited = on; }},
                  {[] { return false; }, [](Changes& changes, bool) { changes.renewals |= kRenewMenu; }});
  QPushButton* button = Button("id_main_edit", text::kEditMenuFile, [=, &page] {
    EditFile(MenuScriptPath(LineText(*menu)));
    *edited = true;
    page.Touched();
  });
  page.Grey(button, text::kBuiltInMenuIsNoFile, [=] { return menu->text().isEmpty(); });
  return button;
}

}  // namespace

void LanguagePage(Page& page) {
  auto* list = MakeControl<TextListControl>("id_langlist");
  page.Body->addWidget(Label(text::kChangeLanguage, list));
  page.Body->addWidget(list, 1);
  QLineEdit* menu = page.Edit("id_main_name", Renewing(kRenewMenu, Member(&Settings::mainMenu)));
  BindLanguages(page, list, menu);
  QPushButton* browse = MoreButton("id_main_search", [=] {
    std::string path = menu->text().isEmpty() ? LanguageFolder() : MenuScriptPath(LineText(*menu));
    if (ShowOpenDialog(menu->window(), path, "*.mnu")) SetLineText(*menu, path);
  });
  AddRow(Form(page.Body), text::kMainMenuFile, {menu, browse, EditButton(page, menu)});
}

}  // namespace config
