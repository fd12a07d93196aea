/*
 * Answers NAN gets from a table of queries. The caller's dictionary supplies the question, which
 * is written into a record and sent to the driver; the answer is then read from that record into
 * the same dictionary. A failure on the way returns before any answer is read. Publish and
 * subscribe layouts come from the shared field tables, while the other records are described here
 * by plain byte offsets.
 */
#include "WlanCtl/WlanCtlAPI/NAN/NANGet.h"

#include "WlanCtl/WlanCtlAPI/NAN/NANFields.h"
#include "WlanCtl/WlanCtlAPI/Requests/Transport.h"
#include "platform/crypto/SecretBytes.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {
namespace {

using namespace fields;

constexpr Field serviceFields[] = {serviceHash, serviceName};

// The question fills bytes 0 to 7, two IDs and a six-byte address, and the answer's rows begin at
// 8. The caller's dictionary already holds these keys, so they are not read back.
constexpr Field discoveredQuestion[] = {
    {0, i8, "LOCAL_SUBSCRIBE_ID"},
    {1, i8, "PEER_PUBLISH_ID"},
    {2, data(6), "PEER_NAN_ADDRESS"},
};
// Named on its own because `readRangeLimits` needs its offset as well.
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

// The address lies near the end of the record: 11'273 plus 6 bytes makes 11'279, within the length
// of 11'280.
constexpr Field peerQuestion[] = {{11'273, data(6), "PEER_INFO_MAC_ADDRESS"}};
constexpr Field peerAnswer[] = {{88, i32, "PEER_INFO_INFRA_CHANNE"}};

constexpr Field datapathQuestion[] = {{0, i8, "ID"}, {1, data(6), "INITIATOR_DATA_ADDRESS"}};
constexpr Field datapathAnswer[] = {serviceInfo(8)};

// Serves publish and subscribe alike. It is a second step because each query's `answer` is a
// single table, and these rows belong to neither.
void readService(RecordReader record, Dictionary& into) { readFields(record, serviceFields, into); }

// Without required ranging both limits stay out of the dictionary, so a missing key does not mean
// a limit of 0.
void readRangeLimits(RecordReader record, Dictionary& into) {
  if (record.at<std::uint8_t>(rangingRequired.offset) != 0) readFields(record, rangeLimitFields, into);
}

/// The question goes out in the same record that brings the answer back.
struct Query {
  Request type;
  std::size_t length;
  Fields question;
  Fields answer;
  // Runs after `answer` has been read, for rows that are shared or depend on the record's content;
  // null where the table suffices.
  void (*readMore)(RecordReader record, Dictionary& into) = nullptr;
};

constexpr Query queries[] = {
    {.type = Request::nanPublish,
     .length = sizeof(Publish),
     .question = {&publishID, 1},
     .answer = publishFields,
     .readMore = readService},
    {.type = Request::nanSubscribe,
     .length = sizeof(Subscribe),
     .question = {&subscribeID, 1},
     .answer = subscribeFields,
     .readMore = readService},
    {.type = Request::nanDiscoveredService,
     .length = 2070,
     .question = discoveredQuestion,
     .answer = discoveredAnswer,
     .readMore = readRangeLimits},
    {.type = Request::nanReceivedFollowUp, .length = 2064, .question = followUpQuestion, .answer = followUpAnswer},
    {.type = Request::nanPeerInfo, .length = 11'280, .question = peerQuestion, .answer = peerAnswer},
    {.type = Request::nanDatapathInfo, .length = 2058, .question = datapathQuestion, .answer = datapathAnswer},
};
// A row that runs past its record stops the build. What `readMore` reads must fit as well: the
// range limits end at byte 20 of 2070.
static_assert(std::ranges::all_of(queries, [](const Query& query) {
  return fitsRecord(query.question, query.length) && fitsRecord(query.answer, query.length);
}));

// A question that cannot be written from the dictionary gives `kM11ParamErr` before the driver is
// asked.
std::int32_t ask(const Handle& handle, const Query& query, Dictionary& dictionary) {
  platform::crypto::SecretBytes record{query.length};  // A publish record comes back with its key.
  if (!writeFields(record.mutableBytes(), query.question, dictionary)) return kM11ParamErr;
  if (const auto error = transact(handle, Direction::get, query.type, record.mutableBytes()).error) return error;
  readFields(record.bytes(), query.answer, dictionary);
  if (query.readMore != nullptr) query.readMore(record.bytes(), dictionary);
  return 0;
}

}  // namespace

// The type is looked up first, so an unlisted one gives `kM11NotSupportedErr` whatever `value` is.
std::int32_t getNANValue(const Handle& handle, Request type, MorvaneValueRef value) {
  const auto* query = std::ranges::find(queries, type, &Query::type);
  if (query == std::end(queries)) return kM11NotSupportedErr;
  auto* dictionary = platform::payloadOf<Dictionary>(value);
  return dictionary != nullptr ? ask(handle, *query, *dictionary) : kM11ParamErr;
}

}  // namespace wlanctl
