#pragma once

#include <map>

#include "PeerFabric/DNSRecords/DNSRecords.h"
#include "peerlinkdCore/FennelLink/HoldRequests.h"

namespace peerlink {

class FennelWiFiDriver;

/// Counts the users of each question and record that the driver holds, so that one client's stop does not end another's
/// browse or advertise. The driver tells records apart by their bytes, and so does this class: two spellings of one
/// name are two records. The DNS-SD service never learns of a refusal, so a request that a busy driver refuses is
/// repeated. Any other refusal is thrown as a `WiFiError`.
class FennelDriverRecords {
 public:
  using Record = DNSRecords::DNSRecord;

  explicit FennelDriverRecords(FennelWiFiDriver& driver) : driver_{driver} {}

  /// These two count the user even if the driver refuses.
  void add(const Record& record);
  void remove(const Record& record);
  /// Adds all of the records or none.
  void addAll(std::span<const Record> records);
  /// Gives a record that has a user to the driver again.
  void resend(const Record& record) { send(record, HoldChange::restore); }

 private:
  using Bytes = std::pair<ByteString, std::optional<ByteString>>;
  struct Entry {
    Record record;
    std::size_t users = 0;
  };

  static Bytes bytesOf(const Record& record) { return {keyData(record), valueData(record)}; }
  void send(const Record& record, HoldChange change);
  void tellDriver(bool isAdding, const Record& record);
  void resendRivalOf(const Record& withdrawn);

  FennelWiFiDriver& driver_;
  std::map<Bytes, Entry> entries_;
  HoldRequests requests_;
};

}  // namespace peerlink
