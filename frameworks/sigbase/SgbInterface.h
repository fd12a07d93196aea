#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <set>

#include "platform/net/EventSocket.h"

/// The client framework of the infrastructure link. It asks the machine's radio directly to scan, join and leave, so
/// that the daemons need no `radiantd`, which learns of the outcome from the radio. Statuses are 0 or one of
/// `platform::errors`.
namespace sigbase {

enum class SgbEventType : std::uint32_t { powerChanged = 1, ssidChanged = 2, bssidChanged = 3 };

enum class SgbDisassociationReason { unspecified = 1, infrastructureRelay = 7, lowLatency = 8 };

/// Something that a client is doing, which the link's manager must take into account until it ends.
struct SgbActivity {
  enum class Type { infrastructureDisabled = 6, vidcastOverInfrastructure = 8, linkRecoveryDisabled = 12 };

  Type type{};
  std::string reason;
};

struct SgbScanResult {
  std::string ssid;
  platform::MACAddress bssid{};
};

struct SgbNetworkProfile {
  bool isCaptive = false;  ///< The network shows a login page before it passes traffic on.
};

/// Keeps what the clients of this process have asked for, which a test can read. Of the activities, only
/// `infrastructureDisabled` has an effect outside the process.
class SgbManager {
 public:
  static SgbManager& current();

  std::set<SgbActivity::Type> activities() const;
  std::optional<SgbDisassociationReason> lastDisassociationReason() const;
  /// A manager that cannot be reached refuses every call that has a status.
  void setReachable(bool isReachable) { isReachable_ = isReachable; }

 private:
  friend class SgbInterface;

  std::int32_t status() const;

  std::atomic<bool> isReachable_ = true;
  mutable std::mutex mutex_;
  std::set<SgbActivity::Type> activities_;
  std::optional<SgbDisassociationReason> lastDisassociationReason_;
};

/// One client's view of the infrastructure interface. Any thread may call. Destroying it ends its events.
class SgbInterface {
 public:
  /// This form is for a client that wants no events.
  SgbInterface() = default;
  /// `handler` gets the events of the monitored types, on `queue`.
  SgbInterface(platform::SerialQueue queue, std::function<void(SgbEventType)> handler);

  std::int32_t startMonitoring(SgbEventType type);

  // These tell the machine's state at the time of the call. Without a network they return none or nothing.
  std::optional<std::string> networkName() const;
  std::optional<SgbNetworkProfile> currentKnownNetworkProfile() const;
  std::vector<std::string> IPv4Addresses() const;
  /// The link-local address comes last.
  std::vector<std::string> IPv6Addresses() const;
  /// Names the interface's service in the configuration store. It is there as long as the interface is.
  std::optional<std::string> networkServiceID() const;
  // The primary service carries the default route. The machine has no other, so it is Wi-Fi once that has addresses.
  std::optional<std::string> globalIPv4NetworkServiceID() const;
  std::optional<std::string> globalIPv6NetworkServiceID() const;

  std::int32_t performScan(std::string_view ssid, std::vector<SgbScanResult>& results) const;
  std::int32_t associate(const SgbScanResult& network, const std::optional<std::string>& password) const;
  void disassociate(SgbDisassociationReason reason) const;

  /// A process has each activity at most once, and activities end with their process. A network that is left during
  /// `infrastructureDisabled` is joined again when the last such activity of the machine ends.
  std::int32_t beginActivity(const SgbActivity& activity) const;
  void endActivity(const SgbActivity& activity) const;

 private:
  using TypeMask = std::atomic<std::uint32_t>;

  void updateHold(const SgbActivity& changed) const;

  SgbManager& manager_ = SgbManager::current();
  const std::shared_ptr<TypeMask> monitored_ = std::make_shared<TypeMask>(0);
  std::optional<platform::net::EventSocket> events_;
};

}  // namespace sigbase
