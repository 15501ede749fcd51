#!/usr/bin/env bash
# Typing through a German keyboard, whose ^ is a dead key.
# usage: xvfb-run -a keyboard_test.sh PROGRAM
set -euo pipefail
source "$(dirname "$0")/../support/real_program.sh" "$1"

# The display keeps its layout only while it has a client.
setxkbmap de
xdotool key x dead_circumflex 2 plus y dead_circumflex space n
xdotool key Return 3 0 degree plus mu twosuperior threesuperior
xdotool key KP_Enter f
# In a comment the toolkit composes, and a letter that still waits would come after the composed one.
saved '(wf'
xdotool key dead_circumflex e t e
saved 'f\EAte'
saved ': x^2 + y^n'
saved ': 30*\A1 + \CC^23'
