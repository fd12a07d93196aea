#pragma once

#include "peerlinkdCore/SonarOffload/SonarOffloadDiscoveryEngine.h"

namespace peerlink {

/// Collects the PTR, TXT and SRV records of one local service, which come in any order, and keeps the service on the
/// air while all three are there. A new TXT record replaces the old one at once. A new PTR or SRV record waits until
/// the client stops the old one.
class SonarAdvertiser {
 public:
  explicit SonarAdvertiser(SonarOffloadDiscoveryEngine& engine) : engine_{engine} {}

  bool isRunning() const { return handle_ != nullptr; }
  bool isEmpty() const { return !isRunning() && !waiting_.service && !waiting_.txtInfo && !waiting_.srvInfo; }

  void add(const DNSRecords::PTR& service);
  void add(const DNSRecords::TXT& txtInfo);
  void add(const DNSRecords::SRV& srvInfo);

  /// Without a running advertise, this drops the other records too.
  void remove(const DNSRecords::PTR& service);
  /// These two ignore a record that has been replaced since.
  void remove(const DNSRecords::TXT& txtInfo) { remove(&Records::txtInfo, txtInfo); }
  void remove(const DNSRecords::SRV& srvInfo) { remove(&Records::srvInfo, srvInfo); }
  void removeAll();

 private:
  struct Records {
    std::optional<DNSRecords::PTR> service;
    std::optional<DNSRecords::TXT> txtInfo;
    std::optional<DNSRecords::SRV> srvInfo;
  };

  template <class Record>
  void remove(std::optional<Record> Records::* member, const Record& record) {
    if (running_.*member == record) {
      (running_.*member).reset();
      restartWithWaitingRecords();
    } else if (waiting_.*member == record) {
      (waiting_.*member).reset();
    }
  }

  void startIfComplete();
  void restartWithWaitingRecords();

  SonarOffloadDiscoveryEngine& engine_;
  Records waiting_;  // It is never complete.
  Records running_;  // It is complete while there is a handle, and empty otherwise.
  std::shared_ptr<SonarOffloadDiscoveryEngine::AdvertiseHandle> handle_;
};

}  // namespace peerlink
