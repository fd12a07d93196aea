#pragma once

#include "standins/radio/Chip/Link.h"

namespace standins::radio {

/// Holds the radio's publishes and subscribes, and carries their follow-up messages. An unsolicited publish and an
/// active subscribe send a service discovery frame (SDF) when they begin or change, and then every few seconds. A
/// solicited publish only answers, and a passive subscribe only listens.
class NANDiscovery {
 public:
  /// What a publish brings to each of its datapaths.
  struct DatapathTerms {
    ByteString info;  ///< The service information for the initiator.
    QualityOfService qos;
  };

  NANDiscovery(Chip& chip, Link& link);

  void tick();
  /// Drops all services without posting an event.
  void forgetServices();

  std::vector<ServiceID> publishedServices() const;
  DatapathTerms datapathTerms(std::uint8_t publishID) const;

 private:
  struct Instance {
    ServiceMessage message;
    MatchingFilter receiveFilter;
    bool speaks = false;
    bool answers = false;       ///< It is true for a solicited publish.
    bool echoesFilter = false;  ///< Answers carry the subscribe's matching filter.
    DatapathTerms datapathTerms;
    std::uint64_t age = 0;                  ///< Ticks since the service began or changed.
    std::set<std::uint32_t> heardEditions;  ///< The publishes that a subscribe has found since then.
  };
  using Instances = std::map<std::uint8_t, Instance>;

  template <class Record>
  static std::optional<Instance> instanceOf(const Record& record, std::uint8_t instanceID);

  std::int32_t publish(const drvbus::morvane80211_nan_publish_data& record);
  std::int32_t subscribe(const drvbus::morvane80211_nan_subscribe_data& record);
  std::int32_t start(Instances& instances, std::size_t capacity, Instance instance);
  std::int32_t sendFollowUp(const drvbus::morvane80211_nan_follow_up_transmit_data& record);
  const Instance* find(std::uint8_t instanceID) const;

  void say(std::vector<ServiceMessage> messages, const MACAddress& destination = broadcastAddress);
  void receiveMessages(const Frame& frame, const ServiceMessages& received);
  void receivePublish(const Frame& frame, const ServiceMessage& publish);
  void receiveSubscribe(const Frame& frame, const ServiceMessage& subscribe, std::vector<ServiceMessage>& answers);
  void receiveProbe(const Frame& frame, const ServiceProbe& probe);
  bool receiveFollowUp(const Frame& frame, const FollowUp& followUp);

  Chip& chip_;
  Link& link_;
  Instances publishes_;
  Instances subscribes_;
  std::uint64_t ticks_ = 0;
};

}  // namespace standins::radio
