#pragma once

#include "WlanCtl/WlanCtlAPI/Elements/TLVReader.h"
#include "platform/text/Unicode.h"
#include "platform/value/Value.h"

/// Turns the parts of a frame into values. Null stands for a part that is malformed.
namespace wlanctl {

inline platform::Value utf8Text(platform::ByteView bytes) {
  const auto text = platform::asText(bytes);
  return platform::isValidUTF8(text) ? platform::Value{text} : platform::Value{};
}

/// An array of what `valueOf` makes of each item, as far as they are there; null when it refuses one.
template <class F>
platform::Value readItems(TLVReader& items, F valueOf) {
  platform::Array values;
  for (const auto& item : items) {
    values.push_back(valueOf(item));
    if (values.back().isNull()) return {};
  }
  return values;
}

/// The same for a list that must end with its last item.
template <class F>
platform::Value readAllItems(TLVReader items, F valueOf) {
  auto values = readItems(items, valueOf);
  return items.isAtEnd() ? std::move(values) : platform::Value{};
}

}  // namespace wlanctl
