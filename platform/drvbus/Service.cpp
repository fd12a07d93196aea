#include "platform/drvbus/Service.h"

#include "platform/errors/ErrorNumber.h"

namespace platform::drvbus {
namespace {

template <class T>
std::optional<T> propertyOf(const Service::Description& service, std::string_view key) {
  const auto found = service.properties.find(key);
  if (found == service.properties.end() || !std::holds_alternative<T>(found->second)) return std::nullopt;
  return std::get<T>(found->second);
}

}  // namespace

std::uint64_t Service::entryID() const {
  return loadPrefix<std::uint64_t>(dataProperty(keys::entryID).value_or(ByteString{})).value_or(0);
}

std::optional<std::string> Service::stringProperty(std::string_view key) const {
  return propertyOf<std::string>(*description_, key);
}

std::optional<ByteString> Service::dataProperty(std::string_view key) const {
  return propertyOf<ByteString>(*description_, key);
}

std::optional<std::string> Service::inheritedStringProperty(std::string_view key) const {
  for (const auto* service = description_.get(); service != nullptr; service = service->parent.get()) {
    if (auto text = propertyOf<std::string>(*service, key)) return text;
  }
  return std::nullopt;
}

std::int32_t Service::open(ConnectionType type, Connection& connection) const {
  return description_->open ? description_->open(type, connection) : kernel::unsupported;
}

}  // namespace platform::drvbus
