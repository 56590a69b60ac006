// Another program, from which an attachment is dropped: it has no path until the target names one (XDND and
// its direct-save protocol).
#pragma once

#include <QPoint>
#include <string>

void DropAttachment(const std::string& name, const std::string& contents, const QPoint& at);
