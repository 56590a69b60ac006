// Small rules on the text of the command line.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// For keeping: addresses lose their passwords, also mistyped ones ("cd ftp:/me:pw@host").
std::string WithoutPasswords(std::string_view line);

// The line with the word behind it. Nothing where a word is just being typed: then the history completes it.
std::optional<std::string> AppendToCommandLine(std::string_view line, std::string_view word);
