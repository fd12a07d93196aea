/*
 * Packs a header and body behind a length that does not count its own four bytes, and splits such
 * frames off a stream again. A frame of 10 bytes thus takes up 14.
 */
#include "platform/msgport/Frame.h"

#include <fmt/format.h>

namespace platform::msgport::frame {

using Length = std::uint32_t;

std::optional<ByteString> make(const Header& header, ByteView body) {
  const auto head = encode(header);
  const auto size = head.size() + body.size();
  if (size > largestSize) return std::nullopt;
  ByteString frame;
  frame.reserve(sizeof(Length) + size);
  append(frame, bytesOf(static_cast<Length>(size)));
  append(frame, head);
  append(frame, body);
  return frame;
}

std::optional<ByteView> take(ByteView& bytes) {
  const auto size = loadPrefix<Length>(bytes);
  // An absent size compares less than any number, so an incomplete prefix does not throw.
  if (size > largestSize) throw Malformed{fmt::format("a message of {} bytes is too long", *size)};
  if (!size || bytes.size() < sizeof(Length) + *size) return std::nullopt;
  const auto frame = bytes.subspan(sizeof(Length), *size);
  bytes = bytes.subspan(sizeof(Length) + *size);
  return frame;
}

}  // namespace platform::msgport::frame
