#pragma once

#include "WlanCtl/WlanCtlAPI/Delivery/Event.h"
#include "WlanCtl/WlanCtlAPI/Fields/Record.h"

/// The events that end a measurement only say that it is over. Their decoders fetch the results from the driver.
namespace wlanctl {

/// Delivers an array of peers, also after a failure.
void dispatchRangingResults(const Event& event);
/// Appends the peers of a fetched record. The last peer that was either measured or not reached decides the status.
std::int32_t readRangingResults(RecordReader record, bool isPartial, platform::Array& results);

inline constexpr std::size_t sensingRecordSize = 4180;

/// Delivers a dictionary, or null after a failure.
void dispatchSensingResults(const Event& event);
/// The reported counts are limited like their arrays, because clients use them as bounds.
platform::Dictionary readSensingResults(RecordReader record);

}  // namespace wlanctl
