#include <QtGlobal>
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "bench.h"

namespace {

struct Subcommand {
  const char* name;
  const char* arguments;
  const char* what;
  int (*run)(const Arguments&);

  std::size_t Count() const {
    return *arguments ? std::ranges::count(std::string_view(arguments), ' ') + 1 : 0;
  }
};

constexpr Subcommand kSubcommands[] = {
    {"list", "FOLDER", "reads a folder and sorts it by name, as a panel does", BenchList},
    {"copy", "SOURCE TARGET", "copies a file or folder to a new name, beside cp -a", BenchCopy},
    {"delete", "FOLDER", "deletes a folder with all its contents, beside rm -rf of a copy of it",
     BenchDelete},
    {"pack", "FOLDER ARCHIVE", "packs into a .zip, .tar or .tgz, beside zip -r, tar and pigz", BenchPack},
    {"unpack", "ARCHIVE FOLDER", "unpacks an archive (a .tgz to its .tar), beside unzip, gzip or tar",
     BenchUnpack},
    {"test", "ARCHIVE", "tests an archive, beside unzip -t, or gzip -t and zlib", BenchTest},
    {"enter", "ARCHIVE", "shows an archive in a panel, beside unzip -l", BenchEnter},
    {"find", "FOLDER TEXT", "searches the readable files of a tree for an exact text, beside rg -uuu -lF",
     BenchFind},
    {"duplicates", "FOLDER",
     "finds the readable files of a tree that have the same contents, beside jdupes -r", BenchDuplicates},
    {"sync", "LEFT RIGHT", "compares two trees and copies files from left to right, beside rsync -a",
     BenchSync},
    {"checksum", "FOLDER FILE.md5", "writes the checksums of a tree, beside md5sum", BenchChecksum},
    {"compare", "FILE FILE", "compares two texts line by line, beside diff", BenchCompare},
    {"rename", "", "types a mask into the multi-rename tool with 100,000 files", BenchRename},
    {"view", "FILE", "opens a file in the viewer, goes to its end and to its middle", BenchView},
    {"search", "FILE TEXT", "searches a file as the viewer does, beside grep -cF", BenchSearch},
    {"get", "URL FOLDER", "downloads a file or tree into a folder, beside curl or lftp's mirror", BenchGet},
    {"put", "PATH URL", "uploads a file or tree as URL (into it, with a final /), beside curl or lftp",
     BenchPut},
    {"cable", "FILE TARGET", "sends a file over the port pair to a server in this program", BenchCable},
    {"listing", "", "parses a server's listing of 100,000 lines", BenchListing},
    {"scroll", "", "scrolls a list of a hundred rows and one of a million", BenchScroll},
    {"keys", "FOLDER", "presses keys in the main window, until their effect is seen", BenchKeys},
    {"compare-panels", "", "compares two panels of 100,000 files", BenchComparePanels},
    {"tabs", "FOLDER", "switches between two tabs, beside loading their folder", BenchTabs},
    {"panel", "FOLDER", "loads, sorts and selects in a panel, beside ls -l", BenchPanel},
    {"start", "", "starts the program ten times until its window and both panels are there", BenchStart},
};

bool alone = false;

int ShowUsage() {
  std::puts(
      "Usage: zarvane-bench [--alone] SUBCOMMAND ARGUMENTS\n--alone: the program's own work once, without "
      "its peers");
  for (const Subcommand& each : kSubcommands)
    std::printf("  %s %s\n      %s\n", each.name, each.arguments, each.what);
  return kBadArguments;
}

int Run(const Subcommand& subcommand, const Arguments& arguments) {
  // An empty path would stand for the current folder.
  if (arguments.size() != subcommand.Count() || std::ranges::any_of(arguments, &std::string::empty)) {
    std::fprintf(stderr, "Usage: zarvane-bench [--alone] %s %s\n", subcommand.name, subcommand.arguments);
    return kBadArguments;
  }
  if (qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY"))
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
  const int code = subcommand.run(arguments);
  if (code == 0 && !SilentHost::complained) return 0;
  std::fprintf(stderr, "zarvane-bench: %s failed\n", subcommand.name);
  return code ? code : 1;
}

}  // namespace

bool Alone() {
  return alone;
}

int main(int count, char** words) {
  alone = count > 1 && std::string_view(words[1]) == "--alone";
  count -= alone;
  words += alone;
  if (count < 2) return ShowUsage();
  for (const Subcommand& each : kSubcommands)
    if (std::string_view(words[1]) == each.name) return Run(each, Arguments(words + 2, words + count));
  return ShowUsage();
}
