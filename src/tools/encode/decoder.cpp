#include "tools/encode/decoder.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "foundation/files/checksums.h"
#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"
#include "tools/encode/line_codecs.h"
#include "tools/encode/mail_header.h"

namespace tools {

namespace {

constexpr std::string_view kContentType = "content-type:", kNextMail = "From ", kYencBegin = "=ybegin ";

constexpr DecodedFiles::Kind kMimeBinary{"MIME: ", "mime", ".bin"}, kMimeText{"MIME: ", "mime", ".txt"},
    kUueFile{"UUE: ", "uue", ".txt"}, kXxeFile{"XXE: ", "xxe", ".txt"}, kYencFile{"yEnc: ", "yenc", ".txt"},
    kBinHexFile{"HQX: ", "code", ".bin"};

bool Mentions(std::string_view line, std::string_view lowerWord) {
  return LowerAscii(line).find(lowerWord) != std::string::npos;
}

// The name is the rest of the line, whatever it holds.
struct YencBegin {
  explicit YencBegin(std::string_view line) : parameters(line.substr(0, line.find("name="))) {
    if (parameters.size() < line.size()) name = line.substr(parameters.size() + 5);
  }
  std::string_view parameters, name;
};

class Decoder {
 public:
  Decoder(LineReader& input, DecodedFiles& files) : input_(input), files_(files) {}

  void Run() {
    while (!files_.MustStop() && !outOfOrder_) {
      if (const auto line = input_.Next())
        Take(*line);
      else if (input_.Code() || !GoOnInNextFile())
        break;
    }
    if (!input_.Code()) EndFile();
  }

 private:
  enum class Mode {
    Searching,
    Header,
    Body,
    BodyPaused,  // it goes on in the next message of a message/partial
    AfterBegin,
    Counted,  // UUE or XXE
    CountedPaused,
    BinHex,
    Yenc,
    YencPaused,
  };
  struct PartialMessage {
    std::optional<std::string> id;
    std::uint64_t number = 0, total = UINT64_MAX;
    bool GoesOn() const { return number > 0 && number < total; }
  };
  struct YencFile {
    std::optional<std::uint64_t> size;
    std::uint64_t decoded = 0, parts = 0;
    std::uint32_t crc = 0;  // of this part
    bool inParts = false;
  };

  void Take(std::string_view line) {
    const bool afterEmptyLine = std::exchange(wasEmpty_, line.empty());
    isMailbox_ |= !began_ && line.starts_with(kNextMail);
    began_ = true;
    if (isMailbox_ && afterEmptyLine && line.starts_with(kNextMail)) return BeginNextMail();
    switch (mode_) {
      case Mode::Searching:
        return Search(line);
      case Mode::Header:
        return TakeHeader(line);
      case Mode::Body:
        return TakeBody(line);
      case Mode::BodyPaused:
        return AwaitNextMessage(line);
      case Mode::AfterBegin:
        return BeginCounted(line);
      case Mode::Counted:
      case Mode::CountedPaused:
        return TakeCounted(line);
      case Mode::BinHex:
        return TakeBinHex(line);
      case Mode::Yenc:
        return TakeYenc(line);
      case Mode::YencPaused:
        return AwaitYencPart(line);
    }
  }

  bool GoOnInNextFile() {
    if (mode_ == Mode::BinHex && files_.IsOpen()) files_.Complain(kWrongChecksum);
    if (mode_ == Mode::Counted) mode_ = Mode::CountedPaused;
    if (mode_ == Mode::Body && partial_.GoesOn()) mode_ = Mode::BodyPaused;
    const bool unfinished =
        mode_ == Mode::CountedPaused || mode_ == Mode::Yenc || mode_ == Mode::YencPaused || partial_.GoesOn();
    if (unfinished && input_.OpenNextFile()) return true;
    if (unfinished || IsCutAttachment() || mode_ == Mode::AfterBegin) files_.Complain(kPartMissing);
    return false;
  }

