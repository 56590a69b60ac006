// What client and server of the cable share: opening the port, and how texts, files and listings travel.
// A command or a reply is one block; contents follow "SIZE " as numbered blocks.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/files/file.h"
#include "remote/cable/block_line.h"
#include "remote/listing/list_entry.h"
#include "remote/transport_events.h"

namespace remote::cable {

constexpr std::size_t kLongestText = 259;  // bytes

using Reporter = std::function<void(const std::string& line, StatusKind kind)>;

// By its name, "LPT1" to "LPT4"; any other means the first. Null: `refusal` says why.
std::unique_ptr<LptPort> OpenPort(std::string_view name, const std::stop_token& stop, const Reporter& report,
                                  std::string& refusal);

std::uint64_t ResumeOffset(std::uint64_t partSize);  // some kilobytes before its end

std::string ListingLine(const Entry& entry);
// False: a name that is a path has been left out. Names stay as they came.
bool ParseListingLines(std::string_view listing, std::vector<ListEntry>& entries);

// What is said of a file before its contents. -1: nothing.
struct FileFacts {
  std::int64_t time = -1, attributes = -1, size = -1;
  std::uint64_t offset = 0;  // where the contents begin
};

enum class Outcome {
  Done,
  Broken,     // by the line, the peer or a cancel
  Refused,    // the receiver does not want the file
  Different,  // the part that was to be continued is no beginning of it
  FileError,  // on this side
};

class Link {
 public:
  Link(LptPort& port, const TransportJob& job, Reporter report);
  BlockLine& Line() { return line_; }

  BlockResult SendText(std::string text);
  bool Say(std::string text) { return SendText(std::move(text)) == BlockResult::Done; }
  std::optional<std::string> ReceiveText();  // refused after a cancel
  void RefuseContents(const FileFacts& facts);

  // "TIME ", "ATTR ", "SIZE " and exactly so many bytes, from `offset` on.
  Outcome SendFile(File& file, const Entry& entry, std::uint64_t offset);
  // An old file stays as a backup until the new one is complete. The sender hears "accepted" only of what has
  // been written, and of the last block when the file is closed.
  Outcome ReceiveFile(std::string_view path, const FileFacts& facts);
  bool SendListing(std::string_view listing);  // with its "SIZE "
  bool ReceiveListing(std::uint64_t size, std::string& listing);

  std::function<void(std::size_t bytes)> OnBlock;  // of contents that have moved
  std::uint64_t Moved() const { return moved_; }

 private:
  using Giver = std::function<bool(std::string& block)>;  // fills it; false: it cannot
  Outcome SendContents(std::uint64_t count, const Giver& give);
  bool ReceiveContents(std::uint64_t count, const BlockLine::Taker& take);
  BlockResult Send(std::int32_t number, std::string_view data);
  void Count(std::size_t bytes);
  void Echo(std::string text) const;

  const TransportJob job_;
  const Reporter report_;
  BlockLine line_;
  std::uint64_t moved_ = 0;
};

}  // namespace remote::cable
