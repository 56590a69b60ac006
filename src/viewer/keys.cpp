#include "viewer/keys.h"

#include <string_view>

#include "foundation/controls/virtual_keys.h"

namespace viewer {
namespace {

using enum vk::Key;
enum Held { kAny = -1, kNone = 0, kShift = 1, kCtrl = 2, kAlt = 4 };
enum Where { kBoth, kWindow, kQuickView };

// The first row that fits counts.
constexpr struct {
  int key, held;
  Action action;
  Where where = kBoth;
} kKeys[] = {
    {kSpace, kNone, Action::PageDown},
    {kSpace, kShift, Action::PageUp},
    {kPageUp, kAny, Action::PageUp},
    {kPageDown, kAny, Action::PageDown},
    {kHome, kAny, Action::Top},
    {kEnd, kAny, Action::Bottom},
    {kArrowUp, kAny, Action::LineUp},
    {kArrowDown, kAny, Action::LineDown},
    {kArrowLeft, kAlt, Action::NextFile},
    {kArrowRight, kAlt, Action::PreviousFile},
    {kArrowLeft, kAny, Action::Left},
    {kArrowRight, kAny, Action::Right},
    {kInsert, kCtrl, Action::Copy},
    {'C', kCtrl, Action::Copy},
    {'A', kCtrl, Action::SelectAll},
    {'F', kCtrl, Action::Find},
    {kF7, kShift, Action::FindNext},
    {kF7, kShift | kCtrl, Action::FindNextReversed},
    {kF7, kCtrl, Action::FindBackwards},
    {kF7, kAny, Action::Find},
    {kF3, kCtrl, Action::FindNextReversed},
    {kF3, kAny, Action::FindNext},
    {kF5, kCtrl, Action::FindNextReversed},
    {kF5, kAny, Action::FindNext},
    {kF2, kAny, Action::Reload},
    {kRefresh, kAny, Action::Reload},
    {kBackspace, kNone, Action::PreviousFile},
    {'A', kNone, Action::Ansi},
    {'S', kNone, Action::Ascii},
    {'V', kNone, Action::Variable},
    {'F', kNone, Action::Fit},
    {'W', kNone, Action::Wrap},
    {'N', kNone, Action::PanelDown, kQuickView},
    {'P', kNone, Action::PanelUp, kQuickView},
    {kForward, kAny, Action::PanelDown, kQuickView},
    {kBack, kAny, Action::PanelUp, kQuickView},
    {'N', kNone, Action::NextFile},
    {'P', kNone, Action::PreviousFile},
    {kForward, kAny, Action::NextFile},
    {kBack, kAny, Action::PreviousFile},
    {'P', kCtrl, Action::Print, kWindow},
    {'V', kCtrl, Action::FullScreen, kWindow},
    {kF1, kNone, Action::Help},
    {kEsc, kNone, Action::Close, kWindow},
    {'Q', kAny, Action::Close, kWindow},
    {kF10, kAny, Action::Close, kWindow},
    {kF4, kAlt, Action::Close, kWindow},
};

}  // namespace

std::optional<Action> ActionOfKey(int key, char32_t typed, Modifiers held, bool quickView) {
  const int state = held.shift * kShift | held.ctrl * kCtrl | held.alt * kAlt;
  if (!held.ctrl && !held.alt) {
    if (typed == '%') return Action::GoToPercent;
    if (typed >= '1' && typed <= '7')
      return static_cast<Action>(static_cast<int>(Action::Text) + typed - '1');
  }
  for (const auto& row : kKeys)
    if (row.key == key && (row.held == kAny || row.held == state) &&
        row.where != (quickView ? kWindow : kQuickView))
      return row.action;
  return std::nullopt;
}

bool IsViewerKey(int key, Modifiers held) {
  constexpr std::string_view kLetters = "0123456789CFNPW";
  return key == kEsc || key == kF2 || key == kF3 || key == kF5 || key == kF7 || (key == 'A' && held.ctrl) ||
         kLetters.find(static_cast<char>(key)) != kLetters.npos;
}

}  // namespace viewer
