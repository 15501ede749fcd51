#!/usr/bin/env bash
# A start of the program, from a folder with an awkward name, teaches the desktop its notebooks.
# usage: registration_test.sh PROGRAM
set -euo pipefail
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
export HOME=$folder XDG_DATA_HOME=$folder/data XDG_RUNTIME_DIR=$folder QT_QPA_PLATFORM=offscreen
program=$folder/'my $HOME "is" 100%'/quorvane
mkdir "${program%/*}" && cp "$1" "$program"
entry=$XDG_DATA_HOME/applications/quorvane.desktop

# Started to be embedded, it ends at once.
start() { "$program" -embedding "$@" 2>/dev/null || true; }
await() {
  for _ in {1..1800}; do
    grep -qs -- "$@" && return
    sleep 0.1
  done
  echo "never: $*" && exit 1
}

start
await 'application/x-veridane=quorvane.desktop' "$XDG_DATA_HOME/applications/mimeinfo.cache"
await 'application/x-veridane:\*.vdp' "$XDG_DATA_HOME/mime/globs2"
await . "$XDG_DATA_HOME/mime/version"
desktop-file-validate "$entry"
pngcheck -q "$XDG_DATA_HOME"/icons/hicolor/128x128/apps/quorvane.png
grep -qxF 'Exec="'"$folder"'/my \\$HOME \\"is\\" 100%%/quorvane" %F' "$entry"
grep -qxF 'Path='"$folder"'/my $HOME "is" 100%' "$entry"
grep -qx NoDisplay=true "$entry"

rm "$XDG_DATA_HOME/applications/mimeinfo.cache"
start -SETUP
await . "$XDG_DATA_HOME/applications/mimeinfo.cache"
written=$(stat -c %i "$entry")
start
[[ $(stat -c %i "$entry") == "$written" && $(grep -c NoDisplay "$entry") == 0 ]]

# What the user changes in the entry stays, until the program that it runs is gone.
echo 'Comment[de]=Mein Rechner' >>"$entry"
start
grep -q 'Mein Rechner' "$entry"
mkdir "$folder/new" && mv "$program" "$folder/new/quorvane"
program=$folder/new/quorvane
start
grep -qxF 'Exec="'"$program"'" %F' "$entry"
