/*
 * Feeds arbitrary bytes to the frame parser and then to a whole virtual radio, to find input that
 * makes either fail. The input is cut into datagrams, and those that parse are injected one by one
 * into a simulated host that publishes, subscribes and uses Fennel. The simulation then runs on.
 */
#include "standins/radio/Air/Frame.h"

#include "platform/queue/Simulation.h"
#include "testing/RadioHost.h"

using namespace platform;
using namespace standins::radio;
using drvbus::Request;

/// The input is a series of datagrams, each behind a length byte.
static std::vector<Frame> framesIn(ByteView input) {
  std::vector<Frame> frames;
  while (!input.empty()) {
    // A length beyond the end is cut to what is left: 05 AA BB gives a datagram of two bytes. The
    // length byte itself is consumed in each round, so the loop ends.
    const auto datagram = input.subspan(1, std::min<std::size_t>(input[0], input.size() - 1));
    input = input.subspan(1 + datagram.size());
    if (auto frame = Frame::fromDatagram(datagram)) frames.push_back(*std::move(frame));
  }
  return frames;
}

/// Plays the frames to a radio with services on both links.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  auto frames = framesIn({data, size});
  if (frames.empty()) return 0;  // A simulation costs a thousand times as much as the parsing.

  using Publish = drvbus::morvane80211_nan_publish_data;
  Simulation simulation;
  RadioHost host{simulation};
  host.enableNAN();
  host.set(Role::nan, Request::nanPublish,
           Publish{.publish_type = Publish::Type::unsolicitedAndSolicited, .publish_id = 1});
  host.set(Role::nan, Request::nanSubscribe, drvbus::morvane80211_nan_subscribe_data{.subscribe_id = 2});
  host.setLinkUp(Role::fennel);
  host.set(Role::fennel, Request::fennelPeerTrafficRegistration,
           drvbus::morvane80211_fennel_peer_traffic_registration{.active = 1});

  for (auto& frame : frames) {
    // Random input would hardly ever hit the radio's own address, so unicast frames get it here.
    if (!isGroupAddress(frame.destination))
      frame.destination = host.radio.address(frame.link == Role::nan ? Role::nan : Role::fennel);
    host.radio.injectFrame(frame);
    // The host answers each datapath request at once, so that later frames can meet a datapath
    // beyond that step.
    for (const auto& asked :
         host.take<drvbus::morvane80211_nan_dp_host_assist_event_data>(drvbus::Event::nanDatapathHostAssist)) {
      host.set(Role::nan, Request::nanDatapathResponse,
               drvbus::morvane80211_nan_dp_response{.dp_id = asked.dp_id,
                                                    .initiator_data_address = asked.initiator_data_address});
    }
  }
  // Timers that the frames have started can fire in this time.
  simulation.runFor(20s);
  return 0;
}
