#pragma once

#include "PeerFabric/Base.h"

namespace peerlink::NANAttribute {

/// The identifier in front of each attribute.
enum class AttributeType : std::uint8_t {
  masterIndication = 0x00,
  cluster = 0x01,
  serviceIDList = 0x02,
  serviceDescriptor = 0x03,
  connectionCapability = 0x04,
  wlanInfrastructure = 0x05,
  p2pOperation = 0x06,
  ibss = 0x07,
  mesh = 0x08,
  furtherServiceDiscovery = 0x09,
  furtherAvailabilityMap = 0x0A,
  countryCode = 0x0B,
  ranging = 0x0C,
  clusterDiscovery = 0x0D,
  serviceDescriptorExtension = 0x0E,
  deviceCapability = 0x0F,
  datapath = 0x10,
  nmsg = 0x11,
  availability = 0x12,
  dataCluster = 0x13,
  deviceLink = 0x14,
  deviceLinkQoS = 0x15,
  multicastSchedule = 0x16,
  unalignedSchedule = 0x17,
  pagingUnicast = 0x18,
  pagingMulticast = 0x19,
  rangingInformation = 0x1A,
  rangingSetup = 0x1B,
  fineTimingMeasurementRangeReport = 0x1C,
  elementContainer = 0x1D,
  extendedWLANInfrastructure = 0x1E,
  extendedP2POperation = 0x1F,
  extendedIBSS = 0x20,
  extendedMesh = 0x21,
  cipherSuiteInformation = 0x22,
  securityContextInformation = 0x23,
  sharedKeyDescriptor = 0x24,
  multicastScheduleChange = 0x25,
  multicastScheduleOwnerChange = 0x26,
  publicAvailability = 0x27,
  subscribeServiceIDs = 0x28,
  datapathExtension = 0x29,
  vendorSpecific = 0xDD,
};
BOOST_DESCRIBE_ENUM(AttributeType, masterIndication, cluster, serviceIDList, serviceDescriptor, connectionCapability,
                    wlanInfrastructure, p2pOperation, ibss, mesh, furtherServiceDiscovery, furtherAvailabilityMap,
                    countryCode, ranging, clusterDiscovery, serviceDescriptorExtension, deviceCapability, datapath,
                    nmsg, availability, dataCluster, deviceLink, deviceLinkQoS, multicastSchedule, unalignedSchedule,
                    pagingUnicast, pagingMulticast, rangingInformation, rangingSetup, fineTimingMeasurementRangeReport,
                    elementContainer, extendedWLANInfrastructure, extendedP2POperation, extendedIBSS, extendedMesh,
                    cipherSuiteInformation, securityContextInformation, sharedKeyDescriptor, multicastScheduleChange,
                    multicastScheduleOwnerChange, publicAvailability, subscribeServiceIDs, datapathExtension,
                    vendorSpecific)

}  // namespace peerlink::NANAttribute
