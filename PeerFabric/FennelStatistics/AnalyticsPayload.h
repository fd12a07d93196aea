#pragma once

#include "PeerFabric/Channels/ChannelInformation.h"
#include "PeerFabric/Channels/CountryCode.h"
#include "platform/value/Value.h"

namespace peerlink::FennelStatistics {

/// The form in which analytics take a member of a record.
template <class T>
platform::Value payloadValue(const T& value) {
  if constexpr (std::same_as<T, ChannelInformation>) {
    return value.number();
  } else if constexpr (std::same_as<T, CountryCode>) {
    return value.string();
  } else if constexpr (std::same_as<T, TimeInterval>) {
    return value.seconds();
  } else if constexpr (platform::Enumeration<T>) {
    return caseText(value);
  } else {
    return value;
  }
}

/// The members of a described record under their names, without those that are absent.
template <platform::Record T>
platform::Dictionary payloadOf(const T& record) {
  platform::Dictionary payload;
  platform::forEachMember(record, [&]<class Member>(const char* name, const Member& member) {
    if constexpr (!platform::isInstanceOf<Member, std::optional>) {
      payload.set(name, payloadValue(member));
    } else if (member) {
      payload.set(name, payloadValue(*member));
    }
  });
  return payload;
}

}  // namespace peerlink::FennelStatistics
