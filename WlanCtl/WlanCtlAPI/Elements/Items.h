#pragma once

#include "WlanCtl/WlanCtlAPI/Elements/TLVReader.h"
#include "platform/text/Unicode.h"
#include "platform/value/Value.h"

/// These functions turn the parts of a frame into values. They return null for a malformed part.
namespace wlanctl {

inline platform::Value utf8Text(platform::ByteView bytes) {
  const auto text = platform::asText(bytes);
  return platform::isValidUTF8(text) ? platform::Value{text} : platform::Value{};
}

/// Makes an array of `valueOf` for each complete item. Returns null if `valueOf` refuses one.
template <class F>
platform::Value readItems(TLVReader& items, F valueOf) {
  platform::Array values;
  for (const auto& item : items) {
    values.push_back(valueOf(item));
    if (values.back().isNull()) return {};
  }
  return values;
}

/// Does the same, but also returns null if bytes remain after the last item.
template <class F>
platform::Value readAllItems(TLVReader items, F valueOf) {
  auto values = readItems(items, valueOf);
  return items.isAtEnd() ? std::move(values) : platform::Value{};
}

}  // namespace wlanctl
