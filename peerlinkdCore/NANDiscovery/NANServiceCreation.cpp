/*
 * Turns a client's request into a running publish or subscribe, or throws a WiFiError with the
 * reason for the refusal. The name, the number of running services, the length of the information
 * and the security are checked first, while nothing has been allocated. create() then takes an
 * instance ID, builds the service, ties it to the client's session, enters it in the table and
 * starts it. From the entry in the table onwards, a failure is undone through terminated().
 * Requests for a datapath are refused in every case.
 */
#include "PeerFabric/ClientBridging/WiFiAwareConversions.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANDiscovery/NANPublishInstance.h"
#include "peerlinkdCore/NANDiscovery/NANSubscribeInstance.h"

namespace peerlink {
namespace {

using SecurityList = std::vector<NANDatapath::SecurityConfiguration>;

constexpr auto logger = loggerFor(LogCategory::discoveryEngine);
/// Each costs milliseconds on the queue that all clients share.
constexpr std::size_t mostPassphrases = 16;

// Unwraps a checked value or throws, so that a refusal can occur in the middle of an expression or
// an initialiser.
template <class T>
T orRefuse(std::optional<T> value, PeerlinkError code) {
  if (!value) throw WiFiError{code};
  return *std::move(value);
}

// The name is checked before the count, so a malformed name gives invalidRequest even when no
// place is free. With a limit of 2, a request is admitted while one service runs and refused while
// two do.
NANServiceName admit(std::string_view kind, std::string_view text, std::size_t running, std::size_t limit) {
  nanMain().assertCurrent();
  auto name = orRefuse(NANServiceName::validate(text), PeerlinkError::invalidRequest);
  if (running >= limit) {
    logger.logError("Cannot create new {} {} because exceeded maximum active count {}", kind, name, running);
    throw WiFiError{PeerlinkError::insufficientResources};
  }
  logger.log("New client requesting a {} with service name {}", kind, name);
  return name;
}

// Looks at the attributes alone, as there is no instance yet. Later changes to a publish are
// checked in Instance::updateServiceSpecificInfo(), which also takes the interface and pairing
// into account.
NANGenericServiceProtocol admitInfo(NANGenericServiceProtocol info) {
  if (fitsIntoOneRequest(info)) return info;
  logger.logError("Cannot create new service because its service specific info is too long");
  throw WiFiError{PeerlinkError::invalidRequest};
}

std::optional<PairingAuthenticationType> authenticationFor(hopkit::WiFiAwareAuthenticationType asked,
                                                           const Preferences& preferences) {
  // The preference overrides whatever the client asked for.
  if (preferences.disableAuthentication.get()) return std::nullopt;
  return fromRaw<PairingAuthenticationType>(rawValue(asked));
}

NANCipherSuite sharedKeySuite(std::span<const NANCipherSuite> suites) {
  return orRefuse(preferredSharedKeySuite(suites), PeerlinkError::invalidSecurityParameters);
}

/// The keys of passphrases follow when the publish starts: they depend on an address that it does not have yet.
SecurityList securityFromClient(const hopkit::WiFiAwarePublishDatapathSecurityConfiguration& client,
                                std::span<const NANCipherSuite> suites) {
  const auto firstKey = client.pmkList.empty() ? std::nullopt : NANPMK::fromData(client.pmkList.front().bytes());
  const auto pmkID = client.pmkID ? NANPMK::ID::fromData(*client.pmkID) : std::nullopt;
  // A public key suite needs both a valid first key and a valid ID for it. If all three are there,
  // this single entry is the whole list, and further keys and passphrases are not used. If one is
  // missing, the shared key suites below apply.
  if (const auto suite = preferredPublicKeySuite(suites); suite && firstKey && pmkID)
    return {{*suite, *firstKey, pmkID}};

  // Sixteen passphrases pass and seventeen refuse the request. This comes before the loop, so no
  // passphrase is processed in vain.
  if (client.passphraseList.size() > mostPassphrases) throw WiFiError{PeerlinkError::invalidSecurityParameters};
  // Throws if the interface supports no suitable suite, even when the client's lists are empty.
  const auto suite = sharedKeySuite(suites);
  SecurityList list;
  for (const auto& bytes : client.pmkList) {
    if (const auto key = NANPMK::fromData(bytes.bytes())) list.push_back({suite, *key});
  }
  for (const auto& text : client.passphraseList) {
    // One unusable passphrase refuses the whole request. The entry made from a usable one has no
    // key until Instance::prepare() derives it.
    auto passphrase = orRefuse(NANPassphrase::make(asText(text.bytes())), PeerlinkError::invalidSecurityParameters);
    list.push_back({.cipherSuite = suite, .passphrase = std::move(passphrase)});
  }
  return list;
}

NANPublish::DatapathConfiguration datapathFromClient(const hopkit::WiFiAwarePublishDatapathConfiguration& client,
                                                     std::span<const NANCipherSuite> suites, bool mustBeSecure) {
  NANPublish::DatapathConfiguration datapath{.serviceType =
                                                 NANDatapath::serviceTypeFromClient(rawValue(client.serviceType))};
  if (client.serviceSpecificInfo) datapath.serviceSpecificInfo = attributesFromClient(*client.serviceSpecificInfo);
  auto& security = datapath.securityConfiguration;
  if (client.securityConfiguration) security = securityFromClient(*client.securityConfiguration, suites);
  // If security is required but the client configured none, the list still gets an entry, which
  // settles the cipher suite. Without a shared key suite the request is refused here.
  if (security.empty() && mustBeSecure) security.push_back({sharedKeySuite(suites), NANPMK::zero()});
  return datapath;
}

/// All but the instance ID and the addresses.
NANPublish::Settings settingsFromClient(const hopkit::WiFiAwarePublishConfiguration& request, NANServiceName name,
                                        const NANInterface& interface) {
  const auto& preferences = interface.components->preferences;
  NANPublish::Settings settings{.instanceID = unassignedInstanceID,
                                .serviceName = std::move(name),
                                .furtherServiceDiscoveryFunction = NANPublish::serviceDiscoveryMessageMode(request),
                                .enableFastDiscovery = request.fastDiscoveryConfiguration.has_value(),
                                .authenticationType = authenticationFor(request.authenticationType, preferences)};
  // Has to follow the initialiser above, because the authentication type found there decides,
  // along with the preference, whether the datapath must be secure.
  settings.datapathConfiguration =
      datapathFromClient(request.datapathConfiguration.value_or(hopkit::WiFiAwarePublishDatapathConfiguration{}),
                         interface.nanCapabilities.supportedCipherSuites,
                         settings.authenticationType || preferences.automaticallyUseEncryption.get());
  if (const auto& sharing = request.internetSharingConfiguration) {
    settings.internetSharingConfiguration = NANPublish::internetSharingFromClient(*sharing);
  }
  return settings;
}

// Internet sharing takes precedence: a publish that provides internet gets the data interface even
// if its service type is low latency. An interface that exists already is used again, and other
// publishes create none here.
void createDatapathInterface(const NANPublish::Settings& settings, NANInterface& interface) {
  if (providesInternet(settings.internetSharingConfiguration)) {
    if (interface.dataInterface() == nullptr) interface.createNANDataInterface();
  } else if (settings.datapathConfiguration.serviceType == NANDatapath::ServiceType::lowLatency) {
    if (interface.companionLowLatencyInterface() == nullptr) interface.createCompanionLowLatencyInterface();
  }
}

// Ties the service to the client's connection: the client calls it through the session, and the
// loss of the session stops it.
template <class Instance>
void takeOver(MsgportSession& session, const std::shared_ptr<Instance>& service) {
  session.setExportedObject<typename Instance::Protocol>(service);
  // The handler holds the service weakly, so that the session does not keep an ended service alive
  // through it.
  session.setInvalidationHandler(weakly(std::weak_ptr{service}, [](Instance& orphan) {
    logger.log("Terminating {} because it's client was invalidated", orphan);
    // Emptied before stop(), since the end of the service would otherwise be reported to a client
    // that is gone.
    orphan.msgportClientProxy = {};
    orphan.stop();
  }));
}

}  // namespace

// Common to publishes and subscribes. `configuration` comes complete but for the instance ID,
// which is filled in here.
template <class Instance>
std::shared_ptr<Instance> NANDiscoveryEngine::create(DiscoveryTable& table,
                                                     const ClientReference<typename Instance::Delegate>& client,
                                                     auto configuration) {
  using Delegate = typename Instance::Delegate;
  const auto instanceID = serviceInstanceIDPool_.allocate();
  if (!instanceID) {
    logger.logError("No more instance IDs were available for the new {}", Instance::kind);
    throw WiFiError{PeerlinkError::noInstanceIDsAvailable};
  }
  configuration.instanceID = *instanceID;
  std::shared_ptr<Instance> service;
  try {
    service = std::make_shared<Instance>(discoveryInterface_, std::move(configuration));
  } catch (const WiFiError&) {
    // The table does not know the service yet, so nobody else would give the ID back.
    serviceInstanceIDPool_.release(*instanceID);
    throw;
  }

  // A client is either a session or a ready proxy. Only a session gets the export and the
  // invalidation handler, so a service made for a proxy does not end with a connection.
  const auto* session = std::get_if<0>(&client);
  if (session != nullptr) takeOver(**session, service);
  table.insert(*instanceID, service,
               session != nullptr ? DiscoveryTable::Sessions{*session} : DiscoveryTable::Sessions{});
  tablesDidChange();  // drops it again if NAN cannot be switched on

  // Only a service that has started may speak to its client; the error is all that one hears of any other.
  service->msgportClientProxy =
      session != nullptr ? (*session)->template remoteObjectProxy<Delegate>() : Proxy{std::get<1>(client)};
  try {
    service->start();
  } catch (const WiFiError& error) {
    logger.logError("Attempt to create service {} failed because of {}", *service, error);
    // The service may have left the table by now, and its ID may even belong to another. The
    // comparison with `service` keeps it from being terminated twice and protects a successor.
    if (table.find(*instanceID) == service) terminated(*service);
    throw;
  }
  return service;
}

// The members are initialised in the order written, so the name and the count are checked before
// the information.
std::shared_ptr<NANSubscribe::Instance> NANDiscoveryEngine::createSubscribe(
    const ClientReference<hopkit::WiFiAwareSubscriberMsgportDelegate>& client,
    const hopkit::WiFiAwareSubscribeConfiguration& request) {
  using NANSubscribe::Instance;
  const auto limit = discoveryInterface_.nanCapabilities.maximumSubscriberCount;
  NANSubscribe::Configuration configuration{
      .instanceID = unassignedInstanceID,
      .serviceName = admit(Instance::kind, request.serviceName, subscribes_.size(), limit),
      .serviceSpecificInfo = admitInfo({.blob = request.serviceSpecificInfo}),
      .enableFastDiscovery = request.fastDiscoveryConfiguration.has_value(),
      .authenticationType = authenticationFor(request.authenticationType, discoveryInterface_.components->preferences)};
  return create<Instance>(subscribes_, client, std::move(configuration));
}

std::shared_ptr<NANPublish::Instance> NANDiscoveryEngine::createPublish(
    const ClientReference<hopkit::WiFiAwarePublisherMsgportDelegate>& client,
    const hopkit::WiFiAwarePublishConfiguration& request) {
  using NANPublish::Instance;
  const auto limit = discoveryInterface_.nanCapabilities.maximumPublisherCount;
  auto name = admit(Instance::kind, request.serviceName, publishes_.size(), limit);
  const auto given = request.serviceSpecificInfo.value_or(hopkit::WiFiAwarePublishServiceSpecificInfo{});
  auto info = admitInfo({.instanceName = given.instanceName, .textInfo = given.txtRecordData, .blob = given.blob});
  auto settings = settingsFromClient(request, std::move(name), discoveryInterface_);
  // Comes after the checks of the request, so that one refused for its name, information or
  // security creates no interface.
  createDatapathInterface(settings, discoveryInterface_);
  return create<Instance>(publishes_, client, NANPublish::Configuration{std::move(settings), std::move(info)});
}

// Never returns a datapath. A malformed service name gives invalidRequest, and any other request
// gives unavailable.
std::shared_ptr<NANDatapathInstance> NANDiscoveryEngine::createDatapath(
    const ClientReference<hopkit::WiFiAwareDatapathMsgportDelegate>&,
    const hopkit::WiFiAwareDatapathConfiguration& request) {
  const auto name =
      orRefuse(NANServiceName::validate(request.discoveryResult.serviceName), PeerlinkError::invalidRequest);
  logger.logError("Cannot create new datapath {} because datapaths are unavailable", name);
  throw WiFiError{PeerlinkError::unavailable};
}

}  // namespace peerlink
