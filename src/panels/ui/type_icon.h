// Icons that the user has given to file types in "Associate".
#pragma once

#include <QIcon>
#include <string_view>

// `value`: a picture file or the name of a theme icon; ",index" behind it, as old settings have it, is
// ignored. Null: it is neither.
QIcon IconOfValue(std::string_view value);
QIcon UserIconOfType(std::string_view extension);
