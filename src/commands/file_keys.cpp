#include "commands/file_keys.h"

#include <algorithm>
#include <iterator>

#include "commands/subsystem.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/load.h"
#include "panels/model/location.h"
#include "panels/result_list.h"

namespace {

constexpr int Bit(PlaceKind kind) {
  return 1 << static_cast<int>(kind);
}
constexpr int Bit(OperationKind operation) {
  return 1 << static_cast<int>(operation);
}

constexpr int kArchive = Bit(PlaceKind::Archive), kServer = Bit(PlaceKind::Connection),
              kPlugin = Bit(PlaceKind::Plugin), kAny = 0xFFFF;
constexpr int kCopy = Bit(OperationKind::Copy), kMove = Bit(OperationKind::Move),
              kLink = Bit(OperationKind::Link);
enum Target : int { kOther = 1, kSame = 2, kEither = 3 };

struct Transfer {
  int source, other;  // kinds
  int operations;
  int target;
  FileCall call;
};

// The first row that fits counts.
constexpr Transfer kTransfers[] = {
    {kArchive, kServer, kAny, kEither, FileCall::UploadFromArchive},
    {kArchive, kAny, kMove | kLink, kEither, FileCall::NotInArchives},
    {kArchive, kPlugin, kCopy, kEither, FileCall::NotSupported},
    {kArchive, kArchive, kCopy, kEither, FileCall::PackFromArchive},
    {kArchive, kAny, kCopy, kEither, FileCall::UnpackFiles},
    {kServer, kArchive, kCopy | kMove, kOther, FileCall::NotSupported},
    {kAny & ~kPlugin, kArchive, kCopy | kMove, kOther, FileCall::PackInto},
    {kServer, kPlugin, kAny, kOther, FileCall::NotSupported},
    {kPlugin, kServer, kAny, kOther, FileCall::NotSupported},
    {kPlugin, kAny, kLink, kEither, FileCall::NotSupported},
    {kAny, kPlugin, kLink, kOther, FileCall::NotSupported},
    {kServer, kServer, kAny, kOther, FileCall::ServerToServer},
    {kServer, kAny, kAny, kOther, FileCall::Download},
    {kServer, kAny, kMove, kSame, FileCall::ServerRename},
    {kServer, kAny, kAny, kSame, FileCall::ServerCopy},
    {kAny, kServer, kAny, kOther, FileCall::Upload},
    {kPlugin, kPlugin, kAny, kEither, FileCall::PluginRename},
    {kPlugin, kAny, kAny, kOther, FileCall::PluginDownload},
    {kPlugin, kAny, kAny, kSame, FileCall::PluginRename},
    {kAny, kPlugin, kAny, kOther, FileCall::PluginUpload},
    {kAny, kAny, kAny, kEither, FileCall::CopyFiles},
};

struct ByPlace {
  FileCall folder, archive, server, plugin;
  FileCall For(PlaceKind kind) const {
    switch (kind) {  // no default: a new kind must not reach the engines for local files unnoticed
      case PlaceKind::Archive:
        return archive;
      case PlaceKind::Connection:
        return server;
      case PlaceKind::Plugin:
        return plugin;
      case PlaceKind::None:
      case PlaceKind::Folder:
      case PlaceKind::Shell:
        break;
    }
    return folder;
  }
};
constexpr ByPlace kNewFolder = {FileCall::MakeFolder, FileCall::MakeFolderInArchive,
                                FileCall::MakeFolderOnServer, FileCall::MakeFolderInPlugin};
constexpr ByPlace kDelete = {FileCall::Delete, FileCall::DeleteFromArchive, FileCall::DeleteOnServer,
                             FileCall::DeleteInPlugin};

FileKeyAnswer Answer(const FilePlaces& places, OperationKind operation, bool samePanel) {
  return {DecideTransfer(places, operation, samePanel), operation, samePanel};
}

FileKeyAnswer DecideCopy(const FilePlaces& places, const Modifiers& held) {
  const bool server = places.source == PlaceKind::Connection;
  if (held.shift && server) return {FileCall::ServerCopy};
  if (held.alt && !server)
    return {places.source == PlaceKind::Archive ? FileCall::PackFromArchive : FileCall::PackFiles};
  if (held.ctrl) return Answer(places, OperationKind::Link, false);
  return Answer(places, OperationKind::Copy, held.shift);
}

FileKeyAnswer DecideMove(const FilePlaces& places, const Modifiers& held) {
  const bool server = places.source == PlaceKind::Connection;
  const bool mayRename = places.source != PlaceKind::Archive || places.zip;
  if ((held.shift || server) && places.selected <= 1 && mayRename)
    return {FileCall::RenameInPlace, OperationKind::Move, true};
  if (server) return {FileCall::ServerRename, OperationKind::Move, held.shift};
  return Answer(places, OperationKind::Move, held.shift);
}

FilePlaces PlacesOf(Side side) {
  const PanelState& panel = Panel(side);
  return {.source = ListsLocalFiles(panel) ? PlaceKind::Folder : panel.location.Kind(),
          .other = Panel(Other(side)).location.Kind(),
          .zip = IsZip(panel.location),
          .selected = panel.SelectedCount()};
}

// Where the other panel stands; a link cannot lie in an archive.
std::string TargetOf(const FileOrder& order) {
  const PanelState& other = Panel(Other(order.side));
  const bool intoArchive = order.call == FileCall::UnpackFiles || order.call == FileCall::PackInto ||
                           order.call == FileCall::PackFromArchive;
  if (order.operation == OperationKind::Link && other.location.IsArchive()) return {};
  return other.AppendTreeCursorDir(intoArchive ? other.GetPanelFullPath() : other.GetPanelPath());
}

void Run(const FileKeyAnswer& answer, const Modifiers& held, int option) {
  FileOrder order{.call = answer.call,
                  .operation = answer.operation,
                  .samePanel = answer.samePanel,
                  .side = ActivePanel(),
                  .option = option,
                  .held = held};
  order.target = TargetOf(order);
  if (order.operation == OperationKind::Link && order.target.empty()) order.samePanel = true;
  RunFileOrder(order);
}

}  // namespace

