/*
 * Writes a requester's statistics as a 32-bit count of seconds followed by the policy state, and
 * reads them back in that order.
 */
#include "PeerFabric/NANService/NANInternetSharingStatistics.h"

namespace peerlink {

using Requester = NANInternetSharingStatistics::Requester;

Requester Requester::read(BinaryDecoder& in) {
  return {std::chrono::seconds{in.read<std::int32_t>()}, in.read<InternetSharingPolicyChannelState>()};
}

void Requester::write(BinaryEncoder& out) const {
  using Limits = std::numeric_limits<std::int32_t>;
  // Clamped while still 64 bits wide, so 3,000,000,000 seconds go out as 2,147,483,647 rather than
  // as a negative number.
  const auto seconds = std::clamp<std::int64_t>(dhcpDelay.seconds(), Limits::min(), Limits::max());
  out.write(static_cast<std::int32_t>(seconds), policy);
}

}  // namespace peerlink
