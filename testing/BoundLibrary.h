#pragma once

#include "WlanCtl/Morvane80211API.h"
#include "platform/queue/Simulation.h"
#include "platform/value/ValueRef.h"
#include "standins/radio/VirtualRadio.h"

namespace wlanctl {

/// A simulated world with a virtual radio, and a handle of the radio library bound to its infrastructure interface.
/// The radio records the requests that follow the binding.
class BoundLibrary {
 public:
  explicit BoundLibrary(const standins::radio::RadioConfiguration& configuration = {})
      : radio{standins::radio::VirtualRadio::start(configuration)} {
    Morvane80211Open(&handle);
    Morvane80211BindToInterface(handle, "en0");
    radio.recordRequests();
  }
  BoundLibrary(const BoundLibrary&) = delete;
  ~BoundLibrary() { Morvane80211Close(handle); }

  /// The library reads the capabilities when it binds, so this binds again.
  void removeCapability(platform::drvbus::Capability capability) {
    radio.configure([&](auto& configuration) { std::erase(configuration.capabilities, capability); });
    Morvane80211BindToInterface(handle, "en0");
  }

  /// Bytes at an offset of a record.
  using Patch = std::pair<std::size_t, platform::ByteString>;

  /// From now on a get of `type` gives the caller's record back with these bytes written over it.
  void answer(std::int32_t type, std::vector<Patch> patches) {
    radio.script(platform::drvbus::Request{type}, standins::radio::Direction::get, [patches](auto& call) {
      for (const auto& [offset, bytes] : patches) platform::copyPrefix(call.output.subspan(offset), bytes);
      call.outputSize = call.output.size();
      return 0;
    });
  }

  platform::Simulation simulation;
  standins::radio::VirtualRadio& radio;
  Morvane80211Ref handle = nullptr;
};

}  // namespace wlanctl
