#include "WlanCtl/WlanCtlAPI/Elements/Building.h"
#include "WlanCtl/WlanCtlAPI/Fields/Member.h"
#include "WlanCtl/WlanCtlAPI/Set/SetRule.h"
#include "platform/drvbus/AssociationRecords.h"
#include "platform/drvbus/FennelRecords.h"

namespace wlanctl {
namespace {

using namespace fields;
using namespace setFlags;

// Service requests

enum ServiceTLVType : std::uint8_t { serviceRequest = 1, serviceResponse = 2 };

std::optional<ByteString> serviceTLVBody(std::uint8_t type, const ByteString& key, const ByteString* value) {
  const auto word = [](std::size_t number) { return littleEndian(static_cast<std::uint16_t>(number)); };
  if (type == serviceRequest) return joined(littleEndian(0U), key);
  if (type != serviceResponse || value == nullptr) return std::nullopt;
  return joined(word(key.size()), key, word(value->size()), word(0), *value);
}

std::int32_t fillServiceRequest(SetCall& call) {
  const auto& request = call.object();
  const auto type = fieldNumber<std::uint8_t>(request["service_type"]);
  const auto deletes = fieldNumber<std::uint8_t>(request["service_delete"]);
  const auto* key = request["service_key"].get<ByteString>();
  if (!type || !deletes || key == nullptr) return kM11ParamErr;
  const auto body = serviceTLVBody(*type, *key, request["service_value"].get<ByteString>());
  constexpr TLVFormat format{.typeSize = 1, .lengthSize = 2};
  ByteString service;
  if (!body || !appendTLV(service, format, *type, *body) || service.size() > UINT16_MAX) return kM11ParamErr;
  const drvbus::morvane80211_peer_service_request header{.delete_request = *deletes != 0,
                                                         .data_len = static_cast<std::uint16_t>(service.size())};
  call.bytes.append(joined(platform::bytesOf(header), service));
  return 0;
}

// Traffic registrations. Version 1 of the record holds one peer, version 2 up to sixteen.

using OnePeer = drvbus::morvane80211_fennel_peer_traffic_registration;

/// Older callers, which pass no peer contexts, use these keys. The length of the name stays 0 for them.
constexpr Field olderKeyFields[] = {
    {MEMBER(OnePeer, unique_id), "FENNEL_TR_UID"},
    {MEMBER(OnePeer, ifname).as(text(drvbus::interfaceNameSize)), "FENNEL_TR_IFNAME"},
    {MEMBER(OnePeer, active).as(boolean32), "FENNEL_TR_ACTIVE", mayBeAbsent},
    {MEMBER(OnePeer, rtPeerIndication), "FENNEL_TR_RT_FLAGS", mayBeAbsent},
    {MEMBER(OnePeer, desired_channel), "FENNEL_TR_CHANNEL", mayBeAbsent},
    {MEMBER(OnePeer, desired_sec_channel), "FENNEL_TR_SEC_CHANNEL", mayBeAbsent},
};
constexpr Field onePeerFields[] = {
    {MEMBER(OnePeer, unique_id).countedBy(MEMBER(OnePeer, unique_id_length)), "TR_SRV_NAME"},
    {MEMBER(OnePeer, desired_latency), "TR_DESIRED_LATENCY", mayBeAbsent},
    {MEMBER(OnePeer, desired_bandwidth), "TR_DESIRED_BW", mayBeAbsent},
    {MEMBER(OnePeer, active).as(boolean32), "TR_ACTIVE", mayBeAbsent},
    {MEMBER(OnePeer, rtPeerIndication), "TR_SESSION_FLAGS", mayBeAbsent},
    {MEMBER(OnePeer, desired_channel), "FENNEL_TR_CHANNEL", mayBeAbsent},
    {MEMBER(OnePeer, desired_sec_channel), "FENNEL_TR_SEC_CHANNEL", mayBeAbsent},
    {MEMBER(OnePeer, port), "TR_METRICS_PORT", mayBeAbsent},
};
constexpr Field onePeerContextFields[] = {
    {MEMBER(OnePeer, ifname).as(text(drvbus::interfaceNameSize)), "TR_IFNAME", mayBeAbsent | lenient}};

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

/// A bad address is the only reason for refusing a registration that is not logged.
bool writePeerAddress(SetCall& call, std::size_t offset, const Value& address) {
  if (address.isNull() || writeValue(call.record(), offset, data(sizeof(MACAddress)), address)) return true;
  call.isQuiet = true;
  return false;
}

bool writeWithOlderKeys(SetCall& call) {
  call.beginRecord(sizeof(OnePeer), Fill::versioned);
  return writeFields(call.record(), olderKeyFields, call.dictionary()) &&
         writePeerAddress(call, offsetof(OnePeer, address), call.object()["FENNEL_TR_ADDR"]);
}

bool writeOnePeer(SetCall& call, const Value& context) {
  call.beginRecord(sizeof(OnePeer), Fill::versioned);
  return writeFields(call.record(), onePeerFields, call.dictionary()) &&
         writeEntries(call.record(), onePeerContextFields, context) &&
         writePeerAddress(call, offsetof(OnePeer, address), context["TR_PEER_ADDRESS"]);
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

using Key = drvbus::morvane80211_key;

constexpr std::uint32_t noCipher = 0, aesCCM = 5;
constexpr Field keyFields[] = {{MEMBER(Key, key).as(data(16)), "ENCRYPTION_KEY", mayBeAbsent},
                               {MEMBER(Key, address), "STATION_MAC"}};

bool hasKey(const SetCall& call) { return call.dictionary().contains("ENCRYPTION_KEY"); }

std::int32_t fillKeyHeader(SetCall& call) {
  call.record().put<std::uint32_t>(offsetof(Key, key_len), hasKey(call) ? keyFields[0].kind.size : 0);
  call.record().put<std::uint32_t>(offsetof(Key, key_cipher), aesCCM);
  call.record().put<std::uint16_t>(offsetof(Key, key_index), 1);
  return 0;
}

/// Switches encryption on after a key has been set, and off after it has been removed.
std::int32_t sendEncryptionType(SetCall& call) {
  call.type = Request::fennelEncryptionType;
  call.beginRecord(8, Fill::versioned);
  call.record().put<std::uint32_t>(4, hasKey(call) ? aesCCM : noCipher);
  return call.send();
}

constexpr Field logTriggerFields[] = {{0, i32, "NEARBY_LOG_TRIGER_VER"}, {4, i16, "NEARBY_LOG_TRIGER_UNIQUE_ID"}};

std::int32_t checkLogTriggerVersion(SetCall& call) { return require(call.written().at<std::uint32_t>(0) == 0); }

constexpr SetRule fennelRuleTable[] = {
    {.type = MORVANE80211_IOC_FENNEL_PEER_SERVICE_REQUEST,
     .takes = Takes::dictionary,
     .flags = quiet,
     .fill = fillServiceRequest},
    {.type = MORVANE80211_IOC_FENNEL_PEER_TRAFFIC_REGISTRATION,
     .takes = Takes::dictionary,
     .fill = fillTrafficRegistration},
    {.type = MORVANE80211_IOC_FENNEL_ENCRYPTION_KEYS,
     .takes = Takes::dictionary,
     .record{sizeof(Key), keyFields},
     .fill = fillKeyHeader,
     .finish = sendEncryptionType},
    {.type = MORVANE80211_IOC_FENNEL_NEARBY_LOG_TRIGGER,
     .takes = Takes::dictionary,
     .record{8, logTriggerFields},
     .flags = needsSize,
     .fill = checkLogTriggerVersion},
};

}  // namespace

SetRules fennelRules() { return fennelRuleTable; }

}  // namespace wlanctl
