#include "WlanCtl/WlanCtlAPI/Events/Event.h"
#include "testing/BoundLibrary.h"

/// The events whose decoders fetch results. One byte chooses the event and one the length of its payload; what follows
/// the payload is the record that the driver answers with.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace wlanctl;
  constexpr std::pair<drvbus::Event, Request> fetches[] = {{drvbus::Event::gasDone, Request::gasResults},
                                                           {drvbus::Event::rangingDone, Request::ranging},
                                                           {drvbus::Event::sensingDone, Request::sensingData}};
  if (size < 2 || size - 2 < data[1]) return 0;
  const auto [code, request] = fetches[data[0] % std::size(fetches)];
  const ByteView payload{data + 2, data[1]};

  BoundLibrary library{{.capabilities{drvbus::Capability::band6GHz}}};
  library.answer(rawValue(request), {{0, ByteString(data + 2 + payload.size(), data + size)}});
  const EventListener ignore = [](auto...) {};
  for (const auto event : {code, drvbus::Event::colocatedNetworks}) {
    decodeAndDeliver({*library.handle, static_cast<std::uint32_t>(event), payload, ignore});
  }
  return 0;
}
