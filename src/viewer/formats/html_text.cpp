#include "viewer/formats/html_text.h"

#include <algorithm>
#include <array>
#include <set>
#include <unordered_map>

#include "foundation/text/number_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/files/new_file.h"
#include "viewer/formats/html_entities.h"

namespace viewer {
namespace {

constexpr std::size_t kBlock = 256 << 10;
constexpr std::size_t kLongestTag = 16 << 10;  // attributes further on are not seen
constexpr int kDeepestList = 32;
constexpr std::string_view kLineEnd = "\r\n";

bool IsBreak(char c) {
  return c == '\r' || c == '\n';
}

// Reads the page block by block. Ahead() holds at least kLongestTag bytes, unless the page ends.
class Input {
 public:
  Input(const Source& page, std::stop_token stop) : reader_(page), stop_(std::move(stop)) {}
  bool Failed() const { return reader_.Error() || stop_.stop_requested(); }

  std::string_view Ahead() {
    if (!ended_ && bytes_.size() - at_ < kLongestTag) Refill();
    return std::string_view(bytes_).substr(at_);
  }
  void Skip(std::size_t count) { at_ += count; }
  void SkipPast(std::string_view end) {
    for (std::string_view ahead; !(ahead = Ahead()).empty();) {
      if (const std::size_t found = ahead.find(end); found != ahead.npos) return Skip(found + end.size());
      Skip(ended_ ? ahead.size() : ahead.size() - end.size());
    }
  }

 private:
  void Refill() {
    std::string more = reader_.Read(read_, kBlock);
    read_ += more.size();
    ended_ = more.size() < kBlock || Failed();
    std::ranges::replace(more, '\0', ' ');
    bytes_ = bytes_.substr(std::exchange(at_, 0)) + more;
  }

  SourceReader reader_;
  const std::stop_token stop_;
  std::string bytes_;
  std::size_t at_ = 0;
  Position read_ = 0;
  bool ended_ = false;
};

// Collects the text. A long one goes into a temporary file.
class Output {
 public:
  bool on = false, atLineStart = true, breakPending = false, blankWritten = false;

  Position Count() const { return flushed_ + std::ssize(text_); }
  bool WantsNoBlank() const { return blankWritten || atLineStart || breakPending; }

  void Write(std::string_view text) {
    if (!on || text.empty()) return;
    if (std::exchange(breakPending, false) && !IsBreak(text[0])) Write(kLineEnd);
    atLineStart = IsBreak(text.back());
    if (Count() == 0) text.remove_prefix(std::min(text.find_first_not_of(kLineEnd), text.size()));
    text_ += text;
    if (text_.size() >= kBlock) Flush();
  }
  void Words(std::string_view text) {
    if (WantsNoBlank()) text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    Write(text);
  }
  void NewLine() {
    if (!atLineStart) Write(kLineEnd);
  }
  void EndParagraph() { breakPending |= !atLineStart; }

  std::optional<Source> Finish() {
    if (flushed_ == 0) return Source::OfText(std::move(text_));
    Flush();
    if (error_) return std::nullopt;
    return Source{.path = file_->Path(), .temporary = file_};
  }

 private:
  void Flush() {
    if (flushed_ == 0) error_ = file_->Create();
    if (!error_) error_ = file_->Contents().Write(text_.data(), text_.size());
    flushed_ += text_.size();
    text_.clear();
  }

  std::string text_;
  std::shared_ptr<TempFile> file_ = std::make_shared<TempFile>();
  Position flushed_ = 0;
  IoError error_ = 0;
};

enum class TextFrom { Body, EndOfHead, Beginning };

class Converter {
 public:
  Converter(const Source& page, const HtmlOptions& options, std::stop_token stop, TextFrom from)
      : in_(page, std::move(stop)), options_(options), from_(from) {
    out_.on = from == TextFrom::Beginning;
  }

  std::optional<HtmlText> Run() {
    for (std::string_view ahead; !(ahead = in_.Ahead()).empty();) ahead[0] == '<' ? Tag(ahead) : Text(ahead);
    CloseLink();
    const std::optional<Source> text = out_.Finish();
    if (!text || in_.Failed()) return std::nullopt;
    result_.text = *text;
    return std::move(result_);
  }
  bool bodySeen = false, headEnded = false;

