#include "PeerFabric/VendorDriver/VendorDriver.h"

#include "PeerFabric/MorvaneDevice/MorvaneDevice.h"
#include "platform/queue/Simulation.h"
#include "standins/radio/VirtualRadio.h"

/// The input is what the chip writes over the front of every buffer that it is sent.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace peerlink;
  using standins::radio::Direction;
  const platform::Simulation simulation;
  for (const auto direction : {Direction::get, Direction::set}) {
    standins::radio::VirtualRadio::current().script(platform::drvbus::Request::cardSpecific, direction,
                                                    [&](auto& call) {
                                                      call.outputSize = platform::copyPrefix(call.output, {data, size});
                                                      return 0;
                                                    });
  }
  const auto driver = makeInfrastructureDriver<VendorDriver>(MorvaneDevice::make());
  driver->capabilities();
  driver->isNANEnabled();
  driver->clusterID();
  driver->masterPreference();
  driver->dwAwakePeriod();
  driver->hostElection();
  try {
    driver->nanCapabilities();
  } catch (const WiFiError&) {
    // The start sequence always fails.
  }
  return 0;
}