void RunFileOrder(const FileOrder& order) {
  if (order.call == FileCall::NotInArchives) {
    PanelHost().Box({.text = LoadLangString(text::kNotWithPackedFiles), .icon = BoxIcon::Warning});
    return;
  }
  const FileCallRow* engine = FindFileCall(order.call);
  if (!engine) return ShowNotSupported(PanelHost());
  engine->run(order);
}

FileCall DecideTransfer(const FilePlaces& places, OperationKind operation, bool samePanel) {
  const int target = samePanel ? kSame : kOther;
  const auto* row = std::find_if(std::begin(kTransfers), std::end(kTransfers), [&](const Transfer& each) {
    return (each.source & Bit(places.source)) && (each.other & Bit(places.other)) &&
           (each.operations & Bit(operation)) && (each.target & target);
  });
  return row->call;
}

FileKeyAnswer DecideFileKey(const FilePlaces& places, FileKey key, Modifiers held) {
  switch (key) {
    case FileKey::Copy:
      return DecideCopy(places, held);
    case FileKey::Move:
      return DecideMove(places, held);
    case FileKey::NewFolder:
      if (places.source == PlaceKind::Archive && !places.zip) return {FileCall::NotInArchives};
      return {kNewFolder.For(places.source)};
    case FileKey::Delete:
      return {kDelete.For(places.source)};
  }
  return {};
}

void RunFileKey(FileKey key, Modifiers held, int option) {
  Run(DecideFileKey(PlacesOf(ActivePanel()), key, held), held, option);
}

void RunTransfer(OperationKind operation, bool samePanel, Modifiers held) {
  Run({DecideTransfer(PlacesOf(ActivePanel()), operation, samePanel), operation, samePanel}, held, 0);
}

void RenameInPlace() {
  Run({FileCall::RenameInPlace, OperationKind::Move, true}, {}, 0);
}
