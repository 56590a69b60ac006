// Icons that the user has given to file types.
#pragma once

#include <QIcon>
#include <string_view>

// A picture file or the name of an icon of the theme, perhaps with ",index" behind it. Null when it is
// neither.
QIcon IconOfValue(std::string_view value);
QIcon UserIconOfType(std::string_view extension);
