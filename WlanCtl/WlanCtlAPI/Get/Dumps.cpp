#include "WlanCtl/WlanCtlAPI/Get/Dumps.h"

#include "WlanCtl/Morvane80211Status.h"
#include "WlanCtl/WlanCtlAPI/Elements/TLVReader.h"

namespace wlanctl {
namespace {

constexpr std::size_t trapWordSize = 4;
constexpr std::size_t dumpHeaderSize = 4;

}  // namespace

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

}  // namespace wlanctl
