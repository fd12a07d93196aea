#include "standins/radio/NAN/NANDatapaths.h"

#include "platform/base/Enumeration.h"
#include "platform/crypto/KeyDerivation.h"
#include "platform/drvbus/NANStatisticsRecord.h"
#include "standins/radio/Base/Writer.h"
#include "standins/radio/Chip/Statistics.h"
#include "standins/radio/NAN/NANDiscovery.h"
#include "standins/radio/Station/Station.h"

namespace standins::radio {

using namespace drvbus;
using Status = morvane80211_nan_dp_status;

namespace {

constexpr auto longestNegotiationStep = 8s;  // The host gives up after ten seconds.

/// The provider of a shared internet connection gives each requester another number in its datapath response.
constexpr std::uint8_t providerHostNumber = 1;

namespace reasons {
enum : std::uint8_t { securityPolicy = 8, datapathRejected = 10 };
}

ByteString stepAttributes(const DatapathStep& step, const DeviceProfile& sender) {
  return Writer{}.bytes(datapathAttribute(step)).bytes(deviceAttributes(sender)).take();
}

}  // namespace

/// The host hands over a pairwise master key (PMK) under every cipher suite, also under those with a public-key
/// exchange.
KeyProof NANDatapaths::Datapath::proofFor(DatapathStep::Type step) const {
  if (cipherSuite == 0) return {};
  const auto covered = Writer{}
                           .u8(rawValue(step))
                           .u64(session)
                           .u64(responderNonce)
                           .bytes(initiatorDataAddress)
                           .bytes(responderDataAddress);
  return {cipherSuite, copyOf(crypto::hmac(crypto::HashFunction::sha256, key.bytes(), covered.view()).bytes())};
}

/// Tells whether the peer that sent `proof` with this step uses the same cipher suite and the same key.
bool NANDatapaths::Datapath::isProved(DatapathStep::Type step, const KeyProof& proof) const {
  return proof.cipherSuite == cipherSuite && crypto::constantTimeEqual(proof.digest, proofFor(step).digest);
}

NANDatapaths::NANDatapaths(Chip& chip, Link& link, const Station& station, const NANDiscovery& discovery, Task onChange)
    : chip_{chip}, link_{link}, station_{station}, discovery_{discovery}, onChange_{std::move(onChange)} {
  auto& requests = chip.requests;
  requests.onSet<morvane80211_nan_dp_request>(Request::nanDatapathRequest, Role::nan,
                                              std::bind_front(&NANDatapaths::request, this));
  requests.onSet<morvane80211_nan_dp_response>(Request::nanDatapathResponse, Role::nan,
                                               std::bind_front(&NANDatapaths::respond, this));
  requests.onSet<morvane80211_nan_dp_terminate>(Request::nanDatapathTerminate, Role::nan, [this](const auto& record) {
    return terminate(record.dp_id, record.initiator_data_address);
  });
  // The radio sends the NDP confirm by itself, so the host's confirm matters only if it refuses.
  requests.onSet<morvane80211_nan_dp_confirm>(Request::nanDatapathConfirm, Role::nan, [this](const auto& record) {
    return record.status == Status::rejected ? terminate(record.dp_id, record.initiator_data_address) : 0;
  });
  requests.on(Request::nanDataSessionStatistics, Direction::get, Role::nan,
              std::bind_front(&NANDatapaths::answerStatistics, this));
  requests.onGet(Request::nanQoSRequirements, Role::nan, [this] {
    using enum morvane80211_nan_data_qos_types;
    QualityOfService needed;
    for (const auto& [session, datapath] : datapaths_) needed = needed | datapath.qos;
    return morvane80211_nan_qos_requirements{.low_latency_required = needed.isLowLatency,
                                             .type = needed.isRealTime ? realtime : adaptive};
  });
  requests.accept<morvane80211_nan_keep_alive_dp_identifer>(Request::nanKeepAliveDatapaths, Role::nan);
  requests.accept<morvane80211_nan_dp_link_status>(Request::nanDatapathLinkStatus, Role::nan);

  link.on<DatapathRequest>(std::bind_front(&NANDatapaths::receiveRequest, this));
  link.on<DatapathResponse>(std::bind_front(&NANDatapaths::receiveResponse, this));
  link.on<DatapathConfirm>(std::bind_front(&NANDatapaths::receiveConfirm, this));
  link.on<DatapathEnd>([this](const Frame& frame, const DatapathEnd& ending) {
    if (const auto* datapath = find(frame.source, ending.session)) end(*datapath, EndReason::userRequest);
  });
  link.on<DatapathsAlive>([this](const Frame& frame, const DatapathsAlive& alive) {
    for (const auto session : alive.sessions) {
      auto* datapath = find(frame.source, session);
      if (datapath == nullptr || datapath->state != State::established) continue;
      datapath->lastHeard = now();
      datapath->peerInfrastructureChannel = alive.infrastructureChannel;
    }
  });
}

std::vector<NANDataLink> NANDatapaths::established() const {
  std::vector<NANDataLink> links;
  for (const auto& [session, datapath] : datapaths_) {
    if (datapath.state != State::established) continue;
    const bool isProvider = !datapath.isInitiator && datapath.requesterHostNumber != 0;
    links.push_back({.peer = {datapath.interface, datapath.peerDataAddress(), datapath.peerInterface},
                     .peerInfrastructureChannel = datapath.peerInfrastructureChannel,
                     .hostNumber = isProvider ? providerHostNumber : datapath.requesterHostNumber});
  }
  return links;
}

/// The companion has the address of the management interface, so only the QoS tells these two apart.
Role NANDatapaths::interfaceFor(const MACAddress& ownDataAddress, const QualityOfService& ownQoS) const {
  if (chip_.hasInterface(Role::nanData) && ownDataAddress == chip_.address(Role::nanData)) return Role::nanData;
  return ownQoS.isLowLatency && chip_.hasInterface(Role::nanCompanion) ? Role::nanCompanion : Role::nan;
}

std::uint8_t NANDatapaths::unusedHostNumber() const {
  for (std::uint8_t number = providerHostNumber + 1; number < UINT8_MAX; ++number) {
    const auto hasIt = [number](const auto& entry) { return entry.second.requesterHostNumber == number; };
    if (std::ranges::none_of(datapaths_, hasIt)) return number;
  }
  return 0;
}

NANDatapaths::Datapath* NANDatapaths::find(std::uint8_t id, const MACAddress& initiatorDataAddress) {
  for (auto& [session, datapath] : datapaths_) {
    if (datapath.id == id && datapath.initiatorDataAddress == initiatorDataAddress) return &datapath;
  }
  return nullptr;
}

NANDatapaths::Datapath* NANDatapaths::find(const MACAddress& peer, SessionID session) {
  const auto found = datapaths_.find(session);
  return found != datapaths_.end() && found->second.peer == peer ? &found->second : nullptr;
}

std::int32_t NANDatapaths::request(const morvane80211_nan_dp_request& record) {
  auto info = infoOf(record.service_specific_info);
  if (!info || isGroupAddress(record.responder_nan_addr)) return errors::invalidArgument;
  if (!link_.isOpen()) return errors::networkDown;
  if (link_.isCongested()) return errors::noBufferSpace;
  // A new attempt replaces the old one, both here and at the responder.
  if (const auto* earlier = find(record.dp_id, record.initiator_data_address)) forget(earlier->session);
  if (datapaths_.size() >= chip_.configuration.mostDatapaths) return errors::noSpace;

  const auto session = randomInFullRange<SessionID>();
  const auto qos = qosOf(record.qos);
  const auto& datapath = datapaths_[session] = {.session = session,
                                                .state = State::requested,
                                                .id = record.dp_id,
                                                .initiatorDataAddress = record.initiator_data_address,
                                                .publishID = record.responder_publish_id,
                                                .peer = record.responder_nan_addr,
                                                .isInitiator = true,
                                                .qos = qos,
                                                .cipherSuite = record.cipher_suite_id,
                                                .key = *Key::fromBytes(record.key),
                                                .interface = interfaceFor(record.initiator_data_address, qos)};
  sendStep(datapath, DatapathRequest{session, datapath.id, datapath.initiatorDataAddress, datapath.publishID,
                                     datapath.proofFor(DatapathStep::Type::request), std::move(*info), qos,
                                     ownProfile(chip_, station_), datapath.interface});
  return 0;
}

bool NANDatapaths::receiveRequest(const Frame& frame, const DatapathRequest& request) {
  constexpr std::uint8_t actionFrameType = 0x18, datapathRequestSubtype = 5;
  if (datapaths_.contains(request.session)) return false;
  if (const auto* earlier = find(request.datapathID, request.initiatorDataAddress)) {
    if (earlier->isInitiator || earlier->peer != frame.source) return false;
    forget(earlier->session);
  }
  if (datapaths_.size() >= chip_.configuration.mostDatapaths) return false;

  const auto& datapath =
      datapaths_[request.session] = {.session = request.session,
                                     .state = State::awaitingHost,
                                     .id = request.datapathID,
                                     .initiatorDataAddress = request.initiatorDataAddress,
                                     .publishID = request.publishID,
                                     .peer = frame.source,
                                     .qos = request.qos,
                                     .cipherSuite = request.proof.cipherSuite,
                                     .requestProof = request.proof,
                                     .peerInterface = request.interface,
                                     .peerInfrastructureChannel = request.sender.infrastructureChannel};
  const bool isSecure = datapath.cipherSuite != 0;
  const morvane80211_nan_dp_request_recvd_event_data header{datapath.id, datapath.publishID, isSecure, datapath.peer,
                                                            datapath.initiatorDataAddress};
  chip_.post(
      Role::nan, Event::nanDatapathRequestReceived,
      withTail(header, stepAttributes(stepOf(datapath, DatapathStep::Type::request, 0, request.info), request.sender)));

  using enum morvane80211_nan_dp_host_assist_reason;
  chip_.post(Role::nan, Event::nanDatapathHostAssist,
             bytesOf(morvane80211_nan_dp_host_assist_event_data{
                 datapath.id, datapath.publishID, datapath.initiatorDataAddress, datapath.peer, actionFrameType,
                 datapathRequestSubtype, isSecure ? ndiAndPMKMissing : ndiMissing}));
  return true;
}

std::int32_t NANDatapaths::respond(const morvane80211_nan_dp_response& record) {
  auto* datapath = find(record.dp_id, record.initiator_data_address);
  if (datapath == nullptr || datapath->isInitiator) return errors::noSuchEntry;
  if (datapath->state != State::awaitingHost) return 0;  // This is a late answer to an earlier attempt.

  datapath->key = *Key::fromBytes(record.key);
  DatapathResponse response{.session = datapath->session,
                            .responderDataAddress = record.responder_data_address,
                            .sender = ownProfile(chip_, station_)};
  if (record.status == Status::rejected) {
    response.refusal = reasons::datapathRejected;
  } else if (record.cipher_suite_id != datapath->cipherSuite ||
             !datapath->isProved(DatapathStep::Type::request, datapath->requestProof)) {
    response.refusal = reasons::securityPolicy;
  } else {
    auto terms = discovery_.datapathTerms(datapath->publishID);
    datapath->qos = datapath->qos | terms.qos;
    datapath->interface = response.interface = interfaceFor(record.responder_data_address, terms.qos);
    if (datapath->interface == Role::nanData && chip_.configuration.offersLeases) {
      datapath->requesterHostNumber = response.offeredHostNumber = unusedHostNumber();
    }
    datapath->responderDataAddress = record.responder_data_address;
    datapath->responderNonce = response.nonce = randomInFullRange<std::uint64_t>();
    response.proof = datapath->proofFor(DatapathStep::Type::response);
    response.info = std::move(terms.info);
    response.qos = terms.qos;
  }

  datapath->state = State::responded;
  datapath->lastHeard = now();
  sendStep(*datapath, response);
  if (response.refusal != 0)
    end(*datapath, record.status == Status::rejected ? EndReason::userRequest : EndReason::failure);
  return 0;
}

bool NANDatapaths::receiveResponse(const Frame& frame, const DatapathResponse& response) {
  auto* datapath = find(frame.source, response.session);
  if (datapath == nullptr || datapath->state != State::requested) return false;

  datapath->responderDataAddress = response.responderDataAddress;
  datapath->responderNonce = response.nonce;
  std::uint8_t refusal = 0;
  if (response.refusal != 0) {
    refusal = response.refusal == reasons::securityPolicy ? reasons::securityPolicy : reasons::datapathRejected;
  } else if (!datapath->isProved(DatapathStep::Type::response, response.proof)) {
    refusal = reasons::securityPolicy;
  }
  const auto confirmProof = datapath->proofFor(DatapathStep::Type::confirm);
  datapath->key = {};
  datapath->qos = datapath->qos | response.qos;
  datapath->peerInterface = response.interface;
  datapath->peerInfrastructureChannel = response.sender.infrastructureChannel;
  if (datapath->interface == Role::nanData) datapath->requesterHostNumber = response.offeredHostNumber;
  const morvane80211_nan_dp_resp_recvd_event_data header{datapath->id, datapath->publishID,
                                                         datapath->initiatorDataAddress, datapath->peer,
                                                         datapath->responderDataAddress};
  chip_.post(Role::nan, Event::nanDatapathResponseReceived,
             withTail(header, stepAttributes(stepOf(*datapath, DatapathStep::Type::response, refusal, response.info),
                                             response.sender)));
  if (refusal != 0) {
    end(*datapath, EndReason::failure);
    return false;
  }
  sendStep(*datapath, DatapathConfirm{datapath->session, confirmProof});
  establish(*datapath);
  return true;
}

bool NANDatapaths::receiveConfirm(const Frame& frame, const DatapathConfirm& confirm) {
  auto* datapath = find(frame.source, confirm.session);
  if (datapath == nullptr || datapath->state != State::responded) return false;
  if (!datapath->isProved(DatapathStep::Type::confirm, confirm.proof)) return false;
  datapath->key = {};
  const morvane80211_nan_dp_confirm_recvd_event_data header{datapath->id, Status::accepted, datapath->peer,
                                                            datapath->initiatorDataAddress};
  chip_.post(Role::nan, Event::nanDatapathConfirmReceived,
             withTail(header, datapathAttribute(stepOf(*datapath, DatapathStep::Type::confirm, 0, {}))));
  establish(*datapath);
  return true;
}

DatapathStep NANDatapaths::stepOf(const Datapath& datapath, DatapathStep::Type type, std::uint8_t refusal,
                                  ByteView info) {
  const auto progress = type == DatapathStep::Type::request ? Status::continued : Status::accepted;
  return {.type = type,
          .status = refusal != 0 ? Status::rejected : progress,
          .reason = refusal,
          .dialogToken = static_cast<std::uint8_t>(datapath.session | 1),  // A dialog token is never 0.
          .datapathID = datapath.id,
          .publishID = datapath.publishID,
          .initiatorDataAddress = datapath.initiatorDataAddress,
          .responderDataAddress = datapath.responderDataAddress,
          .isSecure = datapath.cipherSuite != 0,
          .info = info};
}

void NANDatapaths::sendStep(const Datapath& datapath, Frame::Body step) {
  // A neighbour can make this radio send faster than that neighbour acknowledges. Such frames are dropped, and their
  // datapaths time out.
  if (link_.isCongested()) return;
  link_.send(datapath.peer, std::move(step),
             [this, peer = datapath.peer, session = datapath.session, state = datapath.state](Link::Outcome outcome) {
               const auto* stalled = find(peer, session);
               if (stalled == nullptr || outcome == Link::Outcome::accepted) return;
               // If the datapath has advanced since, the frame arrived and only its acknowledgement was lost.
               if (outcome == Link::Outcome::unanswered && stalled->state != state) return;
               tellPeerOfEnd(*stalled);
               end(*stalled, outcome == Link::Outcome::refused ? EndReason::failure : EndReason::timeout);
             });
}

void NANDatapaths::tellPeerOfEnd(const Datapath& datapath) {
  if (!link_.isCongested()) link_.send(datapath.peer, DatapathEnd{datapath.session});
}

void NANDatapaths::establish(Datapath& datapath) {
  datapath.state = State::established;
  datapath.lastHeard = now();
  onChange_();
  chip_.post(
      Role::nan, Event::nanDatapathEstablished,
      bytesOf(morvane80211_nan_data_path_established_event_data{.dp_id = datapath.id,
                                                                .pub_id = datapath.publishID,
                                                                .initiator_data_address = datapath.initiatorDataAddress,
                                                                .responder_data_address = datapath.responderDataAddress,
                                                                .peer_mgmt_address = datapath.peer}));
}

std::int32_t NANDatapaths::terminate(std::uint8_t id, const MACAddress& initiatorDataAddress) {
  if (const auto* datapath = find(id, initiatorDataAddress)) {
    tellPeerOfEnd(*datapath);
    end(*datapath, EndReason::userRequest);
  } else {  // The host waits for the event even if the datapath is unknown.
    chip_.post(Role::nan, Event::nanDatapathEnded,
               bytesOf(morvane80211_nan_data_path_end_event_data{.dp_id = id,
                                                                 .initiator_data_address = initiatorDataAddress}));
  }
  return 0;
}

void NANDatapaths::end(const Datapath& datapath, EndReason reason) {
  if (datapath.qos.isLowLatency && datapath.state == State::established) postLowLatencyStatistics(datapath);
  chip_.post(Role::nan, Event::nanDatapathEnded,
             bytesOf(morvane80211_nan_data_path_end_event_data{.dp_id = datapath.id,
                                                               .publish_id = datapath.publishID,
                                                               .reason = reason,
                                                               .initiator_data_address = datapath.initiatorDataAddress,
                                                               .peer_data_address = datapath.peerDataAddress(),
                                                               .peer_mgmt_address = datapath.peer}));
  forget(datapath.session);
}

void NANDatapaths::forget(SessionID session) {
  datapaths_.erase(session);
  onChange_();
}

void NANDatapaths::tick() {
  DatapathsAlive alive{.infrastructureChannel = station_.channel()};
  for (auto next = datapaths_.begin(); next != datapaths_.end();) {
    const auto& datapath = next++->second;
    const bool isEstablished = datapath.state == State::established;
    if (now() - datapath.lastHeard >
        (isEstablished ? chip_.configuration.longestDatapathSilence : longestNegotiationStep)) {
      tellPeerOfEnd(datapath);
      end(datapath, EndReason::timeout);
    } else if (isEstablished) {
      alive.sessions.push_back(datapath.session);
    }
  }
  if (!alive.sessions.empty()) link_.announce(std::move(alive));
}

void NANDatapaths::endAll() {
  while (!datapaths_.empty()) {
    tellPeerOfEnd(datapaths_.begin()->second);
    end(datapaths_.begin()->second, EndReason::userRequest);
  }
}

void NANDatapaths::endThoseWith(const MACAddress& peer) {
  for (auto next = datapaths_.begin(); next != datapaths_.end();) {
    if (const auto& datapath = next++->second; datapath.peer == peer) end(datapath, EndReason::timeout);
  }
}

void NANDatapaths::forgetSecure() {
  std::erase_if(datapaths_, [](const auto& entry) { return entry.second.cipherSuite != 0; });
  onChange_();
}

void NANDatapaths::forgetAll() {
  datapaths_.clear();
  onChange_();
}

std::int32_t NANDatapaths::answerStatistics(Call& call) const {
  const auto asked = loadPrefix<MACAddress>(call.input);
  if (!asked) return errors::invalidArgument;
  auto peer = *asked;  // The host may name the peer by its NMI or its NDI address.
  for (const auto& [session, datapath] : datapaths_) {
    if (datapath.peerDataAddress() == *asked) peer = datapath.peer;
  }
  const auto traffic = link_.trafficWith(peer);
  return call.answer(bytesOf(
      morvane80211_nan_data_session_statistics{.peerAddress = *asked,
                                               .infrastructureChannel = station_.channel(),
                                               .preferred2GChannelsCount = 1,
                                               .preferred5GChannelsCount = 1,
                                               .txErrorCount = traffic.failedFrames,
                                               .packetsOn5GCount = traffic.sentFrames,
                                               .txNoACKCount = traffic.failedFrames,
                                               .infraScanCount = station_.counts().scans,
                                               .infraAssocCount = station_.counts().associations,
                                               .infraDisassocCount = station_.counts().disassociations,
                                               .countryCode = {station_.countryCode()[0], station_.countryCode()[1]},
                                               .rxRSSI = rssiHistogramOf(traffic)}));
}

void NANDatapaths::postLowLatencyStatistics(const Datapath& datapath) {
  const auto traffic = link_.trafficWith(datapath.peer);
  auto report = zeroed<morvane80211_nan_low_latency_peer_statistics>();
  report.version = report.isLowlatencyOn = report.numOfPrefChan24G = report.numOfPrefChan5G = 1;
  report.isSDB = chip_.has(Capability::simultaneousDualBand);
  report.selfInfraChanNum = station_.channel();
  copyPrefix(report.peerStats.peerAddr, datapath.peer);
  report.peerStats.peerRssi5G = traffic.lastRSSI;
  report.peerStats.trafficStats = lowLatencyTrafficOf(traffic);
  chip_.post(Role::nan, Event::nanLowLatencyStatistics, bytesOf(report));
}

}  // namespace standins::radio
