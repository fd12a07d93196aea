#include "radiostatd/Driver/InterfaceHandle.h"

#include "WlanCtl/Morvane80211Get.h"
#include "WlanCtl/Morvane80211Set.h"
#include "WlanCtl/Morvane80211Status.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Condition.h"
#include "platform/value/ValueRef.h"

namespace radiostatd {
namespace {

constexpr auto driverRetryDelay = 500ms;
constexpr auto longestRetrying = 6 * driverRetryDelay;

bool isWorthRetrying(std::int32_t status) {
  if (status == -1) status = lastError();  // That is all that the library returns for a request by ioctl.
  return status == errors::busy || status == errors::connectionRefused || status == kM11TimeoutErr;
}

std::nullptr_t initFailed(std::int32_t status, std::string_view name) {
  logger.logError("Failed to init RSMorvane80211 err is: {}", status);
  plainLogger.logFault("Failed to init RSMorvane80211 err is: {}, interface {}", status, name);
  return nullptr;
}

std::shared_ptr<Morvane80211Handle> openHandle(std::string_view name) {
  Morvane80211Ref handle = nullptr;
  if (const auto status = Morvane80211Open(&handle)) {
    logger.logError("Morvane80211Open failed with: {}", status);
    return initFailed(status, name);
  }
  return {handle, Morvane80211Close};
}

std::shared_ptr<Morvane80211Handle> openBoundHandle(const std::string& name) {
  auto handle = openHandle(name);
  if (!handle) return nullptr;
  if (const auto status = callWithRetries([&] { return Morvane80211BindToInterface(handle.get(), name.c_str()); })) {
    logger.logError("Morvane80211BindToInterface (for interface with name: {}) failed with: {} - {}", name, status,
                    Morvane80211ErrToStr(status));
    return initFailed(status, name);
  }
  return handle;
}

}  // namespace

std::int32_t callWithRetries(const std::function<std::int32_t()>& call) {
  const auto lastCall = now() + longestRetrying;
  while (true) {
    const auto status = call();
    if (now() >= lastCall || !isWorthRetrying(status)) return status;
    sleepFor(driverRetryDelay);
  }
}

std::unique_ptr<InterfaceHandle> InterfaceHandle::bind(const std::string& name) {
  // The library would read a name only up to a zero byte, so that many names would stand for one interface.
  if (name.empty() || name.find('\0') != std::string::npos) {
    logger.logError("No interface name to use with Morvane80211");
    return initFailed(0, name);
  }
  auto bound = openBoundHandle(name);
  return std::unique_ptr<InterfaceHandle>{bound ? new InterfaceHandle{name, std::move(bound)} : nullptr};
}

std::unique_ptr<InterfaceHandle> InterfaceHandle::bindFirstInfrastructureInterface() {
  const auto handle = openHandle("");
  if (!handle) return nullptr;
  MorvaneValueRef list = nullptr;
  if (const auto status = Morvane80211GetIfListCopy(handle.get(), &list)) {
    logger.logError("Morvane80211GetIfListCopy failed with: {}", status);
    return initFailed(status, "");
  }
  const auto names = adoptRef(list).as<Array>().value_or(Array{});
  if (names.empty()) {
    logger.logError("Morvane80211GetIfListCopy returned 0 interfaces");
    return initFailed(0, "");
  }
  logger.log("Found WiFi interface {}", names.front());
  return bind(names.front().as<std::string>().value_or(""));
}

std::int32_t InterfaceHandle::get(std::int32_t type, Value& answer) {
  return request([&](Morvane80211Ref handle) {
    return Morvane80211Get(handle, type, 0, borrowedRef(answer), sizeof(MorvaneValueRef));
  });
}

std::int32_t InterfaceHandle::get(std::int32_t type, MutableBytes record) {
  return request(
      [&](Morvane80211Ref handle) { return Morvane80211Get(handle, type, 0, record.data(), record.size()); });
}

std::int32_t InterfaceHandle::set(std::int32_t type, Value arguments) {
  return request([&](Morvane80211Ref handle) {
    return Morvane80211Set(handle, type, 0, borrowedRef(arguments), sizeof(MorvaneValueRef));
  });
}

std::int32_t InterfaceHandle::request(const std::function<std::int32_t(Morvane80211Ref)>& send) {
  return callWithRetries([&] {
    std::unique_lock lock{mutex_};
    const auto bound = bound_;
    lock.unlock();
    const auto status = send(bound.get());
    if (status != kernel::noDevice) return status;

    // The driver that the handle was bound to has gone. Its successor brings an interface of the same name.
    const auto rebound = openBoundHandle(name_);
    if (!rebound) return status;
    lock.lock();
    bound_ = rebound;
    lock.unlock();
    return send(rebound.get());
  });
}

}  // namespace radiostatd
