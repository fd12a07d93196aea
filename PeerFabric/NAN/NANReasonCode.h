/*
 * Pairs the numbers of NAN refusal reasons with readable texts. The enumeration fixes the value of
 * each code, and the table that cases returns holds one row for each enumerator.
 */
#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// Why a peer refuses a datapath, a device link, a ranging session or a multicast schedule.
enum class NANReasonCode : std::uint8_t {
  // The values are written out so that adding or moving a name can't shift another code. A byte
  // can also hold 14 or more, for which there is neither an enumerator nor a text here.
  reserved = 0,
  unspecified = 1,
  resourceLimitation = 2,
  invalidParameters = 3,
  fineTimingMeasurementParametersIncapable = 4,
  noMovement = 5,
  invalidAvailability = 6,
  immutableUnacceptable = 7,
  securityPolicy = 8,
  qosUnacceptable = 9,
  datapathRejected = 10,
  deviceLinkUnacceptable = 11,
  rangingScheduleUnacceptable = 12,
  nmsgScheduleUnacceptable = 13,
};

// A new code needs a row here too, since nothing in the language ties the table to the
// enumeration.
inline constexpr Case<NANReasonCode> nanReasonCodeCases[] = {
    {NANReasonCode::reserved, "reserved"},
    {NANReasonCode::unspecified, "unspecified"},
    {NANReasonCode::resourceLimitation, "resource limitation"},
    {NANReasonCode::invalidParameters, "invalid parameters"},
    {NANReasonCode::fineTimingMeasurementParametersIncapable, "fine timing measurement parameters incapable"},
    {NANReasonCode::noMovement, "no movement"},
    {NANReasonCode::invalidAvailability, "invalid availability"},
    {NANReasonCode::immutableUnacceptable, "immutable unacceptable"},
    {NANReasonCode::securityPolicy, "security policy"},
    {NANReasonCode::qosUnacceptable, "QoS unacceptable"},
    {NANReasonCode::datapathRejected, "datapath rejected"},
    {NANReasonCode::deviceLinkUnacceptable, "device link unacceptable"},
    {NANReasonCode::rangingScheduleUnacceptable, "ranging schedule unacceptable"},
    {NANReasonCode::nmsgScheduleUnacceptable, "NMSG schedule unacceptable"},
};
// The argument only selects this overload by its type; its value is not used.
constexpr auto& cases(NANReasonCode) { return nanReasonCodeCases; }

}  // namespace peerlink
