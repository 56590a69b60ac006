#!/usr/bin/env bash
# Runs clang-tidy over the given files, or over the engine: reading Qt's headers for the windows takes too long.
source "$(dirname "$0")/build.sh"
install_packages clang-16 clang-tidy-16
CC=clang-16 CXX=clang++-16 cmake -S . -B build-tidy -G Ninja -DCMAKE_DISABLE_PRECOMPILE_HEADERS=ON >/dev/null
if [ $# -gt 0 ]; then printf '%s\n' "$@"; else find src -name '*.cpp' | grep -Ev '/ui/|(_test|_fuzz|test_support)\.cpp$'; fi |
  xargs -P "$(nproc)" -n 4 clang-tidy-16 -p build-tidy --quiet
