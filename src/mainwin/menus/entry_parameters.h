// The parameters of a button or menu entry, with the names and folders of the panels in place of %N, %P and
// the like. They are split into arguments before any value goes in, so no file name can split or join one.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "panels/model/panel_state.h"
#include "platform/process/programs.h"

struct Parameter {
  enum class Kind { Text, Name, Folder };  // Name: of a file, with or without its path
  struct Piece {
    Kind kind;
    std::string text;
  };
  std::vector<Piece> pieces;

  std::string Text() const;     // with the program's own paths
  Argument ForProgram() const;  // with the host's
};
using Parameters = std::vector<Parameter>;

// What the placeholders stand for.
struct PanelValues {
  std::string folder = {}, name = {}, otherFolder = {}, otherName = {};
  std::string url = {};       // of the active panel's connection
  std::string listFile = {};  // "": none was made
};
// `dropped`: the name is that of the first selected entry.
PanelValues ValuesOfPanels(bool dropped);
Parameters ExpandParameters(std::string_view stored, const PanelValues& values);

// For the user to edit, and back. An argument that comes back unchanged keeps its pieces.
std::string ParametersAsText(const Parameters& parameters);
Parameters ParametersFromText(std::string_view text, const Parameters& before = {});

enum class ListKind { None, Names, Paths };
ListKind ListWanted(std::string_view stored);
// The selected entries, else the one under the cursor, as the host spells them; "": there is none.
std::string ListOfSelection(PanelState& panel, ListKind kind);
