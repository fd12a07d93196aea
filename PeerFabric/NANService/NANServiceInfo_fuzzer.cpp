#include "PeerFabric/NANService/NANServiceInfo.h"

namespace peerlink {
namespace {

constexpr auto all = NANGenericServiceProtocol::AttributeFilter::all;

/// Reading may drop what is unknown, but what we write ourselves must come back whole.
void checkWritesWhatItReads(const std::optional<NANGenericServiceProtocol>& info) {
  if (!info) return;
  info->description();
  const auto bytes = info->encodedAttributes(all);
  if (!bytes) return;
  const auto again = NANGenericServiceProtocol::fromTLVData(*bytes);
  if (!again || again->encodedAttributes(all) != bytes) fatal("attributes changed on their way back");
}

/// The input is tried at each depth, so that the inner readers are reached without guessing the envelopes.
void fuzz(ByteView input) {
  checkWritesWhatItReads(NANGenericServiceProtocol::fromTLVData(input));
  try {
    checkWritesWhatItReads(decodeValue<NANServiceInfo>(input).genericServiceProtocol());
    checkWritesWhatItReads(NANGenericServiceProtocol{.vendorAttribute = decodeValue<NANCustomAttributes>(input)});
  } catch (const WiFiError&) {
    // Malformed input may be refused.
  }
}

}  // namespace
}  // namespace peerlink

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  peerlink::fuzz({data, size});
  return 0;
}
