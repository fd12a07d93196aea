/*
 * Splits the input into items in several TLV formats, writes them back and aborts unless the same
 * bytes come out, then runs the parsers on the input and ignores their statuses.
 */
#include <cstdlib>

#include "WlanCtl/WlanCtlAPI/Elements/Parsers.h"
#include "WlanCtl/WlanCtlAPI/Elements/TLVReader.h"

using namespace wlanctl;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const ByteView bytes{data, size};
  for (const auto format : {tlv::elements, tlv::makerSubelements, tlv::p2pAttributes, tlv::wpsAttributes,
                            tlv::anqpElements, tlv::shortItems, tlv::longItems}) {
    TLVReader reader{bytes, format};
    ByteString written;
    for (const auto& item : reader) {
      if (!appendTLV(written, format, item.type, item.value, item.version)) std::abort();
    }
    // The reader stops at a truncated item, so the unread bytes must be added before the
    // comparison.
    platform::append(written, reader.rest());
    if (!std::ranges::equal(written, bytes)) std::abort();
  }

  platform::Dictionary result;
  parseIEs(bytes, result, true);
  for (const auto parse :
       {parseSSID, parseDSParameters, parseWPA, parseRSN, parseVHTCapabilitiesWithLongKeys, parseFILSDiscoveryFrame})
    parse(bytes, result);
  return 0;
}
