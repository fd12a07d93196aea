# The set-up that the stories and with-radio share; source it. A machine is a folder below a temporary one, and all
# machines are in range of each other. Nothing needs root. When the script ends, its programs are killed and the folder
# is removed; if it has failed, the ends of the logs are shown first.
#
# MORVANE_BIN names the folder of the built programs. The daemons run without their sandbox if UNCONFINED=true, or if
# Landlock is missing.
set -euo pipefail

bin=$(realpath -m "${MORVANE_BIN:-$(dirname "${BASH_SOURCE[0]}")/../build/release/bin}")
[[ -x $bin/morvaneradio ]] || { echo "There is no morvaneradio in $bin. ./run builds it." >&2 && exit 1; }
if [[ -z ${UNCONFINED:-} ]]; then
  # This asks landlock_create_ruleset for its version.
  UNCONFINED=$(perl -e 'print syscall(444, 0, 0, 1) < 1 ? "true" : "false"')
  ! $UNCONFINED || echo "Landlock is not available here, so the daemons run without their sandbox." >&2
fi
stage=$(mktemp -d /tmp/peerlink.XXXXXX) # The path is short because the paths of sockets must be.
export PATH=$bin:$PATH MORVANE_AIR=$stage/air
declare -A pid # ${pid[Alice.peerlinkd]} is the process that `start Alice peerlinkd` began last.
declare -A enter # ${enter[Alice]} is the command that enters the network namespace of Alice, if she has one.
showLogsOnFailure=true

cleanUp() {
  local status=$? job running=
  trap '' INT TERM # A second signal would leave the folder behind.
  for job in $(jobs -p); do running="$job $running"; done # A client goes before its daemon, and so does not complain.
  [[ -z $running ]] || { kill -KILL $running; wait $running; } 2>/dev/null || true
  if ((status != 0)) && $showLogsOnFailure; then tail -v -n 30 "$stage"/*.log >&2 || true; fi
  rm -rf "$stage"
}
trap cleanUp EXIT
mkdir "$MORVANE_AIR"

# on MACHINE COMMAND...: runs a command on the machine.
on() { MORVANE_ROOT=$stage/$1 ${enter[$1]:-} "${@:2}"; }

# start MACHINE PROGRAM [ARGUMENT...]: runs a program in the background, with its log in a file.
start() {
  local program=${2##*/}
  MORVANE_ROOT=$stage/$1 ${enter[$1]:-} "${@:2}" 2>>"$stage/$1.$program.log" &
  pid[$1.$program]=$!
}

# stop MACHINE PROGRAM: sends SIGTERM, and fails unless the program ends with status 0.
stop() {
  kill -TERM "${pid[$1.$2]}"
  wait "${pid[$1.$2]}"
}

# crash MACHINE PROGRAM: sends SIGKILL and waits until the program is gone.
crash() { { kill -KILL "${pid[$1.$2]}" && wait "${pid[$1.$2]}"; } 2>/dev/null || true; }

# waitFor DESCRIPTION COMMAND...: repeats the command, whose output is dropped, until it succeeds or a minute has passed.
waitFor() {
  local deadline=$((SECONDS + 60))
  until "${@:2}" &>/dev/null; do
    ((SECONDS < deadline)) || { echo "Waited in vain for $1." >&2 && return 1; }
    sleep 0.05
  done
}

# shown MACHINE COMMAND...: shows a command and what it prints, which also goes to the file $output.
output=$stage/output
shown() {
  echo "  \$ ${*:2}"
  on "$@" | tee "$output" | sed 's/^/  /'
}

# expect TEXT [FILE]: fails unless the file, or else the output that was shown last, has the text.
expect() { grep -q "$1" "${2:-$output}" || { echo "Expected: $1" >&2 && false; }; }

# said MACHINE PROGRAM TEXT...: shows the program's latest log line with each text, and waits for it if there is none.
said() {
  local text log=$stage/$1.$2.log
  for text in "${@:3}"; do
    waitFor "\"$text\" in the log of $2" grep -F "$text" "$log"
    grep -F "$text" "$log" | tail -n 1 | sed -E "s/^[^]]*\] ([A-Za-z:]*::[0-9]+:)?/  $1 $2  /; s/ \[[^]]*\]$//"
  done
}

# configure MACHINE FILE: writes standard input to a file below the machine's /etc/morvanesys.
configure() (
  umask 022 # The programs do not trust a file that others can write.
  file=$stage/$1/etc/morvanesys/$2
  mkdir -p "$(dirname "$file")"
  cat >"$file"
)

# entitle MACHINE ENTITLEMENT PROGRAM...: adds rows to the machine's entitlement table.
declare -A entitled
entitle() {
  local program
  for program in "${@:3}"; do
    entitled[$1]+="${entitled[$1]:+, }{\"Program\": \"$bin/$program\", \"Entitlements\": {\"$2\": true}}"
  done
  configure "$1" entitlements.json <<<"{\"Clients\": [${entitled[$1]:-}]}"
}

# startRadio MACHINE: returns when the machine's radio is listening.
startRadio() {
  start "$1" morvaneradio
  until on "$1" radioctl list &>/dev/null; do
    kill -0 "${pid[$1.morvaneradio]}" 2>/dev/null || { echo "The radio of $1 did not start." >&2 && return 1; }
    sleep 0.02
  done
}

# machine NAME [PATH...]: sets a machine up and starts its radio, which may write to the paths. Configure its radio.json
# first if it is to have one.
machine() {
  local confinement="\"Unconfined\": $UNCONFINED" writable
  printf -v writable ', "%s"' "$MORVANE_AIR" "${@:2}"
  configure "$1" sandbox/morvanesys.radio.json <<<"{\"Write\": [${writable#, }], $confinement}"
  configure "$1" sandbox/morvanesys.peerlinkd.json <<<"{$confinement}"
  configure "$1" sandbox/morvanesys.radiostatd.json <<<"{$confinement}"
  (umask 022 && mkdir -p "$stage/$1/usr/share" && cp -rL "$bin/../share/morvane" "$stage/$1/usr/share")
  startRadio "$1"
}

# startRadiostatd MACHINE: starts the daemon with the home that its unit gives it.
startRadiostatd() {
  local home=$stage/$1/var/lib/morvanesys/radiostatd
  mkdir -p "$home"
  HOME=$home start "$1" radiostatd
}

# stall MACHINE NETWORK: the machine's link to the network sends nothing more until its chip is reset.
stall() {
  on "$1" radioctl network '{"SSID": "'"$2"'", "Fault": {"Stalled": ["BE", "BK", "VI", "VO"], "CuredBy": ["Reset"]}}'
}
