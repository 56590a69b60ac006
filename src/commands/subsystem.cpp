#include "commands/subsystem.h"

#include <algorithm>
#include <set>
#include <stdexcept>
#include <string>

namespace {

std::vector<Subsystem>& Installed() {
  static std::vector<Subsystem> subsystems;
  return subsystems;
}

template <class Row, class Key>
const Row* Find(std::vector<Row> Subsystem::*rows, Key Row::*key, Key wanted) {
  for (const Subsystem& subsystem : Installed()) {
    const auto row = std::ranges::find(subsystem.*rows, wanted, key);
    if (row != (subsystem.*rows).end()) return &*row;
  }
  return nullptr;
}

void Check(const Subsystem& subsystem) {
  std::set<int> numbers;
  for (const CommandRow& row : subsystem.commands)
    if (!KnownCommand(row.number) || FindCommand(row.number) || !numbers.insert(row.number).second)
      throw std::logic_error("command " + std::to_string(row.number) + " is unknown or has a handler");
  std::set<FileCall> calls;
  for (const FileCallRow& row : subsystem.fileCalls)
    if (FindFileCall(row.call) || !calls.insert(row.call).second)
      throw std::logic_error("file call " + std::to_string(static_cast<int>(row.call)) + " has a handler");
}

}  // namespace

void Subsystem::AddForPanels(int forActive, const std::function<void(Side, const UserCommand&)>& run,
                             const std::function<bool(const PanelState&)>& mark) {
  const auto add = [&](int number, const std::function<Side()>& side) {
    commands.push_back({number, [=](const UserCommand& command) { run(side(), command); }});
    if (mark) commands.back().mark = [=] { return mark(Panel(side())); };
  };
  for (const Side side : kSides) add(CommandForSide(forActive, side), [side] { return side; });
  add(forActive, ActivePanel);
}

void Install(Subsystem subsystem) {
  Check(subsystem);
  for (const auto& provider : subsystem.places) AddPlaceProvider(provider);
  Installed().push_back(std::move(subsystem));
}

void UninstallAll() {
  ForgetPlaceProviders();
  Installed().clear();
}

const std::vector<Subsystem>& Subsystems() {
  return Installed();
}

const CommandRow* FindCommand(int number) {
  return Find(&Subsystem::commands, &CommandRow::number, number);
}

const FileCallRow* FindFileCall(FileCall call) {
  return Find(&Subsystem::fileCalls, &FileCallRow::call, call);
}

void HandleMessage(const Message& message) {
  if (Closing()) return;
  for (const Subsystem& subsystem : Installed())
    for (const MessageRow& row : subsystem.messages)
      if (row.id == message.id) row.handle(message);
}
