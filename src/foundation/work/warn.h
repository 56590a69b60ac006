// Tells the user one sentence: a beep and a box with a warning sign.
#pragma once

#include <string>

#include "foundation/work/operation_host.h"

void Warn(OperationHost& host, std::string text, std::string caption = "Zarvane");
void Warn(OperationHost& host, int text,
          std::string caption = "Zarvane");                            // a number of foundation/text_ids.h
void WarnAbout(OperationHost& host, int text, std::string_view what);  // see TextAbout
