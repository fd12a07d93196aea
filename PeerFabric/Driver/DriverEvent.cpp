#include "PeerFabric/Driver/DriverEvent.h"

namespace peerlink {
namespace {

template <class T>
std::string nameOf(const T& event) {
  if constexpr (platform::isInstanceOf<T, std::variant>) {
    return std::visit([](const auto& inner) { return nameOf(inner); }, event);
  } else if constexpr (std::same_as<T, WatchdogResetStatus>) {
    return fmt::format("Watchdog Reset {}", event);
  } else if constexpr (requires { T::name; }) {
    return std::string{T::name};
  } else {
    return platform::shortTypeName(typeid(T));
  }
}

template <class T>
std::string descriptionOf(const T& event) {
  if constexpr (platform::isInstanceOf<T, std::variant>) {
    return std::visit([](const auto& inner) { return descriptionOf(inner); }, event);
  } else if constexpr (platform::Record<T> && std::convertible_to<T, FennelEvent>) {
    return fmt::format("{}({})", nameOf(event), event);
  } else if constexpr (platform::Record<T> || platform::SelfDescribing<T>) {
    return textOf(event);
  } else {
    return nameOf(event);
  }
}

}  // namespace

DriverEvent::DriverEvent(const DriverEvent& other) = default;
DriverEvent::DriverEvent(DriverEvent&& other) noexcept = default;
DriverEvent& DriverEvent::operator=(const DriverEvent& other) = default;
DriverEvent& DriverEvent::operator=(DriverEvent&& other) noexcept = default;
DriverEvent::~DriverEvent() = default;
bool DriverEvent::operator==(const DriverEvent& other) const = default;

std::string DriverEvent::name() const { return nameOf(payload_); }
std::string DriverEvent::description() const { return descriptionOf(payload_); }

}  // namespace peerlink
