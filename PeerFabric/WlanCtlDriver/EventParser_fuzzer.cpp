#include "PeerFabric/WlanCtlDriver/EventParser.h"

#include "platform/queue/Simulation.h"

using namespace peerlink;

/// The first byte is the event code. The payload is tried as it is, repeated to the size that its first bytes name,
/// and with a length field that fits at each of the offsets where a header has one.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  static const platform::Simulation silencesTheLog;
  const auto parse = [code = data[0]](ByteView payload) {
    for (const auto& event : parseEvent(code, payload)) {
      event.description();
      if (const auto* followUp = event.as<NANFollowUpReceivedEvent>()) followUp->genericServiceProtocol();
    }
  };

  const ByteView payload{data + 1, size - 1};
  parse(payload);
  if (const auto size = platform::loadPrefix<std::uint16_t>(payload); size && *size <= 4096) {
    ByteString record(*size);
    for (std::size_t i = 0; i < record.size(); ++i) record[i] = payload[(i + sizeof *size) % payload.size()];
    parse(record);
  }
  for (const std::size_t tailOffset : {16, 18, 22, 26, 30}) {
    if (payload.size() < tailOffset) break;
    const auto tail = payload.subspan(tailOffset);
    parse(encode(payload.first(tailOffset - sizeof(std::uint16_t)), static_cast<std::uint16_t>(tail.size()), tail));
  }
  return 0;
}
