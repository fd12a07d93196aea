/*
 * Lets a test start, stop and resolve DNS records through a node's service discovery and compare
 * what comes back as plain texts. Each request encodes a record into key and value bytes. Events
 * arrive through a callback on the node's client queue, are decoded and collect as texts until
 * `takeEvents` empties the list. `added` and `removed` build the expected texts with the same
 * formatter, so the two sides differ only if the events do.
 */
#pragma once

#include "PeerFabric/DNSRecords/DNSRecords.h"
#include "frameworks/hopkit/PeerlinkDNSServiceDiscovery.h"
#include "testing/Node.h"

namespace peerlink {

/// The three records of one service instance.
struct SonarInstance {
  explicit SonarInstance(std::string name, std::string host = "attic", std::uint16_t port = 631)
      : ptr{std::move(name), {"_ipp"}}, srv{ptr, port, std::move(host)} {}

  DNSRecords::PTR ptr;
  // A TXT record holds strings that each follow their length, so the 3 counts the characters of
  // "a=1". `ptr` is declared first because both other records are built from it.
  DNSRecords::TXT txt{ptr, {3, 'a', '=', '1'}};
  DNSRecords::SRV srv;
};

/// Plays a machine's DNS-SD service, and writes down its events as texts. Destroying it ends all its work.
class SonarService {
 public:
  using Link = hopkit::PeerlinkDNSServiceDiscovery::Link;
  using EventType = hopkit::DNSServiceDiscoveryEventType;
  using Record = DNSRecords::DNSRecord;

  explicit SonarService(Node& node, Link link = Link::fennel)
      : discovery{link,
                  node.client.queue,
                  {.event =
                       [this](const auto& event) {
                         // An event without key and value carries no record to decode, so its text
                         // is the type alone.
                         const bool isEmpty = event.key.empty() && event.value == ByteString{};
                         events_.push_back(isEmpty ? textOf(event.type)
                                                   : eventText(event.type, DNSRecords::decode(event.key, event.value)));
                       },
                   .ended = [this](const auto&) { hasEnded_ = true; }}} {}
  // The callbacks hold `this`, so a moved object would leave them writing to the old one.
  SonarService(SonarService&&) = delete;

  static std::string eventText(EventType type, const Record& record) {
    return fmt::format("{} {}", type, std::visit([](const auto& held) { return textOf(held); }, record));
  }

  void start(const Record& record) const { discovery.start({keyData(record), valueData(record)}); }
  void stop(const Record& record) const { discovery.stop({keyData(record), valueData(record)}); }
  void resolve(const Record& record) const { discovery.start({keyData(record), valueData(record), true}); }
  // Carries the same flag as `resolve`, which tells this request apart from a plain `stop` of the
  // same record.
  void stopResolve(const Record& record) const { discovery.stop({keyData(record), valueData(record), true}); }
  void advertise(const SonarInstance& instance) const {
    // Makes three separate requests, in the order PTR, TXT, SRV.
    for (const auto& record : {Record{instance.ptr}, Record{instance.txt}, Record{instance.srv}}) start(record);
  }

  /// Gives the events since the last call.
  std::vector<std::string> takeEvents() { return std::exchange(events_, {}); }

  /// Tells whether the daemon has refused the service or gone.
  bool hasEnded() const { return hasEnded_; }

  const hopkit::PeerlinkDNSServiceDiscovery discovery;

 private:
  bool hasEnded_ = false;
  std::vector<std::string> events_;
};

inline std::string added(const DNSRecords::DNSRecord& record) {
  return SonarService::eventText(SonarService::EventType::add, record);
}
inline std::string removed(const DNSRecords::DNSRecord& record) {
  return SonarService::eventText(SonarService::EventType::remove, record);
}

}  // namespace peerlink
