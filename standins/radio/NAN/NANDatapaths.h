#pragma once

#include "platform/crypto/SecretBytes.h"
#include "standins/radio/Chip/Link.h"
#include "standins/radio/NAN/NANFrames.h"

namespace standins::radio {

class NANDiscovery;
class Station;

/// An established NAN data path (NDP), as the rest of the radio sees it.
struct NANDataLink {
  DataPeer peer;
  std::uint8_t peerInfrastructureChannel = 0;
  std::uint8_t hostNumber = 0;  ///< This end's number in a shared connection's subnet, or 0 if none is shared.
};

/// Sets up and ends NAN data paths (NDP). The initiator sends a request, the responder's host answers it, and the
/// initiator's radio confirms. Each of these steps proves the key anew, over a random number of either end, so frames
/// that were overheard open no datapath. Both ends then send a keep-alive every second. A datapath that stalls at any
/// step ends with an event.
class NANDatapaths {
 public:
  /// `onChange` runs when `established` may have changed. For a new datapath it runs before the host is told.
  NANDatapaths(Chip& chip, Link& link, const Station& station, const NANDiscovery& discovery, Task onChange);

  std::vector<NANDataLink> established() const;

  void tick();
  /// Ends all datapaths, and tells the peers and the host.
  void endAll();
  void endThoseWith(const MACAddress& peer);
  /// These two send no frame and no event. The host learns of the reset or the removal, and recovers by itself.
  void forgetSecure();
  void forgetAll();

 private:
  using EndReason = drvbus::morvane80211_nan_data_path_end_reason;
  using Key = crypto::SecretArray<32>;
  enum class State { requested, awaitingHost, responded, established };

  struct Datapath {
    SessionID session = 0;
    State state{};
    std::uint8_t id = 0;
    MACAddress initiatorDataAddress{};
    std::uint8_t publishID = 0;
    MACAddress peer{};  ///< The peer's management (NMI) address.
    bool isInitiator = false;
    QualityOfService qos;
    std::uint8_t cipherSuite = 0;
    MACAddress responderDataAddress{};
    std::uint64_t responderNonce = 0;  ///< The responder's random number; the initiator's is the session.
    Key key;                           ///< Each end holds it only until the peer has proved to have it too.
    KeyProof requestProof;             ///< The responder keeps it until its host has told the key.
    Role interface = Role::nan;        ///< The interface that serves as this end's NAN data interface (NDI).
    Role peerInterface = Role::nan;
    std::uint8_t peerInfrastructureChannel = 0;
    std::uint8_t requesterHostNumber = 0;  ///< It is 0 unless the datapath shares an internet connection.
    TimePoint lastHeard = now();

    MACAddress peerDataAddress() const { return isInitiator ? responderDataAddress : initiatorDataAddress; }
    KeyProof proofFor(DatapathStep::Type step) const;
    bool isProved(DatapathStep::Type step, const KeyProof& proof) const;
  };

  std::int32_t request(const drvbus::morvane80211_nan_dp_request& record);
  std::int32_t respond(const drvbus::morvane80211_nan_dp_response& record);
  std::int32_t terminate(std::uint8_t id, const MACAddress& initiatorDataAddress);
  std::int32_t answerStatistics(Call& call) const;

  bool receiveRequest(const Frame& frame, const DatapathRequest& request);
  bool receiveResponse(const Frame& frame, const DatapathResponse& response);
  bool receiveConfirm(const Frame& frame, const DatapathConfirm& confirm);

  Datapath* find(std::uint8_t id, const MACAddress& initiatorDataAddress);
  Datapath* find(const MACAddress& peer, SessionID session);
  /// The datapath ends if the peer refuses the frame or does not acknowledge it.
  void sendStep(const Datapath& datapath, Frame::Body step);
  void tellPeerOfEnd(const Datapath& datapath);
  void establish(Datapath& datapath);
  void end(const Datapath& datapath, EndReason reason);
  void forget(SessionID session);
  Role interfaceFor(const MACAddress& ownDataAddress, const QualityOfService& ownQoS) const;
  std::uint8_t unusedHostNumber() const;
  void postLowLatencyStatistics(const Datapath& datapath);
  static DatapathStep stepOf(const Datapath& datapath, DatapathStep::Type type, std::uint8_t refusal, ByteView info);

  Chip& chip_;
  Link& link_;
  const Station& station_;
  const NANDiscovery& discovery_;
  const Task onChange_;
  std::map<SessionID, Datapath> datapaths_;
};

}  // namespace standins::radio
