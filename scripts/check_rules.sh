#!/usr/bin/env bash
# The rules of the house that a compiler does not check. Prints each breach and fails when there is one.
set -euo pipefail
cd "$(dirname "$0")/.."
floors="platform foundation panels commands fileops archives remote viewer tools mainwin app"

# Our own headers are named in quotes and from src/ on, so that their first word is their floor. Only the headers
# for plug-ins and the generated version have no folder.
grep -rnE '^\s*#\s*include' src | awk -F'[:"<>]' -v floors="$floors" '
  function breach(what) { print $1 ":" $2 ": " what ": " $4; failed = 1 }
  BEGIN { for (i = split(floors, names, " "); i > 0; i--) floor[names[i]] = i }
  {
    split($1, from, "/"); split($4, to, "/")
    ours = to[1] in floor
    quoted = /include *"/
    if (!(from[2] in floor)) breach("this folder is no floor of the house")
    else if ($4 ~ /(^|\/)\.\.?\// || (ours != quoted && $4 !~ /^([a-z]+_plugin|version_text)\.h$/))
      breach("not written as \"floor/shelf/file.h\"")
    else if (ours && floor[to[1]] > floor[from[2]]) breach("includes upwards")
    if ($1 !~ /\/ui\/|^src\/app\// && $4 ~ /^Q|^q[a-z0-9_]*\.h$|\/ui\//) breach("Qt outside a folder ui/")
    if ($1 !~ /^src\/platform\/|(_test|_fuzz|test_support)\.(h|cpp)$/ &&
        $4 ~ /^(sys|linux)\/|^(unistd|fcntl|dirent|dlfcn|errno)\.h$|^cerrno$/)
      breach("host calls outside platform/")
  }
  END { exit failed }'

# Each help topic that the code (k...Help = NUMBER) or a link names exists.
{
  grep -rhoP --include='*.h' --include='*.cpp' '\bk\w*Help(Topic)? = \K\d+' src
  grep -rhoP 'href="#\K[^"]+' resources/help
} | sort -u | while read -r topic; do
  grep -rq "<a name=\"$topic\">" resources/help || { echo "no help topic $topic"; exit 1; }
done

find src bench e2e sdk \( -name '*.h' -o -name '*.c' -o -name '*.cpp' \) -print0 |
  xargs -0 -P "$(nproc)" -n 40 clang-format-14 --dry-run --Werror
