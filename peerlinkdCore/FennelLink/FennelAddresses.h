#pragma once

#include <memory>

namespace peerlink {

class WiFiInterface;
struct WiFiAddress;

/// Keeps the MAC address and the IPv6 link-local address of the Fennel interface, and owns its companion: the
/// low-latency interface that real-time services use beside it, under the same addresses.
class FennelAddresses {
 public:
  explicit FennelAddresses(WiFiInterface& fennel);
  ~FennelAddresses();

  /// Gives null when the driver could not make one.
  WiFiInterface* companion() const { return companion_.get(); }
  /// Throws `WiFiError`.
  void createCompanionLowLatencyInterface();

  /// Both raise the link of the interface that they change.
  void updateFennelInterfaceMACAddress(const WiFiAddress& address);
  void updateCompanionInterfaceMACAddress();

  /// Raises both links, and writes again whatever the driver reports differently from what it was given.
  void forceIPV6();
  void handleMACAddressChanged();
  /// The driver has made the interface anew, without addresses or a companion. This raises the link.
  void restore();

 private:
  WiFiInterface& fennel_;
  std::unique_ptr<WiFiInterface> companion_;
};

}  // namespace peerlink
