/*
 * Builds the radio inside a process of its own and gives the surroundings a handle on it. The
 * constructor creates the chip, adds its parts and offers sessions to clients through
 * `LocalRadio`. After that, methods which change the radio take the chip's lock and pass the work
 * on to the chip, the station or the request table. Queries that return lists copy them under the
 * lock, so the caller's result stays as it was when the radio goes on.
 */
#include "standins/radio/VirtualRadio.h"

#include "platform/radioport/LocalRadio.h"
#include "standins/radio/Chip/Housekeeping.h"
#include "standins/radio/Fennel/FennelDevice.h"
#include "standins/radio/NAN/NANDevice.h"
#include "standins/radio/Session/ClientSession.h"
#include "standins/radio/Station/ANQPClient.h"
#include "standins/radio/Station/Associator.h"
#include "standins/radio/Station/Diagnostics.h"
#include "standins/radio/Station/Ranger.h"
#include "standins/radio/Station/Scanner.h"
#include "standins/radio/Station/Station.h"
#include "standins/radio/Statistics/Counters.h"

namespace standins::radio {
namespace {

/// The radio runs as the user that starts it, and with that user's environment.
Process::Identity radioIdentity() {
  // The first caller of `start` lends its identity. The path and the process number are replaced,
  // so that the radio does not pass for that program.
  auto identity = Process::current().identity();
  identity.executable = "/usr/libexec/morvaneradio";
  identity.processID = 0;
  return identity;
}

}  // namespace

// The machine owns the radio, so it does not end with the process that happened to start it.
VirtualRadio& VirtualRadio::start(RadioConfiguration configuration) {
  return Machine::current().the<VirtualRadio>(std::move(configuration));
}

// The initializers depend on the order of the members: the chip is made within the radio's
// process, and the station is added to the finished chip. The station comes before the other parts
// because several of them take a reference to it.
VirtualRadio::VirtualRadio(RadioConfiguration configuration)
    : process_{Machine::current(), radioIdentity()},
      chip_{process_.run([&]() -> Chip& { return process_.the<Chip>(std::move(configuration)); })},
      station_{*chip_.locked([&] { return &chip_.add<Station>(); })} {
  chip_.locked([&] {
    chip_.add<Housekeeping>();
    chip_.add<Diagnostics>(station_);
    chip_.add<Scanner>(station_);
    chip_.add<ANQPClient>();
    chip_.add<Ranger>();
    chip_.add<Associator>(station_);
    chip_.add<NANDevice>(station_);
    // The argument is evaluated first, so the Fennel device exists before the counters that read
    // from it.
    chip_.add<Counters>(station_, chip_.add<FennelDevice>(station_));
    // Plugging in comes last, when the parts that have to notice it have been added.
    if (chip_.configuration.isPluggedIn) chip_.plugIn();
  });
  // Clients can reach the radio from here on, so this follows the complete setup. The stored
  // function holds a plain pointer to this object and does not keep it alive.
  radioport::LocalRadio::current().openSession = std::bind_front(&VirtualRadio::openSession, this);
}

std::unique_ptr<radioport::RadioProtocol> VirtualRadio::openSession(
    std::shared_ptr<radioport::RadioObserver> observer) {
  return std::make_unique<ClientSession>(chip_, station_, std::move(observer));
}

// `change` edits the live configuration while the lock is held. The interfaces are published
// afterwards, so that what clients see follows from the new values.
void VirtualRadio::configure(const std::function<void(RadioConfiguration&)>& change) {
  chip_.locked([&] {
    change(chip_.configuration);
    chip_.publishInterfaces();
  });
}

MACAddress VirtualRadio::address(Role role) const { return chip_.address(role); }

void VirtualRadio::assignAddresses(Role role, std::optional<net::IPv4Bytes> ipv4,
                                   std::vector<net::IPv6Bytes> routable) {
  chip_.locked([&] { chip_.assignAddresses(role, ipv4, std::move(routable)); });
}

std::vector<Network> VirtualRadio::networks() const {
  return chip_.locked([&] { return chip_.configuration.networks; });
}

void VirtualRadio::putNetwork(const Network& network) {
  chip_.locked([&] { station_.putNetwork(network); });
}

void VirtualRadio::removeNetwork(const MACAddress& bssid) {
  chip_.locked([&] { station_.removeNetwork(bssid); });
}

void VirtualRadio::setPower(bool isOn) {
  chip_.locked([&] { chip_.setPower(isOn); });
}

std::vector<Network> VirtualRadio::scan() {
  return chip_.locked([&] { return station_.scan(); });
}

std::int32_t VirtualRadio::join(std::string_view ssid, std::string_view password) {
  return chip_.locked([&] { return station_.join(ssid, password); });
}

void VirtualRadio::leave() {
  chip_.locked([&] { station_.leave(); });
}

std::optional<Network> VirtualRadio::network() const {
  return chip_.locked([&] { return station_.network(); });
}

void VirtualRadio::refuse(const Refusal& refusal) {
  chip_.locked([&] { chip_.requests.refuse(refusal); });
}

void VirtualRadio::stopRefusing() {
  chip_.locked([&] { chip_.requests.stopRefusing(); });
}

void VirtualRadio::script(drvbus::Request number, Direction direction, RequestTable::Handler handler) {
  chip_.locked([&] { chip_.requests.on(number, direction, {}, std::move(handler)); });
}

void VirtualRadio::setFault(std::string_view ssid, const Fault& fault) {
  chip_.locked([&] {
    // The loop runs over a copy, because `putNetwork` may change the list in the configuration.
    // Several access points can share an SSID, and each of them gets the fault. An unknown SSID
    // changes nothing.
    for (auto network : std::vector{chip_.configuration.networks}) {
      if (network.ssid != ssid) continue;
      network.fault = fault;
      // The station gets the whole network back with the same BSSID, so it replaces the entry and
      // can react if it is joined to it.
      station_.putNetwork(network);
    }
  });
}

void VirtualRadio::reset() {
  chip_.locked([&] { chip_.reset(); });
}

void VirtualRadio::removeInterface(Role role) {
  chip_.locked([&] { chip_.removeInterface(role); });
}

void VirtualRadio::restoreInterface(Role role) {
  chip_.locked([&] { chip_.addInterface(role); });
}

void VirtualRadio::unplug() {
  chip_.locked([&] { chip_.unplug(); });
}

void VirtualRadio::plugIn() {
  chip_.locked([&] { chip_.plugIn(); });
}

void VirtualRadio::losePeer(const MACAddress& address) {
  chip_.locked([&] { chip_.losePeer(address); });
}

void VirtualRadio::injectEvent(Role interface, drvbus::Event code, ByteView payload) {
  chip_.locked([&] { chip_.post(interface, code, payload); });
}

void VirtualRadio::injectFrame(const Frame& frame) {
  chip_.locked([&] { chip_.hear(frame); });
}

void VirtualRadio::recordRequests() {
  // `emplace` discards an earlier list and leaves an empty one. Its presence is what marks that
  // recording has begun.
  chip_.locked([&] { chip_.requests.history.emplace(); });
}

std::vector<ReceivedRequest> VirtualRadio::requests() const {
  // Without a call to `recordRequests` there is no history, and the result is empty just as if no
  // request had come. Reading does not clear the list.
  return chip_.locked([&] { return chip_.requests.history.value_or(std::vector<ReceivedRequest>{}); });
}

}  // namespace standins::radio
