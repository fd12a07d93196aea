#pragma once

#include <map>

#include "PeerFabric/DNSRecords/DNSRecords.h"
#include "peerlinkdCore/FennelLink/HoldRequests.h"

namespace peerlink {

class FennelWiFiDriver;

/// Counts the users of each question and record that the driver holds, so that one client's stop does not end another's
/// browse or advertise. The driver tells records apart by their bytes, and so does this class: two spellings of one
/// name are two records. A refusal is thrown as a `WiFiError`.
class FennelDriverRecords {
 public:
  using Record = DNSRecords::DNSRecord;

  explicit FennelDriverRecords(FennelWiFiDriver& driver) : driver_{driver} {}

  /// Adds all of the records or none.
  void addAll(std::span<const Record> records);
  /// Adds a record for which nobody would ask again, and repeats the request if the driver is busy. The user counts
  /// even if the driver refuses for good.
  void insistOn(const Record& record);
  /// A refused withdrawal is repeated, but thrown all the same.
  void remove(const Record& record);
  /// Gives a record that has a user to the driver again, and repeats the request if the driver is busy.
  void resend(const Record& record);

 private:
  using Bytes = std::pair<ByteString, std::optional<ByteString>>;
  struct Entry {
    Record record;
    std::size_t users = 0;
  };

  static Bytes bytesOf(const Record& record) { return {keyData(record), valueData(record)}; }
  bool addUser(const Record& record);
  void send(const Record& record, HoldChange change);
  void tellDriver(bool isAdding, const Record& record);
  void resendRivalOf(const Record& withdrawn);

  FennelWiFiDriver& driver_;
  std::map<Bytes, Entry> entries_;
  HoldRequests requests_;
};

}  // namespace peerlink
