#pragma once

#include "WlanCtl/Morvane80211Set.h"
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"
#include "WlanCtl/WlanCtlAPI/Set/SetCall.h"

namespace wlanctl {

/// What the `value` argument of a typed set must be.
enum class Takes : std::uint8_t {
  anything,    ///< Any value, even null. The rule's steps check it.
  integer,     ///< The address of an `int32_t`.
  object,      ///< An array, a text or a number.
  dictionary,  ///< A dictionary with the rule's keys.
  record,      ///< The address of a driver record of the rule's length, which is copied.
};

namespace setFlags {
enum : unsigned {
  needsSize = 1 << 0,    ///< `size` must not be 0. An integer needs 4 or more, and exactly 4 without this flag.
  quiet = 1 << 1,        ///< Refused input is not logged; a failed request still is.
  unversioned = 1 << 2,  ///< The record starts all zero, without version 1 in its first word.
  unmapped = 1 << 3,     ///< The error of a failed request is returned unmapped.
  sendsItself = 1 << 4,  ///< `fill` does the sending.
};
}  // namespace setFlags

/// Says how one type of the typed set becomes a request: the record is made, its fields are written from the value,
/// `fill` writes what a table cannot express, the record is sent, and `finish` runs after a success. The first status
/// other than 0 ends the call.
struct SetRule {
  using Step = std::int32_t (*)(SetCall& call);

  std::int32_t type;
  Takes takes;
  RecordLayout record{};
  unsigned flags = 0;
  Step fill = nullptr;
  Step finish = nullptr;
};

using SetRules = std::span<const SetRule>;

// Each table is defined in the source file of the same name.
SetRules plainRules();
SetRules stationRules();
SetRules roamingRules();
SetRules coexistenceRules();
SetRules fennelRules();
SetRules rangingRules();
SetRules nanRules();

/// Returns null for a type that cannot be set.
const SetRule* findSetRule(Request type);

}  // namespace wlanctl
