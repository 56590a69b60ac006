// The command lines of outside packers. No shell reads them, and no name can change what they do.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/process/programs.h"

namespace archives {

// Which arguments a program understands. The "Host" ones are Debian's, the others the old platform's.
enum class Dialect {
  Zip,        // PKZIP
  PipedZip,   // Info-ZIP for the old platform ("zipnt" in the settings)
  HostZip,    // Debian's zip
  Unzip,      // PKUNZIP
  HostUnzip,  // Debian's unzip
  Arj,
  HostArj,
  Lha,
  HostLha,  // lha of several makers, and jlha
  Rar,
  Uc2,
  Ace
};

struct PackerProgram {
  Command command;  // with the arguments that the user has put behind its name
  Dialect dialect = Dialect::Zip;
};

enum class PackerVerb { Add, Move, Delete, Unpack, Test };

// The program that the settings name for archives of that type, or Debian's where that is missing.
PackerProgram PackerProgramFor(int type, PackerVerb verb);
bool IsInstalled(const PackerProgram& program);
bool TakesPackPassword(Dialect dialect);
bool TakesFolderNames(Dialect dialect);  // as entries of their own, without what lies in them
bool StoresLinks(Dialect dialect);

struct PackerTask {
  PackerVerb verb = PackerVerb::Add;
  std::string archive;
  std::string folder = {};              // where it starts: that of the sources, or the target
  std::vector<std::string> names = {};  // in the host's bytes, with "/"; none: all that fit the mask
  std::string mask = {};                // "": all
  std::string innerFolder = {}, options = {}, password = {};
  bool withPaths = true;
  bool hidden = false;          // a source is hidden or a system file
  bool selfExtracting = false;  // of a new archive
  bool volumes = false;
};

struct PackerCall {
  Command command;
  std::string list;  // to be written to the list file before the program starts
};

// What to run, one after the other: several when the names do not fit one command line. Nothing: the program
// would take one of the names for a pattern, a switch or two names.
std::optional<std::vector<PackerCall>> PackerCalls(const PackerProgram& program, const PackerTask& task,
                                                   const std::string& listFile);

}  // namespace archives
