// Any bytes as an archive: detection, the listing, the table of contents and every entry's data. What is not
// detected is read as the type that its length chooses.
#include <cstdlib>

#include "archives/table_of_contents.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/files/new_file.h"
#include "platform/paths.h"
#include "platform/process/environment.h"

using namespace archives;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  SetEnv("PATH", "");  // no outside programs
  static TempFile file;
  if (file.Path().empty() && file.Create() != 0) std::abort();
  File& contents = file.Contents();
  if (contents.Seek(0) || contents.Write(data, size) || contents.SetSize(size)) std::abort();

  constexpr int kTypes[] = {kZip, kArj, kLha, kRar, kGz, kTar, kCab, kAce};
  const std::unique_ptr<Archive> archive =
      OpenArchive(file.Path(), {.type = kTypes[size % std::size(kTypes)]});
  if (!archive) return 0;
  archive->SetPassword("secret");
  const TableOfContents table(*archive);
  for (const ArchiveEntry* entry : table.Below(*table.FindFolder(""))) {
    for (const std::string_view part : Split(entry->name, '\\')) {
      const std::string host = NameToHost(part);
      if (host.empty() || IsDotDir(host) || host.find('/') != host.npos) std::abort();
    }
    StringSink sink(1 << 20);
    archive->Extract(*entry, sink);
    if (!entry->link.empty()) table.Resolve(*entry, entry->link);
  }
  return 0;
}
