#include "tools/ui/file_tool_commands.h"

#include <QApplication>
#include <map>

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/message_box.h"
#include "panels/local_folder_of.h"
#include "panels/model/panel_state.h"
#include "platform/paths.h"
#include "tools/encode/decoder.h"
#include "tools/encode/ui/encode_dialog.h"
#include "tools/job/ui/tool_job.h"
#include "tools/split/combine_files.h"
#include "tools/split/ui/split_dialog.h"

namespace tools {

namespace {

constexpr int kCombineHelp = 520, kDecodeHelp = 540;

// The numbers of a tool's texts.
struct Tool {
  int caption, prompt;
  std::map<int, int> messages;  // by result, beside those that all have
};

std::map<int, int> CommonMessages() {
  return {{kNoInput, text::kCannotOpenInput},
          {kNoOutput, text::kCannotCreateOutput},
          {kReadError, text::kErrorReadingFile},
          {kWriteError, text::kErrorWritingOutput},
          {kNoFolder, text::kInvalidTargetPath}};
}

Tool SplitTool() {
  return {text::kSplit,
          text::kSplitFileTo,
          {{kSucceeded, text::kSplitSucceeded},
           {kStopped, text::kSplitAborted},
           {kTooManyParts, text::kTooManyParts},
           {kNotErased, text::kTargetFilesNotDeleted}}};
}

Tool CombineTool() {
  return {text::kCombine,
          text::kCombineFilesTo,
          {{kSucceeded, text::kCombinedWithCrc},
           {kJoinedUnchecked, text::kCombinedWithoutCrc},
           {kStopped, text::kCombineAborted},
           {kWrongCrc, text::kCombinedCrcIsWrong},
           {kWrongSize, text::kCombinedSizeIsWrong}}};
}

Tool EncodeTool() {
  return {text::kEncode, text::kEncodeFileTo, {{kStopped, text::kEncodeAborted}}};
}

Tool DecodeTool() {
  return {text::kDecode,
          text::kDecodeFileTo,
          {{kStopped, text::kDecodeAborted},
           {kNothingDecoded, text::kNothingDecoded},
           {kWrongChecksum, text::kDecodedCrcIsWrong},
           {kPartMissing, text::kDecodedFileIncomplete},
           {kIllegalCharacters, text::kIllegalCharactersDecoded}}};
}

// Takes the file under the cursor as `input`. std::nullopt: there is none, and the user has been told.
std::optional<FolderQuestion> Begin(QWidget* window, const Tool& tool, std::string& input) {
  if (!ActivePanelIsLocal()) return std::nullopt;
  const PanelState& panel = Panel(ActivePanel());
  const tfileitem* item = panel.CursorItem();
  if (!item || item->IsDir()) {
    Box(window, LoadLangString(text::kNoFilesSelected), "Zarvane", BoxButtons::Ok, BoxIcon::Information);
    return std::nullopt;
  }
  input = PathOfEntry(panel, *item);
  const std::string other = ShownLocalFolder(Panel(Other(ActivePanel())));
  return FolderQuestion{LoadLangString(tool.caption), FormatText(tool.prompt, DisplayName(NameOf(input))),
                        other.empty() ? std::string(FolderOf(input)) : other};
}

bool AskFolder(QWidget* window, const FolderQuestion& question, int help, std::string& folder) {
  TextQuestion line{
      .caption = question.caption, .prompt = question.prompt, .text = question.folder, .tree = true};
  if (InputDialog(window, line, help) != kOk) return false;
  folder = TypedTarget(line.text);
  return true;
}

template <class Request>
void Run(QWidget* window, Tool tool, const Request& request,
         ToolResult engine(const Request&, OperationHost&, Progress&)) {
  const std::string caption = LoadLangString(tool.caption);
  ToolResult result;
  RunToolJob(window, caption,
             [&](OperationHost& host, const auto& progress) { result = engine(request, host, *progress); });
  FoldersChanged(result.folders);
  tool.messages.merge(CommonMessages());
  if (!tool.messages.contains(result.code)) return;
  QApplication::beep();
  const std::string name = DisplayName(result.code == kNoFolder ? request.folder : result.name);
  Box(window, FormatText(tool.messages[result.code], name), caption, BoxButtons::Ok, BoxIcon::Information);
}

}  // namespace

void SplitFileCommand(QWidget* window) {
  SplitRequest request;
  const auto question = Begin(window, SplitTool(), request.input);
  if (question && ShowSplitDialog(window, *question, request)) Run(window, SplitTool(), request, SplitFile);
}

void CombineFilesCommand(QWidget* window, bool underCursor) {
  if (!ActivePanelIsLocal()) return;
  const Tool tool = CombineTool();
  if (!underCursor && Panel(ActivePanel()).SelectedCount() > 1) {
    Box(window, LoadLangString(text::kSelectFirstPartOnly), LoadLangString(tool.caption), BoxButtons::Ok,
        BoxIcon::Warning);
    return;
  }
  CombineRequest request;
  const auto question = Begin(window, tool, request.input);
  if (question && AskFolder(window, *question, kCombineHelp, request.folder))
    Run(window, tool, request, CombineFiles);
}

void EncodeFileCommand(QWidget* window) {
  static EncodeRequest request;  // the encoding and the size are proposed again
  const auto question = Begin(window, EncodeTool(), request.input);
  if (question && ShowEncodeBox(window, *question, request))
    Run(window, EncodeTool(), EncodeRequest(request), EncodeFile);
}

void DecodeFileCommand(QWidget* window) {
  DecodeRequest request;
  const auto question = Begin(window, DecodeTool(), request.input);
  if (question && AskFolder(window, *question, kDecodeHelp, request.folder))
    Run(window, DecodeTool(), request, DecodeFile);
}

}  // namespace tools
