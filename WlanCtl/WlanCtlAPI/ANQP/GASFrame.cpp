/*
 * Reads and builds GAS frames from one description of their layout. forEachField passes the fields
 * that an action has to a visitor; read fills them through it and header writes them through it,
 * so a change of layout there reaches both directions. The fragment byte travels in a local
 * variable, since the frame keeps its two parts apart.
 */
#include "WlanCtl/WlanCtlAPI/ANQP/GASFrame.h"

#include "WlanCtl/WlanCtlAPI/Elements/Building.h"
#include "WlanCtl/WlanCtlAPI/Fields/Record.h"

namespace wlanctl {
namespace {

using enum GASFrame::Action;

constexpr std::uint8_t moreFragmentsBit = 0x80;
constexpr std::size_t queryResponseInfoIndex = 2;

/// Calls `visit` with each field after the action, in the order of the frame. `fragment` stands for the byte that holds
/// both fragment fields.
void forEachField(auto& frame, auto& fragment, auto visit) {
  const bool isResponse = frame.action == initialResponse || frame.action == comebackResponse;
  visit(frame.dialogToken);
  if (frame.action == comebackRequest) return;
  if (isResponse) visit(frame.status);
  if (frame.action == comebackResponse) visit(fragment);
  if (isResponse) visit(frame.comebackDelay);
  visit(frame.advertisement);
  visit(frame.length);
}

}  // namespace

std::optional<GASFrame> GASFrame::read(ByteView bytes, Action action) {
  const RecordReader in{bytes};
  const auto opening = joined(publicActionCategory, action);
  if (!std::ranges::equal(in.bytes(0, opening.size()), opening)) return std::nullopt;

  GASFrame frame{action};
  std::uint8_t fragment = 0;
  auto offset = opening.size();
  forEachField(frame, fragment, [&]<class T>(T& field) {
    field = in.at<T>(offset);
    offset += sizeof field;
  });
  // The offset has grown by the size of each visited field. An initial request needs 2 + 1 + 4 + 2
  // = 9 bytes, so one of 8 is refused here.
  if (offset > in.size()) return std::nullopt;
  // A byte of 0x83 gives fragment ID 3 with more fragments to come.
  frame.fragmentID = fragment & ~moreFragmentsBit;
  frame.hasMoreFragments = (fragment & moreFragmentsBit) != 0;
  frame.rest = in.bytes(offset);
  return frame;
}

ByteString GASFrame::header() const {
  auto bytes = joined(publicActionCategory, action);
  const std::uint8_t fragment = fragmentID | (hasMoreFragments ? moreFragmentsBit : 0);
  forEachField(*this, fragment, [&](const auto& field) { platform::append(bytes, platform::bytesOf(field)); });
  return bytes;
}

ByteString GASFrame::carrying(ByteView content) const {
  // The length field has 16 bits, so 65536 bytes would be announced as 0.
  demand(content.size() <= UINT16_MAX);
  auto frame = *this;
  frame.length = static_cast<std::uint16_t>(content.size());
  return joined(frame.header(), content);
}

bool GASFrame::isANQP() const {
  // Copying the frame's own info byte into the expected element leaves ID, length and protocol to
  // decide, so requests and responses both match.
  auto expected = anqpRequest;
  expected[queryResponseInfoIndex] = advertisement[queryResponseInfoIndex];
  return advertisement == expected;
}

}  // namespace wlanctl
