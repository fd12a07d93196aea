/*
 * Carries frames between radios on one host through datagram sockets in a shared folder. The
 * constructor binds a socket under a random name and starts to read from it; transmit lists the
 * folder and sends the datagram to each other socket there, whatever the frame's destination. If
 * the constructor cannot bind, the antenna logs that and still exists, but hears nothing.
 */
#include "standins/radio/Air/HostAntenna.h"

#include <sys/socket.h>
#include <unistd.h>

#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Random.h"
#include "platform/system/Directories.h"
#include "standins/radio/Air/AirFolder.h"
#include "standins/radio/Base/Log.h"

namespace standins::radio {
namespace {

constexpr std::string_view extension = ".radio";

Path newSocketPath() { return airFolder() / fmt::format("{:08x}{}", randomInFullRange<std::uint32_t>(), extension); }

}  // namespace

HostAntenna::HostAntenna(const SerialQueue& queue, Receiver receiver)
    : receiver_{std::move(receiver)},
      path_{newSocketPath()},
      socket_{newAirSocket(SOCK_DGRAM)},
      buffer_(Frame::largestDatagram) {
  try {
    bindInAir(socket_, path_);
    // This is set only once the bind has succeeded, so the destructor can tell by it whether the
    // path is this radio's to unlink.
    source_ = {socket_.get(), DescriptorSource::Direction::read, queue, [this] { receive(); }};
  } catch (const std::runtime_error& error) {
    logger.logError(
        "The radio will hear no other, because it cannot write to its air folder: {}. A folder that MORVANE_AIR names "
        "must exist before the radio starts, and needs a \"Write\" rule in {}",
        error.what(), (configurationDirectory() / "sandbox/morvanesys.radio.json").string());
  }
}

HostAntenna::~HostAntenna() {
  if (source_) unlink(path_.c_str());
}

void HostAntenna::transmit(Frame frame) {
  const auto datagram = frame.datagram();
  // Unread datagrams count against the socket that sent them. With one lasting socket, a single stopped radio would
  // soon keep this one from reaching anybody.
  const auto sender = newAirSocket(SOCK_DGRAM);
  std::error_code unlisted, ignored;
  for (std::filesystem::directory_iterator entry{path_.parent_path(), unlisted}, end; entry != end;
       entry.increment(unlisted)) {
    const auto& other = entry->path();
    // An entry whose type cannot be read, perhaps because it has just vanished, counts as no
    // socket and is skipped.
    if (other == path_ || other.extension() != extension || !entry->is_socket(ignored)) continue;
    const auto failure = sendInAir(sender, other, datagram);
    if (failure == errors::connectionRefused) {
      unlink(other.c_str());  // Nobody listens, so the socket is that of a radio that has died.
    } else if (failure == errors::wouldBlock) {
      drops_.countDrop();
    } else if (failure != 0 && failure != errors::noSuchEntry) {
      // A missing entry belongs to a radio that left between the listing and the send, which is
      // normal and not logged.
      logger.logError("The radio at {} cannot hear this one: {}", other.string(), errorText(failure));
    }
  }
  if (unlisted) {
    logger.logError("No other radio can hear this one: {}: {}", path_.parent_path().string(), unlisted.message());
  }
}

void HostAntenna::receive() {
  const auto size = recv(socket_.get(), buffer_.data(), buffer_.size(), 0);
  // A negative size is a failed read and 0 an empty datagram; neither can hold a frame.
  if (size <= 0) return;
  if (const auto frame = Frame::fromDatagram(ByteView{buffer_}.first(size))) receiver_(*frame);
}

}  // namespace standins::radio
