// The window "Compare contents". It has no parent, does its work in a worker of its own and deletes itself.
#pragma once

#include <QWidget>

#include "foundation/files/work_folder.h"
#include "tools/compare/compare_request.h"
#include "tools/compare/ui/compare_lists.h"
#include "viewer/search_state.h"

class QAbstractButton;
class QCheckBox;
class QLabel;
class QLineEdit;
class QSplitter;

namespace tools {

class CompareWindow : public QWidget {
 public:
  // With `bytes` it compares at once.
  CompareWindow(const BySide<ComparedFile>& files, const std::optional<ComparedBytes>& bytes,
                std::vector<WorkFolder> copies);
  ~CompareWindow() override;

  static void CloseAll();  // the program ends

 protected:
  void keyPressEvent(QKeyEvent* event) override;
  void closeEvent(QCloseEvent* event) override;
  void changeEvent(QEvent* event) override;

 private:
  QLayout* MakeButtons();
  QWidget* MakePane(Side side);
  void Arrange();
  void PlaceDivider();
  void DividerMoved();
  void LoadFont();
  void ChooseFont();
  void Release();

  BySide<ComparedFile> Files() const;  // that the lines name
  BySide<std::string> Paths() const;
  int CodePage() const;
  void Start(BackgroundJob::Job job);
  void Show(std::shared_ptr<const Comparison> comparison);
  void DoCompare(const std::optional<ComparedBytes>& bytes, const std::function<void()>& afterwards = {});
  void CountDifferences();
  void GoToDifference(bool next, const std::function<void()>& afterwards = {});
  void CheckForChanges();

  void Find(bool backwards);
  void FindNext(bool reverse);
  void Search();
  void ShowFound(const SearchPlace& found, const Scan& scan);

  const BySide<ComparedFile> opened_;
  CompareLists lists_;
  BySide<QLineEdit*> names_;
  QAbstractButton *next_, *previous_, *vertical_;
  QCheckBox *caseSensitive_, *binary_, *unicode_;
  QSplitter* splitter_;
  QLabel* status_;
  int divider_ = 500;  // per mille

  std::vector<WorkFolder> copies_;
  std::shared_ptr<const Comparison> comparison_;
  std::optional<BySide<FileStamp>> stamps_;  // of the files as they were compared
  bool comparedAsUtf16_ = false;
  int difference_ = -1;  // the row of the current one
  BackgroundJob worker_, stampWorker_;

  SearchPlace searchPlace_;
  bool searched_ = false, backwards_ = false, released_ = false;
  std::optional<viewer::RunningSearch> searching_;
};

// For every outcome but Different.
void TellOutcome(QWidget* window, CompareResult::Outcome outcome, const BySide<ComparedFile>& files);

}  // namespace tools