  bool Open(const DecodedFiles::Kind& kind) {
    sum_ = 0;
    if (!files_.Open(name_, kind)) EndFile();
    return files_.IsOpen();
  }

  void WriteDecoded() {
    files_.Write(bytes_);
    bytes_.clear();
  }

  void EndFile() {
    if (std::exchange(lineEndDue_, false) && files_.IsOpen()) files_.Write("\n");
    files_.Close();
    name_.clear();
    bytes_.clear();
    transfer_ = Transfer::Plain;
    mode_ = Mode::Searching;
  }

  // The line belongs to something new.
  void BreakOff(std::string_view line) {
    files_.Complain(kPartMissing);
    EndFile();
    Search(line);
  }

  void Search(std::string_view line) {
    if (TakeBoundary(line)) {
      if (boundaryDue_) BeginHeader();
    } else if (MailHeader::Begins(line)) {
      BeginHeader();
      TakeHeader(line);
    } else if (const auto name = NameInBeginLine(line)) {
      name_ = *name;
      mode_ = Mode::AfterBegin;
    } else if (StartsWithNoCase(line, kYencBegin)) {
      BeginYenc(YencBegin(line));
    } else if (StartsWithNoCase(line, "sum -r") && !Mentions(line, "section")) {
      CheckSum(line);
    } else if (BinHexDecoder::Begins(line)) {
      binHex_ = {};
      mode_ = Mode::BinHex;
      TakeBinHex(line);
    }
  }

  // MIME

  void BeginHeader() {
    header_ = {};
    mode_ = Mode::Header;
  }

  // In a folder of mails.
  void BeginNextMail() {
    if (mode_ == Mode::Body && partial_.GoesOn()) {
      mode_ = Mode::BodyPaused;
    } else if (mode_ == Mode::Header || mode_ == Mode::Body) {
      if (IsCutAttachment()) files_.Complain(kPartMissing);
      lineEndDue_ = false;  // the empty line belongs to the folder
      EndFile();
    }
    boundaries_.clear();
    boundaryDue_ = false;
  }

  void TakeHeader(std::string_view line) {
    if (!Trimmed(line).empty()) return header_.Take(line);
    header_.End();
    const std::string& type = header_.Type();
    const bool resumes = files_.IsOpen();  // a file that came in part with an earlier mail
    if (type == "message/partial") {
      if (!partial_.GoesOn()) partial_ = {};
      CheckPartialHeader(header_.TypeField());
      mode_ = resumes ? Mode::Body : Mode::Searching;
    } else if (resumes && type.empty()) {
      mode_ = Mode::BodyPaused;
    } else {
      if (resumes) files_.Complain(kPartMissing);
      EndFile();
      if (type.starts_with("multipart/")) {
        if (!header_.Boundary().empty()) boundaries_.push_back("--" + header_.Boundary());
      } else if (type == "message/rfc822" && header_.Name().empty()) {
        BeginHeader();
      } else if (header_.HasFile() && header_.HowSent() != Transfer::Uuencode) {  // that has its own "begin"
        BeginBody();
      }
    }
  }

  void BeginBody() {
    name_ = header_.Name();
    transfer_ = header_.HowSent();
    base64_ = SixBitDecoder(kBase64);
    mode_ = Mode::Body;
  }

  void CheckPartialHeader(std::string_view line) {
    if (const auto id = GetHeaderParam(line, "id=")) {
      if (!partial_.id) partial_.id = *id;
      outOfOrder_ |= *partial_.id != *id;
    }
    if (GetHeaderParam(line, "number="))
      outOfOrder_ |=
          std::max<std::uint64_t>(GetHeaderNumber(line, "number=").value_or(1), 1) != ++partial_.number;
    partial_.total = GetHeaderNumber(line, "total=").value_or(partial_.total);
    if (outOfOrder_) files_.Complain(kPartMissing);
  }

