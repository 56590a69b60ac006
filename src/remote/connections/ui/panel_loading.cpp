#include "remote/connections/ui/panel_loading.h"

#include <QScopedValueRollback>
#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/url_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "platform/files/entry.h"
#include "remote/connections/addresses.h"
#include "remote/connections/boxes.h"
#include "remote/connections/remote_folder.h"
#include "remote/connections/ui/opening.h"
#include "remote/connections/ui/server_job.h"
#include "remote/connections/ui/session_dialogs.h"
#include "remote/panel_items.h"
#include "remote/ui/server_type_dialog.h"

namespace remote {
namespace {

struct Request {
  std::string folder;  // as the panel spells it, or the path of a URL
  bool fromUrl = false;
  std::string shown;  // where the panel is until now
  std::string mask;
  bool stale = false;
};

struct Answer {
  bool entered = false, unrecognised = false;
  bool brokenOff = false;  // and not by the user
  bool refused = false;    // the server keeps some of it to itself
  std::string folder, file;
  PanelListing listing;
  RawListing raw;
};

// Where paths do not begin with "/", only the server can tell a folder's parent and children.
bool Enter(TProtoFtp& ftp, const Request& request, Answer& answer) {
  if (request.fromUrl) {
    const std::optional<std::string> file = EnterUrlPath(ftp, request.folder.empty() ? "/" : request.folder);
    answer.file = file.value_or("");
    return file.has_value();
  }
  const std::string here = AddSlash(request.shown);
  if (here.empty() || here.starts_with('/') || !request.folder.starts_with(here))
    return request.folder.empty() || ftp.BeInDirectory(request.folder);
  const std::string name = request.folder.substr(here.size());
  return ftp.BeInDirectory(request.shown) && (name == ".." ? ftp.DirectoryUp() : ftp.EnterDirectory(name));
}

std::vector<FileItemPtr> ItemsOf(std::vector<ListEntry> listed, const std::string& mask) {
  const bool showHidden = CurrentSettings()->showHiddenSystem;
  std::vector<FileData> entries;
  for (ListEntry& entry : listed)
    if (showHidden || !(entry.attr & (attr::kHidden | attr::kSystem)))
      entries.push_back(Describe(std::move(entry)));
  return PanelItemsOf(std::move(entries), mask);
}

Answer FtpReadDirectory(const ConnectionPtr& connection, const Request& request) {
  constexpr std::size_t kTooFewToTell = 4, kUnderstood = 2;
  Answer answer;
  const auto read = [&](Progress& progress, OperationHost& host) {
    progress.Text(LoadLangString(text::kGetDirectory));
    ProgressLog unseen;  // takes the status lines, so that the wait window keeps its text
    const ConnectionUse ftp(connection, progress, host, &unseen);
    if (ftp && request.stale) ftp->ForgetWhereItStands();
    answer.entered = ftp && ftp->Connected() && Enter(*ftp, request, answer);
    if (!answer.entered) return;
    answer.folder = ftp->GetDirectory();
    if (request.stale) ftp->InvalidateCachedListing(answer.folder);
    if (!ftp->Connected()) return;
    Listing listing = ftp->CachedListing();
    answer.raw = listing.raw;
    answer.unrecognised = listing.end == kListingComplete &&
                          ftp->Settings().firewall.mode != FirewallMode::HttpProxy &&
                          listing.entries.size() + listing.unreadLines.size() > kTooFewToTell &&
                          listing.entries.size() < kUnderstood;
    answer.brokenOff = listing.end == kListingBrokenOff && !progress.StopToken().stop_requested();
    answer.refused = listing.end == kListingRefused;
    answer.listing.error = listing.end == kListingComplete ? 0 : listing.end;
    answer.listing.items = ItemsOf(std::move(listing.entries), request.mask);
  };
  RunForPanel(read, false);
  return answer;
}

void DefineServerType(const ConnectionPtr& connection, const Answer& answer) {
  const ConnectionSettings settings = connection->Settings();
  DefinedServerType type{std::string(kDefineNewType), settings.serverType.templates};
  const bool saved = ShowServerTypeDialog(
      MainWindow(), type, {*answer.raw, settings.firewall.mode == FirewallMode::HttpProxy, answer.folder});
  if (!saved || type.name == kDefineNewType) type = {};
  if (saved && connection->storedSession)
    TellIfSettingsUnwritten(MainWindow(), FtpSettings().Set(connection->name, "hosttype", type.name));
  const auto use = [&](Progress& progress, OperationHost& host) {
    if (const ConnectionUse ftp(connection, progress, host); ftp) ftp->SetServerType(type);
  };
  RunForPanel(use, false);
}

bool WantsDefinition(Connection& connection, const Answer& answer) {
  const bool first = std::exchange(connection.justConnected, false);
  return connection.Settings().serverType.name == kDefineNewType ||
         (first && answer.unrecognised &&
          AskYesNo(PanelHost(), LoadLangString(text::kServerTypeNotRecognized)) == kYes);
}

// An open connection that `fits`; one that the other panel does not show is preferred.
ConnectionPtr FindConnection(Side side, const std::function<bool(const Connection&)>& fits) {
  const ConnectionPtr own = ConnectionOf(Panel(side).location),
                      others = ConnectionOf(Panel(Other(side)).location);
  if (own && own != others && fits(*own)) return own;
  for (const ConnectionPtr& each : OpenConnections())
    if (each != others && fits(*each)) return each;
  return others && fits(*others) ? others : nullptr;
}

// Two panels never share a connection.
ConnectionPtr TwinOf(Side side, const Connection& first) {
  const ConnectionSettings wanted = first.Settings();
  const ConnectionPtr twin = FindConnection(side, [&](const Connection& each) {
    const ConnectionSettings settings = each.Settings();
    return &each != &first && settings.SameAccount(wanted) &&
           settings.firewall.number == wanted.firewall.number;
  });
  return twin ? twin : OpenSecondConnection(first);
}

// The place cannot be shown. The panel stays, unless that leaves it on a connection that it has no more.
bool Stay(Side side, const LoadOptions& options) {
  const Location& shown = Panel(side).location;
  const ConnectionPtr own = ConnectionOf(shown);
  const bool stranded =
      shown.Kind() == PlaceKind::None ||
      (shown.Kind() == PlaceKind::Connection && (!own || own == ConnectionOf(Panel(Other(side)).location)));
  return !options.quiet && !stranded;
}

bool Show(Side side, const ConnectionPtr& connection, const Request& request, LoadOptions options) {
  Answer answer = FtpReadDirectory(connection, request);
  while (!connection->Connected()) {
    if (!AskFtpReconnect(connection)) return Stay(side, options);
    answer = FtpReadDirectory(connection, request);
  }
  if (!answer.entered) {
    if (!options.quiet && request.fromUrl)
      Warn(PanelHost(), FolderNotFoundText(request.folder), kFtpCaption);
    else if (!options.quiet)
      PanelHost().Beep(BeepKind::Error);
    return Stay(side, options);
  }
  if (WantsDefinition(*connection, answer)) {
    DefineServerType(connection, answer);
    return Show(side, connection, {.folder = answer.folder, .mask = request.mask}, options);
  }
  connection->shownFolder = answer.folder;
  answer.listing.place = connection->PlaceOf(answer.folder);
  if (!answer.file.empty()) options.cursorName = answer.file;
  InstallListing(side, std::move(answer.listing), options);
  if (answer.brokenOff || (answer.refused && !options.keepPosition))
    Warn(PanelHost(), text::kListingIncomplete, kFtpCaption);
  static bool warned = false;
  if (answer.unrecognised && !std::exchange(warned, true))
    Warn(PanelHost(), text::kListingNotUnderstood, kFtpCaption);
  return true;
}

}  // namespace

void ResetFtpServerType(Side side) {
  const ConnectionPtr connection = FreeConnectionOf(side);
  if (!connection) return;
  AwaitOnServer(connection, [](TProtoFtp& ftp) { ftp.SetServerType({std::string(kDefineNewType)}); });
  RereadPanel(side);
}

bool LoadFtpPanel(Side side, const Location& wanted, const LoadOptions& options) {
  static bool loading = false;  // re-reads arrive while its questions are open
  if (loading) return true;
  const Location place = wanted;  // it may be the panel's own
  const PanelState& panel = Panel(side);
  Request request{
      .folder = FolderOnServer(place), .mask = panel.mask, .stale = panel.listing == ::Listing::Stale};
  ConnectionPtr connection = ConnectionOf(place);
  if (connection && request.folder.empty()) request.folder = connection->shownFolder;
  if (!connection && !place.url.empty()) {
    connection = FindConnection(
        side, [&](const Connection& each) { return UrlNamesAccount(place.url, each.Settings()); });
    if (!connection)
      return OpenFtpUrl(" " + std::to_string(place.firewall) + " " + place.url, side) || Stay(side, options);
    request.folder = SplitUrl(place.url).path;
    request.fromUrl = true;
  }
  const QScopedValueRollback guard(loading, true);
  if (!connection) {
    if (!options.keepPosition) Warn(PanelHost(), text::kNotConnected, kFtpCaption);  // no re-read
    return Stay(side, options);
  }
  if (!options.exchanging && connection == ConnectionOf(Panel(Other(side)).location))
    connection = TwinOf(side, *connection);
  if (!connection) return Stay(side, options);
  if (connection->Busy()) {
    if (!options.keepPosition)
      Warn(PanelHost(), text::kCommandInProgress, kFtpCaption);  // a re-read can wait
    return Stay(side, options);
  }
  if (connection == ConnectionOf(panel.location)) request.shown = FolderOnServer(panel.location);
  return Show(side, connection, request, options);
}

}  // namespace remote
