#pragma once

#include <functional>

#include "PeerFabric/Driver/RadioDriver.h"
#include "PeerFabric/NANService/InternetSharingPolicies.h"
#include "peerlinkdCore/Controller/Components.h"

namespace peerlink {

class InfrastructureWiFiInterface;

/// Owns the interfaces and what they share. It makes the interface of a link when somebody first asks for it, on the
/// queue of that link, which is the only one that may ask. `P2PMain` owns it for the life of the process.
class P2PController {
 public:
  /// Make the parts that a daemon may be built without. With an empty one, or one that gives null, the part is absent.
  struct Factories {
    template <class Policy>
    using PolicyFactory = std::function<std::shared_ptr<Policy>(InfrastructureWiFiInterface&, NANInterface&)>;

    /// The driver is null when the radio has refused the interface.
    std::function<std::shared_ptr<FennelControls>(std::shared_ptr<FennelWiFiDriver>, std::shared_ptr<Components>)>
        fennelInterface;
    PolicyFactory<InternetSharingAutomaticRequesterPolicy> requesterPolicy;
    PolicyFactory<InternetSharingAutomaticProviderPolicy> providerPolicy;
  };

  /// On the peer-to-peer queue.
  P2PController(std::shared_ptr<InfrastructureWiFiDriver> driver, Preferences preferences, Factories factories);
  P2PController(const P2PController&) = delete;

  Components& components() const { return *components_; }

  /// Null when the preferences forbid it or it could not be made. It is not tried again.
  NANInterface* nanInterface();
  /// The same, but tried again whenever the radio is switched on or off.
  FennelControls* fennelInterface();

  /// Null without a NAN interface.
  std::shared_ptr<InternetSharingAutomaticRequesterPolicy> lowLatencyInternetRequesterPolicy();
  std::shared_ptr<InternetSharingAutomaticProviderPolicy> lowLatencyInternetProviderPolicy();

 private:
  /// None until it is first read; then null when it is absent.
  template <class T>
  using Lazy = std::optional<std::shared_ptr<T>>;

  std::shared_ptr<RadioDriver> createDriver(WiFiInterfaceRole role) const;
  std::shared_ptr<NANInterface> makeNANInterface();
  std::shared_ptr<FennelControls> makeFennelInterface();
  template <class Policy>
  std::shared_ptr<Policy> policy(Lazy<Policy>& made, const Factories::PolicyFactory<Policy>& make);
  void relayPowerState(bool isOn);

  const Factories factories_;
  const std::shared_ptr<Components> components_;
  const std::shared_ptr<InfrastructureWiFiInterface> infraInterface_;
  Lazy<NANInterface> nanInterface_;
  Lazy<FennelControls> fennelInterface_;
  Lazy<InternetSharingAutomaticRequesterPolicy> requesterPolicy_;
  Lazy<InternetSharingAutomaticProviderPolicy> providerPolicy_;
};

}  // namespace peerlink
