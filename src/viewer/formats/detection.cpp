#include "viewer/formats/detection.h"

#include <algorithm>

#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/unicode.h"
#include "viewer/formats/html_entities.h"

namespace viewer {
namespace {

using namespace std::string_view_literals;

constexpr std::size_t kTextHead = 30720, kCharsetHead = 1024, kImageHead = 512, kDeclarationHead = 259,
                      kHtmlHead = 256, kMetaHead = 4096, kRtfHead = 127;
constexpr int kEnough = 5;

constexpr std::string_view kPictures =
    "gif jpg jpeg jfif tga tif tiff pcx png ani acr cam clp cpt cur dcx dib eps g3 iff img lbm lwf pbm pgm "
    "pcd "
    "ppm psd psp ps ras rle sfw iw44 djvu rgb dcm wbmp mos kdc xbm xpm swf fpx sgi jp2 j2k webp svg svgz";
constexpr std::string_view kPicturesWithoutSignature = "wbmp g3 dcm acr mos kdc xbm xpm img jp2 j2k svg svgz";
constexpr std::string_view kMedia =
    "avi wav mid rmi mp2 mp3 mpa mpg mpeg m1v wma wmv asf aif aiff au snd mp4 m4a mov mkv webm ogg oga ogv "
    "opus "
    "flac";

constexpr struct {
  std::size_t at;
  std::string_view bytes;
} kSignatures[] = {
    {6, "JFIF"},
    {6, "Exif"},
    {0, "\xFF\xD8\xFF"},
    {0, "GIF8"},
    {0, "BM"},
    {54, "90"},
    {0, "II"},
    {0, "MM"},
    {0, "\0\0\2\0"sv},
    {1, "PNG"},
    {1, "MNG"},
    {0, "\x59\xA6\x6A\x95"},
    {0, "PCD_OPA"},
    {0, "\xFF\xFF\xFF\xFF\xFF\xFF\xFF"},
    {0, "FORM"},
    {0, "AT&TFORM"},
    {0, "8BPS"},
    {0, "SFW"},
    {0, "FWS"},
    {0, "\xD0\xCF"},
    {0, "\x01\xDA"},
    {0, "\x50\xC3"},
    {0, "\xC5\xD0\xD3\xC6"},
    {0, "\xB1\x68\xDE\x3A"},
    {0, "\x07\x20\x4D"},
    {0, "WV\2\0GE"sv},
    {0, "Paint Shop Pro Image File"},
};

bool Holds(std::string_view text, auto piece) {
  return text.find(piece) != text.npos;
}

bool HasOneOf(std::string_view name, std::string_view extensions) {
  return std::ranges::any_of(Split(extensions, ' '),
                             [&](std::string_view each) { return HasExt(name, each); });
}

std::string LowerUpToZero(std::string_view head, std::size_t most) {
  return LowerAscii(head.substr(0, std::min(most, head.find('\0'))));
}

bool HasSignature(std::string_view head) {
  const auto spells = [&](std::size_t at, std::string_view bytes) {
    return at < head.size() && head.substr(at).starts_with(bytes);
  };
  const auto oneOf = [&](std::size_t at, std::string_view bytes) {
    return at < head.size() && Holds(bytes, head[at]);
  };
  const bool pcx = spells(0, "\x0A") && oneOf(1, "\0\2\3\5"sv) && oneOf(2, "\0\1"sv);
  const bool riff = spells(0, "RIFF") && (spells(8, "ACON") || spells(8, "WEBP"));
  const bool pnm = spells(0, "P") && oneOf(1, "123456");
  const bool tga = oneOf(1, "\0\1"sv) && oneOf(16, "\x08\x0F\x10\x18\x20");
  return pcx || riff || pnm || tga ||
         std::ranges::any_of(kSignatures, [&](const auto& each) { return spells(each.at, each.bytes); });
}

}  // namespace

bool HoldsUtf8Letters(std::string_view head) {
  head = head.substr(0, kLongestHead);
  if (head.size() >= kLongestHead) {  // without the last sequence, which may be cut
    for (int left = 3; left > 0 && (head.back() & 0xC0) == 0x80; --left) head.remove_suffix(1);
    if ((head.back() & 0xC0) == 0xC0) head.remove_suffix(1);
  }
  return std::ranges::any_of(head, [](char byte) { return byte & 0x80; }) && IsUtf8(head);
}

TextKind DetectTextKind(std::string_view name, std::string_view head) {
  if (head.starts_with("\xFF\xFE") || head.starts_with("\xFE\xFF")) return {ViewMode::Unicode};
  if (head.starts_with("\xEF\xBB\xBF") || HasExt(name, "utf") ||
      Holds(LowerUpToZero(head, kDeclarationHead), "utf-8"))
    return {ViewMode::Utf8};
  int score = 0;
  bool lines = false;
  for (const unsigned char byte : head.substr(0, kTextHead)) {
    score += (byte < 9 || byte == 11 || byte == 12) - (byte == ' ');
    lines |= byte == '\n' || byte == '\r';
    if (score >= kEnough) return {ViewMode::Binary};
  }
  if (HoldsUtf8Letters(head)) return {ViewMode::Utf8, true};
  return {lines ? ViewMode::Text : ViewMode::Binary};
}

FontKind DetectCharset(std::string_view head, FontKind otherwise) {
  if (HoldsUtf8Letters(head)) return otherwise;
  int oem = 0, ansi = 0;
  for (const char byte : head.substr(0, kCharsetHead)) {
    oem += Holds("\x81\x84\x8E\x94\x99\x9A\xB3\xBA\xCD", byte);  // umlauts and frames
    ansi += Holds("\xDC\xDF\xE4\xF6\xFC", byte);
    if (oem >= kEnough || ansi >= kEnough) break;
  }
  return (oem > 0) == (ansi > 0) ? otherwise : oem ? FontKind::Ascii : FontKind::Ansi;
}

bool LooksLikeHtml(std::string_view name, std::string_view head) {
  const std::string all = LowerAscii(head.substr(0, kTextHead));
  int score = StartsWithNoCase(StrAfterLast(name, '.'), "htm") + Holds(all, "<body");
  for (const char* tag : {"<html>", "<!doctype html", "<head>", "<title"})
    score += Holds(std::string_view(all).substr(0, kHtmlHead), tag);
  return score >= 2;
}

int DeclaredCodePage(std::string_view page) {
  if (page.starts_with("\xEF\xBB\xBF")) return kUtf8;
  const std::string head = LowerAscii(page.substr(0, kMetaHead));
  for (std::size_t at = 0; (at = head.find("<meta", at)) != head.npos; ++at) {
    const std::string_view tag = std::string_view(head).substr(at + 1, head.find('>', at) - at - 1);
    std::string charset = GetTagAttribute(tag, "charset", kWesternCodePage);
    const std::string content = GetTagAttribute(tag, "content", kWesternCodePage);
    if (const std::size_t found = content.find("charset="); charset.empty() && found != content.npos)
      charset = content.substr(found + std::string_view("charset=").size());
    if (const int codePage = CodePageNamed(Trimmed(charset.substr(0, charset.find(';'))))) return codePage;
  }
  return 0;
}

bool IsBitmapName(std::string_view name) {
  return HasOneOf(name, "bmp wmf emf ico");
}

bool IsViewerImage(std::string_view name, std::string_view head) {
  return HasOneOf(name, kPictures) &&
         (HasOneOf(name, kPicturesWithoutSignature) || HasSignature(head.substr(0, kImageHead)));
}

bool IsMediaName(std::string_view name) {
  return HasOneOf(name, kMedia);
}

bool IsRtfFile(std::string_view head) {
  const std::string text = LowerUpToZero(head, kRtfHead);
  return Holds(text, "{\\rtf1") || Holds(text, "{\\rtf\\");
}

}  // namespace viewer
