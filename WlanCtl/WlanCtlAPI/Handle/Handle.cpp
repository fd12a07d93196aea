#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"

/// The old binding may close its user client, which asks the radio, so it is released after the lock.
void Morvane80211Handle::setBinding(wlanctl::Binding binding) {
  auto other = std::make_shared<const wlanctl::Binding>(std::move(binding));
  const std::lock_guard lock{mutex_};
  binding_.swap(other);
}

std::shared_ptr<wlanctl::EventMonitor> Morvane80211Handle::exchangeMonitor(
    std::shared_ptr<wlanctl::EventMonitor> next) {
  const std::lock_guard lock{mutex_};
  monitor_.swap(next);
  return next;
}
