#pragma once

#include "PeerFabric/Driver/DriverEvent.h"
#include "frameworks/hopkit/WiFiAwareConfiguration.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/Infrastructure/InfrastructureWiFiInterface.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANDiscovery/NANPublishInstance.h"
#include "peerlinkdCore/NANDiscovery/NANSubscribeInstance.h"
#include "peerlinkdCore/NANInterface/NANInterface.h"
#include "platform/queue/Simulation.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"
#include "testing/ScriptedDriver.h"

namespace peerlink {

/// A client inside the daemon that writes down what it is told.
struct ToldClient : hopkit::WiFiAwareSubscriberMsgportDelegate, hopkit::WiFiAwarePublisherMsgportDelegate {
  using Reason = hopkit::WiFiAwareTerminationReason;
  using Address = hopkit::WiFiMACAddress;

  /// Returns what the client has been told since the last call.
  std::vector<std::string> news() { return std::exchange(told, {}); }

  void subscribeStarted(std::uint8_t id) override { told.push_back(fmt::format("started {}", id)); }
  void subscribeTerminated(Reason reason) override { told.push_back(textOf(reason)); }
  void subscribeReceivedDiscoveryResult(const hopkit::WiFiAwareDiscoveryResult& result) override {
    const auto name = result.serviceSpecificInfo ? result.serviceSpecificInfo->instanceName : std::nullopt;
    told.push_back(fmt::format("found {} {}", result.publishID, name));
  }
  void subscribeLostDiscoveryResult(std::uint8_t id, const Address&) override {
    told.push_back(fmt::format("lost {}", id));
  }
  void subscribeReceivedMessage(const ByteString& message, std::uint8_t, const Address&) override {
    told.emplace_back(asText(message));
  }
  void publishStarted(std::uint8_t id) override { subscribeStarted(id); }
  void publishTerminated(Reason reason) override { subscribeTerminated(reason); }
  void publishReceivedMessage(const ByteString& message, std::uint8_t, const Address&) override {
    told.emplace_back(asText(message));
  }

  std::vector<std::string> told;
};

/// The NAN interface and its engine on a `ScriptedDriver`, in a simulation of their own. Its methods go to the NAN
/// queue and wait.
class ScriptedNAN {
 public:
  template <class Instance>
  struct Service {
    std::shared_ptr<ToldClient> client = std::make_shared<ToldClient>();
    std::shared_ptr<Instance> instance;
  };

  static auto onQueue(auto work) { return nanMain().runAndWait(work); }

  static WiFiAddress peerAddress(std::uint16_t number) {
    return {{0x06, 0, 0, 0, static_cast<std::uint8_t>(number >> 8), static_cast<std::uint8_t>(number)}};
  }

  /// What a peer's publish of "chat" answers to our first service.
  static NANAttribute::List announcement(std::uint8_t publishID, std::uint8_t updateIndicator = 0,
                                         const NANGenericServiceProtocol& info = {},
                                         NANServiceDescriptorExtensionControl control = {}) {
    return {NANAttribute::ServiceDescriptor{.serviceID = NANServiceName::validate("chat")->serviceID(),
                                            .instanceID = publishID,
                                            .requestorInstanceID = 1},
            NANAttribute::ServiceDescriptorExtension{.instanceID = publishID,
                                                     .control = control,
                                                     .serviceUpdateIndicator = updateIndicator,
                                                     .serviceInfo = wrap(info)}};
  }

  static NANFollowUpReceivedEvent followUp(std::uint8_t localID, NANPeerServiceIdentifier sender,
                                           const NANGenericServiceProtocol& message) {
    NANAttribute::ServiceDescriptor descriptor{.instanceID = sender.instanceID, .serviceInfo = wrap(message)};
    descriptor.serviceControl.rawValue = rawValue(NANAttribute::ServiceDescriptor::ControlType::followUp);
    return {localID, sender.instanceID, sender.peerAddress, {}, {descriptor}};
  }

  /// The interface is made on first use, so that a test can set the driver up before.
  NANInterface& nan() {
    if (!nan_) {
      components->infraInterface = InfrastructureWiFiInterface::make(infraDriver, components->preferences);
      nan_ = onQueue([&] { return NANInterface::make(driver, components); });
    }
    return *nan_;
  }

  NANDiscoveryEngine& engine() { return nan().discoveryEngine(); }
  NANCensus census() {
    return onQueue([&nan = nan()] { return nan.census(); });
  }
  void report(const DriverEvent& event) {
    onQueue([&, &nan = nan()] { nan.handle(event); });
  }

  Service<NANSubscribe::Instance> subscribe(const hopkit::WiFiAwareSubscribeConfiguration& request = {"chat"}) {
    Service<NANSubscribe::Instance> service;
    service.instance = onQueue([&, &engine = engine()] { return engine.createSubscribe(service.client, request); });
    return service;
  }

  Service<NANPublish::Instance> publish(const hopkit::WiFiAwarePublishConfiguration& request = {"chat"}) {
    Service<NANPublish::Instance> service;
    service.instance = onQueue([&, &engine = engine()] { return engine.createPublish(service.client, request); });
    return service;
  }

  /// Stops the service and lets the driver confirm that.
  void cancel(const Service<NANSubscribe::Instance>& service) {
    onQueue([&] { service.instance->cancel(); });
    report(NANSubscribeTerminatedEvent{service.instance->instanceID(), ToldClient::Reason::userRequested});
  }

  /// Returns the code with which `call(reply)` is answered.
  static PeerlinkError answerTo(auto call) {
    std::optional<PeerlinkError> code;
    onQueue([&] {
      call([&](platform::msgport::Answer<PeerlinkError> answer) { code = std::get<PeerlinkError>(answer); });
    });
    return code.value();
  }

  platform::Simulation simulation;
  const std::shared_ptr<ScriptedDriver> driver = std::make_shared<ScriptedDriver>();
  const std::shared_ptr<ScriptedDriver> infraDriver = std::make_shared<ScriptedDriver>();
  const std::shared_ptr<Components> components = makeComponents();

 private:
  /// A test may set every preference, also those that weaken security.
  static std::shared_ptr<Components> makeComponents() {
    platform::writeConfigurationFile(platform::configurationDirectory() / "system.json",
                                     {{"AllowsSecuritySensitivePreferences", true}});
    return std::make_shared<Components>(Preferences{std::make_shared<InMemoryPreferenceStorage>()});
  }

  static NANServiceInfo wrap(const NANGenericServiceProtocol& info) {
    return NANServiceInfo::fromGenericServiceProtocol(info, NANGenericServiceProtocol::AttributeFilter::all);
  }

  std::shared_ptr<NANInterface> nan_;
};

}  // namespace peerlink
