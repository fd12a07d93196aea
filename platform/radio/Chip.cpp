/*
 * Holds the state of a virtual radio and joins it to the system around it. plugIn publishes a
 * controller and the interfaces; an interface is attached to the network stack for ioctls and
 * published in the registry for user clients, and both ways end in perform, which asks the request
 * table. Events leave through post, to the roads of clients and to the stack. Frames pass through
 * transmit and hear, both gated by reaches. The callbacks and answerIoctl take the lock
 * themselves; the other methods expect their caller to hold it.
 */
#include "platform/radio/Chip.h"

#include "platform/drvbus/InterfaceRecords.h"
#include "platform/queue/Process.h"
#include "platform/queue/Random.h"
#include "platform/radio/Log.h"
#include "platform/radio/UserClients.h"

namespace platform::radio {

using namespace drvbus;

namespace {

// Indexed by the raw value of a role, so the order must follow that enum. The last two roles share
// one property.
constexpr std::string_view roleProperties[] = {roles::infrastructure, roles::fennel,     roles::nanDiscovery,
                                               roles::nanData,        roles::lowLatency, roles::lowLatency};

const Service::Description controller{
    classes::controller,
    {{keys::driverClass, "Halyard"}, {keys::countertapLegend, ByteString{}}},
};

MACAddress randomAddress() {
  auto address = randomInFullRange<MACAddress>();
  // A random first byte of 0x35 becomes 0x34 and then 0x36.
  address[0] = (address[0] & 0xFC) | 0x02;  // unicast, locally administered
  return address;
}

}  // namespace

Chip::Chip(RadioConfiguration configuration)
    : configuration{std::move(configuration)},
      registry_{Process::current().the<Registry>()},
      stack_{Process::current().the<net::Stack>()} {
  stackWatch_ = stack_.watch(queue_, [this] {
    const std::lock_guard lock{mutex};
    for (const auto& subject : subjects_) subject->conditionsChanged();
  });
}

Chip::Job Chip::after(TimeInterval delay, Task work, TimeInterval repeat) {
  auto held = std::make_shared<Task>(std::move(work));
  // The Job that is returned holds the only lasting reference to the work. If it is destroyed
  // while this handler waits for the lock, weak.lock() gives null and nothing runs. While the work
  // runs, `due` keeps it alive, so it may even destroy its own Job.
  Timer timer{delay, queue_, repeat, [this, weak = std::weak_ptr{held}] {
                const std::lock_guard lock{mutex};
                if (const auto due = weak.lock()) (*due)();
              }};
  return {std::move(held), std::move(timer)};
}

void Chip::addInterface(Role role, std::optional<MACAddress> address) {
  if (hasInterface(role)) return;
  // A given address wins over the last one, and a random one is made only when there is neither.
  if (!address) address = lastAddresses_.contains(role) ? lastAddresses_.at(role) : randomAddress();

  using namespace net::interfaceFlags;
  stack_.attach(
      {.name = std::string{interfaceName(role)},
       .macAddress = address,
       .media = net::mediaIEEE80211,
       .flags = static_cast<std::uint16_t>(broadcast | multicast | (role == Role::infrastructure ? up | running : 0)),
       .driver = [weak = weak_from_this(), role](std::uint32_t command, RequestRecord& record) {
         const auto chip = weak.lock();
         return chip ? chip->answerIoctl(role, command, record) : errors::deviceNotConfigured;
       }});
  const auto interface = interfaces_[role] = std::make_shared<ChipInterface>(ChipInterface{role});
  interface->service = registry_.publish(describe(interface, *address));
}

Service::Description Chip::describe(const std::shared_ptr<ChipInterface>& interface, const MACAddress& address) {
  const auto roleKey = interface->role == Role::infrastructure ? keys::interfaceRole : keys::virtualInterfaceRole;
  return {classes::interface,
          {{keys::interfaceName, std::string{interfaceName(interface->role)}},
           {keys::macAddress, copyOf(address)},
           {roleKey, std::string{roleProperties[rawValue(interface->role)]}}},
          std::make_shared<const Service::Description>(controller),
          std::bind_front(openUserClient, Attachment{weak_from_this(), interface})};
}

void Chip::removeInterface(Role role) {
  if (role == Role::fennel) removeInterface(Role::fennelCompanion);
  if (role == Role::nan) removeInterface(Role::nanCompanion);
  if (!hasInterface(role)) return;

  // Subjects hear of it while the interface can still be used, and the address is read before
  // detach, since address() asks the stack for it.
  for (const auto& subject : subjects_) subject->interfaceRemoved(role);
  lastAddresses_[role] = address(role);
  stack_.detach(interfaceName(role));
  // The entry leaves the map before terminate runs, while the extracted node keeps its hold on the
  // interface until the call returns.
  registry_.terminate(*interfaces_.extract(role).mapped()->service);
}

void Chip::plugIn() {
  if (!controller_) controller_ = registry_.publish(controller);
  addInterface(Role::infrastructure, configuration.macAddress);
  if (configuration.hasFennelInterface && has(Capability::fennel)) addInterface(Role::fennel);
}

// Looks up the last role afresh each time, as removing one interface may take its companion too.
// Dropping endOfReset_ means that a reset under way ends without its notice.
void Chip::unplug() {
  while (!interfaces_.empty()) removeInterface(interfaces_.rbegin()->first);
  if (controller_) registry_.terminate(*std::exchange(controller_, std::nullopt));
  endOfReset_ = {};
}

std::int32_t Chip::answerIoctl(Role role, std::uint32_t command, RequestRecord& record) {
  // Null data gives an empty span, whatever the length says. The same bytes serve as input and as
  // output.
  const MutableBytes data{static_cast<std::uint8_t*>(record.data), record.data != nullptr ? record.length : 0};
  Call call{role, Request{record.type}, command == getCommand ? Direction::get : Direction::set, record.value, data,
            data};
  const std::lock_guard lock{mutex};
  if (!hasInterface(role)) return errors::deviceNotConfigured;
  const auto status = perform(call);
  record.value = call.value;
  if (status == 0 && call.direction == Direction::get) record.length = static_cast<std::uint32_t>(call.outputSize);
  return status;
}

std::int32_t Chip::perform(Call& call) {
  // The driver holds the settings of the other links itself; NAN lives in the firmware, which is away.
  if (endOfReset_ && call.interface == Role::nan && call.direction == Direction::set) return errors::busy;
  return requests.perform(call);
}

void Chip::post(Role role, Event code, ByteView payload) {
  const auto found = interfaces_.find(role);
  if (found == interfaces_.end() || payload.size() > largestEventPayload) return;
  for (auto* road : found->second->roads) road->deliver(interfaceName(role), code, payload);
  stack_.postEvent(interfaceName(role), rawValue(code), payload);
}

void Chip::postOnAllInterfaces(Event code, ByteView payload) {
  for (const auto& [role, interface] : interfaces_) post(role, code, payload);
}

void Chip::raiseAntenna() {
  if (antenna_) return;
  antenna_ = Antenna::raise(queue_, [this](const Frame& frame) {
    const std::lock_guard lock{mutex};
    hear(frame);
  });
}

bool Chip::reaches(const MACAddress& peer) const {
  return isPowered_ && !endOfReset_ && configuration.isInRange && !lostPeers_.contains(peer);
}

void Chip::transmit(Frame frame) {
  frame.rssi = configuration.signalStrength;
  if (antenna_ && reaches(frame.destination)) antenna_->transmit(std::move(frame));
}

void Chip::hear(const Frame& frame) {
  if (!reaches(frame.source) || isGroupAddress(frame.source)) return;
  for (const auto& subject : subjects_) subject->hear(frame);
}

void Chip::losePeer(const MACAddress& address) {
  // Entered first, so that whatever a subject sends to this peer from peerLost is dropped.
  lostPeers_.insert(address);
  for (const auto& subject : subjects_) subject->peerLost(address);
}

bool Chip::has(Capability capability) const { return std::ranges::count(configuration.capabilities, capability) > 0; }

void Chip::setPower(bool isOn) {
  if (std::exchange(isPowered_, isOn) == isOn) return;
  post(Role::infrastructure, Event::powerChanged);
  for (const auto& subject : subjects_) subject->conditionsChanged();
}

void Chip::reset() {
  using Notice = morvane80211_chip_reset;
  logger.log("Resetting the chip");
  postOnAllInterfaces(Event::resetInterface, bytesOf(Notice{Notice::State::inProgress}));
  // From here until the work runs, reaches() is false and perform() refuses to set NAN. A second
  // reset replaces this Job, so the time starts again and only the last reset completes.
  endOfReset_ = after(configuration.resetDuration, [this] {
    // Cleared first, so that the reset is over by the time the notice goes out.
    endOfReset_ = {};
    postOnAllInterfaces(Event::resetInterface, bytesOf(Notice{Notice::State::complete}));
  });
  for (const auto& subject : subjects_) subject->resetBegan();
}

}  // namespace platform::radio
