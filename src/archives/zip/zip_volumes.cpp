#include "archives/zip/zip_volumes.h"

#include "archives/archive_texts.h"
#include "archives/formats/volumes.h"
#include "foundation/texts.h"

namespace archives {

Result ZipVolumes::Read(ZipPosition& at, char* to, std::size_t count, std::size_t& done) {
  for (done = 0;; at = {at.disk + 1, 0}) {
    const File* volume = Volume(at.disk);
    std::size_t got = 0;
    if (!volume || at.offset < 0 || volume->ReadAt(at.offset, to + done, count - done, got) != 0)
      return Result::CannotRead;
    done += got;
    at.offset += got;
    if (done == count || at.disk >= lastDisk_) return Result::Ok;
  }
}

const File* ZipVolumes::Volume(int disk) {
  if (disk == lastDisk_ || lastDisk_ == 0) return &last_;
  if (disk > lastDisk_) return nullptr;
  if (disk == openDisk_) return &open_;
  const std::string number = (disk + 1 < 10 ? "0" : "") + std::to_string(disk + 1);
  // From 100 on, some programs write the hundreds in the place of the "z".
  const std::string usual = WithExtension(path_, "z" + number);
  const bool bare = number.size() > 2 && !FindVolume(usual) && FindVolume(WithExtension(path_, number));
  TextQuestion question{.caption = "Unzip",
                        .prompt = FormatText(text::kInsertDisk, disk + 1),
                        .text = bare ? WithExtension(path_, number) : usual};
  if (!OpenVolume(host_, question, open_)) return nullptr;
  path_ = question.text;
  openDisk_ = disk;
  return &open_;
}

}  // namespace archives
