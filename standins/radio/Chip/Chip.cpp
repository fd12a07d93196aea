/*
 * Holds the shared state of one virtual radio and passes requests, events, frames and interface
 * tables between its clients, its subjects and the air. Requests go through perform to the request
 * table, and events go through post to the clients. Frames from the antenna reach the subjects
 * through hear, and outgoing ones leave through transmit; both drop what reaches rules out. A
 * change of interfaces updates the stack and the entry ids, and then publishInterfaces spreads the
 * new table. Callbacks of timers, the stack and the antenna take the lock themselves, while the
 * other methods rely on their caller to hold it.
 */
#include "standins/radio/Chip/Chip.h"

#include "platform/drvbus/InterfaceRecords.h"
#include "platform/queue/Random.h"
#include "platform/radioport/RadioProtocol.h"
#include "standins/radio/Base/Log.h"
#include "standins/radio/Packets/KernelInterfaces.h"

namespace standins::radio {

using namespace drvbus;

namespace {

constexpr auto driverClass = "Halyard";

MACAddress randomAddress() {
  auto address = randomInFullRange<MACAddress>();
  address[0] = (address[0] & 0xFC) | 0x02;  // The address is unicast and locally administered.
  return address;
}

/// Entry ids count up from a random start, so that a restarted driver cannot pass for its predecessor.
std::uint64_t randomFirstEntryID() {
  constexpr int counterBits = 16;
  // The random part sits above 16 counter bits: 0x12345678 gives 0x123456780000, and the first id
  // handed out ends in 0001.
  return std::uint64_t{randomInFullRange<std::uint32_t>()} << counterBits;
}

}  // namespace

Chip::Chip(RadioConfiguration configuration)
    : configuration{std::move(configuration)}, lastEntryID_{randomFirstEntryID()} {
  stackWatch_ = stack_.watch(queue_, [this] {
    const std::lock_guard lock{mutex_};
    for (const auto& subject : subjects_) subject->conditionsChanged();
  });
  // The parameter of the same name has been moved from, so only the member still holds the
  // settings.
  if (this->configuration.carriesPackets) kernelInterfaces_ = KernelInterfaces::make();
}

// The destructor is defined here because the header only declares KernelInterfaces, and unique_ptr
// needs the whole type to delete it.
Chip::~Chip() = default;

Chip::Job Chip::after(TimeInterval delay, Task work, TimeInterval repeat) {
  auto held = std::make_shared<Task>(std::move(work));
  Timer timer{delay, queue_, repeat, [this, weak = std::weak_ptr{held}] {
                const std::lock_guard lock{mutex_};
                // The job holds the only lasting reference to the work. If the job is destroyed
                // while the timer waits for the lock, nothing runs. While the work runs, `due`
                // keeps it alive, so it may clear its own job, as the end of a reset does.
                if (const auto due = weak.lock()) (*due)();
              }};
  return {std::move(held), std::move(timer)};
}

void Chip::addInterface(Role role, std::optional<MACAddress> address) {
  if (hasInterface(role)) return;
  if (!address) address = lastAddresses_.contains(role) ? lastAddresses_.at(role) : randomAddress();

  using namespace net::interfaceFlags;
  stack_.attach(
      {.name = std::string{interfaceName(role)},
       .macAddress = address,
       .media = net::mediaIEEE80211,
       .flags = static_cast<std::uint16_t>(broadcast | multicast | (role == Role::infrastructure ? up | running : 0)),
       .index = radioport::interfaceIndex(role),
       // The host assigns the data interface no link-local address if it creates that interface while NAN is on.
       .linkLocalAddress = role == Role::nanData ? std::optional{linkLocalAddressOf(*address)} : std::nullopt});
  // The stack and entryIDs_ must name the same interfaces whenever the table is published, because
  // interfaceTable looks up each entry in the stack without a check.
  entryIDs_[role] = ++lastEntryID_;
  publishInterfaces();
}

void Chip::removeInterface(Role role) {
  if (role == Role::fennel) removeInterface(Role::fennelCompanion);
  if (role == Role::nan) removeInterface(Role::nanCompanion);
  if (!hasInterface(role)) return;

  // The subjects hear of the removal first, while the interface and its address can still be
  // looked up.
  for (const auto& subject : subjects_) subject->interfaceRemoved(role);
  // This must come before the detach, after which address() would return zeros.
  lastAddresses_[role] = address(role);
  stack_.detach(interfaceName(role));
  entryIDs_.erase(role);
  publishInterfaces();
}

void Chip::plugIn() {
  // A second call while plugged in keeps the ids, so clients see the same controller.
  if (!controllerEntryID_) {
    controllerEntryID_ = ++lastEntryID_;
    logPipeEntryID_ = ++lastEntryID_;
  }
  addInterface(Role::infrastructure, configuration.macAddress);
  if (configuration.hasFennelInterface && has(Capability::fennel)) addInterface(Role::fennel);
}

void Chip::unplug() {
  while (!entryIDs_.empty()) removeInterface(entryIDs_.rbegin()->first);
  controllerEntryID_.reset();
  // This drops a reset that is still under way, so its completion is never announced.
  endOfReset_ = {};
  publishInterfaces();
}

std::int32_t Chip::changeStack(const std::function<std::int32_t(net::Stack&)>& change) {
  const auto status = change(stack_);
  if (status == 0) publishInterfaces();
  return status;
}

void Chip::assignAddresses(Role role, std::optional<net::IPv4Bytes> ipv4, std::vector<net::IPv6Bytes> routable) {
  stack_.assignAddresses(interfaceName(role), ipv4, std::move(routable));
  publishInterfaces();
}

void Chip::removeClient(ClientID id) {
  // The client goes first, so that events which the subjects post in response no longer reach its
  // observer.
  clients_.erase(id);
  for (const auto& subject : subjects_) subject->clientRemoved(id);
}

radioport::InterfaceTable Chip::interfaceTable() const {
  radioport::InterfaceTable table{.userClients = {.opensUserClients = configuration.opensUserClients,
                                                  .prefersUserClient = configuration.prefersUserClient,
                                                  .offersEventPipe = configuration.offersEventPipe,
                                                  .eventRingSize = configuration.eventRingSize}};
  if (controllerEntryID_) table.controller = {*controllerEntryID_, driverClass, logPipeEntryID_, logPipeLegend};
  for (const auto& [role, entryID] : entryIDs_) {
    const auto state = *stack_.interface(interfaceName(role));
    table.interfaces.push_back(
        {.entryID = entryID,
         .role = role,
         .macAddress = *state.macAddress,
         .flags = state.flags,
         .ipv4Address = state.ipv4Address,
         .linkLocalAddress = state.linkLocalAddress,
         .routableAddresses = state.routableAddresses,
         .multicastAddresses = {state.multicastAddresses.begin(), state.multicastAddresses.end()},
         .neighbors = {state.neighbors.begin(), state.neighbors.end()}});
  }
  return table;
}

void Chip::publishInterfaces() {
  const auto table = interfaceTable();
  // The kernel interfaces follow the table before the clients get it, so a client that acts on the
  // table finds them up to date.
  if (kernelInterfaces_) kernelInterfaces_->mirror(table);
  updatePackets();
  for (const auto& [id, client] : clients_) client->interfaces(table);
}

std::int32_t Chip::perform(Call& call) {
  if (!hasInterface(call.interface)) return errors::deviceNotConfigured;
  // NAN lives in the firmware, which is away during a reset. The driver itself holds the settings of the other links.
  if (endOfReset_ && call.interface == Role::nan && call.direction == Direction::set) return errors::busy;
  return requests.perform(call);
}

void Chip::post(Role role, Event code, ByteView payload) {
  // An event for a missing interface or with too large a payload is dropped silently.
  if (!hasInterface(role) || payload.size() > largestEventPayload) return;
  const auto bytes = copyOf(payload);
  for (const auto& [id, client] : clients_) client->event(role, code, bytes);
}

void Chip::postOnAllInterfaces(Event code, ByteView payload) {
  for (const auto& [role, entryID] : entryIDs_) post(role, code, payload);
}

void Chip::raiseAntenna() {
  if (antenna_) return;
  antenna_ = Antenna::raise(queue_, [this](const Frame& frame) {
    const std::lock_guard lock{mutex_};
    hear(frame);
  });
}

bool Chip::reaches(const MACAddress& peer) const {
  // Nothing takes an address out of lostPeers_, so a lost peer stays out of reach as long as the
  // chip lives. Group addresses are not peers, so broadcasts still go out.
  return isPowered_ && !endOfReset_ && configuration.isInRange && !lostPeers_.contains(peer);
}

void Chip::transmit(Frame frame) {
  // The receiver thus sees the signal strength that the sender is configured with.
  frame.rssi = configuration.signalStrength;
  if (antenna_ && reaches(frame.destination)) antenna_->transmit(std::move(frame));
}

void Chip::hear(const Frame& frame) {
  if (!reaches(frame.source) || isGroupAddress(frame.source)) return;
  for (const auto& subject : subjects_) subject->hear(frame);
}

void Chip::losePeer(const MACAddress& address) {
  // The address is entered before the subjects learn of it, so whatever they still send to that
  // peer is dropped.
  lostPeers_.insert(address);
  for (const auto& subject : subjects_) subject->peerLost(address);
}

void Chip::setDataPeers(Role link, std::vector<DataPeer> peers) {
  dataPeers_[link] = std::move(peers);
  updatePackets();
}

void Chip::updatePackets() {
  if (!kernelInterfaces_) return;
  std::vector<DataPeer> inReach;
  for (const auto& [link, peers] : dataPeers_) {
    // dataPeers_ keeps the full lists. With the power off or during a reset none is in reach and
    // the kernel interfaces get an empty list; a later call brings the peers back.
    std::ranges::copy_if(peers, back_inserter(inReach), [this](const auto& peer) { return reaches(peer.address); });
  }
  kernelInterfaces_->setPeers(inReach);
}

bool Chip::has(Capability capability) const { return std::ranges::count(configuration.capabilities, capability) > 0; }

void Chip::setPower(bool isOn) {
  // Setting the power to what it already is posts no event.
  if (std::exchange(isPowered_, isOn) == isOn) return;
  updatePackets();
  post(Role::infrastructure, Event::powerChanged);
  for (const auto& subject : subjects_) subject->conditionsChanged();
}

void Chip::reset() {
  using Notice = morvane80211_chip_reset;
  logger.log("Resetting the chip");
  postOnAllInterfaces(Event::resetInterface, bytesOf(Notice{Notice::State::inProgress}));
  // Another reset during this one replaces the job, so the duration starts again.
  endOfReset_ = after(configuration.resetDuration, [this] {
    // This comes first because reaches and perform test it: the peers return with updatePackets,
    // and NAN accepts settings again by the time clients learn that the reset is complete.
    endOfReset_ = {};
    announceLinkChange();
    updatePackets();
    postOnAllInterfaces(Event::resetInterface, bytesOf(Notice{Notice::State::complete}));
  });
  // With endOfReset_ set, this takes all peers away from the kernel interfaces.
  updatePackets();
  for (const auto& subject : subjects_) subject->resetBegan();
  announceLinkChange();
}

void Chip::announceLinkChange() {
  for (const auto& subject : subjects_) subject->linkChanged();
}

}  // namespace standins::radio
