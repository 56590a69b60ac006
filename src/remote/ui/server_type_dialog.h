// Lets the user write listing templates while looking at what the server sent.
#pragma once

#include <string>
#include <string_view>

#include "remote/listing/server_types.h"

class QWidget;

namespace remote {

struct SampleListing {
  std::string_view raw;    // Listing::raw
  bool fromProxy = false;  // it is an HTTP proxy's page
  std::string directory;
};
// `type` comes with the connection's templates, named kDefineNewType for a new one. True: it was saved or
// left as it is, and `type` holds it.
bool ShowServerTypeDialog(QWidget* window, DefinedServerType& type, const SampleListing& listing);
bool ImportServerTypes(QWidget* window);  // from a file that the user chooses; true when it holds one

}  // namespace remote
