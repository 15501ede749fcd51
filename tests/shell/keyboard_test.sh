#!/usr/bin/env bash
# Typing through a German keyboard, whose ^ is a dead key.
# usage: xvfb-run -a keyboard_test.sh PROGRAM
set -euo pipefail
source "$(dirname "$0")/../support/real_program.sh" "$1"

# The display keeps its layout only while it has a client.
setxkbmap de
xdotool key x dead_circumflex 2 plus y dead_circumflex space n
xdotool key Return 3 0 degree plus mu twosuperior threesuperior
saved ': x^2 + y^n'
saved ': 30*\A1 + \CC^23'

# In a comment the toolkit composes. What is typed ahead of a busy program keeps its order.
xdotool key KP_Enter f
saved '(wf'
kill -STOP $program
xdotool key r dead_circumflex e l e
kill -CONT $program
saved 'fr\EAle'

# Whoever types on does not answer a question that has just come up. On a busy machine a Return may
# come late enough to count, but not each time.
question() { xdotool search --onlyvisible --name 'Declare Name'; }
outlives_return() {
  xdotool key Return "$1" plus 1 ctrl+a ctrl+1
  xdotool search --sync --onlyvisible --name 'Declare Name' windowfocus --sync key Return
  sleep 1
  question
}
outlives_return p || outlives_return q || outlives_return s || outlives_return l
xdotool key Return
await eval '! question'
xdotool windowfocus --sync "$window"
saved '(2 0) : p'

# Nor does it replace what another program has written to the file.
echo theirs >"$notebook"
xdotool key ctrl+s
asks() { xdotool search --onlyvisible --name '^Quorvane$'; }
await asks
xdotool windowfocus --sync "$(asks)" key Return
await eval '! asks'
[[ $(<"$notebook") == theirs ]]
