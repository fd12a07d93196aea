#pragma once

#include "platform/base/Record.h"
#include "platform/drvbus/NANRequestRecords.h"
#include "standins/radio/Base/Addresses.h"
#include "standins/radio/Configuration/RadioConfiguration.h"

// These are the frames that virtual radios exchange. No frame holds a key.
namespace standins::radio {

using ServiceID = drvbus::nan_service_hash;
using MatchingFilter = std::vector<ByteString>;

struct Acknowledgement {
  std::uint32_t sequence = 0;
  bool isAccepted = false;
};
BOOST_DESCRIBE_STRUCT(Acknowledgement, (), (sequence, isAccepted))

/// Of the radios that hear each other, the one with the highest rank is the anchor master.
struct MasterRank {
  std::uint8_t preference = 0;
  std::uint8_t randomFactor = 0;
  MACAddress address{};

  auto operator<=>(const MasterRank&) const = default;
};
BOOST_DESCRIBE_STRUCT(MasterRank, (), (preference, randomFactor, address))

struct Beacon {
  MasterRank rank;
  MACAddress clusterID{};
  ByteString bytes;  ///< The beacon as the receiving host gets it.
};
BOOST_DESCRIBE_STRUCT(Beacon, (), (rank, clusterID, bytes))

/// The service response filter (SRF) says which publishers shall answer a subscribe. An empty one admits all.
struct ResponseFilter {
  ByteString bits;
  std::uint8_t index = 0;
  bool excludes = false;
};
BOOST_DESCRIBE_STRUCT(ResponseFilter, (), (bits, index, excludes))

/// A publish or subscribe message, which stands for a service descriptor attribute (SDA) and its extension (SDEA).
struct ServiceMessage {
  bool isPublish = false;
  ServiceID serviceID{};
  std::uint8_t instanceID = 0;
  std::uint8_t requestorID = 0;  ///< The subscribe that a publish answers; 0 when it is unsolicited.
  std::uint16_t control = 0;     ///< The control field of the SDEA.
  std::uint8_t updateIndicator = 0;
  MatchingFilter matchingFilter;
  ResponseFilter responseFilter;
  ByteString info;
  std::uint32_t edition = 0;  ///< A random number that changes whenever the message does.
};
BOOST_DESCRIBE_STRUCT(ServiceMessage, (),
                      (isPublish, serviceID, instanceID, requestorID, control, updateIndicator, matchingFilter,
                       responseFilter, info, edition))

struct ServiceMessages {
  std::vector<ServiceMessage> messages;
};
BOOST_DESCRIBE_STRUCT(ServiceMessages, (), (messages))

/// Asks the peers of some services to send their messages now. It stands for the discovery windows, in which a real
/// radio would have heard them within half a second.
struct ServiceProbe {
  struct Service {
    ServiceID serviceID{};
    std::uint32_t edition = 0;  ///< A peer that has heard this edition need not answer.
  };

  std::vector<Service> services;
  bool isFromPublish = false;
};
BOOST_DESCRIBE_STRUCT(ServiceProbe::Service, (), (serviceID, edition))
BOOST_DESCRIBE_STRUCT(ServiceProbe, (), (services, isFromPublish))

struct FollowUp {
  ServiceID serviceID{};
  std::uint8_t senderID = 0;
  std::uint8_t receiverID = 0;
  ByteString info;
};
BOOST_DESCRIBE_STRUCT(FollowUp, (), (serviceID, senderID, receiverID, info))

struct OutOfBandFrame {
  MACAddress bssid{};
  ByteString bytes;
};
BOOST_DESCRIBE_STRUCT(OutOfBandFrame, (), (bssid, bytes))

/// Tells one attempt at a NAN data path (NDP) from the next, for which the hosts may use the same identifier.
using SessionID = std::uint64_t;

/// Shows that the sender has the key of a datapath. The digest is empty for an open datapath.
struct KeyProof {
  std::uint8_t cipherSuite = 0;  ///< 0 for an open datapath.
  ByteString digest;
};
BOOST_DESCRIBE_STRUCT(KeyProof, (), (cipherSuite, digest))

/// What a radio tells its peers about itself.
struct DeviceProfile {
  std::uint8_t infrastructureChannel = 0;  ///< It is 0 while the radio has joined no network.
  bool isSimultaneousDualBand = false;
};
BOOST_DESCRIBE_STRUCT(DeviceProfile, (), (infrastructureChannel, isSimultaneousDualBand))

/// The quality of service (QoS) that one end asks for. A datapath gets what either end asks for.
struct QualityOfService {
  bool isRealTime = false;
  bool isLowLatency = false;

