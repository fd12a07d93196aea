#include "testing/BoundLibrary.h"

/// The first byte chooses the request; the rest is what the driver answers.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace platform;
  constexpr std::int32_t types[] = {300, 303, 308, 309, 327, 329};
  if (size == 0) return 0;
  const auto type = types[data[0] % std::size(types)];
  wlanctl::BoundLibrary library;
  library.answer(type, {{0, copyOf({data + 1, size - 1})}});

  Dictionary keys;
  for (const auto* key :
       {"PUBLISH_ID", "SUBSCRIBE_ID", "LOCAL_SUBSCRIBE_ID", "PEER_PUBLISH_ID", "TOKEN", "LOCAL_SERVICE_ID", "ID"}) {
    keys.set(key, 1);
  }
  for (const auto* key : {"PEER_NAN_ADDRESS", "PEER_INFO_MAC_ADDRESS", "INITIATOR_DATA_ADDRESS"})
    keys.set(key, ByteString(6));
  Value question = std::move(keys);
  Morvane80211Get(library.handle, type, 0, borrowedRef(question), 8);
  return 0;
}
