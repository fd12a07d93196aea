#pragma once

#include <memory>

#include "PeerFabric/NANService/NANDatapathTypes.h"

namespace peerlink {

class NANLink;
class WiFiInterface;

/// Which interface serves a datapath as its NAN data interface (NDI).
enum class NDIKind {
  discovery,   ///< The discovery interface carries ordinary traffic itself.
  lowLatency,  ///< The companion interface has the discovery interface's address.
  sharing,     ///< The data interface has an address of its own, and carries shared internet.
};

constexpr NDIKind ndiKindFor(bool sharesInternet, NANDatapath::ServiceType serviceType) {
  if (sharesInternet) return NDIKind::sharing;
  return serviceType == NANDatapath::ServiceType::lowLatency ? NDIKind::lowLatency : NDIKind::discovery;
}

/// The two interfaces that some datapaths use beside the discovery interface, with their addresses and link states.
/// Each is created at first need and replaced when the driver re-creates it, so look it up at every use.
class NANSecondaryInterfaces {
 public:
  explicit NANSecondaryInterfaces(NANLink& link);
  ~NANSecondaryInterfaces();

  /// Each is null until it has been created.
  WiFiInterface* dataInterface() const { return dataInterface_.get(); }
  WiFiInterface* companionLowLatencyInterface() const { return companionLowLatencyInterface_.get(); }
  /// Each throws `WiFiError` when the driver refuses.
  WiFiInterface& createNANDataInterface();
  WiFiInterface& createCompanionLowLatencyInterface();

  /// The discovery interface stands in for an interface that does not exist.
  WiFiInterface& ndi(NDIKind kind) const;
  /// Creates the interface of that kind unless it exists.
  WiFiInterface& ensureNDI(NDIKind kind);

  /// The link of the data interface is up only while NAN is on and internet is shared over it.
  void setWantsDataLink(bool isWanted);

 private:
  friend class NANLink;

  void renewAddresses();
  /// The link calls this after the driver has changed the discovery interface's address by itself.
  void followAddressChange();
  void updateLinks();
  void reapplyLinks() const;
  void recreate();

  WiFiInterface& create(std::unique_ptr<WiFiInterface>& interface, NDIKind kind);
  void updateCompanionInterfaceMACAddress();
  void updateDataInterfaceMACAddress();

  NANLink& link_;
  std::unique_ptr<WiFiInterface> companionLowLatencyInterface_;
  std::unique_ptr<WiFiInterface> dataInterface_;
  bool wantsDataLink_ = false;
};

}  // namespace peerlink
