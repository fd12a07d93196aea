#include "WlanCtl/WlanCtlAPI/Get/Query.h"
#include "WlanCtl/WlanCtlAPI/NAN/NANFields.h"

// This file holds the gets of NAN.
namespace wlanctl {
namespace {

using namespace fields;

constexpr Field serviceFields[] = {serviceHash, serviceName};

constexpr Field discoveredQuestion[] = {
    {0, i8, "LOCAL_SUBSCRIBE_ID"},
    {1, i8, "PEER_PUBLISH_ID"},
    {2, data(6), "PEER_NAN_ADDRESS"},
};
constexpr Field rangingRequired{15, boolean, "RANGING_REQUIRED", unlessZero};
constexpr Field discoveredAnswer[] = {
    {8, boolean, "FSD_REQUIRED", unlessZero},
    {9, boolean, "FSD_WITH_GAS", unlessZero},
    {10, boolean, "DATAPATH_REQUIRED", unlessZero},
    {11, boolean, "DATAPATH_IS_MULTICAST", unlessZero},
    {12, boolean, "MANY_TO_MANY_MULTICAST", unlessZero},
    {13, boolean, "QOS_REQUIRED", unlessZero},
    {14, boolean, "SECURITY_REQUIRED", unlessZero},
    rangingRequired,
    serviceInfo(20),
};
constexpr Field rangeLimitFields[] = {{16, i16, "INGRESS_RANGE_LIMIT"}, {18, i16, "EGRESS_RANGE_LIMIT"}};

constexpr Field followUpQuestion[] = {{0, i32, "TOKEN"}, {4, i8, "LOCAL_SERVICE_ID"}};
constexpr Field followUpAnswer[] = {{5, i8, "PEER_SERVICE_ID"}, {6, data(6), "PEER_ADDRESS"}, serviceInfo(12)};

constexpr Field peerQuestion[] = {{11'273, data(6), "PEER_INFO_MAC_ADDRESS"}};
constexpr Field peerAnswer[] = {{88, i32, "PEER_INFO_INFRA_CHANNE"}};

constexpr Field datapathQuestion[] = {{0, i8, "ID"}, {1, data(6), "INITIATOR_DATA_ADDRESS"}};
constexpr Field datapathAnswer[] = {serviceInfo(8)};

std::int32_t readService(RecordReader record, Dictionary& into) {
  readFields(record, serviceFields, into);
  return 0;
}

std::int32_t readRangeLimits(RecordReader record, Dictionary& into) {
  if (record.at<std::uint8_t>(rangingRequired.offset) != 0) readFields(record, rangeLimitFields, into);
  return 0;
}

/// The errors of these requests reach the caller unchanged.
constexpr auto nanRequestTable = [] {
  auto requests = std::to_array<RecordRequest>({
      {.type = rawValue(Request::nanPublish),
       .record{sizeof(Publish), publishFields},
       .question{&publishID, 1},
       .readRest = readService},
      {.type = rawValue(Request::nanSubscribe),
       .record{sizeof(Subscribe), subscribeFields},
       .question{&subscribeID, 1},
       .readRest = readService},
      {.type = rawValue(Request::nanDiscoveredService),
       .record{2070, discoveredAnswer},
       .question = discoveredQuestion,
       .readRest = readRangeLimits},
      {.type = rawValue(Request::nanReceivedFollowUp), .record{2064, followUpAnswer}, .question = followUpQuestion},
      {.type = rawValue(Request::nanPeerInfo), .record{11'280, peerAnswer}, .question = peerQuestion},
      {.type = rawValue(Request::nanDatapathInfo), .record{2058, datapathAnswer}, .question = datapathQuestion},
  });
  for (auto& request : requests) request.mapsErrors = false;
  return requests;
}();

}  // namespace

std::span<const RecordRequest> nanRequests() { return nanRequestTable; }

}  // namespace wlanctl
