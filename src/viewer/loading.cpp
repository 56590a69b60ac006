#include "viewer/loading.h"

#include <algorithm>

#include "fileops/count_tree.h"
#include "foundation/files/drives.h"
#include "foundation/files/look_up.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/paths.h"
#include "viewer/formats/detection.h"

namespace viewer {
namespace {

constexpr std::size_t kMostMadeOnTheFly = 32 << 20;

// Files in /proc claim to be empty, and may differ with each read: what one read gives is kept.
std::string ReadAll(SourceReader& reader, std::string bytes) {
  for (std::size_t asked = kLongestHead; bytes.size() == asked && asked < kMostMadeOnTheFly;
       asked += kLongestHead)
    bytes += reader.Read(asked, kLongestHead);
  return bytes;
}

ViewMode DetectedMode(ViewMode detected, ViewMode before) {
  return detected == ViewMode::Binary && before != ViewMode::Text ? before : detected;
}

}  // namespace

OpenedFile OpenFile(const std::string& path) {
  OpenedFile file{.path = path, .source = {.path = path}};
  SourceReader reader(file.source);
  if (reader.Error()) {
    file.folder = GetPathKind(path) == PathKind::Folder;
    file.denied = reader.Error() == io::kDenied && !file.folder;
    file.missing = !file.denied;
    return file;
  }
  file.head = reader.Read(0, kLongestHead);
  file.size = file.head.size() < kLongestHead ? std::ssize(file.head) : reader.Size();
  if (reader.Size() == 0 && !file.head.empty()) {
    file.source = Source::OfText(ReadAll(reader, file.head));
    file.size = std::ssize(*file.source.text);
  }
  file.unreadable = reader.Error() != 0;
  return file;
}

Display DisplayAtStart(const Options& options) {
  Display display{.mode = options.startMode.value_or(ViewMode::Text),
                  .font = options.startFont.value_or(FontKind::Ansi),
                  .autoMode = !options.startMode,
                  .autoFont = !options.startFont};
  if (display.mode == ViewMode::Hex && display.font == FontKind::Variable) display.font = FontKind::Ansi;
  return display;
}

FileKind KindOfFile(const OpenedFile& file, const Options& options, ViewMode mode) {
  const std::string_view name = NameOf(file.path);
  const bool asked = mode == ViewMode::Picture;
  if (file.size == 0) return FileKind::Text;
  if (options.bmpStartup || asked)
    if (IsBitmapName(name) || (options.otherImages && IsViewerImage(name, file.head)))
      return FileKind::Picture;
  if ((options.multimedia || asked) && IsMediaName(name)) return FileKind::Media;
  return options.rtf && IsRtfFile(file.head) ? FileKind::RichText : FileKind::Text;
}

Display ChooseTextDisplay(const OpenedFile& file, const Options& options, Display display) {
  const std::string_view name = NameOf(file.path);
  if (display.mode == ViewMode::Picture || display.mode == ViewMode::Html || display.guessedUtf8)
    display.mode = ViewMode::Text;
  display.guessedUtf8 = false;
  if (display.autoMode) {
    const TextKind kind = DetectTextKind(name, file.head);
    display.mode = DetectedMode(kind.mode, display.mode);
    display.guessedUtf8 = kind.guessed;
  }
  if (options.htmlAsText && LooksLikeHtml(name, file.head)) display.mode = ViewMode::Html;
  if (display.autoFont && display.mode != ViewMode::Binary && display.mode != ViewMode::Hex)
    display.font = display.mode == ViewMode::Text ? DetectCharset(file.head, display.font) : FontKind::Ansi;
  return display;
}

LoadedText LoadedText::Fixed(std::string text) {
  return {std::make_shared<Contents>(Source::OfText(std::move(text)))};
}

int LoadedText::HexDigits() const {
  return std::max(8, HexWidth64(contents->Size()));
}

// Letters of UTF-8 are shown as such, unless the user asks for DOS characters.
TextFormat LoadedText::Format(ViewMode mode, FontKind font, const Options& options, bool wrap) const {
  TextFormat format{mode, CodePageOf(font), options.LineWidth(mode, wrap), options.wordWrap, HexDigits()};
  if (mode == ViewMode::Text && utf8Letters && font != FontKind::Ascii) format.codePage = kUtf8;
  if (mode == ViewMode::Unicode) format.codePage = bigEndian ? kUtf16BigEndian : kUtf16;
  if (mode == ViewMode::Utf8) format.codePage = kUtf8;
  if (htmlPageIsSure) format.codePage = htmlCodePage;
  return format;
}

LoadedText LoadText(const OpenedFile& file, const Display& display, const Options& options,
                    std::stop_token stop) {
  if (display.mode == ViewMode::Html) {
    int sure = DeclaredCodePage(file.head);
    if (!sure && DetectTextKind(NameOf(file.path), file.head).mode == ViewMode::Utf8) sure = kUtf8;
    const int codePage = sure ? sure : CodePageOf(display.font);
    if (auto html = HtmlToText(file.source, {codePage, options.linkBraces}, std::move(stop))) {
      auto contents = std::make_shared<Contents>(html->text);
      return {std::move(contents), std::make_shared<HtmlText>(std::move(*html)), codePage, sure != 0};
    }
  }
  return {.contents = std::make_shared<Contents>(file.source),
          .utf8Letters = HoldsUtf8Letters(file.head),
          .bigEndian = file.head.starts_with("\xFE\xFF")};
}

std::string FolderSummary(const std::string& folder, std::stop_token stop) {
  const std::int64_t cluster = std::max<std::int64_t>(GetClusterSize(folder), 0);
  TreeSum sum;
  if (!CountDirTree(folder, {.sourceCluster = cluster, .stop = std::move(stop)}, sum)) return "?";
  return DisplayName(folder) + "\n\n" + ReplaceChar(FormatOccupiedSpaceText(sum, cluster, 0), '\r', "\n");
}

}  // namespace viewer
