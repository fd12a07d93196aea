/*
 * Turns the bytes of information elements into dictionary entries by following layout tables.
 * `ElementLayout::parse` picks one element out of a blob, and `readAttributes` walks a list of
 * attributes inside one. Both go through `readBody`, which stores the table's fields before it
 * runs the custom reader. A status of 0 means success, and a nonzero status from a reader is
 * passed up unchanged.
 */
#include "WlanCtl/WlanCtlAPI/Elements/ElementLayout.h"

#include "platform/drvbus/ScanRecords.h"
#include "platform/text/Unicode.h"

namespace wlanctl {
namespace {

/// Two bytes at the end of a blob count as padding, not as an empty or truncated element.
constexpr std::size_t shortestTail = 3;

std::int32_t readBody(ByteView body, Fields table, BodyReader* readMore, Dictionary& into) {
  readFields(body, table, into);
  return readMore != nullptr ? readMore(body, into) : 0;
}

std::int32_t readAttribute(const TLV& attribute, const AttributeLayout& layout, Dictionary& into) {
  if (layout.versionKey != nullptr) into.set(layout.versionKey, static_cast<std::int8_t>(attribute.version));
  if (layout.dataKey != nullptr) into.set(layout.dataKey, attribute.value);
  if (layout.textKey != nullptr) return storeText(attribute.value, layout.textKey, into);
  return readBody(attribute.value, layout.fields, layout.readMore, into);
}

}  // namespace

std::int32_t ElementLayout::parse(ByteView blob, Dictionary& result) const {
  if (walk != Walk::lenient && blob.size() > drvbus::morvane80211_scan_result::elementRoom) return kM11ParamErr;
  TLVReader elements{blob, tlv::elements, shortestTail};
  const auto element = kind.findNext(elements);
  // A truncated element also ends the search without a match, so the strict walk asks the reader
  // which of the two happened.
  if (!element) return walk == Walk::strict && elements.hasOverrun() ? kM11ParamErr : statusWhenAbsent;
  // Without a key, fields that are already stored stay in `result` even if `readMore` then fails.
  if (key == nullptr) return readBody(element->value, fields, readMore, result);

  Dictionary entries;
  const auto status = readBody(element->value, fields, readMore, entries);
  if (status == 0) result.set(key, std::move(entries));
  return status;
}

std::int32_t readAttributes(TLVReader attributes, std::span<const AttributeLayout> table,
                            std::int32_t statusWhenMalformed, Dictionary& into) {
  for (const auto& attribute : attributes) {
    const auto layout = std::ranges::find(table, attribute.type, &AttributeLayout::type);
    // The version is tested before the length, so an attribute of another version is skipped even
    // if its length would be refused.
    if (layout == table.end() || (layout->versionKey != nullptr && attribute.version != 1)) continue;
    const auto length = attribute.value.size();
    if (length < layout->shortest || length > layout->longest) return statusWhenMalformed;
    if (const auto status = readAttribute(attribute, *layout, into)) return status;
  }
  return attributes.hasOverrun() ? statusWhenMalformed : 0;
}

std::int32_t storeText(ByteView text, const char* key, Dictionary& into) {
  if (!platform::isValidUTF8(platform::asText(text))) return kM11NoMemoryErr;
  into.set(key, platform::asText(text));
  return 0;
}

}  // namespace wlanctl
