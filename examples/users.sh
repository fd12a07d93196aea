# Adds the system radio daemon and users with their agents to machines. Source it after machines.sh or
# networked-machines.sh.
examples=$(realpath "$(dirname "${BASH_SOURCE[0]}")")
umask 022

# An ordinary user may be unable to reach the built programs, so the users run copies.
mkdir "$stage"/{bin,lib}
chmod 755 "$stage"
cp "$bin"/{zevovaze,wifimenu} "$examples/private-desktop" "$stage/bin"
realpath "$bin"/{zevovaze,wifimenu} | xargs -d "\n" ldd |
  sed -nE '/=> (\/usr)?\/lib/d; s/^\s*(\S+) => (.*) \(0x.*/\1 \2/p' | sort -u -k 1,1 |
  while read -r name library; do cp "$library" "$stage/lib/$name"; done

# desk MACHINE: prepares a running machine for users, and starts its radiantd.
desk() {
  local right
  for right in wifi.agent wifi.bypass-location-services radio.observe; do
    bin=$stage/bin entitle "$1" "morvanesys.$right" zevovaze
  done
  bin=$stage/bin entitle "$1" morvanesys.private.wifi-ui.join-delegate wifimenu
  configure "$1" sandbox/radiantd.json \
    <<<"{\"Read\": [\"/etc/nsswitch.conf\", \"/etc/passwd\", \"/etc/group\"], \"Unconfined\": $UNCONFINED}"
  start "$1" radiantd
}

# Root runs a user's programs as somebody else. Most containers deny it the right to look up which programs others run
# (CAP_SYS_PTRACE, bit 19), without which the daemons know no entitlements. There, root is the user.
maySwitchUser=$((EUID == 0 && $(sed -n 's/^CapEff:\s*/0x/p' /proc/self/status) >> 19 & 1))

# user NAME MACHINE [NUMBER]: after this, `on NAME` and `start NAME` run programs as a user of the machine. That is the
# caller, unless root may switch to an ordinary one. The user's buses are in ${session[NAME]}, never the host's own.
declare -A session
user() {
  local number=$((maySwitchUser ? ${3:-65534} : EUID))
  local home=$stage/$2/home/$number folder=$stage/$2/run/user/$number
  mkdir -p "$home" "$folder"
  chown "$number" "$home" "$folder"
  chmod 700 "$home" "$folder"
  ln -s "$2" "$stage/$1"
  session[$1]=$folder
  enter[$1]="${enter[$2]:-} env -C / HOME=$home PATH=$stage/bin:/usr/bin:/bin LD_LIBRARY_PATH=$stage/lib
             DBUS_SESSION_BUS_ADDRESS=unix:path=$folder/bus DBUS_SYSTEM_BUS_ADDRESS=unix:path=$folder/system-bus"
  ((maySwitchUser == 0)) || enter[$1]+=" setpriv --reuid=$number --regid=$number --clear-groups"
}

# tells USER TEXT: succeeds if the state of Wi-Fi, as that user's menu tells it, matches the text.
tells() { on "$1" wifimenu status | grep -E "$2"; }

# startAgent USER: returns when the user's agent has heard from radiantd.
startAgent() {
  start "$1" zevovaze
  waitFor "the agent of $1" tells "$1" "No network is joined|bars"
}
