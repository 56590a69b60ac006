#include "remote/transport.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "foundation/text/mask_list.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"
#include "platform/clock.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "remote/transfer_meter.h"

namespace remote {
namespace {

// "/a/./b/../c" is "/a/c".
std::string WithoutDots(std::string_view path) {
  if (!path.starts_with('/')) return std::string(path);
  std::string plain;
  for (const std::string_view part : Split(path, '/')) {
    if (part == "..")
      plain.resize(plain.empty() ? 0 : plain.rfind('/'));
    else if (!part.empty() && part != ".")
      (plain += '/') += part;
  }
  return plain.empty() ? "/" : plain;
}

}  // namespace

TransportUse::TransportUse(TProtoFtp& transport, const TransportJob& job)
    : transport_(transport), before_(transport.job_) {
  transport.job_.emplace(TransportJob(job));
}

TransportUse::~TransportUse() {
  transport_.job_.reset();
  if (before_) transport_.job_.emplace(*before_);
}

TProtoFtp::TProtoFtp(ConnectionSettings settings)
    : settings_(std::move(settings)), directory_(settings_.startDirectory) {}

bool TProtoFtp::StayConnected() {
  return StillConnected() || (!Cancelled() && Connect() == ConnectResult::Connected);
}

bool TProtoFtp::ReadyCheck() {
  if (!Connected() && !Job().events.offersToReconnect) ShowFtpError(text::kNotConnected);
  return Connected() && !Cancelled();
}

void TProtoFtp::SetShowHiddenFiles(bool show) {
  settings_.showHidden = show;
  ClearListingCache();
}

bool TProtoFtp::BeInDirectory(std::string_view fullPath) {
  constexpr int kSureMs = 5000;  // another program can move it away, and put a new one in its place
  const std::string wanted(fullPath);
  if (wanted.empty() || !ReadyCheck()) return false;
  const auto isThere = [&] { return SameRemotePath(GetDirectory(), wanted); };
  if (NowMs() - enteredMs_ > kSureMs && isThere()) DoubtDirectory();
  if (!isThere() && !(Connected() && SetDirectory(wanted))) return false;
  enteredMs_ = NowMs();
  return true;
}

std::string TProtoFtp::RemotePathOf(std::string_view path) {
  return WithoutDots(path.starts_with('/') ? std::string(path)
                                           : AddSlash(GetDirectory()) + std::string(path));
}

std::string TProtoFtp::RemoteDirOf(std::string_view path) {
  const std::size_t slash = path.rfind('/');
  return slash == path.npos ? GetDirectory() : RemotePathOf(path.substr(0, std::max<std::size_t>(slash, 1)));
}

RawListing TProtoFtp::CachedOrFetchedListing(IoError& end) {
  const std::string directory = GetDirectory();
  end = kListingComplete;
  if (RawListing cached = cache_.Find(directory)) return cached;
  ReportStatus(LoadLangString(text::kGetDirectory), StatusKind::Traffic);
  auto raw = std::make_shared<std::string>();
  end = FetchListing(*raw);
  if (end == kListingComplete) cache_.Add(directory, raw);
  return raw;
}

bool Listing::IsWhole() const {
  return end == kListingComplete && std::ranges::all_of(unreadLines, IsHeadingOrSum);
}

Listing TProtoFtp::CachedListing() {
  Listing listing{.raw = std::make_shared<std::string>()};
  if (!ReadyCheck()) return listing;
  const std::int64_t since = NowMs();
  listing.raw = CachedOrFetchedListing(listing.end);
  std::string_view raw = *listing.raw;
  // Half a line would give half a name, which may be that of another entry.
  if (listing.end != kListingComplete) raw = raw.substr(0, raw.find_last_of("\r\n") + 1);
  ParseListing(raw, listing.entries);
  for (ListEntry& entry : listing.entries)
    if (entry.name.empty()) listing.unreadLines.push_back(std::move(entry.unreadLine));
  listing.showsItself = std::ranges::find(listing.entries, ".", &ListEntry::name) != listing.entries.end();
  std::erase_if(listing.entries,
                [](const ListEntry& entry) { return entry.name.empty() || IsDotDir(entry.name); });
  for (ListEntry& entry : listing.entries) entry.name = PathFromServer(entry.name);
  // Names that differ only by letters that the server cannot show look the same here. A command reaches one
  // of their files.
  std::unordered_set<std::string> names;
  std::erase_if(listing.entries, [&](const ListEntry& entry) {
    const bool again = !names.insert(entry.name).second;
    if (again) listing.unreadLines.push_back(entry.name);
    return again;
  });
  listing.readInMs = NowMs() - since;
  return listing;
}

Listing TProtoFtp::FreshListing() {
  InvalidateCachedListing(GetDirectory());
  Listing listing = CachedListing();
  listing.withDotNames = true;
  return listing;
}

void TProtoFtp::InvalidateCachedListing(std::string_view directory) {
  cache_.Drop(directory);
}

void TProtoFtp::InvalidateCachedTree(std::string_view directory) {
  InvalidateCachedListing(directory);
  cache_.DropTree(directory);
}

bool TProtoFtp::ChangeMode(std::string_view name, int mode) {
  return SendCommand("SITE chmod " + IntToOctal(mode, 3) + " " + std::string(name));
}

TransferMode TProtoFtp::TransferTypeFor(TransferMode mode, std::string_view name) const {
  if (mode != TransferMode::ByName) return mode;
  name = StrAfterLast(name, '/');
  const std::size_t version = name.find(';', name.rfind('.') + 1);  // VMS
  if (version != name.npos && version + 1 < name.size() && IsDigit(name[version + 1]))
    name = name.substr(0, version);
  const bool text = !Trimmed(settings_.textMasks).empty() && MaskList(settings_.textMasks).Matches(name);
  return text ? TransferMode::Text : TransferMode::Binary;
}

void TProtoFtp::ReportStatus(std::string_view line, StatusKind kind) const {
  const std::string slot = ConnectionNumber > 0 ? std::to_string(ConnectionNumber) + ":" : "";
  Job().events.Status(slot + TextFromFile(line), kind);
}

void TProtoFtp::ReportFileTransfer(std::string_view source, std::string_view target) const {
  Job().events.Names(std::string(source), std::string(target));
}

void TProtoFtp::ReportCopied(std::string_view source, std::string_view target, std::int64_t ms,
                             std::uint64_t bytes) const {
  ReportStatus(CopiedLine(source, target, ms, bytes), StatusKind::Copied);
}

void TProtoFtp::ShowFtpError(int text, bool withCancel) const {
  if (Job().unattended) return ReportStatus(LoadLangString(text), StatusKind::Error);
  const BoxButtons buttons = withCancel ? BoxButtons::OkCancel : BoxButtons::Ok;
  if (Job().host.Box({LoadLangString(text), "ftp", buttons, BoxIcon::Warning}) == kCancel && withCancel)
    Job().progress.Cancel();
}

bool TProtoFtp::AskFor(RequestKind kind, std::string& text) const {
  const bool ofFirewall = kind == RequestKind::FirewallUserName || kind == RequestKind::FirewallPassword;
  const std::string& firewall = settings_.firewall.host;
  const std::string& server = ofFirewall && !firewall.empty() ? firewall : settings_.hostname;
  std::string answer = text;
  if (Job().unattended || Cancelled() || !Job().events.RequestLogin(kind, server, answer)) return false;
  text = answer;
  return true;
}

}  // namespace remote
