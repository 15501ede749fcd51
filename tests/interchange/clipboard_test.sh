#!/usr/bin/env bash
# The program on a dense display of its own, with xclip at the other end of the clipboard.
# usage: xvfb-run -a clipboard_test.sh PROGRAM
set -euo pipefail
export QT_SCALE_FACTOR=2
source "$(dirname "$0")/../support/real_program.sh" "$1"

fetch() { xclip -selection clipboard -o -t "$1" 2>/dev/null; }
holds() { [[ $(fetch "${2:-UTF8_STRING}" | tr -d '\0') == $1 ]]; }
offers() { fetch TARGETS | grep -qx "$1"; }
# Takes the clipboard, and keeps it until the program copies.
offer() { xclip -selection clipboard -i -t "$1" >/dev/null 2>&1 && await offers "$1"; }

# A formula: as text, as code and as a picture.
xdotool type "y='p*x^2"
xdotool key ctrl+a ctrl+c
await holds 'y = π\*x^2'
# F10 by its code: for its name, xdotool also holds Alt on newer keyboard maps.
xdotool key 76 Right x
await holds '\]|Expr|\[*wy;*'
xdotool key ctrl+f
await offers image/png
fetch image/png >"$folder/formula.png"
pngcheck -v "$folder/formula.png" | grep '(192 dpi)'

# A piece of a comment: words for others, and the code beside them.
xdotool key KP_Enter
echo -n ']|Expr|[wSee;psQ![w1;][wx;].]|[' | offer UTF8_STRING
xdotool key ctrl+v ctrl+a ctrl+x
await holds 'See (1)/(x)'
holds '*Q!*' application/x-quorvane-forge-expression

# One transparent pixel comes back white, as the lone picture of that comment.
base64 -d <<<iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR4nGNgAAIAAAUAAXpeqz8AAAAASUVORK5CYII= |
  offer image/png
xdotool key ctrl+v
saved '!!!!!<<*!'
xdotool key ctrl+a ctrl+c
await offers image/bmp
fetch image/png | pngcheck | grep '(1x1, 24-bit RGB'

# A program that hangs is soon given up, with a message. Once it answers again, it can be pasted from.
echo -n 12+34 >"$folder/text"
xclip -selection clipboard -i -quiet "$folder/text" >/dev/null 2>&1 &
await holds 12+34
kill -STOP $!
xdotool key KP_Enter Return ctrl+v
await box
kill -CONT $!
pastes() {
  ! box || xdotool windowfocus --sync "$(box)" key Return windowfocus --sync "$window"
  xdotool key ctrl+v && saves ': 12 + 34'
}
await pastes
