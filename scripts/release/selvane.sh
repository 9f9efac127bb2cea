#!/bin/sh
# Starts Selvane. A version that has just been installed is tried first; when it doesn't come up, the one before it
# takes its place at once.
root=$(dirname -- "$(readlink -f -- "$0")")
export SELVANE_INSTALL_ROOT="$root" SELVANE_PACKAGED=1 NODE_ENV=production

read -r version < "$root/current"

mark() { printf '%s\n' "$2" > "$root/$1.new" && mv -f "$root/$1.new" "$root/$1"; }
node_of() { printf '%s' "$root/versions/$1/node"; }
program_of() { printf '%s' "$root/versions/$1/dist/main/app.js"; }

# Whether the program runs from this folder. The folder's name may hold any sign, so it is no pattern.
is_running() {
  { cat /proc/[0-9]*/cmdline || ps -A -o args=; } 2> /dev/null | tr '\0' '\n' | {
    while IFS= read -r words; do
      case $words in *"$root/versions/"*"/dist/main/app.js"*) exit 0 ;; esac
    done
    exit 1
  }
}

if is_running; then
  # It runs already and takes what was opened with this start.
  :
elif [ -f "$root/next" ]; then
  read -r next < "$root/next"
  rm -f "$root/next"
  if [ -x "$(node_of "$next")" ]; then
    mark previous "$version"
    mark trial "$next"
    mark current "$next"
    "$(node_of "$next")" "$(program_of "$next")" "$@" &
    child=$!
    trap 'kill -TERM "$child"' TERM INT HUP
    wait "$child"
    code=$?
    # The program removes the mark as soon as its window stands.
    [ -f "$root/trial" ] || exit "$code"
    rm -f "$root/trial"
    mark failed "$next"
    mark current "$version"
  fi
elif [ -f "$root/trial" ]; then
  # The computer went off in the middle of the first start.
  read -r version < "$root/previous"
  rm -f "$root/trial"
  mark current "$version"
fi
exec "$(node_of "$version")" "$(program_of "$version")" "$@"
