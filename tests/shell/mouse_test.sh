#!/usr/bin/env bash
# A popup of the palette, a drag with Ctrl, and a click into a formula.
# usage: xvfb-run -a mouse_test.sh PROGRAM
set -euo pipefail
source "$(dirname "$0")/../support/real_program.sh" "$1"

# b comes from the popup of the constants, but not after Esc.
xdotool type a+x=
xdotool mousemove 412 65 mousedown 1 mousemove 76 34 sleep 0.2 key Escape sleep 0.2 mouseup 1
xdotool mousemove 412 65 mousedown 1 mousemove 76 34 mouseup 1
saved ': a + x = b'

# Selected and dropped on b, a moves over.
xdotool mousemove 51 219 mousedown 1 mousemove 40 219 mouseup 1
xdotool mousemove 43 219 keydown ctrl mousedown 1 mousemove 96 219 mouseup 1 keyup ctrl
saved ': x = -a + b'

# What is typed behind x, the conclusion follows.
xdotool mousemove 75 219 click 1 key 2
saved ': 2*x = -a + b'

# A click into a new note ends what its insertion is undone with.
xdotool key KP_Enter o n e
xdotool mousemove 72 259 click 1 key s
xdotool mousemove 51 219 click 1 key ctrl+z
saved 'wone;'

# After a click below the last statement, what was cut is pasted there.
xdotool mousemove 29 199 click 1 key ctrl+x mousemove 300 400 click 1 key ctrl+v
is_last() { xdotool key ctrl+s && sleep 0.5 && tail -2 "$notebook" | grep -qF ': 7'; }
await is_last
