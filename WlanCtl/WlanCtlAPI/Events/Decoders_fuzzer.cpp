#include "WlanCtl/WlanCtlAPI/Events/Decoder.h"
#include "platform/log/Log.h"
#include "testing/BoundLibrary.h"

/// The first byte is the event's code; the rest is its payload.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace wlanctl;
  if (size == 0) return 0;
  BoundLibrary library;
  nrv_init("fuzzer", "fuzzer");
  const platform::LogCapture log;  // so that the log lines are formatted
  const EventListener listener = [](std::int32_t, std::uint32_t, void*, std::uint32_t) {};

  decodeAndDeliver({*library.handle, data[0], {data + 1, size - 1}, listener});
  return 0;
}
