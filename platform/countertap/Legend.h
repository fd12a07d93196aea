#pragma once

#include "platform/countertap/Channel.h"
#include "platform/drvbus/Service.h"
#include "platform/value/Value.h"

namespace platform::countertap {

/// None for a service that publishes no statistics.
std::optional<DriverIdentity> identityOf(const drvbus::Service& service);

/// The channels of legend items, in their order. A malformed item or channel is logged and skipped.
std::vector<Channel> channelsOfLegend(const Array& items, const DriverIdentity& driver);

/// The channels of a service whose whole legend stands in the registry.
std::vector<Channel> channelsOf(const drvbus::Service& service);

/// The form in which a channel is stored: a legend item of its own that also names the driver.
Dictionary toDictionary(const Channel& channel);
std::optional<Channel> channelFromDictionary(const Value& stored);

}  // namespace platform::countertap
