#pragma once

#include <cstdint>

/// The numbers and layouts of the chip vendor's command interface. Names in snake case are the vendor's.
namespace peerlink::vendor {

/// The sub-commands of the iovar "nan".
enum class Command : std::uint16_t {
  initialize = 257,
  startParameter = 261,
  clusterID = 268,
  discoveryBeaconInterval = 270,
  availability = 274,
  eventMask = 276,
  flags = 277,
  enable = 278,
  moreFlags = 280,
  discoveryBeaconSlots = 284,
  hostElection = 513,
  electionMetric = 514,
  publish = 770,
  cancelPublish = 772,
  subscribe = 773,
  cancelSubscribe = 775,
  followUp = 779,
  awakeDiscoveryWindows = 1026,
  datapathRequest = 1284,
  datapathResponse = 1285,
  datapathEnd = 1286,
  datapathConfirm = 1294,
  outOfBandFrame = 2051,
};

/// The types of the vendor's type-length-value elements (XTLV), in commands and in events.
enum class Element : std::uint16_t {
  matchingFilterRx = 257,
  matchingFilterTx = 258,
  serviceResponseFilter = 259,
  clusterStatus = 261,
  serviceID = 263,
  cipherSuite = 264,
  pmk = 265,
  pmkID = 266,
  instanceID = 269,
  initiatorDataAddress = 270,
  discoveryBeaconSlots = 271,
  transmitStatus = 308,
  requestServiceInfo = 769,
  extensionControl = 772,
  actionFrame = 774,
  instanceEnded = 775,
  publishReplied = 776,
  followUpReceived = 777,
  discoveryResult = 778,
  followUpTransmitStatus = 779,
  serviceInfo = 780,
  serviceUpdateIndicator = 781,
  responderAddress = 782,
  datapathServiceInfo = 784,
  peerAddress = 787,
  beacon = 1025,
  datapath = 1282,
  datapathTransmitStatus = 1284,
  hostAssistRequest = 1538,
  outOfBandFrame = 2051,
};

/// The NAN events that have a counterpart among the daemon's events.
enum class wl_nan_events : std::uint32_t {
  discoveryResult = 5,
  publishReplied = 6,
  instanceEnded = 7,
  followUpReceived = 8,
  clusterChanged = 10,
  datapathRequest = 20,
  datapathEstablished = 21,
  datapathEnded = 23,
  beacon = 24,
  datapathResponse = 25,
  datapathConfirm = 26,
  transmitStatus = 31,
  datapathStatus = 41,
  hostAssistRequest = 44,
  outOfBandFrameStatus = 47,
  outOfBandFrame = 48,
};

}  // namespace peerlink::vendor