 private:
  void Text(std::string_view ahead) {
    std::size_t used = 1;
    if (!unshown_.empty() || !out_.on) {
      used = std::min(ahead.find('<'), ahead.size());
    } else if (IsHtmlSpace(ahead[0]) && keptSpace_.empty()) {
      if (!out_.WantsNoBlank()) out_.Write(" ");
      out_.blankWritten = true;
    } else {
      if (ahead[0] == '&')
        out_.Write(DecodeHtmlEntity(ahead, used = 0, options_.codePage));
      else
        out_.Write(ahead.substr(0, 1));
      out_.blankWritten = false;
    }
    in_.Skip(used);
  }

  // A tag ends with its ">", or where another one begins.
  void Tag(std::string_view ahead) {
    if (!unshown_.empty() && !StartsWithNoCase(ahead, "</" + unshown_)) return in_.Skip(1);
    blankBeforeTag_ = std::exchange(out_.blankWritten, false);
    if (ahead.starts_with("<!--")) {
      in_.Skip(2);
      return in_.SkipPast("-->");
    }
    const std::size_t end = std::min(ahead.find_first_of("<>", 1), ahead.size());
    tag_ = ahead.substr(1, end - 1);
    name_ = LowerAscii(tag_.substr(0, tag_.find_first_of(" \t\r\n/", 1)));
    CarryOut();
    if (!name_.starts_with('/')) AddAnchor(Attribute("id"));
    in_.Skip(end);
    if (end == ahead.size() || ahead[end] == '>') in_.SkipPast(">");
  }

  void CarryOut() {
    using Action = void (*)(Converter&);
    static const auto kActions = [] {
      const std::pair<std::string_view, Action> rows[] = {
          {"body", [](Converter& c) { c.out_.on = c.bodySeen = true; }},
          {"frameset", [](Converter& c) { c.out_.on = true; }},
          {"/head", [](Converter& c) { c.EndHead(); }},
          {"script style", [](Converter& c) { c.unshown_ = c.tag_.ends_with('/') ? "" : c.name_; }},
          {"/script /style", [](Converter& c) { c.unshown_.clear(); }},
          {"a", [](Converter& c) { c.OpenLink(); }},
          {"/a", [](Converter& c) { c.CloseLink(); }},
          {"frame", [](Converter& c) { c.Frame(); }},
          {"area", [](Converter& c) { c.Area(); }},
          {"img", [](Converter& c) { c.Image(); }},
          {"pre xmp tt", [](Converter& c) { c.keptSpace_.emplace(c.name_); }},
          {"/pre /xmp /tt", [](Converter& c) { c.EndKeptSpace(); }},
          {"br", [](Converter& c) { c.out_.Write(kLineEnd); }},
          {"hr", [](Converter& c) { c.out_.Write("\r\n" + std::string(36, '-') + "\r\n"); }},
          {"map blockquote div center dl dd", [](Converter& c) { c.out_.NewLine(); }},
          {"p h0 h1 h2 h3 h4 h5 h6 h7 h8 h9", [](Converter& c) { c.Paragraph(); }},
          {"dt /table /dl /div /center /p /dd /dt /blockquote /h0 /h1 /h2 /h3 /h4 /h5 /h6 /h7 /h8 /h9",
           [](Converter& c) { c.out_.EndParagraph(); }},
          {"table", [](Converter& c) { c.firstCell_ = true; }},
          {"tr", [](Converter& c) { c.Row(); }},
          {"th td", [](Converter& c) { c.out_.Write(std::exchange(c.firstCell_, false) ? "" : "  "); }},
          {"ol ul menu dir", [](Converter& c) { c.OpenList(); }},
          {"/ol /ul /menu /dir", [](Converter& c) { c.CloseList(); }},
          {"li", [](Converter& c) { c.Item(); }},
      };
      std::unordered_map<std::string_view, Action> actions;
      for (const auto& [names, action] : rows)
        for (const std::string_view name : Split(names, ' ')) actions[name] = action;
      return actions;
    }();
    if (const auto found = kActions.find(name_); found != kActions.end()) found->second(*this);
  }

  std::string Attribute(std::string_view name) const {
    return GetTagAttribute(tag_, name, options_.codePage);
  }
  static std::string Label(std::string own, std::string_view address, const char* otherwise) {
    if (own.empty()) own = StrAfterLast(address, '/');
    return own.empty() ? otherwise : own;
  }

