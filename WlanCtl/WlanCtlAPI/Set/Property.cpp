#include "WlanCtl/Morvane80211Logging.h"
#include "WlanCtl/Morvane80211Set.h"
#include "WlanCtl/WlanCtlAPI/Requests/RequestStatus.h"
#include "WlanCtl/WlanCtlAPI/Requests/Transport.h"
#include "platform/text/Unicode.h"
#include "platform/value/PropertyList.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {
namespace {

constexpr const char* function = "Morvane80211SetProperty";
constexpr unsigned keyLimit = 80;

/// The property travels as the XML text of a dictionary with one entry.
struct PropertyRecord {
  std::uint32_t version = 1;
  std::uint32_t length = 0;  ///< The length includes the terminating zero.
  char text[4096]{};
};

bool areArgumentsUsable(const Handle* handle, const char* key, MorvaneValueRef property) {
  if (key == nullptr) {
    WlcLog("%s: key NULL\n", function);
  } else if (property == nullptr) {
    WlcLog("%s: property NULL\n", function);
  } else if (!isBound(handle)) {
    WlcLog("%s: bad opaque: opaque=%p, opaque->sockfd=%d, name-len=%lu\n", function, handle, handle ? 0 : -1, 0UL);
  } else if (const auto length = platform::utf16Length(key); length >= keyLimit) {
    WlcLog("%s: C-string in key is too long (%u >= %u)\n", function, static_cast<unsigned>(length), keyLimit);
  } else {
    return true;
  }
  return false;
}

std::optional<PropertyRecord> makePropertyRecord(const char* key, MorvaneValueRef property) {
  platform::Value wrapper = platform::Dictionary{{key, *platform::valueOf(property)}};
  const auto text = platform::propertyListText(wrapper);
  if (!text) {
    WlcLog("%s: cannot serialize: error: not a property list property- %@\n", function, platform::borrowedRef(wrapper));
    return std::nullopt;
  }
  PropertyRecord record;
  if (text->size() >= sizeof record.text) {
    WlcLog(
        "%s: serialized property dictionary too long (%lu => %i). Consider changing "
        "MORVANE80211_MAX_PROPERTY_SERIAL_LEN: %@\n",
        function, text->size() + 1, int{sizeof record.text}, property);
    return std::nullopt;
  }
  record.length = platform::setFixedFieldText(record.text, *text) + 1;
  return record;
}

}  // namespace

extern "C" std::int32_t Morvane80211SetProperty(Morvane80211Ref handle, const char* key, MorvaneValueRef property) {
  return exported(handle, [&]() -> std::int32_t {
    if (!areArgumentsUsable(handle, key, property)) return kM11ParamErr;
    auto record = makePropertyRecord(key, property);
    if (!record) return kM11ParamErr;

    const auto reply =
        transact(*handle, Direction::set, Request{MORVANE80211_IOC_SET_PROPERTY}, platform::mutableBytesOf(*record));
    if (reply.error != 0)
      WlcLog("%s: failed to set %s: bsdErr=%d, errno=%d\n", function, key, reply.status, reply.error);
    return reply.error;
  });
}

}  // namespace wlanctl
