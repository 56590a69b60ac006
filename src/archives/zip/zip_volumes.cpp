#include "archives/zip/zip_volumes.h"

#include "archives/formats/volumes.h"
#include "archives/zip/zip_directory.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/drives/volumes.h"
#include "platform/paths.h"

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

bool ZipVolumes::MayChangeDisks() const {
  ::Volume volume;
  return host_ && VolumeOf(lastPath_, volume) == 0 && volume.kind == VolumeKind::Removable;
}

const File* ZipVolumes::Volume(int disk) {
  if (lastDisk_ == 0 || (disk == lastDisk_ && last_.IsOpen())) return &last_;
  if (disk > lastDisk_) return nullptr;
  if (disk == openDisk_) return &open_;
  openDisk_ = -1;
  TextQuestion question{
      .caption = "Unzip", .prompt = FormatText(text::kInsertDiskNumber, disk + 1), .text = PathOf(disk)};
  const bool otherDisk = !last_.IsOpen() || (!FindVolume(question.text) && MayChangeDisks());
  if (!(otherDisk ? ChangeDisk(disk) : OpenVolume(host_, question, open_))) return nullptr;
  if (!otherDisk) path_ = question.text;
  openDisk_ = disk;
  return &open_;
}

std::string ZipVolumes::PathOf(int disk) const {
  const std::string number = (disk + 1 < 10 ? "0" : "") + std::to_string(disk + 1);
  // From 100 on, some programs write the hundreds in the place of the "z".
  const std::string usual = WithExtension(path_, "z" + number), bare = WithExtension(path_, number);
  return number.size() > 2 && !FindVolume(usual) && FindVolume(bare) ? bare : usual;
}

// No file stays open, or the disk could not be unmounted. A spanned archive has one name on all its disks,
// and only the last of them tells its number.
bool ZipVolumes::ChangeDisk(int disk) {
  TextQuestion question{
      .caption = "Unzip", .prompt = FormatText(text::kInsertDiskNumber, disk + 1), .text = lastPath_};
  last_ = File();
  for (bool ask = disk == lastDisk_ || !FindVolume(PathOf(disk));; ask = true) {
    open_ = File();
    if (ask && host_->AskText(question) != kOk) return false;
    const std::string typed = FullPath(TypedPath(question.text));
    const std::string path = disk == lastDisk_ ? typed : FindVolume(PathOf(disk)).value_or(typed);
    if (open_.Open(path, Access::Read) != 0) continue;
    const std::optional<ZipEnd> end = FindZipEnd(open_);
    if ((end && end->disk == lastDisk_) == (disk == lastDisk_)) return true;
  }
}

}  // namespace archives
