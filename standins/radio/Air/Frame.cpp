/*
 * Turns frames into datagrams and back; a malformed datagram gives none instead of an exception.
 */
#include "standins/radio/Air/Frame.h"

#include "platform/msgport/Codec.h"

namespace standins::radio {

ByteString Frame::datagram() const { return msgport::encode(*this); }

std::optional<Frame> Frame::fromDatagram(ByteView datagram) try {
  return msgport::decode<Frame>(datagram);
} catch (const msgport::Malformed&) {
  return std::nullopt;
}

}  // namespace standins::radio
