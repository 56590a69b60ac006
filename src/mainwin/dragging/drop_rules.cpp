#include "mainwin/dragging/drop_rules.h"

#include "panels/model/archive_ext.h"
#include "panels/model/shell_place.h"
#include "panels/result_list.h"

namespace {

// Of kind None when the entry takes no drop.
Location PlaceInEntry(const PanelState& panel, const tfileitem& item, bool isSource, bool foreign) {
  const Location& place = panel.location;
  const PlaceKind kind = ListsLocalFiles(panel) ? PlaceKind::Folder : place.Kind();
  if (kind == PlaceKind::Connection || (isSource && (item.Marks & mark::kSelected))) return {};
  if (kind == PlaceKind::Archive)
    return item.IsParent() && isSource ? Location{.path = place.Dir()} : Location();
  if (kind == PlaceKind::Shell && ShellNameOf(place) != shell_folder::kDesktop)
    return ShellNameOf(place) == shell_folder::kTrash || !item.IsDir()
               ? Location()
               : Location{.path = std::string(IdListOf(item))};
  if (kind == PlaceKind::Shell && !(item.Flags & flag::kHasPath)) return {};
  if (item.IsParent()) return panel.listKind == PanelListKind::Location ? place.Parent() : Location();
  if (item.IsTreeRoot()) return place;
  if (item.IsDir()) return {.path = PathOfEntry(panel, item), .plugin = place.plugin};
  const bool archive = foreign ? TakesForeignFiles(item.GetExt()) : IsUpdatableArchiveExt(item.GetExt());
  return archive && kind != PlaceKind::Plugin ? InArchive(PathOfEntry(panel, item), {}) : Location();
}

std::optional<DropAction> Transfer(PlaceKind source, Side side, const DropSpot& spot,
                                   OperationKind operation) {
  // Between a plug-in and a folder only the panels themselves count.
  const bool entryCounts = (source == PlaceKind::Plugin) == (spot.place.Kind() == PlaceKind::Plugin);
  const bool intoEntry = spot.row >= 0 && entryCounts;
  Location place = intoEntry ? spot.inEntry : spot.place;
  if (place.Kind() == PlaceKind::Shell) place = {.path = GetPanelShellDir(place)};
  const PlaceKind target = place.Kind();
  if (target == PlaceKind::None || (target == PlaceKind::Connection && spot.kind != DropSpot::InPanel))
    return std::nullopt;
  if (target == PlaceKind::Archive && source == PlaceKind::Plugin) return std::nullopt;
  if (source == PlaceKind::Shell && target != PlaceKind::Folder) return std::nullopt;
  if (source == PlaceKind::Archive && spot.kind == DropSpot::Drive) operation = OperationKind::Copy;
  const bool hasPaths = source == PlaceKind::Folder || source == PlaceKind::Shell;
  if (operation == OperationKind::Link && !(hasPaths && target == PlaceKind::Folder)) return std::nullopt;
  if (source == PlaceKind::Archive && operation != OperationKind::Copy) return std::nullopt;
  if (source == PlaceKind::Connection || target == PlaceKind::Connection) operation = OperationKind::Copy;

  const FileCall call = DecideTransfer({.source = source, .other = target}, operation, false);
  if (call == FileCall::NotSupported) return std::nullopt;
  return DropAction{spot.kind,
                    {.call = call,
                     .operation = operation,
                     .side = side,
                     .target = place.FullPath(),
                     .place = place,
                     .fromMouse = true},
                    intoEntry};
}

}  // namespace

OperationKind OperationByKeys(const Modifiers& held) {
  if (held.ctrl && held.shift) return OperationKind::Link;
  return held.shift || held.alt ? OperationKind::Move : OperationKind::Copy;
}

DropSpot SpotInPanel(Side side, int row, std::optional<Side> source) {
  const PanelState& panel = Panel(side);
  DropSpot spot{.kind = DropSpot::InPanel, .side = side};
  if (panel.listKind == PanelListKind::Location)
    spot.place = panel.location;
  else if (!source)
    return {};
  const bool dragged = source == side && panel.SelectedCount() == 0 && row == panel.rows.Cursor();
  if (panel.IsValidPanelItem(row) && !dragged)
    spot.inEntry = PlaceInEntry(panel, panel.List()[row], source == side, !source);
  if (spot.inEntry.Kind() == PlaceKind::None) return source == side ? DropSpot() : spot;
  spot.row = row;
  spot.entry = panel.List()[row].Name;
  return spot;
}

std::optional<DropAction> DecideDrop(Side source, const DropSpot& spot, OperationKind operation) {
  const PanelState& panel = Panel(source);
  switch (spot.kind) {
    case DropSpot::Nothing:
      return std::nullopt;
    case DropSpot::NewTabs:
      return DropAction{spot.kind, {.operation = OperationKind::Link}};
    case DropSpot::Tab:
    case DropSpot::Drive:
    case DropSpot::InPanel:
      return Transfer(ListsLocalFiles(panel) ? PlaceKind::Folder : panel.location.Kind(), source, spot,
                      operation);
    default:
      return DropAction{spot.kind, {.operation = operation}};
  }
}

std::optional<DropAction> DecideForeignDrop(const DropSpot& spot, OperationKind operation, bool mayMove) {
  const PlaceKind kind = spot.place.Kind();
  if (spot.kind != DropSpot::InPanel || kind == PlaceKind::Connection || kind == PlaceKind::Plugin)
    return std::nullopt;
  return Transfer(PlaceKind::Folder, spot.side, spot,
                  operation == OperationKind::Move && !mayMove ? OperationKind::Copy : operation);
}
