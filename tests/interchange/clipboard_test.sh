#!/usr/bin/env bash
# The program on a dense display of its own, with xclip at the other end of the clipboard.
# usage: xvfb-run -a clipboard_test.sh PROGRAM
set -euo pipefail
folder=$(mktemp -d)
export HOME=$folder XDG_RUNTIME_DIR=$folder QT_QPA_PLATFORM=xcb QT_SCALE_FACTOR=2 LC_ALL=C.UTF-8
unset WAYLAND_DISPLAY XDG_DATA_HOME XDG_CONFIG_HOME QT_IM_MODULE
notebook=$folder/clip.vdn
printf 'Quorvane ~v 300 200 "clip.vdn" "Clip"\n~w 0 0 0 0 0 0 0 0\n~f paletteKind=0\n~M\n~@\n' >"$notebook"

"$1" "$notebook" &
program=$!
trap 'kill -KILL $program; rm -rf "$folder"' EXIT
xdotool windowfocus --sync "$(xdotool search --sync --onlyvisible --name Quorvane | head -1)"

await() {
  for _ in {1..600}; do
    "$@" && return
    sleep 0.1
  done
  echo "never: $*" && fetch TARGETS && fetch UTF8_STRING && exit 1
}
fetch() { xclip -selection clipboard -o -t "$1" 2>/dev/null; }
holds() { [[ $(fetch "${2:-UTF8_STRING}" | tr -d '\0') == $1 ]]; }
offers() { fetch TARGETS | grep -qx "$1"; }
# Takes the clipboard, and keeps it until the program copies.
offer() { xclip -selection clipboard -i -t "$1" >/dev/null 2>&1 && await offers "$1"; }
saved() { grep -qF -- "$1" "$notebook"; }

# A formula: as text, as code and as a picture.
xdotool type "y='p*x^2"
xdotool key ctrl+a ctrl+c
await holds 'y = π\*x^2'
xdotool key F10 Right x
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
xdotool key ctrl+v ctrl+s
await saved '!!!!!<<*!'
xdotool key ctrl+a ctrl+c
await offers image/bmp
fetch image/png | pngcheck | grep '(1x1, 24-bit RGB'
