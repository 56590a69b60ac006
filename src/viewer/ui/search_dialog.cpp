#include "viewer/ui/search_dialog.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <tuple>

#include "foundation/controls/combo_history.h"
#include "foundation/settings.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/named_controls.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/translate.h"
#include "foundation/work/operation_host.h"

namespace viewer {
namespace {

constexpr int kSearchForm = 5860, kSearchHelp = 430;
constexpr char kHistory[] = "SearchText";

constexpr struct {
  const char* name;
  int tag;
  bool SearchRequest::*option;
} kOptions[] = {
    {"idWholeWordsOnly", 3, &SearchRequest::wholeWords},
    {"idCaseSensitive", 4, &SearchRequest::caseSensitive},
    {"idSearchBackwards", 5, &SearchRequest::backwards},
    {"idSearchHex", 6, &SearchRequest::hex},
    {"idSearchRegEx", 7, &SearchRequest::regex},
};

class TSEARCHTEXT : public Dialog {
 public:
  TSEARCHTEXT(std::string_view caption, bool regexAllowed, const SearchRequest& request,
              const ComboHistory& history)
      : Dialog(caption, "TSEARCHTEXT"), text_(MakeControl<ComboBox>("idSearchText")) {
    MakeEditable(*text_);
    text_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    for (const std::string& earlier : history.Entries()) text_->addItem(ToQt(earlier));
    text_->setEditText(ToQt(request.text));
    text_->lineEdit()->selectAll();
    Body()->addWidget(Named(TaggedLabel(2, text_), "Findwhat"));
    Body()->addWidget(text_);
    for (const auto& each : kOptions) {
      if (each.option == &SearchRequest::regex && !regexAllowed) continue;
      auto* box = MakeControl<QCheckBox>(each.name, each.tag);
      box->setChecked(request.*each.option);
      Body()->addWidget(box);
    }
    AddOkCancel();
    AddHelpButton(kSearchHelp);
    SetWidth(50);
    Translate(this, kSearchForm);
    text_->setFocus();
  }

  SearchRequest Request() const {
    SearchRequest request{.text = FromQt(text_->currentText())};
    for (const auto& each : kOptions)
      if (const auto* box = findChild<QCheckBox*>(each.name)) request.*each.option = box->isChecked();
    return request;
  }

 private:
  ComboBox* text_;
};

}  // namespace

bool SearchTextDlg(QWidget* owner, std::string_view caption, bool regexAllowed, SearchRequest& request) {
  ComboHistory history;
  history.Load(kHistory, MainSettings());
  TSEARCHTEXT dialog(caption, regexAllowed, request, history);
  if (ShowFormModal(dialog, owner ? owner : MainWindow()) != kOk) return false;
  request = dialog.Request();
  history.Add(request.text);
  std::ignore = history.Save(kHistory, MainSettings());  // the search is worth more than its history
  return true;
}

}  // namespace viewer
