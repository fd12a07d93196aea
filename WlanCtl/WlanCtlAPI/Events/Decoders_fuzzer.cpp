#include "WlanCtl/WlanCtlAPI/Events/Decoder.h"
#include "platform/log/Log.h"
#include "testing/BoundLibrary.h"

/// The first byte is the event's code; the rest is its payload. That also goes to every decoder that demands a length,
/// cut or filled up to that length.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace wlanctl;
  if (size == 0) return 0;
  BoundLibrary library;
  nrv_init("fuzzer", "fuzzer");
  const platform::LogCapture log;  // so that the log lines are formatted
  const EventListener listener = [](std::int32_t, std::uint32_t, void*, std::uint32_t) {};

  const auto binding = library.handle->binding();
  decodeAndDeliver({*library.handle, *binding, data[0], {data + 1, size - 1}, listener});
  for (const auto table : {connectionDecoders(), diagnosticDecoders()}) {
    for (const auto& decoder : table) {
      auto payload = platform::copyOf({data + 1, size - 1});
      const std::size_t exact = decoder.record.length;
      payload.resize(exact != 0 ? exact : std::max(payload.size(), decoder.shortest));
      decodeAndDeliver({*library.handle, *binding, static_cast<std::uint32_t>(decoder.code), payload, listener});
    }
  }
  return 0;
}
