#include "WlanCtl/WlanCtlAPI/Fields/ProfileFields.h"
#include "WlanCtl/WlanCtlAPI/Get/Query.h"

namespace wlanctl {
namespace {

using namespace fields;

constexpr Field genericBoostFields[] = {{7, i8, "ROAM_PROF_RSSI_BOOST_THRESH"}, {8, i8, "ROAM_PROF_RSSI_BOOST_DELTA"}};

Dictionary readRoamSlot(RecordReader slot, std::uint32_t band, bool has6GHz) {
  constexpr std::int8_t notSet = 127;
  auto profile = readFields(slot, roam_profile::slotFields);
  if (has6GHz) readFields(slot, roam_profile::slot6GHzFields, profile);
  readFields(slot, genericBoostFields, profile);
  for (const auto& field : roam_profile::ownBoostFields(band)) {
    if (const auto boost = slot.at<std::int8_t>(field.offset); boost != notSet) profile.set(field.key, boost);
  }
  return profile;
}

constexpr Field lqmSummaryFields[] = {
    {0, i8, "LQM_SUMMARY_CCA"},
    {1, i8, "LQM_SUMMARY_RSSI"},
    {2, i16, "LQM_SUMMARY_SNR"},
    {4, i32, "LQM_SUMMARY_DATA_STALL_SCORE"},
    {8, i32, "LQM_SUMMARY_NET_SCORE"},
    {16, i64, "LQM_SUMMARY_TX_RETRIES"},
    {24, i64, "LQM_SUMMARY_TX_FAILS"},
    {32, i64, "LQM_SUMMARY_TX_FRAMES"},
    {40, i64, "LQM_SUMMARY_RX_FCS"},
    {48, i64, "LQM_SUMMARY_RX_PLCP"},
    {56, i64, "LQM_SUMMARY_RX_CRS"},
    {64, i64, "LQM_SUMMARY_RX_DUP"},
    {72, i64, "LQM_SUMMARY_RX_AMPDU_DUP"},
    {80, i64, "LQM_SUMMARY_RX_UCAST_REPLAY"},
    {88, i64, "LQM_SUMMARY_RX_UCAST_DECRYPT"},
    {96, i64, "LQM_SUMMARY_RX_MCAST_REPLAY"},
    {104, i64, "LQM_SUMMARY_RX_MCAST_DECRYPT"},
    {112, i64, "LQM_SUMMARY_RX_RETRIES"},
    {120, i64, "LQM_SUMMARY_RX_GOOD_PLCPS"},
    {128, i64, "LQM_SUMMARY_RX_UCAST_FRAMES"},
    {136, i64, "LQM_SUMMARY_RX_MCAST_FRAMES"},
    {144, i64, "LQM_SUMMARY_RX_TOTAL_FRAMES"},
    {152, i64, "LQM_SUMMARY_RX_RTS_UCAST"},
    {160, text(256).times(15), "LQM_SUMMARY_DBG_LOG_LIST"},
};
constexpr RecordLayout lqmSummary{4000, lqmSummaryFields};

}  // namespace

std::int32_t getRoamProfile(Query& query, Dictionary& dictionary) {
  using namespace roam_profile;
  const auto band = bandOf(dictionary);
  if (!band) return kM11ParamErr;
  auto record = makeRecord(recordLength, Fill::versioned);
  RecordWriter{record}.put<std::uint32_t>(bandOffset, *band);
  if (const auto error = query.send(record).error) return error;

  const RecordReader answer{record};
  const auto count = answer.at<std::uint32_t>(countOffset);
  const bool has6GHz = hasCapability(query.binding.capabilities, drvbus::Capability::band6GHz);
  Array profiles;
  for (const auto slot : answer.entries(slotsOffset, slotSize, count, mostSlots)) {
    profiles.push_back(readRoamSlot(slot, *band, has6GHz));
  }
  dictionary.set("ROAM_PROF_NUM", static_cast<std::int32_t>(count));
  if (!profiles.empty()) dictionary.set("ROAM_PROF", std::move(profiles));
  return 0;
}

std::int32_t getUCMProfile(Query& query, Dictionary& dictionary) {
  using namespace ucm_profile;
  constexpr std::uint8_t lastIndex = 9;
  const auto index = fieldNumber<std::uint32_t>(dictionary["UCM_PROFILE_INDEX"]);
  if (!index || static_cast<std::uint8_t>(*index) > lastIndex) return kM11ParamErr;
  auto record = makeRecord(recordLength, Fill::zeroed);
  record[indexOffset] = static_cast<std::uint8_t>(*index);
  if (const auto error = query.send(record).error) return error;

  const RecordReader answer{record};
  const auto version = answer.at<std::uint16_t>(0);
  readFields(answer, commonFields, dictionary);
  if (version == 2 || version == 3) readFields(answer, hybridAntennaFields, dictionary);
  Array chains;
  for (const auto entry : answer.entries(chainsOffset, chainSize, record[chainCountOffset], mostChains)) {
    auto chain = readFields(entry, chainPowerFields);
    readFields(entry, chainDesenseFields(version), chain);
    chains.push_back(std::move(chain));
  }
  if (!chains.empty()) dictionary.set("UCM_CHAIN_ATTR", std::move(chains));
  return 0;
}

std::int32_t getLQMSummary(Query& query, Dictionary& into) {
  auto record = makeRecord(lqmSummary.length, Fill::zeroed);
  if (const auto error = query.send(record).error) return error;
  readFields(record, lqmSummaryFields, into);
  std::erase(*into.find("LQM_SUMMARY_DBG_LOG_LIST")->get<Array>(), Value{""});
  return 0;
}

}  // namespace wlanctl
