#include "archives/zip/zip_records.h"

#include <algorithm>

#include "archives/bytes.h"
#include "archives/pack/pack_output.h"
#include "archives/pack/sources.h"
#include "platform/unicode.h"

namespace archives {
namespace {

using namespace zip_field;
constexpr std::uint32_t kInZip64 = 0xFFFFFFFF;
constexpr std::uint16_t kZip64Version = 45;

template <class Field>
std::string Capped(std::uint64_t number) {
  return BytesOf(static_cast<Field>(std::min<std::uint64_t>(number, static_cast<Field>(-1))));
}

// The ZIP64 block holds the sizes that the header cannot, then such an offset, then such a disk.
void PlaceInHeader(ZipMember& member) {
  const bool far = member.place.offset >= kInZip64;
  if (far || U32(member.header, kOffset) == kInZip64 || U16(member.header, kDisk) == 0xFFFF) {
    const int sizes = (U32(member.header, kSize) == kInZip64) + (U32(member.header, kPackedSize) == kInZip64);
    std::string block(FindExtraBlock(member.extra, kZip64Block).value_or("").substr(0, 8 * sizes));
    if (far) block += BytesOf<std::uint64_t>(member.place.offset);
    member.extra =
        (block.empty() ? "" : BytesOf(kZip64Block) + BytesOf<std::uint16_t>(block.size()) + block) +
        WithoutExtraBlock(member.extra, kZip64Block);
    if (far && U8(member.header, kNeeded) < kZip64Version) member.Set16(kNeeded, kZip64Version);
  }
  member.Set16(kDisk, member.place.disk);
  member.Set32(kOffset, far ? kInZip64 : member.place.offset);
}

struct Directory {
  ZipPosition begin;
  std::uint64_t size = 0, count = 0, countOnDisk = 0;
  int lastDisk = 0;
};

std::string EndRecords(const Directory& directory, ZipPosition at, std::string_view comment) {
  const ZipPosition begin = directory.count ? directory.begin : at;
  const std::uint64_t onDisk = at.disk == directory.lastDisk ? directory.countOnDisk : 0;
  std::string end;
  if (directory.count >= 0xFFFF || directory.size >= kInZip64 || begin.offset >= kInZip64) {
    constexpr std::uint64_t kRestOfRecord = 44;
    end.append(kZip64EndMark) += BytesOf(kRestOfRecord) + BytesOf(kZip64Version) + BytesOf(kZip64Version) +
                                 BytesOf<std::uint32_t>(at.disk) + BytesOf<std::uint32_t>(begin.disk) +
                                 BytesOf(onDisk) + BytesOf(directory.count) + BytesOf(directory.size) +
                                 BytesOf(begin.offset);
    end.append(kZip64LocatorMark) +=
        BytesOf<std::uint32_t>(at.disk) + BytesOf(at.offset) + BytesOf<std::uint32_t>(at.disk + 1);
  }
  end.append(kZipEndMark) += Capped<std::uint16_t>(at.disk) + Capped<std::uint16_t>(begin.disk) +
                             Capped<std::uint16_t>(onDisk) + Capped<std::uint16_t>(directory.count) +
                             Capped<std::uint32_t>(directory.size) + Capped<std::uint32_t>(begin.offset) +
                             Capped<std::uint16_t>(comment.size());
  return end.append(comment);
}

}  // namespace

void ZipMember::Set16(std::size_t field, std::uint16_t value) {
  header.replace(field, sizeof value, BytesOf(value));
}

void ZipMember::Set32(std::size_t field, std::uint32_t value) {
  header.replace(field, sizeof value, BytesOf(value));
}

void ZipMember::SetName(std::string_view innerName) {
  name = HostName(innerName);
  const bool ascii = std::ranges::all_of(name, [](unsigned char byte) { return byte < 0x80; });
  Set16(kFlags, (U16(header, kFlags) & ~kZipUtf8) | (ascii || !IsUtf8(name) ? 0 : kZipUtf8));
}

std::string ZipMember::LocalHeader() const {
  return std::string(kZipLocalMark) + header.substr(kNeeded, kNameLength - kNeeded) +
         BytesOf<std::uint16_t>(name.size()) + BytesOf<std::uint16_t>(extra.size()) + name + extra;
}

std::string WithoutExtraBlock(std::string_view extra, std::uint16_t tag) {
  std::string rest;
  while (!extra.empty()) {
    const std::string_view block = extra.substr(0, 4 + U16(extra, 2));
    if (U16(block, 0) != tag) rest += block;
    extra.remove_prefix(block.size());
  }
  return rest;
}

PackError WriteZipDirectory(std::span<const ZipMember> members, std::string_view comment,
                            const PutZipRecord& put) {
  Directory directory;
  for (ZipMember member : members) {
    PlaceInHeader(member);
    if (member.extra.size() > kZipLongestField) return pack::kDoesNotFit;
    member.Set16(kNameLength, member.name.size());
    member.Set16(kExtraLength, member.extra.size());
    member.Set16(kCommentLength, member.comment.size());
    const std::string record = member.header + member.name + member.extra + member.comment;
    ZipPosition place;
    if (PackError error = put([&](ZipPosition at) { return place = at, record; })) return error;
    if (directory.count++ == 0) directory.begin = place;
    directory.countOnDisk = place.disk == directory.lastDisk ? directory.countOnDisk + 1 : 1;
    directory.lastDisk = place.disk;
    directory.size += record.size();
  }
  return put([&](ZipPosition at) { return EndRecords(directory, at, comment); });
}

}  // namespace archives
