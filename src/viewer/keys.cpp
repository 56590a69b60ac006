#include "viewer/keys.h"

#include <string_view>

namespace viewer {
namespace {

enum Key {
  kBackspace = 8,
  kEsc = 27,
  kSpace = 32,
  kPageUp,
  kPageDown,
  kEnd,
  kHome,
  kLeft,
  kUp,
  kRight,
  kDown,
  kInsert = 45,
  kF1 = 112,
  kF2,
  kF3,
  kF4,
  kF5,
  kF7 = 118,
  kF10 = 121,
  kBack = 166,
  kForward,
  kRefresh
};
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
    {kUp, kAny, Action::LineUp},
    {kDown, kAny, Action::LineDown},
    {kLeft, kAlt, Action::NextFile},
    {kRight, kAlt, Action::PreviousFile},
    {kLeft, kAny, Action::Left},
    {kRight, kAny, Action::Right},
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
