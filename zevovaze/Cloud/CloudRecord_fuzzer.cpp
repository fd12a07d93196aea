/*
 * Runs arbitrary cloud entries through the conversion between records and profiles, and stops the
 * process if one of two rules breaks. A security must survive the way into a record and back, and
 * a record must not make a known network accept a weaker kind of access point than before.
 */
#include "zevovaze/Cloud/CloudRecord.h"

#include "frameworks/skyshelf/Store.h"
#include "platform/base/Enumeration.h"
#include "platform/base/Fatal.h"

namespace {

using namespace platform;
using namespace wavekit;

/// Returns one bit for each kind of access point, from the weakest up, that a network known with `security` may have.
unsigned admittedKinds(Security security) {
  using enum Security;
  // Open networks get bit 0 and WPA3 gets bit 5. A security that matches only the WPA2 and WPA3
  // rows gives 0b110000.
  unsigned kinds = 0, bit = 1;
  for (const RdNetwork& network : {RdNetwork{.securities = {none}},
                                   {.securities = {owe}},
                                   {.securities = {wep, dynamicWEP}},
                                   {.securities = {wpaPersonal, wpaEnterprise}},
                                   {.securities = {wpa2Personal, wpa2Enterprise}},
                                   {.securities = {wpa3Personal, wpa3Enterprise}}}) {
    if (network.matchesKnownNetworkSecurity(security)) kinds |= bit;
    bit <<= 1;
  }
  return kinds;
}

void check(const Dictionary& record) {
  const auto fresh = zevovaze::profileOf(record);
  if (!fresh) return;
  // value() finds a record here, because a name that profileOf() accepted also passes the same
  // name check in cloudRecordOf().
  if (zevovaze::profileOf(zevovaze::cloudRecordOf(*fresh).value())->security != fresh->security) {
    fatal("A security changed on its way through the cloud");
  }
  for (auto number = rawValue(Security::none); number <= rawValue(Security::owe); ++number) {
    const RdNetworkProfile known[] = {{.ssidData = fresh->ssidData, .security = Security{number}}};
    const auto updated = zevovaze::profileOf(record, known).value().security;
    // The lowest set bit is the weakest kind admitted, so a fall from 4 to 3 means that WPA access
    // points have become acceptable. An empty mask counts as the full width of the integer, above
    // all real kinds.
    if (std::countr_zero(admittedKinds(updated)) < std::countr_zero(admittedKinds(known[0].security))) {
      fatal("A record weakened a known network");
    }
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  // Input that does not parse becomes an empty set of entries, so nothing is checked.
  for (const auto& [name, entry] : skyshelf::parseEntries(asText({data, size})).value_or(skyshelf::Entries{})) {
    if (entry.record) check(*entry.record);
  }
  return 0;
}
