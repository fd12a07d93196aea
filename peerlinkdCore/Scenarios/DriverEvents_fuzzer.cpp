#include <list>

#include "PeerFabric/Pairing/LongTermPairingKeys.h"
#include "frameworks/hopkit/FennelServiceDiscoveryManager.h"
#include "platform/radioport/RadioProtocol.h"
#include "standins/credsync/CredentialSync.h"
#include "testing/Arbitrary.h"
#include "testing/FennelNode.h"
#include "testing/SonarService.h"

namespace peerlink {
namespace {

using namespace hopkit;
using platform::Arbitrary, platform::drvbus::Event, standins::radio::Role;

/// With this limit an input takes far less time than the fuzzer allows.
constexpr int mostSteps = 200;

constexpr auto pairedService = "mail";
constexpr auto pairing = WiFiAwareAuthenticationType::credstore;

/// Keeps the first event of each kind and size that a radio reports to its machine.
struct Recorder final : platform::radioport::RadioObserver {
  void interfaces(const platform::radioport::InterfaceTable&) override {}
  void event(Role role, Event code, const ByteString& payload) override {
    events.try_emplace({role, code, payload.size()}, payload);
  }

  std::map<std::tuple<Role, Event, std::size_t>, ByteString> events;
};

/// A program that offers everything that the two links can carry, and uses the same of its neighbour.
struct Program {
  Program(FennelNode& node, FennelNode& neighbor) : queue{node.client.queue}, neighbor{neighbor}, sonar{node} {
    sonar.advertise(SonarInstance{"printer"});
    sonar.start(DNSRecords::Identifier{{"_ipp"}});
  }

  void connect() {
    for (const auto* search : {&chats, &mails}) {
      if (search->found.empty()) fatal("the neighbour was not found");
      const auto& result = search->found.front();
      search->subscriber.sendMessage(WiFiAwarePeer::of(result), platform::asBytes("hello"));
      links.emplace_back(WiFiAwareDatapathConfiguration{.discoveryResult = result}, queue);
    }
    traffic.setTrafficRegistration({services::deskspan, neighbor.fennelAddress().macAddressObject()});
  }

  const SerialQueue queue;
  FennelNode& neighbor;
  const Publication chat{
      {.serviceName = "chat", .datapathConfiguration = hopkit::WiFiAwarePublishDatapathConfiguration{}}, queue};
  const Publication mail{{.serviceName = pairedService,
                          .authenticationType = pairing,
                          .datapathConfiguration = hopkit::WiFiAwarePublishDatapathConfiguration{}},
                         queue};
  const Subscription chats{{.serviceName = "chat"}, queue};
  const Subscription mails{{.serviceName = pairedService, .authenticationType = pairing}, queue};
  std::list<DataLink> links;
  const SonarService sonar;
  FennelServiceDiscoveryManager traffic{queue};
};

void pair(Node& one, Node& other) {
  for (auto* node : {&one, &other}) {
    node->daemon().run([] { LongTermPairingKeyStore{}.ensureKeys(*NANServiceName::validate(pairedService)); });
  }
  credsync::synchronize(std::array{&one.daemon(), &other.daemon()});
}

/// The input changes and repeats what the driver has reported of a neighbour. Whatever comes of that, the daemon must
/// end in good order.
void fuzz(Arbitrary input) {
  platform::Simulation simulation;
  FennelNode alice{simulation, "alice", 36}, bob{simulation, "bob", 36};
  pair(alice, bob);
  const auto recorder = std::make_shared<Recorder>();
  const auto session = alice.radio().openSession(recorder);
  session->attach({});

  Program own{alice, bob}, neighbors{bob, alice};
  simulation.runFor(5s);
  own.connect();
  neighbors.connect();
  simulation.runFor(5s);
  neighbors.links.pop_back();  // The end of a datapath is an event too.
  simulation.runFor(1s);
  const auto events = recorder->events;

  for (int step = 0; step < mostSteps && !input.atEnd(); ++step) {
    auto [kind, payload] = *std::next(events.begin(), input.choose(events.size()));
    const auto [role, code, size] = kind;
    for (const auto& [offset, bytes] : input.make<std::vector<std::pair<std::uint16_t, ByteString>>>()) {
      if (offset < size) platform::copyPrefix(platform::MutableBytes{payload}.subspan(offset), bytes);
    }
    alice.radio().injectEvent(role, code, payload);
    simulation.runFor(input.choose(8) == 0 ? 1s : 0s);
  }
  simulation.runFor(2s);
  if (alice.daemon().hasEnded() || !alice.signalDaemon()) fatal("the daemon has ended too early, or does not end");
}

}  // namespace
}  // namespace peerlink

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  peerlink::fuzz(platform::Arbitrary{{data, size}});
  return 0;
}
