/*
 * Feeds arbitrary bytes to the vendor event parser and describes each resulting event, exercising
 * both steps.
 */
#include "PeerFabric/VendorDriver/VendorDriver.h"
#include "platform/queue/Simulation.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static const platform::Simulation silencesTheLog;
  for (const auto& event : peerlink::VendorDriver::parseVendorEvent({data, size})) event.description();
  return 0;
}
