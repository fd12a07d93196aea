#include "PeerFabric/DNSRecords/DNSRecords.h"

#include "PeerFabric/Bytes/BinaryDecoder.h"

/// The input is a flag for "has a value", the length of the key, the key and the value.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace peerlink;
  DNSRecords::DNSRecord record;
  try {
    BinaryDecoder in{{data, size}};
    const auto hasValue = in.read<bool>();
    const auto key = in.readData(in.u8());
    record = DNSRecords::decode(key, hasValue ? std::optional{in.readRest()} : std::nullopt);
  } catch (const WiFiError&) {
    return 0;
  }
  if (DNSRecords::decode(keyData(record), valueData(record)) != record) fatal("a record changed on its way through");
  return 0;
}
