/*
 * Passes what the surroundings do to the radio on to one `Chip` and its `Station`. The constructor
 * assembles the chip's parts once. After that, calls reach the chip through `locked`, which takes
 * the chip's mutex, the one that a user client's `Attachment` takes too, so that the two sides
 * never work on the chip at once. Only `address` asks the chip without taking the lock here.
 */
#include "platform/radio/VirtualRadio.h"

#include "platform/queue/Process.h"
#include "platform/radio/ANQPClient.h"
#include "platform/radio/Associator.h"
#include "platform/radio/Diagnostics.h"
#include "platform/radio/FennelDevice.h"
#include "platform/radio/Housekeeping.h"
#include "platform/radio/NANDevice.h"
#include "platform/radio/Ranger.h"
#include "platform/radio/Scanner.h"
#include "platform/radio/Station.h"

// The reference is dropped, because the call only has to bring the radio up.
void platform::drvbus::startDrivers() { radio::VirtualRadio::current(); }

namespace platform::radio {

// The result is made before the guard lets go, and the return type `auto` drops references, so the
// caller gets a value of its own.
template <class F>
auto VirtualRadio::locked(F work) const {
  const std::lock_guard lock{chip_->mutex};
  return work();
}

// `chip_` is declared before `station_`, so it exists when the station is added to it. The station
// precedes the other parts because five of them take a reference to it.
VirtualRadio::VirtualRadio(RadioConfiguration configuration)
    : chip_{std::make_shared<Chip>(std::move(configuration))}, station_{chip_->add<Station>()} {
  chip_->add<Housekeeping>();
  chip_->add<Diagnostics>(station_);
  chip_->add<Scanner>(station_);
  chip_->add<ANQPClient>();
  chip_->add<Ranger>();
  chip_->add<Associator>(station_);
  chip_->add<NANDevice>(station_);
  chip_->add<FennelDevice>(station_);
  // The parameter has been moved from by now, so the flag is read from the chip. Plugging in waits
  // until all parts are there.
  if (chip_->configuration.isPluggedIn) plugIn();
}

VirtualRadio& VirtualRadio::current() { return Process::current().the<VirtualRadio>(); }

VirtualRadio& VirtualRadio::start(RadioConfiguration configuration) {
  return Process::current().the<VirtualRadio>(std::move(configuration));
}

void VirtualRadio::configure(const std::function<void(RadioConfiguration&)>& change) {
  locked([&] { change(chip_->configuration); });
}

MACAddress VirtualRadio::address(Role role) const { return chip_->address(role); }

void VirtualRadio::setPower(bool isOn) {
  locked([&] { chip_->setPower(isOn); });
}

std::vector<Network> VirtualRadio::scan() {
  return locked([&] { return station_.scan(); });
}

std::int32_t VirtualRadio::join(std::string_view ssid, std::string_view password) {
  return locked([&] { return station_.join(ssid, password); });
}

void VirtualRadio::leave() {
  locked([&] { station_.leave(); });
}

std::optional<Network> VirtualRadio::network() const {
  return locked([&] { return station_.network(); });
}

void VirtualRadio::refuse(const Refusal& refusal) {
  locked([&] { chip_->requests.refuse(refusal); });
}

void VirtualRadio::stopRefusing() {
  locked([&] { chip_->requests.stopRefusing(); });
}

void VirtualRadio::script(drvbus::Request number, Direction direction, RequestTable::Handler handler) {
  locked([&] { chip_->requests.on(number, direction, {}, std::move(handler)); });
}

void VirtualRadio::reset() {
  locked([&] { chip_->reset(); });
}

void VirtualRadio::removeInterface(Role role) {
  locked([&] { chip_->removeInterface(role); });
}

void VirtualRadio::restoreInterface(Role role) {
  locked([&] { chip_->addInterface(role); });
}

void VirtualRadio::unplug() {
  locked([&] { chip_->unplug(); });
}

void VirtualRadio::plugIn() {
  locked([&] { chip_->plugIn(); });
}

void VirtualRadio::losePeer(const MACAddress& address) {
  locked([&] { chip_->losePeer(address); });
}

void VirtualRadio::findPeer(const MACAddress& address) {
  locked([&] { chip_->findPeer(address); });
}

void VirtualRadio::injectEvent(Role interface, drvbus::Event code, ByteView payload) {
  locked([&] { chip_->post(interface, code, payload); });
}

void VirtualRadio::injectFrame(const Frame& frame) {
  locked([&] { chip_->hear(frame); });
}

// `emplace` also replaces a list that is already there, so a second call drops what the first one
// gathered.
void VirtualRadio::recordRequests() {
  locked([&] { chip_->requests.history.emplace(); });
}

// The list is copied, and recording goes on. Without a list the result is empty, just as with one
// that has no requests yet.
std::vector<ReceivedRequest> VirtualRadio::requests() const {
  return locked([&] { return chip_->requests.history.value_or(std::vector<ReceivedRequest>{}); });
}

}  // namespace platform::radio
