// Texts on their way between the engine (UTF-8) and the windows.
#pragma once

#include <QString>
#include <string>
#include <string_view>

inline QString ToQt(std::string_view text) {
  return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size()));
}
inline std::string FromQt(const QString& text) {
  return text.toStdString();
}

// For showing: CR LF and a single CR become a line feed.
QString ShownText(std::string_view text);
// For buttons, boxes, tabs and menus, where "&" marks a key: a name keeps its own "&" there.
QString WithoutMnemonic(std::string_view name);
