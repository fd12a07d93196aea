#pragma once

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "platform/drvbus/Layouts.h"

namespace wlanctl {

/// One event as the driver sent it, through the event pipe or the kernel's socket. It points into its reader's buffer.
struct EventMessage {
  std::uint32_t code = 0;
  std::string_view interfaceName;
  ByteView payload;

  /// `nameField` ends at its first zero, if it has one.
  static EventMessage make(std::uint32_t code, std::span<const char> nameField, ByteView payload) {
    return {code, {nameField.begin(), std::ranges::find(nameField, '\0')}, payload};
  }

  /// Parses one read of the kernel's event socket. Returns none if the bytes are fewer than the header claims.
  static std::optional<EventMessage> fromKernelEvent(ByteView bytes) {
    using Header = drvbus::KernelEventHeader;
    const auto header = platform::loadPrefix<Header>(bytes);
    if (!header || header->totalSize < sizeof(Header) || header->totalSize > bytes.size()) return std::nullopt;
    const auto nameField = bytes.subspan(offsetof(Header, interfaceName), drvbus::interfaceNameSize);
    return make(header->code, platform::asText(nameField), bytes.first(header->totalSize).subspan(sizeof(Header)));
  }
};

}  // namespace wlanctl
