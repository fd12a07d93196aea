#include "radiostatd/Driver/RSMorvane80211.h"

#include "platform/queue/Simulation.h"
#include "standins/radio/VirtualRadio.h"

/// The input is what the driver answers when it is asked for a trap dump, a legend and its hardware version.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace radiostatd;
  using drvbus::Request;
  const Simulation simulation;
  auto& radio = standins::radio::VirtualRadio::current();
  for (const auto request : {Request::trapMiniDump, Request::legendQuery, Request::hardwareVersion}) {
    radio.script(request, standins::radio::Direction::get, [&](auto& call) {
      call.outputSize = copyPrefix(call.output, {data, size});
      return 0;
    });
  }
  const auto driver = RSMorvane80211::byFindingInterfaceName();
  driver->grabAndSubmitFWTrapInfo();
  driver->getCountertapLegendItemsMatching({});
  driver->getChipSet();
  return 0;
}
