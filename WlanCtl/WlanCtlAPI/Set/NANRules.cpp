#include "WlanCtl/WlanCtlAPI/Fields/Member.h"
#include "WlanCtl/WlanCtlAPI/NAN/NANFields.h"
#include "WlanCtl/WlanCtlAPI/Set/SetRule.h"
#include "platform/crypto/Digest.h"
#include "platform/drvbus/NANRequestRecords.h"

namespace wlanctl {
namespace {

using namespace fields;

using Companion = drvbus::morvane80211_companion_Netlane_if_create;
using FollowUp = drvbus::morvane80211_nan_follow_up_transmit_data;
using DatapathRequest = drvbus::morvane80211_nan_dp_request;
using DatapathEnd = drvbus::morvane80211_nan_dp_terminate;
using LinkStatus = drvbus::morvane80211_nan_dp_link_status;

constexpr Field publishOnlySetFields[] = {
    publishID,
    {MEMBER(Publish, cipher_suite_id), "CIPHER_SUITE_ID", mayBeAbsent},
    {MEMBER(Publish, qos.low_latency_required), "QOS_LOW_LATENCY", mayBeAbsent},
    {MEMBER(Publish, qos.type).as(i8), "QOS_TYPE", mayBeAbsent},
    {MEMBER(Publish, service_update_indicator), "SERVICE_UPDATE_INDICATOR", mayBeAbsent},
    {MEMBER(Publish, interface_identifier).as(text(8)), "INTERFACE_IDENTIFIER", mayBeAbsent},
    {MEMBER(Publish, responder_data_address), "RESPONDER_DATA_ADDRESS", mayBeAbsent},
};
constexpr Field subscribeOnlySetFields[] = {subscribeID};
constexpr Field companionFields[] = {{MEMBER(Companion, code), "COMPANION_INTERFACE_OPCODE"}};
constexpr Field followUpFields[] = {
    {MEMBER(FollowUp, local_service_id), "LOCAL_SERVICE_ID"},
    {MEMBER(FollowUp, requestor_instance_id), "REQUESTOR_INSTANCE_ID"},
    {MEMBER(FollowUp, destination_address), "PEER_ADDRESS"},
    serviceInfo(offsetof(FollowUp, service_specific_info)),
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
    {MEMBER(DatapathRequest, responder_publish_id), "PUBLISH_ID"},
    {MEMBER(DatapathRequest, service_hash), "SERVICE_HASH", mayBeAbsent},
    {MEMBER(DatapathRequest, initiator_data_address), "LOCAL_DATA_ADDRESS"},
    {MEMBER(DatapathRequest, responder_nan_addr), "PUBLISHER_ADDRESS"},
    serviceInfo(offsetof(DatapathRequest, service_specific_info)),
    {MEMBER(DatapathRequest, cipher_suite_id), "CIPHER_SUITE_ID", mayBeAbsent},
    {MEMBER(DatapathRequest, qos.low_latency_required), "QOS_LOW_LATENCY", mayBeAbsent},
    {MEMBER(DatapathRequest, qos.type).as(i8), "QOS_TYPE", mayBeAbsent},
};
constexpr Field datapathEndFields[] = {
    {MEMBER(DatapathEnd, dp_id), "DATAPATH_ID"},
    {MEMBER(DatapathEnd, reason_code).as(i8), "STATUS"},
    {MEMBER(DatapathEnd, initiator_data_address), "INITIATOR_DATA_ADDRESS"},
};
constexpr Field linkStatusFields[] = {
    {MEMBER(LinkStatus, dp_id), "DATAPATH_ID"},
    {MEMBER(LinkStatus, initiator_data_address), "INITIATOR_DATA_ADDRESS"},
    {MEMBER(LinkStatus, link_status).as(i8), "LINK_STATUS"},
};

/// A service needs a name or a service hash. A missing hash is computed from the name as given, whereas the daemon
/// hashes the name in lower case.
bool writeService(SetCall& call, const char* nameKey) {
  const auto& name = call.object()[nameKey];
  if (!name.isNull() && !writeValue(call.record(), serviceName.offset, serviceName.kind, name)) return false;
  if (writeFields(call.record(), {&serviceHash, 1}, call.dictionary())) return true;
  if (name.isNull()) return false;

  const auto digest = platform::crypto::sha256(platform::asBytes(*name.get<std::string>()));
  call.record().putBytes(serviceHash.offset, ByteView{digest}.first(serviceHash.kind.size));
  return true;
}

/// Every cipher suite needs a pairwise master key (PMK), and a key without a suite would leave the service open.
template <class Record>
bool writeKey(SetCall& call) {
  const auto& key = call.object()["PMK"];
  const bool isOpen = call.written().at<std::uint8_t>(offsetof(Record, cipher_suite_id)) == 0;
  return isOpen ? key.isNull() : writeValue(call.record(), offsetof(Record, key), data(sizeof(Record::key)), key);
}

std::int32_t fillPublish(SetCall& call) {
  return require(writeService(call, serviceName.key) &&
                 writeFields(call.record(), publishOnlySetFields, call.dictionary()) && writeKey<Publish>(call));
}

std::int32_t fillSubscribe(SetCall& call) {
  constexpr const char* nameKey = "SERIVCE_NAME";  // Existing callers use this misspelling.
  return require(writeService(call, nameKey) && writeFields(call.record(), subscribeOnlySetFields, call.dictionary()));
}

std::int32_t fillDatapathKey(SetCall& call) { return require(writeKey<DatapathRequest>(call)); }

constexpr Field companionName{MEMBER(Companion, if_name), "COMPANION_INTERFACE_NAME"};
constexpr Field rangeID{28, i32, "RANGE_ID"};
constexpr Field datapathID{MEMBER(DatapathRequest, dp_id), "DATAPATH_ID"};

template <const Field& result>
std::int32_t store(SetCall& call) {
  readFields(call.written(), {&result, 1}, call.dictionary());
  return 0;
}

/// NAN records have no version, and the errors of their requests reach the caller unchanged.
constexpr auto nanRuleTable = [] {
  auto rules = std::to_array<SetRule>({
      {.type = rawValue(Request::nanEnable), .takes = Takes::record, .record{sizeof(drvbus::morvane80211_nan_enable)}},
      {.type = rawValue(Request::companionInterface),
       .takes = Takes::dictionary,
       .record{sizeof(Companion), companionFields},
       .finish = store<companionName>},
      {.type = rawValue(Request::nanPublish),
       .takes = Takes::dictionary,
       .record{sizeof(Publish), publishFields},
       .fill = fillPublish},
      {.type = rawValue(Request::nanCancelPublish),
       .takes = Takes::record,
       .record{sizeof(drvbus::morvane80211_nan_cancel_publish_data)}},
      {.type = rawValue(Request::nanSubscribe),
       .takes = Takes::dictionary,
       .record{sizeof(Subscribe), subscribeFields},
       .fill = fillSubscribe},
      {.type = rawValue(Request::nanCancelSubscribe),
       .takes = Takes::record,
       .record{sizeof(drvbus::morvane80211_nan_cancel_subscribe_data)}},
      {.type = rawValue(Request::nanFollowUp), .takes = Takes::dictionary, .record{sizeof(FollowUp), followUpFields}},
      {.type = rawValue(Request::nanRangingRequest),
       .takes = Takes::dictionary,
       .record{32, rangingFields},
       .finish = store<rangeID>},
      {.type = rawValue(Request::nanAutoResponse), .takes = Takes::dictionary, .record{1, autoResponseFields}},
      {.type = rawValue(Request::nanByteSetting), .takes = Takes::object, .record{4, oneByte}},
      {.type = rawValue(Request::nanDatapathRequest),
       .takes = Takes::dictionary,
       .record{sizeof(DatapathRequest), datapathRequestFields},
       .fill = fillDatapathKey,
       .finish = store<datapathID>},
      {.type = rawValue(Request::nanDatapathResponse),
       .takes = Takes::record,
       .record{sizeof(drvbus::morvane80211_nan_dp_response)}},
      {.type = rawValue(Request::nanDatapathTerminate),
       .takes = Takes::dictionary,
       .record{sizeof(DatapathEnd), datapathEndFields}},
      {.type = rawValue(Request::nanDatapathLinkStatus),
       .takes = Takes::dictionary,
       .record{sizeof(LinkStatus), linkStatusFields}},
  });
  for (auto& rule : rules) rule.flags = setFlags::unversioned | setFlags::unmapped;
  return rules;
}();

}  // namespace

SetRules nanRules() { return nanRuleTable; }

}  // namespace wlanctl
