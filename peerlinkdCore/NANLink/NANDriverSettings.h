#pragma once

#include <map>

#include "PeerFabric/NAN/NANAwakeDWInterval.h"
#include "PeerFabric/NANAttribute/Attribute.h"
#include "PeerFabric/NANFrames/NANDiscoveryBeaconTransmissionSchedule.h"
#include "PeerFabric/Traffic/InternetSharingActivity.h"
#include "PeerFabric/WiFiInterface/MutableDriverProperty.h"

namespace peerlink {

class NANWiFiDriver;

/// The NAN settings that live in the driver, each with its cached value.
struct NANDriverSettings {
  using BeaconSchedule = std::optional<NANDiscoveryBeaconTransmissionSchedule>;
  using CustomAttributes = std::map<NANAttribute::AttributeType, NANAttribute::Attribute>;

  explicit NANDriverSettings(NANWiFiDriver& driver);

  /// Writes the beacon schedule, the awake periods and what concerns shared internet to a chip that was reset. The
  /// cluster, the election metric, the channels and the custom attributes are not written again, so the chip may keep
  /// its defaults for them.
  void reapply();
  void reapplyInternetSharing();

  MutableDriverProperty<WiFiAddress> clusterID;
  MutableDriverProperty<NANAttribute::MasterIndication> electionMetric;
  MutableDriverProperty<BeaconSchedule> discoveryBeaconTransmissionSchedule;
  MutableDriverProperty<Channel> primaryChannel;
  MutableDriverProperty<Channel> secondaryChannel;
  MutableDriverProperty<NANAwakeDWPeriods> dwAwakePeriods;  ///< The discovery windows (DW) in which the chip listens.
  MutableDriverProperty<NANAttribute::DataCluster> dataCluster;  ///< The schedule of the NAN data cluster (NDC).
  MutableDriverProperty<CustomAttributes> customAttributes;
  MutableDriverProperty<bool> powerSaveRestriction;  ///< It limits the chip's power saving while internet is shared.
  MutableDriverProperty<InternetSharingActivity> infraRelayStatus;
};

}  // namespace peerlink
