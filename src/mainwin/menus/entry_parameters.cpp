#include "mainwin/menus/entry_parameters.h"

#include <algorithm>

#include "foundation/files/launch.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text/url_text.h"
#include "panels/local_folder_of.h"
#include "panels/model/shell_place.h"
#include "platform/ascii.h"
#include "platform/paths.h"

namespace {

using Kind = Parameter::Kind;

struct Word {
  std::string text;
  bool quoted = false;  // so it stays when it is empty
};

// Blanks outside double quotes separate; nothing is escaped.
std::vector<Word> WordsOf(std::string_view text) {
  std::vector<Word> words(1);
  bool inQuotes = false;
  for (const char c : text) {
    if (c == '"') {
      inQuotes = !inQuotes;
      words.back().quoted = true;
    } else if (c == ' ' && !inQuotes) {
      words.emplace_back();
    } else {
      words.back().text += c;
    }
  }
  std::erase_if(words, [](const Word& word) { return word.text.empty() && !word.quoted; });
  return words;
}

bool BeginsWithRoot(std::string_view text) {
  return HasDrive(text) && text.substr(2).starts_with('\\');
}

// What the user wrote: a path of the program, alone or behind "=", goes to other programs as the host's.
void AddTyped(Parameter& parameter, std::string_view text) {
  const std::size_t start = BeginsWithRoot(text) ? 0 : text.find('=') + 1;
  const std::string_view path = text.substr(start);
  if (!BeginsWithRoot(path)) return parameter.pieces.push_back({Kind::Text, std::string(text)});
  parameter.pieces.push_back({Kind::Text, std::string(text.substr(0, start))});
  parameter.pieces.push_back({Kind::Folder, std::string(FolderOf(path))});
  parameter.pieces.push_back({Kind::Text, std::string(NameOf(path))});
}

Parameter::Piece FolderPiece(const std::string& folder) {
  constexpr std::size_t kSlot = 2;  // "0:"
  if (IsFtpConnectionPath(folder)) return {Kind::Text, folder.substr(kSlot)};
  return {Kind::Folder, folder};
}

Parameter::Piece ValueOf(char letter, const PanelValues& values) {
  const std::string& name = values.name;
  const std::size_t dot = NameOf(name).find('.') == name.npos ? name.size() : name.rfind('.');
  if (letter == 'p' && !values.url.empty()) return {Kind::Text, values.url};
  switch (LowerAscii(letter)) {
    case '%':
      return {Kind::Text, "%"};
    case 'n':
      return {Kind::Name, name};
    case 'o':
      return {Kind::Name, name.substr(0, dot)};
    case 'e':
      return {Kind::Name, name.substr(std::min(dot + 1, name.size()))};
    case 'm':
      return {Kind::Name, values.otherName};
    case 'p':
      return FolderPiece(values.folder);
    case 't':
      return FolderPiece(values.otherFolder);
    case 'l':
    case 'f':
    case 'd':
      return {Kind::Name, values.listFile};
    default:
      return {Kind::Text, {}};
  }
}

Parameter Expand(std::string_view word, const PanelValues& values) {
  Parameter parameter;
  std::size_t at = word.find('%');
  AddTyped(parameter, word.substr(0, at));
  while (at < word.size() - 1 && at != word.npos) {
    parameter.pieces.push_back(ValueOf(word[at + 1], values));
    word.remove_prefix(at + 2);
    at = word.find('%');
    parameter.pieces.push_back({Kind::Text, std::string(word.substr(0, at))});
  }
  std::erase_if(parameter.pieces, [](const Parameter::Piece& piece) { return piece.text.empty(); });
  return parameter;
}

// "" for search results and for the shell folders that lie on no disk.
std::string FolderForParameters(const PanelState& panel) {
  const PlaceKind kind = panel.location.Kind();
  return kind == PlaceKind::Connection || kind == PlaceKind::Plugin ? panel.GetPanelDir()
                                                                    : ShownLocalFolder(panel);
}

// Without a folder it is the whole path.
std::string NameInPanel(const PanelState& panel, const tfileitem* item) {
  if (!item || item->IsParent() || panel.view == PanelView::Tree) return {};
  return FolderForParameters(panel).empty() ? WithRealPath(*item).Name : item->Name;
}

}  // namespace

std::string Parameter::Text() const {
  std::string text;
  for (const Piece& piece : pieces) text += piece.text;
  return text;
}

Argument Parameter::ForProgram() const {
  Argument argument;
  for (const Piece& piece : pieces) {
    if (piece.kind == Kind::Text)
      argument.Text(NameToHost(piece.text));
    else
      argument.Path(piece.text);
    if (piece.kind == Kind::Folder && !argument.ForHost().ends_with('/')) argument.Text("/");
  }
  return argument;
}

PanelValues ValuesOfPanels(bool dropped) {
  const PanelState &panel = Panel(ActivePanel()), &other = Panel(Other(ActivePanel()));
  const tfileitem* item = panel.CursorItem();
  if (dropped && panel.SelectedCount() > 0)
    item = &panel.List()[panel.List().FindItemExact(panel.SelectedNames()[0])];
  PanelValues values{.folder = FolderForParameters(panel),
                     .name = NameInPanel(panel, item),
                     .otherFolder = FolderForParameters(other),
                     .otherName = NameInPanel(other, other.CursorItem()),
                     .url = AddSlash(panel.location.url)};
  StripUrlPassword(values.url);
  return values;
}

Parameters ExpandParameters(std::string_view stored, const PanelValues& values) {
  Parameters parameters;
  if (values.listFile.empty() && ListWanted(stored) != ListKind::None) return parameters;
  for (const Word& word : WordsOf(stored))
    if (Parameter parameter = Expand(word.text, values); word.quoted || !parameter.pieces.empty())
      parameters.push_back(std::move(parameter));
  return parameters;
}

std::string ParametersAsText(const Parameters& parameters) {
  std::string line;
  for (const Parameter& parameter : parameters) {
    const std::string text = parameter.Text();
    line +=
        (line.empty() ? "" : " ") + (text.empty() || text.find(' ') != text.npos ? AddQuotes(text) : text);
  }
  return line;
}

Parameters ParametersFromText(std::string_view text, const Parameters& before) {
  Parameters parameters, unused = before;
  for (const Word& word : WordsOf(text)) {
    const auto same = std::ranges::find(unused, word.text, &Parameter::Text);
    if (same == unused.end()) {
      AddTyped(parameters.emplace_back(), word.text);
    } else {
      parameters.push_back(*same);
      unused.erase(same);
    }
  }
  return parameters;
}

ListKind ListWanted(std::string_view stored) {
  const auto has = [&](std::initializer_list<const char*> placeholders) {
    return std::ranges::any_of(placeholders,
                               [&](const char* each) { return HasUnescapedPlaceholder(stored, each); });
  };
  return has({"%f", "%F", "%d"})   ? ListKind::Names
         : has({"%l", "%L", "%D"}) ? ListKind::Paths
                                   : ListKind::None;
}

std::string ListOfSelection(PanelState& panel, ListKind kind) {
  std::string lines;
  for (const int row : panel.PrepareSelection()) {
    const tfileitem& item = panel.List()[row];
    const std::string own = kind == ListKind::Names ? std::string(item.LastPart()) : PathOfEntry(panel, item);
    const std::string host = kind == ListKind::Names ? NameToHost(own) : Argument().Path(own).ForHost();
    lines += host.find_first_of("\r\n") == host.npos ? host : own;
    lines += item.IsDir() ? "/\n" : "\n";
  }
  return lines;
}
