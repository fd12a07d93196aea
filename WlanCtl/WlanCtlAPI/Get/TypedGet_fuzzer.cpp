#include "platform/base/Enumeration.h"
#include "testing/BoundLibrary.h"

/// Two bytes choose the request; the rest is what the driver answers.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace platform;
  if (size < 2) return 0;
  const std::int32_t type = data[0] + (data[1] & 1) * 256;
  wlanctl::BoundLibrary library;
  library.answer(type, {{0, copyOf({data + 2, size - 2})}});

  Value arguments = Dictionary{
      {"MODE", 1},
      {"STA_MAC", "2:0:0:0:0:1"},
      {"STATION_MAC", "2:0:0:0:0:1"},
      {"ROAM_PROF_BAND", 4},
      {"UCM_PROFILE_INDEX", 0},
      {"CUSTOM_IE_DATA", ByteString{1}},
      {"MORVANE80211KEY_TELEM_TRAP_TYPE", 0},
  };
  MorvaneValueRef copy = nullptr;
  Morvane80211CopyValue(library.handle, type, borrowedRef(arguments), &copy);
  MorvaneValueRelease(copy);
  std::uint32_t speed = 0;
  Morvane80211MaxLinkSpeed(library.handle, &speed);

  // These would take a container for the memory to write to.
  constexpr std::int32_t untyped[] = {MORVANE80211_IOC_DESENSE_LEVEL, MORVANE80211_IOC_TX_NSS,
                                      rawValue(drvbus::Request::nanEnable)};
  if (std::ranges::count(untyped, type) > 0) return 0;
  for (Value container : Array{arguments, Array{}, ByteString{}, ""}) {
    Morvane80211Get(library.handle, type, 0, borrowedRef(container), 1);
  }
  return 0;
}
