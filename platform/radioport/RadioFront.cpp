/*
 * Keeps the process's registry and network stack in step with the table that the radio sends. Each
 * table is compared with what is already published: what has gone is removed first, then what is
 * new is added, with an order in both that lets nobody find an entry before the things it refers
 * to. Requests travel the other way, from ioctls and statistics clients through the port to the
 * radio. Events go to the user clients and the stack, as long as their interface is published.
 */
#include "platform/radioport/RadioFront.h"

#include "platform/base/Enumeration.h"
#include "platform/drvbus/CountertapRecords.h"
#include "platform/drvbus/GASRecords.h"
#include "platform/drvbus/RangingRecords.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/log/Log.h"
#include "platform/queue/Process.h"
#include "platform/radioport/RadioPort.h"

namespace platform::radioport {
namespace {

constexpr LogHandle frontLogger{"morvanesys.radio", "front"};

namespace keys = drvbus::keys;
namespace roles = drvbus::roles;
namespace statistics = drvbus::statistics;

/// The value of the role property, in the order of `Role`.
constexpr std::string_view roleProperties[] = {roles::infrastructure, roles::fennel,     roles::nanDiscovery,
                                               roles::nanData,        roles::lowLatency, roles::lowLatency};

// Serves both for the controller itself and as the parent of each interface, so the two agree. For
// the class "Halyard" the driver name is "Halyard WLAN". `open` stays empty here, and `publish`
// sets it for the controller.
drvbus::Service::Description describe(const ControllerEntry& controller) {
  return {.className = drvbus::classes::controller,
          .properties = {{keys::driverClass, controller.driverClass},
                         {keys::countertapLegend, ByteString{}},
                         {statistics::properties::driverName, controller.driverClass + " WLAN"},
                         {keys::entryID, copyOf(bytesOf(controller.entryID))}}};
}

drvbus::Service::Description describeLogPipe(const ControllerEntry& controller) {
  return {.className = statistics::logPipeClass,
          .properties = {{statistics::properties::owner, "morvanesys.driver." + controller.driverClass},
                         {keys::countertapLegend, controller.logPipeLegend},
                         {statistics::properties::driverName, std::string{statistics::logPipeClass}},
                         {keys::entryID, copyOf(bytesOf(controller.logPipeEntryID))}}};
}

// One buffer serves as input and output. A null `data` counts as empty whatever `length` says, and
// a command other than `getCommand` is a set.
std::int32_t performIoctl(RadioPort& port, Role role, std::uint32_t command, drvbus::RequestRecord& record) {
  const MutableBytes data{static_cast<std::uint8_t*>(record.data), record.data != nullptr ? record.length : 0};
  const auto direction = command == drvbus::getCommand ? Direction::get : Direction::set;
  const auto outcome = port.request(role, drvbus::Request{record.type}, direction, record.value, data, data);
  // The value is written back even when the request fails, but the length changes only after a
  // successful get. A caller whose get fails thus finds its own length unchanged.
  record.value = outcome.value;
  if (outcome.status == 0 && direction == Direction::get) record.length = outcome.outputSize;
  return outcome.status;
}

/// The user client through which a process takes samples of the statistics channels.
class StatisticsClient final : public drvbus::UserClient {
 public:
  /// `driver` expires when the run of the driver ends for which the client was opened.
  StatisticsClient(std::weak_ptr<RadioPort> port, std::weak_ptr<const void> driver)
      : port_{std::move(port)}, driver_{std::move(driver)} {}

  // Passes a sample request on as a get on the infrastructure interface. An answer is thrown away,
  // even a good one, if the driver's run has ended by the time it arrives, so a client never mixes
  // samples of two runs.
  drvbus::CallResult call(std::uint32_t selector, ByteView input, MutableBytes output) override {
    if (selector != statistics::sampleSelector) return {kernel::unsupported};
    const auto port = port_.lock();
    if (!port) return {kernel::noDevice};
    const auto outcome =
        port->request(Role::infrastructure, statistics::sampleRequest, Direction::get, 0, input, output);
    // The test comes last, because the news of a restart arrives before any answer of the new driver.
    if (driver_.expired()) return {kernel::noDevice};
    return {outcome.status, outcome.outputSize};
  }