  // Inner multiparts end with the one around them.
  bool TakeBoundary(std::string_view line) {
    if (!line.starts_with("--")) return false;
    const auto found = std::find_if(boundaries_.rbegin(), boundaries_.rend(), [&](const std::string& each) {
      const std::string_view rest = Trimmed(line.substr(std::min(each.size(), line.size())));
      return line.starts_with(each) && (rest.empty() || rest == "--");
    });
    if (found == boundaries_.rend()) return false;
    boundaryDue_ = Trimmed(line) == *found;
    boundaries_.erase(boundaryDue_ ? found.base() : found.base() - 1, boundaries_.end());
    return true;
  }

  bool IsCutAttachment() const { return boundaryDue_ && transfer_ == Transfer::Base64 && files_.IsOpen(); }

  // A part of a multipart goes to its boundary, whatever it holds. All else may end with what follows it.
  bool EndsData(std::string_view line) const {
    if (transfer_ == Transfer::Base64)
      return (!line.empty() && !kBase64.Has(line[0]) && line != "=" && line != "==") ||
             MailHeader::Begins(line) || line.starts_with(kNextMail);
    if (boundaries_.empty() && StartsWithNoCase(line, kContentType)) return true;
    return transfer_ == Transfer::Plain && name_.empty() &&
           (NameInBeginLine(line) || StartsWithNoCase(line, kYencBegin));
  }

  void TakeBody(std::string_view line) {
    if (TakeBoundary(line)) {
      if (!files_.IsOpen() && !name_.empty()) Open(kMimeBinary);  // an empty file
      lineEndDue_ = false;                                        // it belongs to the boundary
      EndFile();
      if (boundaryDue_) BeginHeader();
      return;
    }
    if (EndsData(line)) {
      if (transfer_ == Transfer::Base64 && files_.IsOpen() && partial_.GoesOn())
        mode_ = Mode::BodyPaused;
      else
        EndFile();
      return Take(line);
    }
    if (!files_.IsOpen() && !Open(transfer_ == Transfer::Base64 ? kMimeBinary : kMimeText)) return;
    if (transfer_ == Transfer::Base64) {
      if (!base64_.Decode(line, bytes_)) files_.Complain(kIllegalCharacters);
    } else {
      if (lineEndDue_) bytes_ += '\n';
      lineEndDue_ = transfer_ == Transfer::Plain || DecodeQuotedPrintable(line, bytes_);
      if (transfer_ == Transfer::Plain) bytes_ += line;
    }
    WriteDecoded();
  }

  void AwaitNextMessage(std::string_view line) {
    if (!MailHeader::Begins(line)) return;
    BeginHeader();
    TakeHeader(line);
  }

  // UUE and XXE

  void BeginCounted(std::string_view line) {
    alphabet_ = &AlphabetOfCountedLine(line);
    mode_ = Mode::Counted;
    if (Open(alphabet_ == &kUue ? kUueFile : kXxeFile)) TakeCounted(line);
  }

  void TakeCounted(std::string_view line) {
    if (NameInBeginLine(line)) return BreakOff(line);
    if (line.empty() || (mode_ == Mode::CountedPaused && line != "end" && !IsCountedLine(line, *alphabet_))) {
      mode_ = Mode::CountedPaused;
      if (partial_.GoesOn()) CheckPartialHeader(line);
      return;
    }
    if (line == "end" || alphabet_->Value(line[0]) == 0) return EndFile();
    mode_ = Mode::Counted;
    if (!DecodeCountedLine(line, *alphabet_, bytes_)) files_.Complain(kIllegalCharacters);
    sum_ = BsdSum(bytes_, sum_);
    WriteDecoded();
  }

  void CheckSum(std::string_view line) {
    line.remove_prefix(std::min(line.find_first_of("0123456789"), line.size()));
    unsigned told;
    const bool given = std::from_chars(line.data(), line.data() + line.size(), told).ec == std::errc();
    if (given && sum_ != 0 && told != sum_) files_.Complain(kWrongChecksum);
    sum_ = 0;
  }

