#pragma once

#include "frameworks/hopkit/FennelTrafficRegistrationService.h"
#include "frameworks/hopkit/WiFiChannel.h"
#include "frameworks/hopkit/WiFiMACAddress.h"

namespace hopkit {

/// The Fennel link at one moment.
struct PeerlinkFennelState {
  std::string interfaceName;
  bool supportsSoloMode = false;
  bool supportsDataTransfer = false;
  std::vector<WiFiChannel> channelSequence;  ///< Only the answer to a query has it.
  bool isEnabled = false;
  std::uint32_t substate = 0;  ///< The driver's strategy.
  WiFiMACAddress macAddress;
  WiFiChannel peerMasterChannel;
  WiFiChannel peerPrimaryPreferredChannel;
  WiFiChannel peerSecondaryPreferredChannel;

  bool operator==(const PeerlinkFennelState&) const = default;
};
BOOST_DESCRIBE_STRUCT(PeerlinkFennelState, (),
                      (interfaceName, supportsSoloMode, supportsDataTransfer, channelSequence, isEnabled, substate,
                       macAddress, peerMasterChannel, peerPrimaryPreferredChannel, peerSecondaryPreferredChannel))

/// Selects the events that a monitor of the Fennel link receives.
struct PeerlinkFennelStateMonitorConfiguration {
  enum Option : std::uint64_t {
    state = 0x01,
    statistics = 0x02,
    realtimeMode = 0x04,
    threadCoexistence = 0x08,
    softAPChannel = 0x10,
    channelSequence = 0x20,
  };

  std::uint64_t options = 0;
  std::vector<FennelTrafficRegistrationService> servicesRequiringAvailabilityNotification;
};
BOOST_DESCRIBE_STRUCT(PeerlinkFennelStateMonitorConfiguration, (), (options, servicesRequiringAvailabilityNotification))

}  // namespace hopkit
