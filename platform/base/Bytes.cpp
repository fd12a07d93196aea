/*
 * Formats bytes as hexadecimal text and moves text into and out of fixed-size character fields.
 */
#include "platform/base/Bytes.h"

#include <fmt/ranges.h>

namespace platform {

std::string hexString(ByteView bytes) { return fmt::format("{:02X}", fmt::join(bytes, "")); }

std::string colonHexString(ByteView bytes) { return fmt::format("{:02X}", fmt::join(bytes, ":")); }

std::optional<std::string> fixedFieldText(std::span<const char> field) {
  if (field.size() < 2 || field.front() == '\0') return std::nullopt;
  // The search stops before the last byte, so a field holding "abc" without a zero gives "ab".
  return std::string{field.begin(), std::find(field.begin(), field.end() - 1, '\0')};
}

std::size_t setFixedFieldText(std::span<char> field, std::string_view text) {
  if (field.empty()) return 0;
  // One byte is held back, so the zero below always fits.
  const auto count = text.copy(field.data(), field.size() - 1);
  field[count] = '\0';
  return count;
}

}  // namespace platform
