#include "tools/encode/encoder.h"

#include <algorithm>
#include <random>

#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "platform/files/file.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "tools/encode/alphabets.h"
#include "tools/part_names.h"

namespace tools {

namespace {

constexpr struct Format {
  const Alphabet& alphabet;
  std::size_t bytesPerLine;
  bool counts;  // a line begins with the number of its bytes
  const char *extension, *title;
} kFormats[] = {
    {kBase64, 57, false, ".b64", "MIME: "},
    {kUue, 45, true, ".uue", "UUE: "},
    {kXxe, 45, true, ".xxe", "XXE: "},
};

constexpr int kFewestLines = 10;

void WriteLine(OutputFile& file, const Format& format, std::string_view bytes) {
  char line[80], *end = line;
  if (format.counts) *end++ = format.alphabet.Letter(bytes.size());
  const auto byte = [&](std::size_t at) {
    return at < bytes.size() ? static_cast<unsigned char>(bytes[at]) : 0u;
  };
  for (std::size_t at = 0; at < bytes.size(); at += 3) {
    const unsigned group = byte(at) << 16 | byte(at + 1) << 8 | byte(at + 2);
    for (const int shift : {18, 12, 6, 0}) *end++ = format.alphabet.Letter(group >> shift);
  }
  if (!format.counts) std::fill(end - (3 - bytes.size() % 3) % 3, end, '=');
  *end++ = '\r';
  *end++ = '\n';
  file.Write({line, end});
}

// Short names stay within eight characters.
std::string FirstBase(std::string_view base, std::uint64_t parts) {
  constexpr std::size_t kShort = 8;
  if (parts <= 1) return std::string(base);
  const std::size_t digits = std::to_string(parts).size();
  if (CharacterCount(base) <= kShort) base = FirstCharacters(base, kShort - std::min(digits, kShort));
  return std::string(base) + std::string(digits - 1, '0') + '1';
}

std::string NewMessageId() {
  std::random_device random;
  std::string id(32, '0');
  for (char& digit : id) digit += random() % 10;
  return id;
}

class Encoder {
 public:
  Encoder(const EncodeRequest& request, OperationHost& host, Progress& progress)
      : request_(request),
        host_(host),
        progress_(progress),
        format_(kFormats[static_cast<int>(request.encoding)]),
        bytesPerPart_(std::max(request.linesPerFile, kFewestLines) * format_.bytesPerLine) {}

  ToolResult Run() {
    result_.name = request_.input;
    result_.code = Encode();
    return result_;
  }

 private:
  int Encode() {
    if (input_.Open(request_.input, Access::Read) != 0 || input_.Stat(source_) != 0) return kNoInput;
    if (request_.folder.empty()) return kNoOutput;
    if (!IsDirectory(request_.folder)) return kNoFolder;
    parts_ = std::max<std::uint64_t>((source_.size + bytesPerPart_ - 1) / bytesPerPart_, 1);
    for (std::uint64_t number = 1; number <= parts_; ++number) {
      if (!CreatePart()) return kStopped;
      output_->Write(Header(number));
      if (const int code = WriteLines(std::min(bytesPerPart_, source_.size - done_))) return code;
      if (number == parts_) WriteEnd();
      if (SavedSince(request_.input, source_)) return kReadError;
      if (output_->Commit() != 0) return kWriteError;
      result_.folders.emplace(FolderOf(output_->Path()));
    }
    return kSucceeded;
  }

  std::string NextPath() const {
    if (!output_)
      return AddBackslash(request_.folder) + FirstBase(BaseOf(NameOf(request_.input)), parts_) +
             format_.extension;
    const std::string& last = output_->Path();
    const auto next = NextPartName(NameOf(last), Counting::BeforeDot);
    return next ? std::string(FolderOf(last)) + *next : last;
  }

  bool CreatePart() {
    const std::string last = output_ ? output_->Path() : request_.input;
    return AskForOutputName(host_, {.folders = folders_,
                                    .path = NextPath(),
                                    .isInput =
                                        [&](const std::string& path) {
                                          return SameFile(path, request_.input) || SameFile(path, last);
                                        },
                                    .take =
                                        [this](const std::string& path, bool replaces) {
                                          progress_.Text(format_.title + DisplayName(NameOf(path)));
                                          return output_.emplace().Create(path, replaces);
                                        }});
  }

  std::string Header(std::uint64_t number) const {
    const std::string name = NameForContents(NameOf(request_.input));
    if (format_.counts) return number == 1 ? "begin 644 " + name + "\r\n" : "";
    std::string header = number == 1 ? "MIME-Version: 1.0\r\n" : "";
    if (parts_ > 1)
      header += "Content-Type: message/partial;\r\n  id=\"" + id_ +
                "\";\r\n  number=" + std::to_string(number) + "; total=" + std::to_string(parts_) +
                "\r\n\r\n";
    if (number == 1)
      header += "Content-Type: application/octet-stream; name=\"" + name +
                "\"\r\nContent-Transfer-Encoding: base64\r\nContent-Disposition: attachment; filename=\"" +
                name + "\"\r\n\r\n";
    return header;
  }

  int WriteLines(std::uint64_t bytes) {
    while (bytes > 0) {
      if (!progress_.GoOn()) return kStopped;
      const std::size_t wanted = std::min<std::uint64_t>(bytes, block_.size());
      if (std::size_t count = 0; input_.Read(block_.data(), wanted, count) != 0 || count < wanted)
        return kReadError;
      const std::string_view read(block_.data(), wanted);
      for (std::size_t at = 0; at < wanted; at += format_.bytesPerLine)
        WriteLine(*output_, format_, read.substr(at, format_.bytesPerLine));
      if (output_->Failed()) return kWriteError;
      if (format_.counts) sum_ = BsdSum(read, sum_);
      bytes -= wanted;
      ShowPercent(progress_, done_ += wanted, source_.size);
    }
    return kSucceeded;
  }

  void WriteEnd() {
    WriteLine(*output_, format_, {});
    if (format_.counts)
      output_->Write("end\r\nsum -r/size " + std::to_string(sum_) + "/" + std::to_string(source_.size) +
                     "\r\n");
  }

  const EncodeRequest& request_;
  OperationHost& host_;
  Progress& progress_;
  const Format& format_;
  const std::uint64_t bytesPerPart_;
  const std::string id_ = NewMessageId();
  std::string block_ = std::string(format_.bytesPerLine * 8192, '\0');  // whole lines
  File input_;
  Entry source_;
  std::optional<OutputFile> output_;
  std::uint64_t done_ = 0, parts_ = 1;
  std::uint16_t sum_ = 0;
  SeenFolders folders_;
  ToolResult result_;
};

}  // namespace

int EncodedLineLength(Encoding encoding) {
  const Format& format = kFormats[static_cast<int>(encoding)];
  return format.counts + static_cast<int>(format.bytesPerLine) / 3 * 4 + 2;
}

ToolResult EncodeFile(const EncodeRequest& request, OperationHost& host, Progress& progress) {
  return Encoder(request, host, progress).Run();
}

}  // namespace tools
