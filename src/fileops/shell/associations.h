// Binds an extension to a program, a file type or a packer plug-in. File types live in FileTypes() and count
// in this program only: the desktop's own lists are never written.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace shell {

enum class AssociationKind { FileTypes, Viewers, PackerPlugins };

struct AssociateRequest {
  AssociationKind kind = AssociationKind::FileTypes;
  std::string extension = {};  // proposed
  // For PackerPlugins. `fault` tells the user why a file is none.
  std::function<bool(std::string_view file, std::string* fault)> isPlugin = {};
};

struct AssociationChoice {
  std::string line, type = {};  // a type, or else a command or plug-in that another extension has
};
struct AssociationLists {
  std::vector<std::string> extensions;  // without their dots
  std::vector<AssociationChoice> choices;
};
AssociationLists ListAssociations(AssociationKind kind);  // slow

std::string NormalExtension(std::string_view typed);  // without blanks; with a dot in front when it has none
AssociationChoice AssociationOf(AssociationKind kind, const std::string& extension);

struct AssociationOutcome {
  bool saved = false;
  std::string refusal = {};  // for the user; "": a beep says it
};
// An empty line, or "(none)", takes the association away.
AssociationOutcome SaveAssociation(const AssociateRequest& request, const std::string& extension,
                                   const AssociationChoice& choice);

}  // namespace shell
