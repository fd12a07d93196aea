#include "WlanCtl/WlanCtlAPI/Set/SetRule.h"
#include "platform/drvbus/FennelRecords.h"

namespace wlanctl {
namespace {

using namespace fields;
using namespace setFlags;
using platform::append, platform::bytesOf;

// Service requests

enum ServiceTLVType : std::uint8_t { serviceRequest = 1, serviceResponse = 2 };

void appendLength(ByteString& to, std::size_t length) { append(to, bytesOf(static_cast<std::uint16_t>(length))); }

std::optional<ByteString> serviceTLVBody(std::uint8_t type, const ByteString& key, const ByteString* value) {
  ByteString body;
  if (type == serviceRequest) {
    append(body, bytesOf(std::uint32_t{0}));
    append(body, key);
  } else if (type == serviceResponse && value != nullptr) {
    appendLength(body, key.size());
    append(body, key);
    appendLength(body, value->size());
    append(body, bytesOf(std::uint16_t{0}));
    append(body, *value);
  } else {
    return std::nullopt;
  }
  return body;
}

std::int32_t fillServiceRequest(SetCall& call) {
  const auto& request = call.object();
  const auto type = fieldNumber<std::uint8_t>(request["service_type"]);
  const auto deletes = fieldNumber<std::uint8_t>(request["service_delete"]);
  const auto* key = request["service_key"].get<ByteString>();
  if (!type || !deletes || key == nullptr) return kM11ParamErr;
  const auto body = serviceTLVBody(*type, *key, request["service_value"].get<ByteString>());
  if (!body) return kM11ParamErr;

  ByteString tlv{*type};
  appendLength(tlv, body->size());
  append(tlv, *body);
  if (tlv.size() > UINT16_MAX) return kM11ParamErr;
  call.bytes.append(bytesOf(drvbus::morvane80211_peer_service_request{
      .delete_request = *deletes != 0, .data_len = static_cast<std::uint16_t>(tlv.size())}));
  call.bytes.append(tlv);
  return 0;
}

// Traffic registrations. Version 1 of the record holds one peer, version 2 up to sixteen.

constexpr std::size_t onePeerLength = sizeof(drvbus::morvane80211_fennel_peer_traffic_registration);
constexpr std::size_t onePeerAddressOffset = offsetof(drvbus::morvane80211_fennel_peer_traffic_registration, address);

/// The keys of callers that know no peer contexts. They leave the length of the name 0.
constexpr Field olderKeyFields[] = {
    {16, text(128), "FENNEL_TR_UID"},
    {152, text(16), "FENNEL_TR_IFNAME"},
    {168, boolean32, "FENNEL_TR_ACTIVE", mayBeAbsent},
    {172, i32, "FENNEL_TR_RT_FLAGS", mayBeAbsent},
    {176, i16, "FENNEL_TR_CHANNEL", mayBeAbsent},
    {178, i16, "FENNEL_TR_SEC_CHANNEL", mayBeAbsent},
};
constexpr Field onePeerFields[] = {
    {16, text(128).countedAt(12), "TR_SRV_NAME"},     {144, i32, "TR_DESIRED_LATENCY", mayBeAbsent},
    {148, i32, "TR_DESIRED_BW", mayBeAbsent},         {168, boolean32, "TR_ACTIVE", mayBeAbsent},
    {172, i32, "TR_SESSION_FLAGS", mayBeAbsent},      {176, i16, "FENNEL_TR_CHANNEL", mayBeAbsent},
    {178, i16, "FENNEL_TR_SEC_CHANNEL", mayBeAbsent}, {180, i16, "TR_METRICS_PORT", mayBeAbsent},
};
constexpr Field onePeerContextFields[] = {{152, text(16), "TR_IFNAME", mayBeAbsent | lenient}};
static_assert(fitsRecord(olderKeyFields, onePeerLength) && fitsRecord(onePeerFields, onePeerLength));

constexpr std::size_t manyPeersLength = 512, mostPeers = 16, firstPeerSlot = 60, peerSlotSize = 28;
constexpr Field manyPeersFields[] = {
    {4, text(32), "TR_SRV_NAME"},
    {36, i32, "TR_DESIRED_LATENCY", mayBeAbsent},
    {40, i32, "TR_DESIRED_BW", mayBeAbsent},
    {44, boolean32, "TR_ACTIVE", mayBeAbsent},
    {52, i32, "TR_SESSION_FLAGS", mayBeAbsent},
    {508, i16, "FENNEL_TR_CHANNEL", mayBeAbsent},
    {510, i16, "FENNEL_TR_SEC_CHANNEL", mayBeAbsent},
};
constexpr Field peerSlotName[] = {{6, text(16), "TR_IFNAME"}};
constexpr Field peerSlotFlags[] = {{24, i32, "TR_APP_PEER_FLAGS", mayBeAbsent}};
static_assert(fitsRecord(manyPeersFields, manyPeersLength));

/// A bad address is the one refusal of a registration that is not logged.
bool writePeerAddress(SetCall& call, std::size_t offset, const Value& address) {
  if (address.isNull() || writeValue(call.record(), offset, data(sizeof(MACAddress)), address)) return true;
  call.isQuiet = true;
  return false;
}

bool writeWithOlderKeys(SetCall& call) {
  call.beginRecord(onePeerLength, Fill::versioned);
  return writeFields(call.record(), olderKeyFields, call.dictionary()) &&
         writePeerAddress(call, onePeerAddressOffset, call.object()["FENNEL_TR_ADDR"]);
}

bool writeOnePeer(SetCall& call, const Value& context) {
  call.beginRecord(onePeerLength, Fill::versioned);
  return writeFields(call.record(), onePeerFields, call.dictionary()) &&
         writeEntries(call.record(), onePeerContextFields, context) &&
         writePeerAddress(call, onePeerAddressOffset, context["TR_PEER_ADDRESS"]);
}

/// A context without a usable interface name ends the list; the peers before it are registered.
bool writeManyPeers(SetCall& call, const Array& contexts) {
  constexpr std::uint32_t version = 2;
  call.beginRecord(manyPeersLength, Fill::zeroed);
  call.record().put<std::uint32_t>(0, version);
  if (contexts.size() > mostPeers || !writeFields(call.record(), manyPeersFields, call.dictionary())) return false;

  for (auto offset = firstPeerSlot; const auto& context : contexts) {
    const auto slot = call.record().bytes(offset, peerSlotSize);
    if (!writePeerAddress(call, offset, context["TR_PEER_ADDRESS"])) return false;
    if (!writeEntries(slot, peerSlotName, context)) {
      std::ranges::fill(slot, 0);
      break;
    }
    if (!writeEntries(slot, peerSlotFlags, context)) return false;
    offset += peerSlotSize;
  }
  return true;
}

std::int32_t fillTrafficRegistration(SetCall& call) {
  const auto* given = call.dictionary().find("TR_PEER_CONTEXTS");
  if (given == nullptr) return require(writeWithOlderKeys(call));
  const auto* contexts = given->get<Array>();
  if (contexts == nullptr || contexts->empty()) return kM11ParamErr;
  return require(contexts->size() == 1 ? writeOnePeer(call, contexts->front()) : writeManyPeers(call, *contexts));
}

// Encryption

constexpr std::uint32_t noCipher = 0, aesCCM = 5;
constexpr Field keyFields[] = {{16, data(16), "ENCRYPTION_KEY", mayBeAbsent}, {92, data(6), "STATION_MAC"}};

bool hasKey(const SetCall& call) { return call.dictionary().contains("ENCRYPTION_KEY"); }

std::int32_t fillKeyHeader(SetCall& call) {
  call.record().put<std::uint32_t>(4, hasKey(call) ? keyFields[0].kind.size : 0);
  call.record().put<std::uint32_t>(8, aesCCM);
  call.record().put<std::uint16_t>(14, 1);
  return 0;
}

/// Switches encryption on once the key is in place, and off once it is gone.
std::int32_t sendEncryptionType(SetCall& call) {
  call.type = Request::fennelEncryptionType;
  call.beginRecord(8, Fill::versioned);
  call.record().put<std::uint32_t>(4, hasKey(call) ? aesCCM : noCipher);
  return call.send();
}

constexpr Field logTriggerFields[] = {{0, i32, "NEARBY_LOG_TRIGER_VER"}, {4, i16, "NEARBY_LOG_TRIGER_UNIQUE_ID"}};

std::int32_t checkLogTriggerVersion(SetCall& call) { return require(call.written().at<std::uint32_t>(0) == 0); }

constexpr SetRule rules[] = {
    {MORVANE80211_IOC_FENNEL_PEER_SERVICE_REQUEST, Takes::dictionary, 0, {}, quiet, fillServiceRequest},
    {MORVANE80211_IOC_FENNEL_PEER_TRAFFIC_REGISTRATION, Takes::dictionary, 0, {}, 0, fillTrafficRegistration},
    {MORVANE80211_IOC_FENNEL_ENCRYPTION_KEYS, Takes::dictionary, 148, keyFields, 0, fillKeyHeader, sendEncryptionType},
    {MORVANE80211_IOC_FENNEL_NEARBY_LOG_TRIGGER, Takes::dictionary, 8, logTriggerFields, needsSize,
     checkLogTriggerVersion},
};
static_assert(fitRecords(rules));

}  // namespace

SetRules fennelRules() { return rules; }

}  // namespace wlanctl