 private:
  // Both references are weak, so a client that a program keeps open holds up neither the port nor
  // the end of the driver's run.
  const std::weak_ptr<RadioPort> port_;
  const std::weak_ptr<const void> driver_;
};

}  // namespace

RadioFront::RadioFront()
    : registry_{Process::current().the<drvbus::Registry>()}, stack_{Process::current().the<net::Stack>()} {}

// When the radio has restarted, the table has a controller with a new entry ID.
// `removeWhatHasGone` then clears `driver_`, and the same call publishes the new one. An empty
// table only removes.
void RadioFront::interfaces(const InterfaceTable& table) {
  removeWhatHasGone(table);
  if (!table.controller) return;
  if (!driver_) publish(*table.controller);

  // The stack comes first, because whoever learns of a service looks its interface up there.
  for (const auto& entry : table.interfaces) {
    // Known interfaces are attached again with each table, because their flags and addresses may
    // differ from last time. Their registry entries are published only once.
    if (isKnownRole(entry.role)) stack_.attach(networkInterfaceOf(entry));
  }
  for (const auto& entry : table.interfaces) {
    if (const auto known = interfaces_.find(entry.role); known != interfaces_.end()) {
      // An interface that stays keeps its service and its `UserClients`, and just the settings are
      // renewed.
      known->second.userClients->setSettings(table.userClients);
    } else if (isKnownRole(entry.role)) {
      publish(entry, *table.controller, table.userClients);
    }
  }
}

void RadioFront::publish(const ControllerEntry& entry) {
  // The value does not matter, only who owns it. Once this method returns, `driver_` has the one
  // strong reference, so `driver_.reset()` expires the weak ones in `open` and in each
  // `StatisticsClient`. Until then the local variable keeps it alive, so a client may open a
  // service as soon as it is published.
  const auto lifetime = std::make_shared<const bool>();
  auto controller = describe(entry), logPipe = describeLogPipe(entry);
  controller.open = logPipe.open = [port = port_, driver = std::weak_ptr{lifetime}](drvbus::ConnectionType type,
                                                                                    drvbus::Connection& connection) {
    if (type != statistics::connectionType) return kernel::unsupported;
    if (driver.expired()) return kernel::noDevice;
    connection = drvbus::Connection{std::make_unique<StatisticsClient>(port, driver)};
    return kernel::success;
  };
  // The log pipe comes first, because whoever finds the controller looks for it at once.
  const auto publishedPipe = registry_.publish(std::move(logPipe));
  driver_ = {registry_.publish(std::move(controller)), publishedPipe, lifetime};
}

/// Companions go before their parents, and the controller goes last.
void RadioFront::removeWhatHasGone(const InterfaceTable& table) {
  // The loop runs over a copy, so `role` and `interface` stay valid after the erase. Backwards
  // through the order of `Role`, the NAN data interface goes before NAN discovery, and the
  // infrastructure interface goes last.
  const auto published = interfaces_;
  for (auto next = published.rbegin(); next != published.rend(); ++next) {
    const auto& [role, interface] = *next;
    // The comparison is by entry ID and not by role. An interface that was removed and created
    // again between two tables has a new ID, so its old entry goes here and `interfaces` publishes
    // the new one.
    if (std::ranges::count(table.interfaces, interface.service.entryID(), &InterfaceEntry::entryID) > 0) continue;
    interface.userClients->interfaceRemoved();
    stack_.detach(interfaceName(role));
    // This has to come before the erase, because `event` drops what is meant for a role that is
    // not in `interfaces_`.
    if (role == Role::infrastructure) endUnfinishedWork();
    registry_.terminate(interface.service);
    interfaces_.erase(role);
  }
  if (driver_ && (!table.controller || table.controller->entryID != driver_->controller.entryID())) {
    registry_.terminate(driver_->controller);
    registry_.terminate(driver_->logPipe);
    driver_.reset();
  }
}

/// The driver can no longer end what it has begun, and whoever waits for that would wait in vain.
void RadioFront::endUnfinishedWork() {
  const auto end = [&](drvbus::Event code, ByteView payload) { event(Role::infrastructure, code, copyOf(payload)); };
  end(drvbus::Event::scanDone, {});
  end(drvbus::Event::gasDone, bytesOf(drvbus::morvane80211_gas_done{.status = drvbus::GASStatus::timedOut}));
  end(drvbus::Event::rangingDone, bytesOf(drvbus::morvane80211_ranging_done{.status = drvbus::RangingStatus::aborted}));
}

void RadioFront::publish(const InterfaceEntry& entry, const ControllerEntry& controller,
                         const UserClientSettings& settings) {
  // The object is shared between the service's `open` and `interfaces_`, so new settings and
  // events reach the clients that were opened through the registry.
  const auto userClients = std::make_shared<UserClients>(entry.role, port_, settings);
  const auto roleKey = entry.role == Role::infrastructure ? keys::interfaceRole : keys::virtualInterfaceRole;
  // The last two roles have the same role property, so that property alone does not tell their
  // entries apart.
  const auto service =
      registry_.publish({.className = drvbus::classes::interface,
                         .properties = {{keys::interfaceName, std::string{interfaceName(entry.role)}},
                                        {keys::macAddress, copyOf(entry.macAddress)},
                                        {keys::entryID, copyOf(bytesOf(entry.entryID))},
                                        {roleKey, std::string{roleProperties[rawValue(entry.role)]}}},
                         .parent = std::make_shared<const drvbus::Service::Description>(describe(controller)),
                         .open = std::bind_front(&UserClients::open, userClients)});
  interfaces_.emplace(entry.role, PublishedInterface{service, userClients});
}

net::Interface RadioFront::networkInterfaceOf(const InterfaceEntry& entry) const {
  return {.name = std::string{interfaceName(entry.role)},
          .macAddress = entry.macAddress,
          .media = net::mediaIEEE80211,
          .flags = entry.flags,
          .driver =
              [weak = port_, role = entry.role](std::uint32_t command, drvbus::RequestRecord& record) {
                // The stack may still hold this function when the port has gone, and an ioctl then
                // fails with an error instead of reaching a radio.
                const auto port = weak.lock();
                return port ? performIoctl(*port, role, command, record) : errors::deviceNotConfigured;
              },
          .owner = port_,
          .index = interfaceIndex(entry.role),
          .ipv4Address = entry.ipv4Address,
          .linkLocalAddress = entry.linkLocalAddress,
          .routableAddresses = entry.routableAddresses,
          .multicastAddresses = {entry.multicastAddresses.begin(), entry.multicastAddresses.end()},
          .neighbors = {entry.neighbors.begin(), entry.neighbors.end()}};
}

// An event for an interface that is not published is dropped without a word, while one that is too
// long is logged. A payload of exactly `largestEventPayload` bytes still passes.
void RadioFront::event(Role role, drvbus::Event code, const ByteString& payload) {
  const auto found = interfaces_.find(role);
  if (found == interfaces_.end()) return;
  if (payload.size() > drvbus::largestEventPayload) {
    return frontLogger.logError("Dropping event {}, because its {} bytes are more than {}", rawValue(code),
                                payload.size(), drvbus::largestEventPayload);
  }
  found->second.userClients->deliver(code, payload);
  stack_.postEvent(interfaceName(role), rawValue(code), payload);
}

}  // namespace platform::radioport
