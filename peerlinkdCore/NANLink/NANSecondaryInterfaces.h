#pragma once

#include <map>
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

  /// Gives null until the interface of that kind has been created.
  WiFiInterface* find(NDIKind kind) const;
  /// The discovery interface stands in for an interface that does not exist.
  WiFiInterface& ndi(NDIKind kind) const;
  /// Creates the interface of that kind unless it exists. Throws `WiFiError` when the driver refuses.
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

  void create(NDIKind kind);
  void updateCompanionInterfaceMACAddress();
  void updateDataInterfaceMACAddress();

  NANLink& link_;
  std::map<NDIKind, std::unique_ptr<WiFiInterface>> interfaces_;
  bool wantsDataLink_ = false;
};

}  // namespace peerlink
