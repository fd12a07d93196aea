#pragma once

#include "PeerFabric/DNSRecords/DNSRecords.h"
#include "PeerFabric/WiFiInterface/DriverHeld.h"
#include "peerlinkdCore/SonarOffload/SonarOffloadDiscoveryEngine.h"

namespace peerlink {

class FennelWiFiDriver;

/// The questions and records that Fennel's services have given to the driver. One service's stop does not end another's
/// browse or advertise. The DNS-SD service never learns of a refusal, so a busy driver is no failure here, and neither
/// is a missing interface: they get the request later. Any other refusal is thrown as a `WiFiError`.
class FennelDriverRecords {
 public:
  using Record = DNSRecords::DNSRecord;
  using Service = const SonarOffloadDiscoveryEngine::Handle*;

  /// `refused` is told whose record the driver has refused for good while no client waited for the answer.
  FennelDriverRecords(FennelWiFiDriver& driver, std::function<void(Service)> refused);

  /// The service counts as a user of the record even if the driver refuses.
  void add(Service service, const Record& record);
  void remove(Service service, const Record& record);
  /// Adds all of the records or none.
  void addAll(Service service, std::span<const Record> records);
  /// Gives all records to a driver that has lost them.
  void restore();

 private:
  /// The driver tells records apart by their bytes: two spellings of one name are two records. The question and the PTR
  /// records of a service type share their key. Under any other key the driver has room for one value, so two clients
  /// that advertise the same instance share a slot.
  using Slot = std::pair<ByteString, std::optional<ByteString>>;

  static Slot slotOf(const Record& record);

  DriverHeld<Slot, Service, Record> held_;
};

}  // namespace peerlink
