#!/usr/bin/env bash
# The program on a display of its own, typed into through a German keyboard, whose ^ is a dead key.
# usage: xvfb-run -a keyboard_test.sh PROGRAM
set -euo pipefail
folder=$(mktemp -d)
export HOME=$folder XDG_RUNTIME_DIR=$folder QT_QPA_PLATFORM=xcb LC_ALL=C.UTF-8
unset WAYLAND_DISPLAY XDG_DATA_HOME XDG_CONFIG_HOME QT_IM_MODULE
notebook=$folder/keys.vdn
printf 'Quorvane ~v 300 200 "keys.vdn" "Keys"\n~w 0 0 0 0 0 0 0 0\n~f paletteKind=0\n~M\n~@\n' >"$notebook"

"$1" "$notebook" &
program=$!
trap 'kill -KILL $program; rm -rf "$folder"' EXIT
window=$(xdotool search --sync --onlyvisible --name Quorvane | head -1)
# The display keeps its layout only while it has a client.
setxkbmap de
xdotool windowfocus --sync "$window"

# Saves through the File menu, and waits for the line to be in the file.
saved() {
  xdotool key F10 s
  for _ in {1..600}; do
    grep -qF -- "$1" "$notebook" && return
    sleep 0.1
  done
  echo "no '$1' in:" && cat "$notebook" && exit 1
}

xdotool key x dead_circumflex 2 plus y dead_circumflex space n
xdotool key Return 3 0 degree plus mu twosuperior threesuperior
xdotool key KP_Enter f dead_circumflex e t e
saved 'f\EAte'
saved ': x^2 + y^n'
saved ': 30*\A1 + \CC^23'
