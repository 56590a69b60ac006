#!/usr/bin/env bash
# The rules of the house that a compiler does not check. Prints each breach and fails when there is one.
set -euo pipefail
cd "$(dirname "$0")/.."
floors="platform foundation panels commands fileops archives remote viewer tools mainwin app"

grep -rn --include='*.h' --include='*.cpp' '^#include' src | awk -F'[:"]' -v floors="$floors" '
  function breach(what) { print $1 ":" $2 ": " what; failed = 1 }
  BEGIN { for (i = split(floors, names, " "); i > 0; i--) floor[names[i]] = i }
  {
    split($1, from, "/"); split($4, to, "/")
    if (!(from[2] in floor)) breach("this folder is no floor of the house")
    else if (to[1] in floor && floor[to[1]] > floor[from[2]]) breach("includes upwards: " $4)
    if ($1 !~ /\/ui\/|^src\/app\// && ($3 ~ /<Q/ || $4 ~ /\/ui\//)) breach("Qt outside a folder ui/")
  }
  END { exit failed }'

# Each help topic that the code (k...Help = NUMBER) or a link names exists.
{
  grep -rhoP --include='*.h' --include='*.cpp' '\bk\w*Help(Topic)? = \K\d+' src
  grep -rhoP 'href="#\K[^"]+' resources/help
} | sort -u | while read -r topic; do
  grep -rq "<a name=\"$topic\">" resources/help || { echo "no help topic $topic"; exit 1; }
done

find src bench e2e sdk -name '*.h' -o -name '*.c' -o -name '*.cpp' |
  xargs -P "$(nproc)" -n 40 clang-format-14 --dry-run --Werror
