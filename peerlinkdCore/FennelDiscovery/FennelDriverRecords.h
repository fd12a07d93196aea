#pragma once

#include "PeerFabric/DNSRecords/DNSRecords.h"
#include "PeerFabric/WiFiInterface/DriverHeld.h"

namespace peerlink {

class FennelService;
class FennelWiFiDriver;

/// The questions and records that Fennel's services have given to the driver. One service's stop does not end another's
/// browse or advertise. The DNS-SD service never learns of a refusal, so a busy driver is no failure here, and neither
/// is a missing interface: they get the request later.
class FennelDriverRecords {
 public:
  using Record = DNSRecords::DNSRecord;

  explicit FennelDriverRecords(FennelWiFiDriver& driver);

  /// Adds or removes a record, and gives the error if the driver refuses for good. Even then, the service counts as a
  /// user of what it adds.
  std::optional<WiFiError> change(FennelService& service, const Record& record, bool isWanted);
  /// Gives all records to a driver that has lost them.
  void restore() { held_.restore(); }

 private:
  /// The driver tells records apart by their bytes: two spellings of one name are two records. The question and the PTR
  /// records of a service type share their key. Under any other key the driver has room for one value, so two clients
  /// that advertise the same instance share a slot.
  using Slot = std::pair<ByteString, std::optional<ByteString>>;

  static Slot slotOf(const Record& record);

  DriverHeld<Slot, FennelService*, Record> held_;
};

}  // namespace peerlink
