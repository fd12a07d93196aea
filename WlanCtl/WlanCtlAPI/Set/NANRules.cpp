#include "WlanCtl/WlanCtlAPI/NAN/NANFields.h"
#include "WlanCtl/WlanCtlAPI/Set/SetRule.h"
#include "platform/crypto/Digest.h"
#include "platform/drvbus/NANRequestRecords.h"

namespace wlanctl {
namespace {

using namespace fields;

constexpr Field publishOnlySetFields[] = {
    publishID,
    {3438, i8, "CIPHER_SUITE_ID", mayBeAbsent},
    {3484, i8, "QOS_LOW_LATENCY", mayBeAbsent},
    {3488, i8, "QOS_TYPE", mayBeAbsent},
    {3492, i8, "SERVICE_UPDATE_INDICATOR", mayBeAbsent},
    {3493, text(8), "INTERFACE_IDENTIFIER", mayBeAbsent},
    {5552, data(6), "RESPONDER_DATA_ADDRESS", mayBeAbsent},
};
constexpr Field subscribeOnlySetFields[] = {subscribeID};
constexpr Field companionFields[] = {{4, i32, "COMPANION_INTERFACE_OPCODE"}};
constexpr Field followUpFields[] = {
    {0, i8, "LOCAL_SERVICE_ID"},
    {1, i8, "REQUESTOR_INSTANCE_ID"},
    {4, data(6), "PEER_ADDRESS"},
    serviceInfo(10),
};
constexpr Field rangingFields[] = {
    {0, data(6), "PEER_ADDR"},
    {6, i8, "PUBLISHER_ID"},
    {8, i32, "INDICATION"},
    {12, i32, "RESOLUTION_MM"},
    {16, i32, "INGRESS_LIMIT_MM", mayBeAbsent},
    {20, i32, "EGRESS_LIMIT_MM", mayBeAbsent},
    {24, i32, "INTERVAL_TU"},
};
constexpr Field autoResponseFields[] = {{0, boolean, "AUTO_RESPONSE", mayBeAbsent | lenient}};
constexpr Field oneByte[] = {{0, i8, wholeValue}};
constexpr Field datapathRequestFields[] = {
    {2, i8, "PUBLISH_ID"},
    {4, data(6), "SERVICE_HASH", mayBeAbsent},
    {11, data(6), "LOCAL_DATA_ADDRESS"},
    {17, data(6), "PUBLISHER_ADDRESS"},
    serviceInfo(24),
    {2074, i8, "CIPHER_SUITE_ID", mayBeAbsent},
    {2120, i8, "QOS_LOW_LATENCY", mayBeAbsent},
    {2124, i8, "QOS_TYPE", mayBeAbsent},
};
constexpr Field datapathEndFields[] = {
    {0, i8, "DATAPATH_ID"},
    {4, i8, "STATUS"},
    {8, data(6), "INITIATOR_DATA_ADDRESS"},
};
constexpr Field linkStatusFields[] = {
    {0, i8, "DATAPATH_ID"},
    {1, data(6), "INITIATOR_DATA_ADDRESS"},
    {8, i8, "LINK_STATUS"},
};

/// A service needs a name or an identifier. The identifier is made of the name as it is given, whereas the daemon
/// makes it of the name in lower case.
bool writeService(SetCall& call, const char* nameKey) {
  const auto& name = call.object()[nameKey];
  if (!name.isNull() && !writeValue(call.record(), serviceName.offset, serviceName.kind, name)) return false;
  if (writeFields(call.record(), {&serviceHash, 1}, call.dictionary())) return true;
  if (name.isNull()) return false;

  const auto digest = platform::crypto::sha256(platform::asBytes(*name.get<std::string>()));
  call.record().putBytes(serviceHash.offset, ByteView{digest}.first(serviceHash.kind.size));
  return true;
}

/// Any cipher suite needs a key; without one, a key is not passed on.
template <class Record>
bool writeKey(SetCall& call) {
  return call.written().at<std::uint8_t>(offsetof(Record, cipher_suite_id)) == 0 ||
         writeValue(call.record(), offsetof(Record, key), data(sizeof(Record::key)), call.object()["PMK"]);
}

std::int32_t fillPublish(SetCall& call) {
  return require(writeService(call, serviceName.key) &&
                 writeFields(call.record(), publishOnlySetFields, call.dictionary()) &&
                 writeKey<drvbus::morvane80211_nan_publish_data>(call));
}

std::int32_t fillSubscribe(SetCall& call) {
  constexpr const char* nameKey = "SERIVCE_NAME";  // as callers spell it
  return require(writeService(call, nameKey) && writeFields(call.record(), subscribeOnlySetFields, call.dictionary()));
}

std::int32_t fillDatapathKey(SetCall& call) { return require(writeKey<drvbus::morvane80211_nan_dp_request>(call)); }

constexpr Field companionName{8, text(16), "COMPANION_INTERFACE_NAME"};
constexpr Field rangeID{28, i32, "RANGE_ID"};
constexpr Field datapathID{0, i8, "DATAPATH_ID"};

template <const Field& result>
std::int32_t store(SetCall& call) {
  readFields(call.written(), {&result, 1}, call.dictionary());
  return 0;
}

/// NAN records have no version, and their errors reach the caller as they are.
constexpr SetRule rule(Request type, Takes takes, std::uint32_t length, Fields table = {}, SetRule::Step fill = nullptr,
                       SetRule::Step finish = nullptr) {
  return {rawValue(type), takes, length, table, setFlags::unversioned | setFlags::unmapped, fill, finish};
}

constexpr SetRule rules[] = {
    rule(Request::nanEnable, Takes::record, 1),
    rule(Request::companionInterface, Takes::dictionary, 24, companionFields, nullptr, store<companionName>),
    rule(Request::nanPublish, Takes::dictionary, 5576, publishFields, fillPublish),
    rule(Request::nanCancelPublish, Takes::record, 1),
    rule(Request::nanSubscribe, Takes::dictionary, 3604, subscribeFields, fillSubscribe),
    rule(Request::nanCancelSubscribe, Takes::record, 1),
    rule(Request::nanFollowUp, Takes::dictionary, 2060, followUpFields),
    rule(Request::nanRangingRequest, Takes::dictionary, 32, rangingFields, nullptr, store<rangeID>),
    rule(Request::nanAutoResponse, Takes::dictionary, 1, autoResponseFields),
    rule(Request::nanByteSetting, Takes::object, 4, oneByte),
    rule(Request::nanDatapathRequest, Takes::dictionary, 2152, datapathRequestFields, fillDatapathKey,
         store<datapathID>),
    rule(Request::nanDatapathResponse, Takes::record, 2176),
    rule(Request::nanDatapathTerminate, Takes::dictionary, 20, datapathEndFields),
    rule(Request::nanDatapathLinkStatus, Takes::dictionary, 12, linkStatusFields),
};
static_assert(fitRecords(rules));

}  // namespace

SetRules nanRules() { return rules; }

}  // namespace wlanctl
