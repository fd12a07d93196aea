#include "WlanCtl/WlanCtlAPI/Elements/TLVReader.h"
#include "WlanCtl/WlanCtlAPI/Get/Query.h"

// This file holds the gets of the dumps that the firmware leaves for analysis. They are stored under integer keys. A
// malformed part gives `kM11ParamErr`, and the parts before it stay in the dictionary.
namespace wlanctl {
namespace {

constexpr std::size_t trapWordSize = 4;
constexpr std::size_t dumpHeaderSize = 4;

/// Stores an array under the type of each element.
std::int32_t readTrapInfo(RecordReader record, Dictionary& into) {
  constexpr std::size_t sequenceOffset = 8, lengthOffset = 14, elementsOffset = 16;
  into.set("TRAP_SEQUENECE_NUM", record.at<std::int32_t>(sequenceOffset));
  const auto length = record.at<std::uint16_t>(lengthOffset);
  if (!record.holds(elementsOffset, length)) return kM11ParamErr;

  TLVReader elements{record.bytes(elementsOffset, length), tlv::elements};
  for (const TLV& element : elements) {
    if (element.value.size() % trapWordSize != 0) return kM11ParamErr;
    // Clients expect the first byte of each word, not the word.
    Array words;
    for (std::size_t at = 0; at < element.value.size(); at += trapWordSize) {
      words.emplace_back(static_cast<std::int8_t>(element.value[at]));
    }
    into.set(static_cast<std::int8_t>(element.type), std::move(words));
  }
  return elements.hasOverrun() ? kM11ParamErr : 0;
}

/// Stores the text of the firmware trap as data under key 0, and its binary record under key 1.
std::int32_t readTrapMiniDump(RecordReader record, Dictionary& into) {
  constexpr TLVFormat format{.typeSize = 4, .lengthSize = 4};
  constexpr std::size_t longestByTag[] = {4040, 98'344};
  TLVReader blocks{record.bytes(dumpHeaderSize), format, format.headerSize() + 1};
  for (const TLV& block : blocks) {
    if (block.value.empty()) return 0;
    if (block.type >= std::size(longestByTag) || block.value.size() > longestByTag[block.type]) return kM11ParamErr;
    into.set(block.type, block.value);
  }
  return blocks.hasOverrun() ? kM11ParamErr : 0;
}

std::int32_t readLinkQualityDump(RecordReader record, Dictionary& into) {
  constexpr int dataKey = 2;
  into.set(dataKey, record.bytes(dumpHeaderSize));
  return 0;
}

constexpr std::uint32_t linkQualityDumpLength = 98'308;
constexpr RecordRequest dumpRequestTable[] = {
    {.type = MORVANE80211_IOC_TRAP_RUINLOG_MINI_DUMP, .record{102'404}, .readRest = readTrapMiniDump},
    {.type = MORVANE80211_IOC_LQM_METRICS_RUINLOG_DATA,
     .record{linkQualityDumpLength},
     .readRest = readLinkQualityDump},
    {.type = MORVANE80211_IOC_LQM_RING_BUFFER_DATA, .record{linkQualityDumpLength}, .readRest = readLinkQualityDump},
};

}  // namespace

std::span<const RecordRequest> dumpRequests() { return dumpRequestTable; }

std::int32_t getTrapInfo(Query& query, Dictionary& dictionary) {
  constexpr std::size_t recordLength = 528;
  const auto trapType = fieldNumber<std::int32_t>(dictionary["MORVANE80211KEY_TELEM_TRAP_TYPE"]);
  if (!trapType) return kM11ParamErr;
  auto record = makeRecord(recordLength, Fill::zeroed);
  if (const auto status = query.fetch(record, *trapType)) return status;
  return readTrapInfo(record, dictionary);
}

}  // namespace wlanctl
