/*
 * Carries out the calls of one client on the chip and station that it shares with others, and
 * answers each through its reply. Work on either runs inside the chip's lock, while arguments of a
 * wrong size or form are refused before it is taken. The constructor draws a client ID, which
 * marks the session's requests and its hold on the station. `attach` registers the observer under
 * that ID, and the destructor takes it out again.
 */
#include "standins/radio/Session/ClientSession.h"

#include "standins/radio/Station/Station.h"

namespace standins::radio {

ClientSession::ClientSession(Chip& chip, Station& station, std::shared_ptr<radioport::RadioObserver> observer)
    : chip_{chip},
      station_{station},
      observer_{std::move(observer)},
      id_{chip.locked([&] { return chip.newClientID(); })} {}

// The chip was given the observer by reference, so it must let go of it here, before the members
// are destroyed. This also runs for a session that never attached.
ClientSession::~ClientSession() {
  chip_.locked([&] { chip_.removeClient(id_); });
}

void ClientSession::attach(Reply<radioport::InterfaceTable> reply) {
  // The answer leaves under the lock, or a later table could overtake it.
  chip_.locked([&] {
    reply(chip_.interfaceTable());
    // Registered after the reply, so that no event can reach the client ahead of the table.
    chip_.addClient(id_, *observer_);
  });
}

void ClientSession::request(const radioport::RequestCall& call, Reply<radioport::RequestResult> reply) {
  // Both sizes are the caller's choice, so they are checked before the output is allocated. A
  // capacity of UINT32_MAX therefore costs no memory.
  if (call.input.size() > radioport::largestRequest || call.outputCapacity > radioport::largestRequest) {
    return reply({.status = errors::messageTooLong, .value = call.value});
  }
  // Many answers fill in only some fields of the caller's record, so the output starts as a copy of the input.
  crypto::SecretBytes output(call.outputCapacity);
  copyPrefix(output.mutableBytes(), call.input.bytes());
  // The call only views the input and the output buffer, so both must stay alive until `perform`
  // has returned.
  Call answered{.interface = call.role,
                .number = call.number,
                .direction = call.direction,
                .value = call.value,
                .input = call.input.bytes(),
                .output = output.mutableBytes(),
                .client = id_,
                .userClient = call.userClient};
  const auto status = chip_.locked([&] { return chip_.perform(answered); });
  // The chip may report a size above the capacity: 100 bytes for a buffer of 64 return 64. The
  // value and the output go back even when the status is an error.
  reply({status, answered.value, copyOf(output.bytes().first(std::min(answered.outputSize, output.size())))});
}

void ClientSession::control(std::uint32_t code, ByteString argument, Reply<std::int32_t> reply) {
  // The record of an 802.11 ioctl holds a pointer, which means nothing in this process.
  if (code == drvbus::getCommand || code == drvbus::setCommand) return reply(errors::inappropriateRequest);
  reply(chip_.locked(
      [&] { return chip_.changeStack([&](net::Stack& stack) { return stack.control(code, argument); }); }));
}

void ClientSession::changeNeighbor(const ByteString& message, Reply<std::int32_t> reply) {
  // A message shorter than the record yields nothing and is refused.
  const auto change = loadPrefix<net::NeighborMessage>(message);
  if (!change) return reply(errors::invalidArgument);
  reply(chip_.locked(
      [&] { return chip_.changeStack([&](net::Stack& stack) { return stack.changeNeighbor(*change); }); }));
}

void ClientSession::scan(Reply<std::vector<radioport::NetworkInRange>> reply) {
  std::vector<radioport::NetworkInRange> found;
  // The lock covers the scan alone; the results are converted after it is released.
  for (const auto& network : chip_.locked([&] { return station_.scan(); })) {
    found.push_back({copyOf(asBytes(network.ssid)), network.bssid});
  }
  reply(std::move(found));
}

void ClientSession::join(const ByteString& ssid, const crypto::SecretBytes& password, Reply<std::int32_t> reply) {
  reply(chip_.locked([&] { return station_.join(asText(ssid), asText(password.bytes())); }));
}

void ClientSession::leave(Reply<std::int32_t> reply) {
  chip_.locked([&] { station_.leave(); });
  // The answer is 0 whether or not a network was joined.
  reply(0);
}

void ClientSession::holdStationOff(bool isHeld, Reply<std::int32_t> reply) {
  chip_.locked([&] { station_.holdOff(id_, isHeld); });
  reply(0);
}

void ClientSession::isStationHeld(Reply<bool> reply) {
  reply(chip_.locked([&] { return station_.isHeld(); }));
}

void ClientSession::joinedNetwork(Reply<std::optional<radioport::JoinedNetwork>> reply) {
  reply(chip_.locked([&] { return station_.joinedNetwork(); }));
}

void ClientSession::authenticate(const radioport::EAPCredentials& credentials, Reply<std::int32_t> reply) {
  reply(chip_.locked([&] { return station_.authenticate(credentials); }));
}

void ClientSession::enroll(const crypto::SecretBytes& pin, Reply<radioport::Enrollment> reply) {
  reply(chip_.locked([&] { return station_.enroll(asText(pin.bytes())); }));
}

}  // namespace standins::radio
