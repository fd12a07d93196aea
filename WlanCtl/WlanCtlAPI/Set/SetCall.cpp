#include "WlanCtl/WlanCtlAPI/Set/SetCall.h"

#include "WlanCtl/WlanCtlAPI/Requests/RequestStatus.h"
#include "WlanCtl/WlanCtlAPI/Requests/Transport.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {

const Value& SetCall::object() const { return platform::valueOrNull(static_cast<MorvaneValueRef>(value)); }

Dictionary& SetCall::dictionary() const {
  return *platform::payloadOf<Dictionary>(static_cast<MorvaneValueRef>(value));
}

std::int32_t SetCall::send() {
  const auto error = transact(handle, Direction::set, type, bytes.mutableBytes(), word).error;
  if (error != 0) isQuiet = false;
  return mapsErrors ? mappedStatus(error) : error;
}

bool writeEntries(RecordWriter record, Fields table, const Value& from) {
  const auto* dictionary = from.get<Dictionary>();
  return dictionary != nullptr && writeFields(record, table, *dictionary);
}

std::int32_t writeMACText(RecordWriter record, std::size_t offset, const Value& text) {
  constexpr std::size_t longestText = 17;
  const auto* characters = text.get<std::string>();
  if (characters == nullptr || characters->size() > longestText) return kM11ParamErr;
  return writeValue(record, offset, fields::mac, text) ? 0 : kM11NoMemoryErr;
}

}  // namespace wlanctl
