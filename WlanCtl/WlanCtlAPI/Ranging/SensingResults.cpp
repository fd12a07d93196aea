/*
 * Ends a sensing measurement: takes its status from the event, fetches the record only if that
 * status is 0, and delivers the decoded dictionary or null. A failed fetch replaces the status, so
 * it is delivered like a failed measurement. Most info fields are decoded from a table, while the
 * counts and the buffer are read by hand, since they need limits.
 */
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"
#include "WlanCtl/WlanCtlAPI/Ranging/ResultEvents.h"

namespace wlanctl {
namespace {

using namespace fields;

constexpr std::size_t rssiCountOffset = 60;
constexpr std::uint32_t mostRSSIs = 4;
constexpr std::size_t bufferOffset = 80;
constexpr std::uint32_t bufferRoom = 4096;
// The parts adjoin: four RSSIs from 64 end at 80, the buffer ends at 80 + 4096 = 4176, and this
// length word completes the 4180 bytes.
constexpr std::size_t bufferLengthOffset = 4176;

constexpr Field infoFields[] = {
    {4, mac, "SENSING_RESULTS_DATA_INFO_TA"},
    {10, mac, "SENSING_RESULTS_DATA_INFO_RA"},
    {16, mac, "SENSING_RESULTS_DATA_INFO_BSSID"},
    {24, i32, "SENSING_RESULTS_DATA_INFO_NUM_TONES"},
    {28, i32, "SENSING_RESULTS_DATA_INFO_CHANNEL"},
    {32, i32, "SENSING_RESULTS_DATA_INFO_BW"},
    {36, i32, "SENSING_RESULTS_DATA_INFO_FRAME_TYPE"},
    {40, i32, "SENSING_RESULTS_DATA_INFO_NSTS"},
    {44, i32, "SENSING_RESULTS_DATA_INFO_SLICE"},
    {48, i32, "SENSING_RESULTS_DATA_INFO_NUM_RX_CORES"},
    {52, i32, "SENSING_RESULTS_DATA_INFO_NUM_STREAMS"},
    {56, i32, "SENSING_RESULTS_DATA_INFO_AGC_GAIN"},
    {64, i32.times(mostRSSIs).countedAt(rssiCountOffset), "SENSING_RESULTS_DATA_INFO_RSSI"},
};

}  // namespace

Dictionary readSensingResults(RecordReader record) {
  // Read as unsigned, so that a stored -1 becomes 4294967295 and is cut to 4 instead of passing as
  // negative.
  const auto rssiCount = std::min(record.at<std::uint32_t>(rssiCountOffset), mostRSSIs);
  const auto length = std::min(record.at<std::uint32_t>(bufferLengthOffset), bufferRoom);
  auto result = readFields(record, infoFields);
  result.set("SENSING_RESULTS_DATA_INFO_NUM_RSSI", static_cast<std::int32_t>(rssiCount));
  result.set("SENSING_RESULTS_DATA_BUFFER", readValue(record.bytes(bufferOffset, length), 0, i32.toTheEnd()));
  result.set("SENSING_RESULTS_DATA_BUFFER_LEN", static_cast<std::int32_t>(length));
  result.set("SENSING_RESULTS_DATA_TIMESTAMP", platform::referenceTime());
  return result;
}

void dispatchSensingResults(const Event& event) {
  const RecordReader payload{event.payload};
  // A payload of any size but four bytes counts as a failure.
  auto status = payload.size() == sizeof(std::int32_t) ? payload.at<std::int32_t>(0) : std::int32_t{kM11ParamErr};
  auto record = makeRecord(sensingRecordSize, Fill::zeroed);
  if (status == 0) status = event.get(Request::sensingData, record).status;
  event.handle.sensingActive = false;
  event.deliver(status, status == 0 ? std::optional<Value>{readSensingResults(record)} : std::nullopt);
}

}  // namespace wlanctl
