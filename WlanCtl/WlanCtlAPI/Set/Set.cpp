#include "WlanCtl/Morvane80211Set.h"
#include "WlanCtl/WlanCtlAPI/Requests/RequestStatus.h"
#include "WlanCtl/WlanCtlAPI/Set/SetRule.h"

namespace wlanctl {
namespace {

using namespace setFlags;

/// Checks the caller's value and writes the rule's fields from it.
bool takeValue(const SetRule& rule, SetCall& call) {
  const bool anySizeWillDo = (rule.flags & needsSize) != 0;
  if ((call.value == nullptr && rule.takes != Takes::anything) || (anySizeWillDo && call.size == 0)) return false;
  const auto memory = call.callerBytes();

  switch (rule.takes) {
    case Takes::anything:
      break;
    case Takes::integer:
      return (anySizeWillDo ? memory.size() >= sizeof(std::int32_t) : memory.size() == sizeof(std::int32_t)) &&
             writeFields(call.record(), rule.record.fields, {{wholeValue, call.integer()}});
    case Takes::object:
      return writeFields(call.record(), rule.record.fields, {{wholeValue, call.object()}});
    case Takes::dictionary:
      return writeEntries(call.record(), rule.record.fields, call.object());
    case Takes::record:
      if (memory.size() < rule.record.length) return false;
      call.record().putBytes(0, memory.first(rule.record.length));
      break;
  }
  return true;
}

std::int32_t perform(SetCall& call) {
  const auto* rule = findSetRule(call.type);
  if (rule == nullptr) return kM11NotSupportedErr;
  const auto has = [&](unsigned flag) { return (rule->flags & flag) != 0; };

  call.isQuiet = has(quiet);
  call.mapsErrors = !has(unmapped);
  call.beginRecord(rule->record.length, has(unversioned) || rule->record.length == 0 ? Fill::zeroed : Fill::versioned);

  auto status = require(takeValue(*rule, call));
  if (status == 0 && rule->fill != nullptr) status = rule->fill(call);
  if (status == 0 && !has(sendsItself)) status = call.send();
  if (status == 0 && rule->finish != nullptr) status = rule->finish(call);
  return status;
}

}  // namespace

const SetRule* findSetRule(Request type) {
  for (const auto rules :
       {plainRules(), stationRules(), roamingRules(), coexistenceRules(), fennelRules(), rangingRules(), nanRules()}) {
    if (const auto found = std::ranges::find(rules, rawValue(type), &SetRule::type); found != rules.end())
      return &*found;
  }
  return nullptr;
}

extern "C" std::int32_t Morvane80211Set(Morvane80211Ref handle, std::int32_t type, std::int32_t index, void* value,
                                        std::uint32_t size) {
  return exported(handle, [&] {
    std::int32_t status = kM11ParamErr;
    if (isBound(handle)) {
      SetCall call{*handle, Request{type}, index, value, size};
      status = perform(call);
      if (status == 0 || call.isQuiet) return status;
    }
    logFailedRequest(setFunctionName, handle, Request{type}, status);
    return status;
  });
}

}  // namespace wlanctl
