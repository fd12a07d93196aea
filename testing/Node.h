#pragma once

#include <set>

#include "PeerFabric/Preferences/SystemPreferences.h"
#include "frameworks/hopkit/WiFiAwareDatapath.h"
#include "frameworks/hopkit/WiFiAwarePublisher.h"
#include "frameworks/hopkit/WiFiAwareSubscriber.h"
#include "peerlinkdCore/Controller/P2PMain.h"
#include "peerlinkdCore/NANInterface/NANInterface.h"
#include "platform/net/Stack.h"
#include "platform/queue/Simulation.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"
#include "standins/radio/VirtualRadio.h"
#include "testing/Entitlements.h"

namespace peerlink {

/// What a client has been told about one of its services. Destroying it ends the service.
struct ServiceRecord {
  std::optional<std::uint8_t> instanceID;  ///< It is set when the service has started.
  std::vector<hopkit::WiFiAwareMessage> messages;
  std::optional<hopkit::Error> ending;

  bool isRunning() const { return instanceID && !ending; }
};

struct Publication : ServiceRecord {
  Publication(hopkit::WiFiAwarePublishConfiguration configuration, const SerialQueue& queue)
      : publisher{std::move(configuration),
                  queue,
                  {.started = [this](std::uint8_t id) { instanceID = id; },
                   .receivedMessage = [this](const auto& message) { messages.push_back(message); },
                   .dataConfirmed = [this](const auto& handle, auto, const auto&) { dataSessions.insert(handle); },
                   .dataTerminated = [this](const auto& handle, auto) { dataSessions.erase(handle); },
                   .ended = [this](const auto& error) { ending = error; }}} {}
  Publication(Publication&&) = delete;

  std::multiset<hopkit::WiFiAwarePublisher::Handle> dataSessions;  ///< These are confirmed and have not ended.
  hopkit::WiFiAwarePublisher publisher;
};

struct Subscription : ServiceRecord {
  Subscription(hopkit::WiFiAwareSubscribeConfiguration configuration, const SerialQueue& queue)
      : subscriber{std::move(configuration),
                   queue,
                   {.started = [this](std::uint8_t id) { instanceID = id; },
                    .found = [this](const auto& result) { found.push_back(result); },
                    .lost = [this](const auto& peer) { lost.push_back(peer); },
                    .receivedMessage = [this](const auto& message) { messages.push_back(message); },
                    .ended = [this](const auto& error) { ending = error; }}} {}
  Subscription(Subscription&&) = delete;

  std::vector<hopkit::WiFiAwareDiscoveryResult> found;
  std::vector<hopkit::WiFiAwarePeer> lost;
  hopkit::WiFiAwareSubscriber subscriber;
};

/// What a client has been told about its datapath. Destroying it ends the datapath.
struct DataLink {
  DataLink(hopkit::WiFiAwareDatapathConfiguration configuration, const SerialQueue& queue)
      : datapath{std::move(configuration),
                 queue,
                 {.started =
                      [this](std::uint8_t id, const auto& address, std::uint32_t index) {
                        instanceID = id;
                        ownAddress = address;
                        interfaceIndex = index;
                      },
                  .confirmed =
                      [this](const auto& address, const auto& info) {
                        peerAddress = address;
                        peerInfo = info;
                      },
                  .ended = [this](const auto& error) { ending = error; }}} {}
  DataLink(DataLink&&) = delete;

  bool isUp() const { return peerAddress && !ending; }

  std::uint8_t instanceID = 0;
  std::optional<hopkit::WiFiMACAddress> ownAddress, peerAddress;
  std::uint32_t interfaceIndex = 0;
  hopkit::WiFiAwareDatapath::ServiceInfo peerInfo;
  std::optional<hopkit::Error> ending;
  hopkit::WiFiAwareDatapath datapath;
};

/// A simulated machine with its radio and the real daemon, which its clients reach through the message service. All
/// nodes of a simulation are in range of each other, unless `SimulatedAir::rooms` separates them.
///
///     Node alice{simulation, "alice"}, bob{simulation, "bob"};
///     Publication chat{{.serviceName = "chat"}, alice.client.queue};
///     Subscription search{{.serviceName = "chat"}, bob.client.queue};
///     simulation.runUntil([&] { return !search.found.empty(); });
class Node {
 public:
  struct Setup {
    standins::radio::RadioConfiguration radio;
    platform::Dictionary preferences;
  };

  /// A client program on the machine. Tasks on its queue run as its process, and destroying it kills that process.
  struct Client {
    static constexpr auto entitledProgram = "/usr/bin/client";

    explicit Client(Node& node, std::string program = entitledProgram, std::uint32_t userID = 1000)
        : process{node.machine, {std::move(program), userID, userID}} {}

    platform::Process process;
    const SerialQueue queue = process.run([] { return SerialQueue{"client"}; });
  };

  Node(platform::Simulation& simulation, std::string name, Setup setup = {})
      : machine{simulation, std::move(name)}, simulation_{simulation}, setup_{std::move(setup)} {
    platform::Process{machine, {"/usr/bin/administrator"}}.run([&] {
      radio_ = &standins::radio::VirtualRadio::start(setup_.radio);
      grantEntitlements(Client::entitledProgram, {{hopkit::peerlinkEntitlement, true}});
      platform::writeConfigurationFile(
          platform::configurationDirectory() / (std::string{preferencesIdentifier} + ".json"), setup_.preferences);
    });
    startDaemon();
  }

  /// Kills the daemon if there is one, and lets a new one come as far as it can without time passing.
  void startDaemon() {
    daemon_.emplace(machine, platform::Process::Identity{"/usr/libexec/peerlinkd"});
    daemon_->run([] { P2PMain::launch(); });
    simulation_.settle();
  }

  platform::Process& daemon() { return *daemon_; }
  /// The radio belongs to the machine and outlives the daemon.
  standins::radio::VirtualRadio& radio() { return *radio_; }

  /// Counts the IPv6 neighbour entries on the machine's NAN interfaces.
  std::size_t neighborCount() {
    return daemon_->run([] {
      std::size_t count = 0;
      for (const auto* name : {"nan0", "nandata0", "lowlat1"}) {
        if (const auto interface = platform::net::Stack::current().interface(name))
          count += interface->neighbors.size();
      }
      return count;
    });
  }

  /// Counts the objects that the daemon's NAN side holds.
  NANCensus census() {
    return daemon_->run(
        [] { return nanMain().runAndWait([] { return P2PMain::current()->controller().nanInterface()->census(); }); });
  }

  /// Returns the daemon's exit status, or none if it does not end.
  std::optional<int> signalDaemon(platform::Signal signal = platform::Signal::terminate) {
    platform::SignalSource::send(signal, *daemon_);
    simulation_.runUntil([&] { return daemon_->hasEnded(); });
    simulation_.settle();
    return daemon_->exitStatus();
  }

  platform::Machine machine;
  Client client{*this};

 private:
  platform::Simulation& simulation_;
  const Setup setup_;
  standins::radio::VirtualRadio* radio_ = nullptr;
  std::optional<platform::Process> daemon_;
};

}  // namespace peerlink
