#include "frameworks/hopkit/FennelMsgportDelegates.h"
#include "frameworks/hopkit/PeerlinkDNSServiceDiscoveryMsgport.h"
#include "frameworks/hopkit/PeerlinkMsgportConnection.h"
#include "frameworks/hopkit/ResponderMsgport.h"
#include "frameworks/hopkit/WiFiAwareMsgport.h"
#include "peerlinkdCore/FennelNetworkAgent/FennelNetworkAgent.h"
#include "peerlinkdCore/NANNetworkAgent/NANNetworkAgent.h"
#include "platform/agents/NetworkAgentClient.h"
#include "testing/Arbitrary.h"
#include "testing/FennelNode.h"
#include "testing/Hex.h"
#include "testing/SonarService.h"

namespace peerlink {
namespace {

using namespace hopkit;
using platform::AddressEndpoint, platform::AgentPath, platform::Arbitrary, platform::NetworkAgentClient;
using platform::msgport::ExportedObject;
using Requests = PeerlinkMsgportProtocol;

/// With this limit an input takes far less time than the fuzzer allows.
constexpr int mostSteps = 40;

struct DeafBrowser final : PeerlinkDNSServiceDiscoveryMsgportDelegate {
  void handleEvent(DNSServiceDiscoveryEventType, const ByteString&, const std::optional<ByteString>&) override {}
};
struct DeafManager final : FennelServiceDiscoveryManagerMsgportDelegate {
  void invalidatedActiveTrafficRegistration(const FennelTrafficRegistrationConfiguration&) override {}
};

/// A connection's first request, and the calls to the object that it creates.
struct ClientKind {
  PeerlinkEndpointType endpoint;
  ExportedObject (*delegate)();
  void (*begin)(Arbitrary&, const PeerlinkMsgportConnection&);
  void (*proceed)(Arbitrary&, const PeerlinkMsgportConnection&);
};

template <class Delegate, class Object = Delegate>
ExportedObject deaf() {
  return ExportedObject::as<Delegate>(std::make_shared<Object>());
}
template <class P>
void callAny(Arbitrary& input, const PeerlinkMsgportConnection& connection) {
  input.call<P>(connection);
}
template <auto request>
void create(Arbitrary& input, const PeerlinkMsgportConnection& connection) {
  input.call<request>(connection);
}
template <PeerlinkMsgportResponderType type>
void createResponder(Arbitrary&, const PeerlinkMsgportConnection& connection) {
  connection.call<&Requests::createMsgportResponder>(type, Reply<PeerlinkError>{});
}

using enum PeerlinkMsgportResponderType;

constexpr ClientKind kinds[] = {
    {PeerlinkEndpointType::nan, deaf<WiFiAwarePublisherMsgportDelegate>, create<&Requests::createPublish>,
     callAny<WiFiAwarePublisherMsgport>},
    {PeerlinkEndpointType::nan, deaf<WiFiAwareSubscriberMsgportDelegate>, create<&Requests::createSubscribe>,
     callAny<WiFiAwareSubscriberMsgport>},
    {PeerlinkEndpointType::nan, deaf<WiFiAwareDatapathMsgportDelegate>, create<&Requests::createDatapath>,
     callAny<WiFiAwareDatapathMsgport>},
    {PeerlinkEndpointType::nan, deaf<PeerlinkDNSServiceDiscoveryMsgportDelegate, DeafBrowser>,
     createResponder<wiFiAwareSonarOffload>, callAny<PeerlinkDNSServiceDiscoveryMsgport>},
    {PeerlinkEndpointType::fennel, deaf<PeerlinkDNSServiceDiscoveryMsgportDelegate, DeafBrowser>,
     createResponder<fennelSonarOffload>, callAny<PeerlinkDNSServiceDiscoveryMsgport>},
    {PeerlinkEndpointType::fennel, deaf<PeerlinkFennelStateMonitorMsgportDelegate>, callAny<Requests>,
     callAny<Requests>},
    {PeerlinkEndpointType::peerToPeer, deaf<FennelServiceDiscoveryManagerMsgportDelegate, DeafManager>,
     createResponder<trafficPolicy>, callAny<FennelServiceDiscoveryManagerMsgport>},
    {PeerlinkEndpointType::peerToPeer, deaf<FennelServiceDiscoveryManagerMsgportDelegate, DeafManager>,
     createResponder<transaction>, callAny<PeerlinkSPITransactionResponderMsgport>},
};

/// Programs without entitlements, each of which may ask a network agent for a path.
struct NetworkClients {
  void proceed(Arbitrary& input) {
    auto& client = clients[input.choose(clients.size())];
    if (client && input.choose(4) == 0) return client.reset();
    if (!client) {
      const auto type = input.make<bool>() ? NANNetworkAgent::agentType : FennelNetworkAgent::agentType;
      client = program.process.run([&] {
        return std::make_unique<NetworkAgentClient>(
            FennelNetworkAgent::agentDomain, type, program.queue,
            NetworkAgentClient::Handlers{.discovered = [this](const auto& endpoints) {
              for (const auto& endpoint : endpoints) paths.push_back({.endpoint = endpoint});
            }});
      });
    }
    input.suggest(paths);
    client->assertPath(input.make<AgentPath>());
  }

