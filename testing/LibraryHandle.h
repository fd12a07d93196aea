#pragma once

#include <gtest/gtest.h>

#include "WlanCtl/Morvane80211API.h"
#include "platform/drvbus/Registry.h"
#include "platform/net/Stack.h"

namespace wlanctl {

/// A handle of the radio library, open for as long as it lives.
class LibraryHandle {
 public:
  LibraryHandle() { EXPECT_EQ(Morvane80211Open(&reference_), 0); }
  explicit LibraryHandle(const char* interfaceName) : LibraryHandle{} {
    EXPECT_EQ(Morvane80211BindToInterface(reference_, interfaceName), 0);
  }
  LibraryHandle(const LibraryHandle&) = delete;
  ~LibraryHandle() { Morvane80211Close(reference_); }

  operator Morvane80211Ref() const { return reference_; }

 private:
  Morvane80211Ref reference_ = nullptr;
};

/// Adds a wireless interface without a user client, whose requests `driver` answers. Use it for answers that the
/// virtual radio would never give.
inline platform::drvbus::Service addScriptedInterface(const std::string& name, std::string_view roleKey,
                                                      std::string_view role,
                                                      decltype(platform::net::Interface::driver) driver) {
  using namespace platform;
  net::Stack::current().attach({.name = name, .media = net::mediaIEEE80211, .driver = std::move(driver)});
  return drvbus::Registry::current().publish(
      {drvbus::classes::interface, {{drvbus::keys::interfaceName, name}, {roleKey, std::string{role}}}});
}

}  // namespace wlanctl
