#pragma once

#include "frameworks/hopkit/PeerlinkFennelState.h"
#include "platform/msgport/Reply.h"
#include "platform/value/Value.h"

namespace hopkit {

/// The daemon's calls to a monitor of the Fennel link. A monitor gets only those that its configuration asks for.
struct PeerlinkFennelStateMonitorMsgportDelegate {
  static constexpr std::string_view protocolName = "PeerlinkFennelStateMonitorMsgportDelegate";
  virtual ~PeerlinkFennelStateMonitorMsgportDelegate() = default;

  virtual void updatedFennelState(const PeerlinkFennelState& /*state*/) {}
  virtual void updatedStatistics() {}
  virtual void updatedRealtimeMode(bool /*isOn*/) {}
  virtual void threadCoexistenceEvent(const platform::Dictionary& /*event*/) {}
  virtual void softAPChannelChangedEvent(bool /*isEnabled*/, std::uint16_t /*channelNumber*/) {}
  virtual void channelSequenceChangedEvent(const std::vector<WiFiChannel>& /*sequence*/) {}
  /// Without a conflict, a registration of the service would be accepted now.
  virtual void availabilityUpdated(const FennelTrafficRegistrationService& /*service*/,
                                   const std::optional<platform::ErrorObject>& /*conflict*/) {}
};
BOOST_DESCRIBE_STRUCT(PeerlinkFennelStateMonitorMsgportDelegate, (),
                      (updatedFennelState, updatedStatistics, updatedRealtimeMode, threadCoexistenceEvent,
                       softAPChannelChangedEvent, channelSequenceChangedEvent, availabilityUpdated))

/// Takes the peers of a query one by one: the daemon sends the next when `taken` is called.
struct PeerlinkFennelPeerQueryMsgportDelegate {
  static constexpr std::string_view protocolName = "PeerlinkFennelPeerQueryMsgportDelegate";
  virtual ~PeerlinkFennelPeerQueryMsgportDelegate() = default;

  virtual void addedPeer(const platform::Dictionary& information, platform::msgport::Reply<std::monostate> taken) = 0;
};
BOOST_DESCRIBE_STRUCT(PeerlinkFennelPeerQueryMsgportDelegate, (), (addedPeer))

}  // namespace hopkit