  void EndHead() {
    headEnded = true;
    out_.on |= from_ == TextFrom::EndOfHead;
  }
  void EndKeptSpace() {
    out_.NewLine();
    keptSpace_.erase(name_.substr(1));
  }
  void Paragraph() {
    if (!link_ && !out_.atLineStart) out_.Write("\r\n\r\n");
  }
  void Row() {
    out_.NewLine();
    firstCell_ = true;
  }

  void AddAnchor(std::string name) {
    if (name.starts_with('#')) name.erase(0, 1);
    if (!name.empty()) result_.anchors.push_back({std::move(name), out_.Count()});
  }
  void BeginLink(std::string target) {
    CloseLink();
    link_ = Link{std::move(target), {out_.Count(), 0}};
    const bool atLineStart = out_.atLineStart;
    if (options_.braces) out_.Write("{");
    out_.atLineStart = atLineStart;
  }
  void OpenLink() {
    CloseLink();
    if (std::string target = Attribute("href"); !target.empty()) {
      out_.blankWritten = blankBeforeTag_;
      BeginLink(std::move(target));
    }
    AddAnchor(Attribute("name"));
  }
  void CloseLink() {
    if (!link_) return;
    if (options_.braces) out_.Write("}");
    link_->text.end = out_.Count();
    if (!link_->target.empty()) result_.links.push_back(std::move(*link_));
    link_.reset();
  }
  void WholeLink(std::string target, std::string_view label) {
    BeginLink(std::move(target));
    out_.Words(label);
    CloseLink();
  }

  void Frame() {
    WholeLink(Attribute("src"), Label(Attribute("name"), Attribute("src"), "frame"));
    out_.Write(kLineEnd);
  }
  void Area() {
    const std::string target = Attribute("nohref").empty() ? Attribute("href") : "";
    const std::string label = Label(Attribute("alt"), target, "imagemap");
    target.empty() ? out_.Words(label) : WholeLink(target, label);
  }
  void Image() {
    std::string label = link_ ? Label(Attribute("alt"), Attribute("src"), "image") : Attribute("alt");
    if (label.empty()) {
      label = Attribute("usemap");
      if (!label.empty()) out_.Write(kLineEnd);
      if (label.starts_with('#')) label.erase(0, 1);
    }
    if (label.empty() || (label == "." && !link_)) return;
    out_.Write("[");
    out_.Words(label);
    out_.Write("]");
  }

  void OpenList() {
    const bool numbered = name_ == "ol";
    if (!numbered) out_.NewLine();
    if (++depth_ >= kDeepestList) return;
    numbers_[depth_].reset();
    if (numbered) numbers_[depth_] = ParseInteger(Attribute("start")).value_or(1);
  }
  void CloseList() {
    if (depth_ > 0) --depth_;
    if (depth_ == 0) out_.NewLine();
  }
  void Item() {
    out_.NewLine();
    out_.Write(std::string(2 * std::min<std::int64_t>(depth_, kDeepestList), ' '));
    const bool numbered = depth_ < kDeepestList && numbers_[depth_];
    out_.Write(numbered ? std::to_string((*numbers_[depth_])++) + ". " : "* ");
    out_.atLineStart = true;  // so that white space behind the bullet is dropped
  }

  Input in_;
  Output out_;
  const HtmlOptions options_;
  const TextFrom from_;
  HtmlText result_;
  std::string_view tag_;
  std::string name_;
  std::optional<Link> link_;                                       // that is open
  std::set<std::string> keptSpace_;                                // open tags within which white space stays
  std::array<std::optional<std::int64_t>, kDeepestList> numbers_;  // of the next item, by depth
  std::int64_t depth_ = 0;
  std::string unshown_;  // the open tag whose contents are no text: "script" or "style"
  bool firstCell_ = false, blankBeforeTag_ = false;
};

}  // namespace

std::optional<HtmlText> HtmlToText(const Source& page, const HtmlOptions& options, std::stop_token stop) {
  Converter fromBody(page, options, stop, TextFrom::Body);
  std::optional<HtmlText> text = fromBody.Run();
  if (!text || fromBody.bodySeen) return text;
  return Converter(page, options, stop, fromBody.headEnded ? TextFrom::EndOfHead : TextFrom::Beginning).Run();
}

const Link* LinkAtOffset(std::span<const Link> links, Position at) {
  const auto link =
      std::ranges::partition_point(links, [at](const Link& each) { return each.text.end <= at; });
  return link != links.end() && link->text.begin <= at ? &*link : nullptr;
}

}  // namespace viewer
