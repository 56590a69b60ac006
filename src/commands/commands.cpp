#include "commands/commands.h"

#include <algorithm>
#include <cassert>
#include <iterator>
#include <unordered_map>
#include <utility>

#include "panels/load.h"
#include "panels/model/panel_state.h"

namespace {

struct Range {
  int first, last;
};

constexpr Range kPanelActions[] = {{0, 4}, {11, 14}, {21, 25}, {30, 31}};
constexpr Range kCommands[] = {
    {305, 305},   {485, 518},   {521, 535},   {540, 540},   {550, 565},     {570, 572},
    {580, 581},   {610, 610},   {620, 620},   {640, 640},   {690, 690},     {700, 898},
    {900, 900},   {903, 909},   {1000, 1004}, {2000, 2033}, {2121, 2127},   {2200, 2204},
    {2300, 2302}, {2400, 2400}, {2500, 2500}, {2600, 2600}, {2700, 2700},   {2800, 2800},
    {2901, 2916}, {3001, 3010}, {3100, 3101}, {4001, 4002}, {24340, 24340},
};

bool Within(const auto& ranges, int number) {
  return std::any_of(std::begin(ranges), std::end(ranges),
                     [&](const Range& range) { return number >= range.first && number <= range.last; });
}

std::unordered_map<int, std::function<void(const UserCommand&)>>& Handlers() {
  static std::unordered_map<int, std::function<void(const UserCommand&)>> handlers;
  return handlers;
}

std::function<void()>& AfterCommand() {
  static std::function<void()> run;
  return run;
}

struct After {
  ~After() {
    if (AfterCommand()) AfterCommand()();
  }
};

}  // namespace

bool KnownCommand(int number) {
  const bool ofPanel = number >= 100 && number < 400 && Within(kPanelActions, number % 100);
  return ofPanel || Within(kCommands, number);
}

void SetCommand(int number, std::function<void(const UserCommand&)> run) {
  assert(KnownCommand(number));
  Handlers()[number] = std::move(run);
}

void SetPanelCommand(int action, std::function<void(int side, const UserCommand&)> run) {
  SetCommand(100 + action, [run](const UserCommand& command) { run(1, command); });
  SetCommand(200 + action, [run](const UserCommand& command) { run(0, command); });
  SetCommand(300 + action, [run](const UserCommand& command) { run(ActivePanel(), command); });
}

void SetAfterCommand(std::function<void()> run) {
  AfterCommand() = std::move(run);
}

void ExecuteCommand(const UserCommand& command) {
  const After after;
  const auto handler = Handlers().find(command.number);
  if (handler != Handlers().end()) {
    const auto run = handler->second;  // the handler may enter others
    run(command);
  } else if (KnownCommand(command.number)) {
    ShowNotSupported(PanelHost());
  } else {
    PanelHost().Box({.text = "Function not implemented!"});
  }
}
