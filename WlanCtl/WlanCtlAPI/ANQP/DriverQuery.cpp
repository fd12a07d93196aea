/*
 * Runs an ANQP query through the driver in two halves. `Morvane80211GasRequest` turns a dictionary
 * into a request record and sends it, with the query noted as pending in the handle's binding.
 * When the driver reports an end, `dispatchGASResults` has `fetchResults` read the result records
 * one by one, and `readGASResult` makes a dictionary of each. The pending query ties the halves
 * together: a second request while it lasts gets `errors::busy`.
 */
#include "WlanCtl/WlanCtlAPI/ANQP/DriverQuery.h"

#include "WlanCtl/Morvane80211ANQP.h"
#include "WlanCtl/WlanCtlAPI/ANQP/ANQPElements.h"
#include "WlanCtl/WlanCtlAPI/Elements/TLVReader.h"
#include "WlanCtl/WlanCtlAPI/Fields/Member.h"
#include "WlanCtl/WlanCtlAPI/Requests/RequestStatus.h"
#include "WlanCtl/WlanCtlAPI/Requests/Transport.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {
namespace {

using namespace fields;
using RequestRecord = drvbus::morvane80211_gas_request;
using ResultRecord = drvbus::morvane80211_gas_result;

constexpr int anqpProtocol = 0;
constexpr std::size_t mostQueries = 255;

/// Builds the ANQP and Hotspot 2.0 query lists, each sorted from the highest number down.
std::optional<ByteString> queryOf(std::span<const Value> wanted) {
  std::vector<std::uint16_t> infoIDs;
  ByteString hotspotSubtypes;
  for (const auto& value : wanted) {
    if (!value.isNumber()) continue;
    const auto number = fieldNumber<std::uint16_t>(value);
    if (!number) return std::nullopt;
    // Numbers below 256 count as Hotspot 2.0 subtypes, so 2, 258, 3, 263 is split into 263, 258
    // and 3, 2.
    if (*number < anqp::queryList) {
      hotspotSubtypes.push_back(static_cast<std::uint8_t>(*number));
    } else {
      infoIDs.push_back(*number);
    }
  }
  std::ranges::sort(infoIDs, std::greater{});
  std::ranges::sort(hotspotSubtypes, std::greater{});
  auto query = anqp::queryListElement(infoIDs);
  if (!hotspotSubtypes.empty()) platform::append(query, anqp::hotspotQueryListElement(hotspotSubtypes));
  return query;
}

bool writeQuery(const Value& value, RequestRecord& record) {
  const auto wanted = entriesOf(value);
  // The entries are counted before the lists are built, which keeps these far below the length at
  // which their builders throw.
  if (wanted.empty() || wanted.size() > mostQueries) return false;
  const auto query = queryOf(wanted);
  if (!query || query->size() > record.query.size()) return false;
  // The size in the record is larger than what is copied: 24 for a query of 20 bytes.
  record.query_size = platform::copyPrefix(record.query, *query) + RequestRecord::querySizeExcess;
  return true;
}

bool writeNetworks(const Value& networks, RequestRecord& record) {
  static constexpr Field networkFields[] = {{MEMBER(RequestRecord::Network, channel), "CHANNEL"},
                                            {MEMBER(RequestRecord::Network, bssid).as(mac), "BSSID"}};
  constexpr auto list =
      MEMBER(RequestRecord, networks).holding(networkFields).countedBy(MEMBER(RequestRecord, num_networks));
  // `writeValue` also fills in `num_networks`, so the count can be tested only after it. An empty
  // array is refused by that test.
  return writeValue(platform::mutableBytesOf(record), list.offset, list.kind, networks) && record.num_networks != 0;
}

std::int32_t requestQuery(Handle& handle, const Dictionary& parameters) {
  const auto* protocol = parameters.find("GAS_PROTOCOL");
  // A protocol of the wrong type is a bad parameter, while a missing one or another number is
  // unsupported.
  if (protocol != nullptr && !protocol->isNumber()) return kM11ParamErr;
  if (protocol == nullptr || *protocol != Value{anqpProtocol}) return kM11NotSupportedErr;

  RequestRecord record;
  if (!writeQuery(parameters["GAS_QUERY"], record) || !writeNetworks(parameters["GAS_NETWORKS"], record)) {
    return kM11ParamErr;
  }
  const auto binding = handle.binding();
  // The request is sent from within `start`, because the driver may report the end of the query
  // before the request itself returns.
  return binding->pending->anqp.start({}, [&] {
    return transact(handle, *binding, Direction::set, Request::gasRequest, platform::mutableBytesOf(record)).error;
  });
}

std::int32_t statusOf(drvbus::GASStatus status) {
  switch (status) {
    case drvbus::GASStatus::success:
      return 0;
    case drvbus::GASStatus::failed:
      return kM11UnspecifiedFailureErr;
    case drvbus::GASStatus::timedOut:
      return kM11TimeoutErr;
    case drvbus::GASStatus::poweredOff:
      return errors::poweredOff;
    default:
      return kM11UnknownErr;
  }
}

/// Tells why a query has no results.
std::int32_t failureOf(ByteView payload) {
  const auto done = platform::loadPrefix<drvbus::morvane80211_gas_done>(payload);
  if (!done) return kM11ParamErr;
  if (const auto status = statusOf(done->status)) return status;
  // The event claims success here, yet no result could be fetched. A size of 0 or above the room
  // for elements makes the event malformed; otherwise the cause stays unknown. So this function
  // does not return 0.
  return done->data_size == 0 || done->data_size > ResultRecord::elementRoom ? kM11ParamErr : kM11UnknownErr;
}

/// A slow client may get the event of an earlier query, by another client, when its own has ended too. The event's
/// count of results is therefore not used.
std::int32_t fetchResults(const Event& event, Array& results) {
  auto bytes = makeRecord(sizeof(ResultRecord), Fill::marked);
  for (std::size_t count = 0; count < RequestRecord::mostNetworks; ++count) {
    const auto error = event.get(Request::gasResults, bytes).error;
    // Busy goes back unchanged, so that a momentary refusal is not taken for the outcome of the
    // query.
    if (error != 0 && count == 0) return error == errors::busy ? error : failureOf(event.payload);
    // Once there is a result, an input/output error just means that no more follow. Other errors
    // are reported, with the results so far kept.
    if (error != 0) return error == errors::inputOutput ? 0 : kM11UnknownErr;
    const auto record = *platform::loadPrefix<ResultRecord>(bytes);
    // An answer too short for even one element header is left out, whatever its status.
    if (record.length >= tlv::anqpElements.headerSize()) results.emplace_back(readGASResult(record));
  }
  return 0;
}

}  // namespace

Dictionary readGASResult(const ResultRecord& record) {
  Dictionary result{{"ANQP_STATUS", record.status},
                    {"CHANNEL", std::int32_t{record.channel}},
                    {"CHANNEL_FLAGS", 0},
                    {"BSSID", macText(record.bssid)}};
  if (record.status == 0) {
    // The return value is not used: a truncated list still gives the elements before the cut.
    anqp::readElements(RecordReader{ByteView{record.elements}}.bytes(0, record.length), anqp::Detail::basic, result);
  }
  return result;
}

void dispatchGASResults(const Event& event) { event.deliverResults(event.binding.pending->anqp, fetchResults); }

extern "C" int32_t Morvane80211GasRequest(Morvane80211Ref handle, MorvaneValueRef parameters) {
  const auto* dictionary = platform::payloadOf<Dictionary>(parameters);
  return exported(handle, [&]() -> std::int32_t {
    return isBound(handle) && dictionary != nullptr ? requestQuery(*handle, *dictionary) : kM11ParamErr;
  });
}

}  // namespace wlanctl