  QualityOfService operator|(const QualityOfService& other) const {
    return {isRealTime || other.isRealTime, isLowLatency || other.isLowLatency};
  }
};
BOOST_DESCRIBE_STRUCT(QualityOfService, (), (isRealTime, isLowLatency))

struct DatapathRequest {
  SessionID session = 0;
  std::uint8_t datapathID = 0;
  MACAddress initiatorDataAddress{};
  std::uint8_t publishID = 0;
  KeyProof proof;
  ByteString info;
  QualityOfService qos;
  DeviceProfile sender;
  Role interface{};  ///< The sender's NAN data interface (NDI) for this datapath.
};
BOOST_DESCRIBE_STRUCT(DatapathRequest, (),
                      (session, datapathID, initiatorDataAddress, publishID, proof, info, qos, sender, interface))

struct DatapathResponse {
  SessionID session = 0;
  std::uint8_t refusal = 0;  ///< A NAN reason code; 0 accepts.
  MACAddress responderDataAddress{};
  std::uint64_t nonce = 0;  ///< A random number that the confirm must prove the key over.
  KeyProof proof;
  ByteString info;
  QualityOfService qos;
  DeviceProfile sender;
  Role interface{};
  std::uint8_t offeredHostNumber = 0;  ///< It is 0 unless the responder shares its internet connection.
};
BOOST_DESCRIBE_STRUCT(DatapathResponse, (),
                      (session, refusal, responderDataAddress, nonce, proof, info, qos, sender, interface,
                       offeredHostNumber))

struct DatapathConfirm {
  SessionID session = 0;
  KeyProof proof;
};
BOOST_DESCRIBE_STRUCT(DatapathConfirm, (), (session, proof))

struct DatapathEnd {
  SessionID session = 0;
};
BOOST_DESCRIBE_STRUCT(DatapathEnd, (), (session))

struct DatapathsAlive {
  std::vector<SessionID> sessions;
  std::uint8_t infrastructureChannel = 0;
};
BOOST_DESCRIBE_STRUCT(DatapathsAlive, (), (sessions, infrastructureChannel))

struct FennelFrame {
  ByteString bytes;  ///< The action frame as the receiving host gets it.
  std::uint32_t unicastOption =
      0;  ///< The option in `bytes`, repeated so that the receiving radio need not parse them.
};
BOOST_DESCRIBE_STRUCT(FennelFrame, (), (bytes, unicastOption))

struct Frame {
  using Body =
      std::variant<Acknowledgement, Beacon, ServiceMessages, ServiceProbe, FollowUp, OutOfBandFrame, DatapathRequest,
                   DatapathResponse, DatapathConfirm, DatapathEnd, DatapathsAlive, FennelFrame>;

  static constexpr std::size_t largestDatagram = 0xFFFF;

  Role link{};  ///< `nan` or `fennel`.
  MACAddress source{};
  MACAddress destination{};
  std::int8_t rssi = 0;
  std::uint32_t sequence = 0;  ///< It is 0 in a frame that needs no acknowledgement.
  Body body;

  /// Returns the bytes in which the frame passes between processes.
  ByteString datagram() const;
  static std::optional<Frame> fromDatagram(ByteView datagram);
};
BOOST_DESCRIBE_STRUCT(Frame, (), (link, source, destination, rssi, sequence, body))

}  // namespace standins::radio
