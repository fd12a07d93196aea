#include "WlanCtl/WlanCtlAPI/Ranging/RangingRecord.h"
#include "WlanCtl/WlanCtlAPI/Ranging/ResultEvents.h"
#include "platform/drvbus/RangingRecords.h"

namespace wlanctl {
namespace {

using namespace fields;
using namespace ranging;
using drvbus::RangingStatus;

// `Morvane80211ErrToStr` has no text for these statuses.
constexpr std::int32_t rangingUnavailable = -3932;
constexpr std::int32_t peerNotReached = -3933;

constexpr std::size_t measurementSize = 48;
constexpr std::size_t peakRatioOffset = 4;  ///< Both peak ratios are in hundredths.
constexpr std::size_t peerPeakRatioOffset = 5;
constexpr Field measurementFields[] = {
    {0, i8, "RANGING_BER"},
    {1, i8, "RANGING_PEER_BER"},
    {2, i8, "RANGING_CORE_ID"},
    {3, i8, "RANGING_PEER_CORE_ID"},
    {6, i16, "RANGING_RSSI"},
    {8, i16, "RANGING_SNR"},
    {10, i16, "RANGING_PEER_SNR"},
    {12, i32, "RANGING_PHY_ERROR"},
    {16, i32, "RANGING_PEER_PHY_ERROR"},
    {20, i16, "RANGING_RTT_FLAGS"},
    {22, i16, "RANGING_RTT_STATUS"},
    {24, i32, "RANGING_RTT"},
    {28, i16, "RANGING_CHANNEL"},
    {32, i64, "RANGING_RESULT_TIMESTAMP"},
    {40, i32, "RANGING_GROUPDELAY_VARIANCE"},
};
static_assert(fitsRecord(measurementFields, measurementSize));

constexpr std::size_t measurementsOffset = 40;
constexpr std::size_t mostMeasurements = 8;
constexpr std::size_t flagsOffset = 424;
constexpr std::size_t statusOffset = 426;
constexpr std::size_t distanceOffset = 428;  ///< The distance is in millimetres.
constexpr std::size_t validCountOffset = 434;
constexpr std::size_t measurementCountOffset = 435;
constexpr Field peerFields[] = {
    {tokenOffset, data(tokenSize), "RANGING_TOKEN_ID", unlessZero},
    {addressOffset, mac, "STATION_MAC"},
    {flagsOffset, i16, "RANGING_FLAGS"},
    {flagsOffset, bit(std::countr_zero(drvbus::rangingFlags::initiator)), "RANGING_INITIATOR", unlessZero},
    {statusOffset, i16, "RANGING_STATUS"},
    {432, i16, "RANGING_SD"},
    {validCountOffset, i8, "RANGING_VALID_COUNT"},
};
static_assert(fitsRecord(peerFields, peerSize));

Array measurementsOf(RecordReader peer) {
  const auto count = peer.at<std::uint8_t>(measurementCountOffset);
  Array measurements;
  for (const auto entry : peer.entries(measurementsOffset, measurementSize, count, mostMeasurements)) {
    auto measurement = readFields(entry, measurementFields);
    measurement.set("RANGING_PEAK_RATIO", entry.at<std::uint8_t>(peakRatioOffset) / 100.0F);
    measurement.set("RANGING_PEER_PEAK_RATIO", entry.at<std::uint8_t>(peerPeakRatioOffset) / 100.0F);
    measurements.emplace_back(std::move(measurement));
  }
  return measurements;
}

Dictionary resultOf(RecordReader peer, bool isPartial) {
  auto result = readFields(peer, peerFields);
  if (isPartial && peer.at<std::int16_t>(statusOffset) == 0) {
    result.set("RANGING_STATUS", static_cast<std::int16_t>(RangingStatus::partial));
  }
  result.set("RANGING_DISTANCE", peer.at<float>(distanceOffset) / 1000);
  result.set("RANGING_RESULTS", measurementsOf(peer));
  return result;
}

void logFailure(std::string_view function, std::string_view message,
                std::source_location where = std::source_location::current()) {
  logger.logError("{}:{}: {}", function, where.line(), message);
}

/// Returns 0 if there are results to fetch.
std::int32_t statusOf(RangingStatus status) {
  constexpr std::string_view function = "_dispatchRangingResults";
  switch (status) {
    case RangingStatus::success:
    case RangingStatus::partial:
      return 0;
    case RangingStatus::failed:
      logFailure(function, "[kM11UnspecifiedFailureErr] rangingEventData->status: MORVANE80211_RANGING_STATUS_FAILED");
      return kM11UnspecifiedFailureErr;
    case RangingStatus::aborted:
      logFailure(function, "[kM11TimeoutErr] rangingEventData->status: MORVANE80211_RANGING_STATUS_ABORTED");
      return kM11TimeoutErr;
    case RangingStatus::timedOut:
      return kM11SupplicantTimeoutErr;
    case RangingStatus::unavailable:
      return rangingUnavailable;
  }
  logFailure(function, fmt::format("[kM11UnknownErr] unexpected rangingEventData->status: {}", rawValue(status)));
  return kM11UnknownErr;
}

std::int32_t fetchResults(const Event& event, Array& results) {
  const auto done = platform::loadPrefix<drvbus::morvane80211_ranging_done>(event.payload);
  if (!done) return kM11ParamErr;
  const bool isPartial = done->status == RangingStatus::partial;
  auto record = makeRecord(recordSize, Fill::marked);
  RecordWriter{record}.put<std::uint32_t>(0, version);
  RecordWriter{record}.put<std::uint32_t>(countOffset, std::min(done->num_peers, mostPeers));
  const auto reply = event.get(Request::ranging, record, isPartial);
  if (reply.error == errors::busy) return reply.error;

  if (isPartial) event.binding.pending->ranging.putBack({});  // The run goes on.
  // Where there are results, the event may still be that of an earlier run by another client.
  if (reply.status != 0 || RecordReader{record}.at<std::uint32_t>(countOffset) == 0) {
    if (const auto status = statusOf(done->status)) return status;
    if (done->num_peers == 0) return kM11ParamErr;
  }
  if (reply.status == 0) return readRangingResults(record, isPartial, results);
  logFailure(
      "_getAsyncRangingResults",
      fmt::format("[kM11UnknownErr] MORVANE80211_IOC_RANGING_START returned {} (errno:{})", reply.status, reply.error));
  return kM11UnknownErr;
}

}  // namespace

std::int32_t readRangingResults(RecordReader record, bool isPartial, Array& results) {
  std::int32_t status = kM11UnspecifiedFailureErr;
  for (const auto peer : record.entries(peersOffset, peerSize, record.at<std::uint32_t>(countOffset), mostPeers)) {
    results.emplace_back(resultOf(peer, isPartial));
    if ((peer.at<std::uint16_t>(flagsOffset) & drvbus::rangingFlags::peerReached) == 0) status = peerNotReached;
    if (peer.at<std::int8_t>(validCountOffset) != 0) status = 0;
  }
  return status;
}

void dispatchRangingResults(const Event& event) { event.deliverResults(event.binding.pending->ranging, fetchResults); }

}  // namespace wlanctl
