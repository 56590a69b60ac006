// The dialog for attributes and dates.
#pragma once

#include "fileops/attributes.h"

class QWidget;

// With `single` the choices say what the one file has now, dateTime included; else every attribute begins
// unchanged. False: cancelled, and the choices are as they were. What was typed as date and time is offered
// again for several entries.
bool ChangeAttributesDlg(QWidget* window, AttributeChoices& choices, bool single);
