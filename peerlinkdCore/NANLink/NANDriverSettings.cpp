#include "peerlinkdCore/NANLink/NANDriverSettings.h"

#include "PeerFabric/Driver/NANWiFiDriver.h"

namespace peerlink {
namespace {

constexpr NANAttribute::MasterIndication defaultElectionMetric{.masterPreference = 10, .randomFactor = 0};
constexpr NANAwakeDWPeriods defaultAwakePeriods{NANAwakeDWInterval::one, NANAwakeDWInterval::zero};

NANAttribute::List listOf(const NANDriverSettings::CustomAttributes& attributes) {
  NANAttribute::List list;
  for (const auto& [type, attribute] : attributes) list.push_back(attribute);
  return list;
}

}  // namespace

NANDriverSettings::NANDriverSettings(NANWiFiDriver& driver)
    : clusterID{"WiFiAddress", driver.clusterID(), WiFiAddress::nanClusterIDBase,
                std::bind_front(&NANWiFiDriver::setClusterID, &driver)},
      electionMetric{"MasterIndication", driver.masterPreference(), defaultElectionMetric,
                     std::bind_front(&NANWiFiDriver::setMasterPreference, &driver)},
      discoveryBeaconTransmissionSchedule{"NANDiscoveryBeaconTransmissionSchedule", std::nullopt,
                                          std::bind_front(&NANWiFiDriver::forceDiscoveryBeaconTransmission, &driver)},
      primaryChannel{"Channel", driver.primaryMasterChannel(),
                     std::bind_front(&NANWiFiDriver::setPrimaryMasterChannel, &driver)},
      secondaryChannel{"Channel", driver.secondaryMasterChannel(),
                       std::bind_front(&NANWiFiDriver::setSecondaryMasterChannel, &driver)},
      dwAwakePeriods{"NANAwakeDWPeriods", std::nullopt, defaultAwakePeriods,
                     std::bind_front(&NANWiFiDriver::setDWAwakePeriod, &driver)},
      dataCluster{"DataCluster", NANAttribute::DataCluster::defaultValue(),
                  [&driver](const auto& cluster) {
                    driver.setAvailabilityEntries(cluster.clusterID, cluster.scheduleEntries);
                  }},
      customAttributes{"custom attributes",
                       {},
                       [&driver](const auto& attributes) { driver.validateAttributes(listOf(attributes)); }},
      powerSaveRestriction{"power-save restriction", false,
                           std::bind_front(&NANWiFiDriver::restrictPowerSave, &driver)},
      infraRelayStatus{"relay status", {}, std::bind_front(&NANWiFiDriver::setInfraRelayStatus, &driver)} {}

void NANDriverSettings::reapply() {
  discoveryBeaconTransmissionSchedule.reapply();
  dwAwakePeriods.reapply();
  reapplyInternetSharing();
}

void NANDriverSettings::reapplyInternetSharing() {
  powerSaveRestriction.reapply();
  infraRelayStatus.reapply();
}

}  // namespace peerlink
