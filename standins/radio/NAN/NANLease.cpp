/*
 * Derives the data interface's IPv4 address from its datapaths, and changes the stack only if the
 * address differs. The last link with a host number wins.
 */
#include "standins/radio/NAN/NANLease.h"

namespace standins::radio {

void updateLease(Chip& chip, std::span<const NANDataLink> links) {
  const auto interface = chip.stack().interface(interfaceName(Role::nanData));
  if (!interface) return;

  auto address = interface->ipv4Address;
  for (const auto& link : links) {
    if (link.hostNumber != 0) address = {192, 168, 2, link.hostNumber};
  }
  // This follows the loop, so that being down overrides any link.
  if (!chip.isUp(Role::nanData)) address.reset();
  if (address == interface->ipv4Address) return;
  chip.changeStack([&](net::Stack& stack) {
    stack.assignAddresses(interface->name, address, interface->routableAddresses);
    return 0;
  });
}

}  // namespace standins::radio
