#!/bin/sh
# Starts Selvane. A version that has just been installed is tried first; when it doesn't come up, the one before it
# takes its place at once.
root=$(dirname -- "$(readlink -f -- "$0")")
export SELVANE_INSTALL_ROOT="$root" SELVANE_PACKAGED=1 NODE_ENV=production

# Until then a power cut would leave the mark empty.
flush() { sync -f "$root" || sync; }
# Fails where nothing can be written, as on a full disk.
mark() {
  { printf '%s\n' "$2" > "$root/$1.new" && flush && mv -f "$root/$1.new" "$root/$1"; } 2> /dev/null && return
  rm -f "$root/$1.new"
  return 1
}
marked() { { read -r words < "$root/$1" && printf '%s' "$words"; } 2> /dev/null; }
node_of() { printf '%s' "$root/versions/$1/node"; }
program_of() { printf '%s' "$root/versions/$1/dist/main/app.js"; }

# What a power cut has left half written is empty.
is_whole() { [ -n "$1" ] && [ -x "$(node_of "$1")" ] && [ -s "$(node_of "$1")" ] && [ -s "$(program_of "$1")" ]; }
# The first of these versions that is there, else any other: whatever has become of the marks, something starts.
find_whole() {
  for found in "$@" $(ls "$root/versions"); do
    is_whole "$found" && printf '%s' "$found" && return
  done
}

version=$(find_whole "$(marked current)" "$(marked previous)")

# The version that runs from this folder, if any. The folder's name may hold any sign, so it is no pattern.
running_version() {
  { cat /proc/[0-9]*/cmdline || ps -A -o args=; } 2> /dev/null | tr '\0' '\n' | while IFS= read -r words; do
    case $words in
      *"$root/versions/"*"/dist/main/app.js"*)
        words=${words#*"$root/versions/"}
        printf '%s' "${words%%/*}"
        break
        ;;
    esac
  done
}

# Marks the next version as the one on trial. Without the way back marked, it waits for a later start.
begin_trial() {
  mark previous "$version" && mv -f "$root/next" "$root/trial" || return
  mark current "$next" && return
  mv -f "$root/trial" "$root/next"
  return 1
}

running=$(running_version)
if [ -n "$running" ]; then
  # It takes what was opened with this start.
  version=$running
elif [ -f "$root/trial" ]; then
  # The first start was cut short: by a power cut, or by somebody who ended the program.
  version=$(find_whole "$(marked previous)")
  mark current "$version" && rm -f "$root/trial"
elif [ -f "$root/next" ]; then
  next=$(marked next)
  if ! is_whole "$next"; then
    rm -f "$root/next"
  elif begin_trial; then
    isAsked=
    trap 'isAsked=1; kill -TERM "$child"' TERM INT HUP
    "$(node_of "$next")" "$(program_of "$next")" "$@" &
    child=$!
    wait "$child"
    code=$?
    # A signal ends the waiting, but not yet the program.
    while kill -0 "$child" 2> /dev/null; do
      wait "$child"
      code=$?
    done
    # The program removes the mark as soon as its editor works. One that somebody has ended isn't to blame.
    case $code in 0 | 129 | 130 | 137 | 143) isAsked=1 ;; esac
    [ -f "$root/trial" ] && [ -z "$isAsked" ] || exit "$code"
    mark failed "$next"
    mark current "$version" && rm -f "$root/trial"
  fi
fi
exec "$(node_of "$version")" "$(program_of "$version")" "$@"
