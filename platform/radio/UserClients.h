#pragma once

#include "platform/radio/Chip.h"

namespace platform::radio {

/// What a user client holds of its radio. Either may go before the client closes its connection.
struct Attachment {
  std::weak_ptr<Chip> chip;
  std::weak_ptr<ChipInterface> interface;

  /// Gives the status of `work(chip, interface)`, done under the chip's lock.
  template <class F>
  std::int32_t locked(F work) const {
    const auto heldChip = chip.lock();
    if (!heldChip) return kernel::noDevice;
    const std::lock_guard lock{heldChip->mutex};
    const auto heldInterface = interface.lock();
    if (!heldInterface) return kernel::noDevice;
    return work(*heldChip, *heldInterface);
  }
};

std::int32_t openUserClient(const Attachment& attachment, drvbus::ConnectionType type, drvbus::Connection& connection);

}  // namespace platform::radio
