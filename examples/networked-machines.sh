# Source this in place of machines.sh for machines whose radios carry packets. The script starts again inside a network
# namespace of its own, and each machine gets a further one, so the host's network is never touched. Without root that
# takes a user namespace and a /dev/net/tun that everybody may write. Where TAP devices are not to be had, $hasPackets
# is false and the machines are ordinary ones.

PATH=$PATH:/usr/sbin
hasPackets=${PEERLINK_HAS_NAMESPACE:-false}
if ! $hasPackets; then
  isolate=(unshare --net)
  ((EUID == 0)) || isolate+=(--map-current-user --keep-caps)
  if "${isolate[@]}" ip tuntap add probe mode tap &>/dev/null; then
    PEERLINK_HAS_NAMESPACE=true exec "${isolate[@]}" \
      "$BASH" ${BASH_EXECUTION_STRING+-c "$BASH_EXECUTION_STRING"} "$0" "$@"
  fi
fi
source "$(dirname "${BASH_SOURCE[0]}")/machines.sh"

# networkedMachine NAME PROGRAM...: sets a machine up, and returns when its daemon listens for the programs.
networkedMachine() {
  if $hasPackets; then
    start "$1" unshare --net sleep infinity # This process keeps the namespace alive.
    local namespace=/proc/${pid[$1.unshare]}/ns/net
    while [[ $namespace -ef /proc/$$/ns/net ]]; do sleep 0.01; done
    enter[$1]="nsenter --net=$namespace"
    configure "$1" radio.json <<<'{"Packets": true}'
    machine "$1" /dev/net/tun /proc/sys/net/ipv6/conf
  else
    machine "$1"
  fi
  entitle "$1" morvanesys.peerlinkd "${@:2}"
  start "$1" peerlinkd
  waitFor "the daemon of $1" test -S "$stage/$1/run/morvanesys/morvanesys.peerlinkd"
}