  // BinHex

  void TakeBinHex(std::string_view line) {
    binHex_.Decode(line, bytes_);
    if (!binHex_.Name()) return;
    name_ = *binHex_.Name();
    if (!files_.IsOpen() && !Open(kBinHexFile)) return;
    WriteDecoded();
    if (!binHex_.Complete()) return;
    if (!binHex_.CrcMatches()) files_.Complain(kWrongChecksum);
    EndFile();
  }

  // yEnc

  void BeginYenc(const YencBegin& begin) {
    if (GetHeaderNumber(begin.parameters, "part=").value_or(1) != 1) return;
    name_ = begin.name;
    yenc_ = {.size = GetHeaderNumber(begin.parameters, "size=")};
    mode_ = Mode::Yenc;
    Open(kYencFile);
  }

  void TakeYenc(std::string_view line) {
    if (StartsWithNoCase(line, kYencBegin)) return BreakOff(line);
    if (line.starts_with("=yend")) return EndYencPart(line);
    if (line.starts_with("=ypart ")) {
      yenc_.inParts = true;
      if (GetHeaderNumber(line, "begin=") != yenc_.decoded + 1) mode_ = Mode::YencPaused;
      return;
    }
    const bool whole = DecodeYencLine(line, bytes_);
    yenc_.crc = Crc32(bytes_, yenc_.crc);
    yenc_.decoded += bytes_.size();
    WriteDecoded();
    if (!whole) BreakOff({});
  }

  void EndYencPart(std::string_view line) {
    const auto crc = GetHeaderNumber(line, yenc_.inParts ? "pcrc32=" : "crc32=", 16);
    if (crc && static_cast<std::uint32_t>(*crc) != yenc_.crc) files_.Complain(kWrongChecksum);
    ++yenc_.parts;
    yenc_.crc = 0;
    if (yenc_.inParts && (!yenc_.size || yenc_.decoded < *yenc_.size)) {
      mode_ = Mode::YencPaused;
      return;
    }
    if (yenc_.size && yenc_.decoded != *yenc_.size) files_.Complain(kPartMissing);
    EndFile();
  }

  void AwaitYencPart(std::string_view line) {
    if (!StartsWithNoCase(line, kYencBegin)) return;
    const YencBegin begin(line);
    const std::uint64_t next = yenc_.parts + 1;
    if (begin.name == name_ && GetHeaderNumber(begin.parameters, "part=").value_or(next) == next)
      mode_ = Mode::Yenc;
  }

  LineReader& input_;
  DecodedFiles& files_;
  Mode mode_ = Mode::Searching;
  std::string name_;   // as the data spell it
  std::string bytes_;  // of the current line

  MailHeader header_;
  Transfer transfer_ = Transfer::Plain;
  std::vector<std::string> boundaries_;
  bool boundaryDue_ = false;  // the last one began a part
  bool lineEndDue_ = false;   // of a text: before its next line, or at its end
  bool began_ = false, isMailbox_ = false, wasEmpty_ = false;
  PartialMessage partial_;
  bool outOfOrder_ = false;
  SixBitDecoder base64_{kBase64};

  const Alphabet* alphabet_ = &kUue;
  std::uint16_t sum_ = 0;
  BinHexDecoder binHex_;
  YencFile yenc_;
};

}  // namespace

ToolResult DecodeFile(const DecodeRequest& request, OperationHost& host, Progress& progress) {
  LineReader input(request.input, progress);
  if (input.Code()) return {kNoInput, request.input};
  if (request.folder.empty()) return {kNoOutput};
  if (!IsDirectory(request.folder)) return {kNoFolder};
  progress.Text(LoadLangString(text::kSeeking));
  DecodedFiles files(AddBackslash(request.folder), input, host, progress);
  Decoder(input, files).Run();
  return files.Finish();
}

}  // namespace tools
