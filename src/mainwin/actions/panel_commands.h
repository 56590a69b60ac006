// The commands that work on the panels alone.
#pragma once

#include "commands/subsystem.h"
#include "panels/model/side.h"
#include "panels/model/view_mode.h"
#include "platform/errors.h"

Subsystem PanelCommands();

// What is left to do after one of the switches of panels/model/view_mode.h.
void FinishSwitch(Side side, const ViewSwitch& done);
void TellNoFilesSelected();
void TellNoMatches();               // after a selection that found nothing
void TellIfUnsaved(IoError error);  // what writing the settings file returned
