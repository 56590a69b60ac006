#!/usr/bin/env bash
# Runs a program with arguments on a virtual screen of its own, with a window manager and a fresh home.
set -eu
home=$(mktemp -d)
trap 'kill $(jobs -p) 2>/dev/null || true; wait; rm -rf "$home"' EXIT

mkfifo "$home/display"
Xvfb -displayfd 3 -screen 0 1280x900x24 -nolisten tcp 3>"$home/display" 2>/dev/null &
read -r number <"$home/display"
export DISPLAY=:$number HOME=$home XDG_RUNTIME_DIR=$home/run QT_QPA_PLATFORM=xcb
unset XDG_CONFIG_HOME XDG_DATA_HOME XDG_CACHE_HOME XDG_STATE_HOME WAYLAND_DISPLAY
mkdir -m 700 "$XDG_RUNTIME_DIR"
# It says itself when it is ready: windows that come earlier may never be shown.
openbox --startup "touch $home/ready" >/dev/null 2>&1 &
until [ -e "$home/ready" ]; do sleep 0.02; done
"$@"
