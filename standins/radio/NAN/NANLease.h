#pragma once

#include "standins/radio/Chip/Chip.h"
#include "standins/radio/NAN/NANDataLink.h"

// These stand in for DHCP on a shared internet connection, which is a datapath between two data interfaces. Its subnet
// is 192.168.2.0/24. The provider is host 1, and gives each requester a number in its datapath response.
namespace standins::radio {

inline constexpr std::uint8_t providerHostNumber = 1;

/// Gives the data interface the address that one of `links` brings. The address lasts until the interface goes down,
/// so it outlives a datapath that the hosts are about to set up again.
void updateLease(Chip& chip, std::span<const NANDataLink> links);

}  // namespace standins::radio
