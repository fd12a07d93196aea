/*
 * Feeds arbitrary bytes to a simulated radio as frames from the air. The radio first gets a NAN
 * publication, a NAN subscription and a fennel link with peer traffic registered, so that frames
 * meet active services. Then each datagram that parses is injected, and the datapath requests that
 * it raises are answered.
 */
#include "platform/radio/Frame.h"

#include "platform/queue/Simulation.h"
#include "testing/RadioHost.h"

using namespace platform;
using namespace platform::radio;
using drvbus::Request;

/// Plays datagrams, each behind a 16-bit length, to a radio with services on both links.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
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

  ByteView rest{data, size};
  while (const auto length = loadPrefix<std::uint16_t>(rest)) {
    // A length beyond the end is cut: a length of 5 with 2 bytes left gives a datagram of 2.
    const auto datagram = rest.subspan(2, std::min<std::size_t>(*length, rest.size() - 2));
    rest = rest.subspan(2 + datagram.size());
    auto frame = Frame::fromDatagram(datagram);
    if (!frame) continue;
    // Input would hardly guess the radio's own address.
    if (!isGroupAddress(frame->destination))
      frame->destination = host.radio.address(frame->link == Role::nan ? Role::nan : Role::fennel);
    host.radio.injectFrame(*frame);
    for (const auto& asked :
         host.take<drvbus::morvane80211_nan_dp_host_assist_event_data>(drvbus::Event::nanDatapathHostAssist)) {
      host.set(Role::nan, Request::nanDatapathResponse,
               drvbus::morvane80211_nan_dp_response{.dp_id = asked.dp_id,
                                                    .initiator_data_address = asked.initiator_data_address});
    }
  }
  // Gives timers that the frames have started simulated time to fire.
  simulation.runFor(20s);
  return 0;
}