  Node::Client& program;
  std::vector<AgentPath> paths;  ///< The agents can serve these.
  std::array<std::unique_ptr<NetworkAgentClient>, 3> clients{};
};

/// The input is a series of calls to a daemon that has a neighbour. Whatever they hold, the daemon must end in good
/// order.
void fuzz(Arbitrary input) {
  platform::Simulation simulation;
  FennelNode alice{simulation, "alice", 36, {.preferences = {{"createNetworkAgent", true}}}}, bob{simulation, "bob"};
  const Publication chat{
      {.serviceName = "chat", .datapathConfiguration = hopkit::WiFiAwarePublishDatapathConfiguration{}},
      bob.client.queue};
  const Subscription search{{.serviceName = "chat"}, alice.client.queue};
  if (!simulation.runUntil([&] { return !search.found.empty(); })) fatal("the neighbour was not found");
  input.suggest(search.found);
  const auto neighbor = bob.fennelAddress();
  input.suggest<std::string>({"chat", "en0", services::vidcast, services::deskspan});
  input.suggest<WiFiMACAddress>({{bob.radio().address(standins::radio::Role::nan)}, neighbor.macAddressObject()});

  // These are the PTR, TXT and SRV records of one service, and a browse for it.
  const auto browse = "02 5F61 C01C 000C 02"_hex;
  const std::vector<FennelServiceDiscoveryConfiguration> records{
      {browse, "02 5456 C027"_hex},
      {"02 5456 02 5F61 C01C 0010 02"_hex, "0178"_hex},
      {"02 5456 02 5F61 C01C 0021 02"_hex, "0100 0200 1F90 03 64656E C011"_hex},
      {browse}};
  input.suggest(records);
  const SonarService advertiser{bob};
  for (const auto& record : records) advertiser.discovery.start(record);
  alice.isFennelEnabled();  // This makes the Fennel interface, and with it the agent.
  const AddressEndpoint address{neighbor.ipv6LinkLocalAddress().data(), "8080"};
  NetworkClients networkClients{
      alice.client,
      {{.browseDescriptor = platform::BrowseDescriptor{"chat"}},
       {.advertiseDescriptor = platform::AdvertiseDescriptor{"chat", "den"}, .effectiveLocalEndpoint = address},
       {.account = services::deskspan, .endpoint = address},
       {.account = services::vidcast, .endpoint = platform::HostEndpoint{"den.local", "8080"}}}};

  std::vector<std::pair<const ClientKind*, PeerlinkMsgportConnection>> clients;
  for (int step = 0; step < mostSteps && !input.atEnd(); ++step) {
    if (input.choose(4) == 0) {
      networkClients.proceed(input);
    } else if (clients.empty() || input.choose(4) == 0) {
      const auto& kind = kinds[input.choose(std::size(kinds))];
      clients.emplace_back(&kind, PeerlinkMsgportConnection{kind.endpoint, alice.client.queue, kind.delegate()});
      kind.begin(input, clients.back().second);
    } else {
      const auto client = clients.begin() + static_cast<std::ptrdiff_t>(input.choose(clients.size()));
      if (input.choose(8) == 0) {
        client->second.invalidate();
        clients.erase(client);
      } else {
        client->first->proceed(input, client->second);
      }
    }
    simulation.runFor(input.make<bool>() ? 1s : 0s);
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
