#include "standins/radio/NAN/NANDiscovery.h"

#include "platform/crypto/Digest.h"
#include "platform/queue/Random.h"
#include "standins/radio/Base/Channels.h"
#include "standins/radio/Base/Writer.h"
#include "standins/radio/NAN/NANFrames.h"

namespace standins::radio {

using namespace drvbus;

namespace {

constexpr std::uint64_t ticksBetweenTurns = 4;
// The first frames of a new service may be lost, so the service is sent at every tick for a moment. A solicited publish
// also keeps probing: a subscriber that already knows this radio excludes it by its service response filter (SRF), and
// would never ask.
constexpr std::uint64_t ticksOfHaste = 2;
constexpr std::uint64_t ticksOfProbing = 20;
constexpr std::size_t mostHeardEditions = 256;
constexpr std::size_t mostMessagesInFrame = 16;  // That many of the largest messages fit into a datagram.

std::optional<MatchingFilter> filterOf(const nan_matching_filter_list& list, std::size_t count) {
  if (count > list.size()) return std::nullopt;
  MatchingFilter filter;
  for (const auto& element : std::span{list}.first(count)) {
    if (element.length > element.filter.size()) return std::nullopt;
    filter.push_back(copyOf(std::span{element.filter}.first(element.length)));
  }
  return filter;
}

/// Compares two matching filters entry by entry. An empty entry matches anything, and the publisher may have more
/// entries than the subscriber.
bool matches(const MatchingFilter& subscriber, const MatchingFilter& publisher) {
  for (std::size_t i = 0; i < subscriber.size(); ++i) {
    if (subscriber[i].empty()) continue;
    if (i >= publisher.size() || (!publisher[i].empty() && publisher[i] != subscriber[i])) return false;
  }
  return true;
}

/// The SRF is a Bloom filter over addresses, with one of four sets of hash functions.
bool invites(const ResponseFilter& filter, const MACAddress& address) {
  constexpr unsigned functionsInSet = 4;
  if (filter.bits.empty()) return true;
  for (unsigned i = 0; i < functionsInSet; ++i) {
    const auto hash = ~crypto::crc32(Writer{}.u8(functionsInSet * filter.index + i).bytes(address).view()) & 0xFFFF;
    if (!isBitSetInBytes(filter.bits, hash % (8 * filter.bits.size()))) return filter.excludes;
  }
  return !filter.excludes;
}

/// The SRF does not count: a subscriber changes it with each result, and peers need not hear that at once.
bool saysTheSame(const ServiceMessage& first, const ServiceMessage& second) {
  const auto content = [](const ServiceMessage& one) {
    return std::tie(one.serviceID, one.control, one.updateIndicator, one.matchingFilter, one.info);
  };
  return content(first) == content(second);
}

morvane80211_nan_follow_up_tx_complete_event_data::Status statusOf(Link::Outcome outcome) {
  using enum morvane80211_nan_follow_up_tx_complete_event_data::Status;
  return outcome == Link::Outcome::accepted ? success : outcome == Link::Outcome::refused ? dropped : retriesExceeded;
}

}  // namespace

NANDiscovery::NANDiscovery(Chip& chip, Link& link) : chip_{chip}, link_{link} {
  auto& requests = chip.requests;
  requests.onSet<morvane80211_nan_publish_data>(Request::nanPublish, Role::nan,
                                                std::bind_front(&NANDiscovery::publish, this));
  requests.onSet<morvane80211_nan_subscribe_data>(Request::nanSubscribe, Role::nan,
                                                  std::bind_front(&NANDiscovery::subscribe, this));
  requests.onSet<morvane80211_nan_follow_up_transmit_data>(Request::nanFollowUp, Role::nan,
                                                           std::bind_front(&NANDiscovery::sendFollowUp, this));

  // A service that a reset has taken away is reported as ended too, because the host waits for that event.
  using Reason = morvane80211_nan_termination_reason;
  requests.onSet<morvane80211_nan_cancel_publish_data>(Request::nanCancelPublish, Role::nan, [this](auto record) {
    publishes_.erase(record.publish_id);
    chip_.post(Role::nan, Event::nanPublishTerminated,
               bytesOf(morvane80211_nan_publish_terminated_event_data{record.publish_id, Reason::userRequest}));
    return 0;
  });
  requests.onSet<morvane80211_nan_cancel_subscribe_data>(Request::nanCancelSubscribe, Role::nan, [this](auto record) {
    subscribes_.erase(record.subscribe_id);
    chip_.post(Role::nan, Event::nanSubscribeTerminated,
               bytesOf(morvane80211_nan_subscribe_terminated_event_data{record.subscribe_id, Reason::userRequest}));
    return 0;
  });

  link.on<ServiceMessages>(std::bind_front(&NANDiscovery::receiveMessages, this));
  link.on<ServiceProbe>(std::bind_front(&NANDiscovery::receiveProbe, this));
  link.on<FollowUp>(std::bind_front(&NANDiscovery::receiveFollowUp, this));
}

template <class Record>
std::optional<NANDiscovery::Instance> NANDiscovery::instanceOf(const Record& record, std::uint8_t instanceID) {
  auto transmitFilter = filterOf(record.matching_filter_tx, record.matching_filter_tx_count);
  auto receiveFilter = filterOf(record.matching_filter_rx, record.matching_filter_rx_count);
  auto info = infoOf(record.service_specific_info);
  if (!transmitFilter || !receiveFilter || !info || instanceID == 0) return std::nullopt;
  return Instance{{.serviceID = record.service_hash,
                   .instanceID = instanceID,
                   .control = record.control,
                   .matchingFilter = std::move(*transmitFilter),
                   .info = std::move(*info)},
                  std::move(*receiveFilter)};
}

std::int32_t NANDiscovery::publish(const morvane80211_nan_publish_data& record) {
  using Type = morvane80211_nan_publish_data::Type;
  auto instance = instanceOf(record, record.publish_id);
  auto datapathInfo = infoOf(record.data_service_specific_info);
  if (!instance || !datapathInfo) return errors::invalidArgument;

  instance->message.isPublish = true;
  instance->message.updateIndicator = record.service_update_indicator;
  instance->speaks = record.publish_type != Type::solicited;
  instance->answers = record.publish_type != Type::unsolicited;
  instance->echoesFilter = record.matching_filter_flag == 0;
  instance->datapathTerms = {std::move(*datapathInfo), qosOf(record.qos)};
  return start(publishes_, chip_.configuration.mostPublishes, std::move(*instance));
}

std::int32_t NANDiscovery::subscribe(const morvane80211_nan_subscribe_data& record) {
  using Record = morvane80211_nan_subscribe_data;
  auto instance = instanceOf(record, record.subscribe_id);
  if (!instance || record.bloom_filter_length > record.bloom_filter.size()) return errors::invalidArgument;

  instance->speaks = record.subscribe_type == Record::Type::active;
  if ((record.flags & Record::hasBloomFilter) != 0) {
    instance->message.responseFilter = {copyOf(std::span{record.bloom_filter}.first(record.bloom_filter_length)),
                                        record.bloom_idx, (record.flags & Record::bloomFilterExcludes) != 0};
  }
  return start(subscribes_, chip_.configuration.mostSubscribes, std::move(*instance));
}

std::int32_t NANDiscovery::start(Instances& instances, std::size_t capacity, Instance instance) {
  if (!link_.isOpen()) return errors::networkDown;
  const auto running = instances.find(instance.message.instanceID);
  if (running == instances.end() && instances.size() >= capacity) return errors::noSpace;

  const bool isNews = running == instances.end() || !saysTheSame(running->second.message, instance.message);
  if (isNews) {
    instance.message.edition = randomInFullRange<std::uint32_t>();
  } else {
    instance.message.edition = running->second.message.edition;
    instance.age = running->second.age;
    instance.heardEditions = std::move(running->second.heardEditions);
  }
  const bool listens = instance.answers || !instance.message.isPublish;
  if (isNews && listens) {
    link_.announce(ServiceProbe{{{instance.message.serviceID, instance.message.edition}}, instance.message.isPublish});
  }
  // The message must follow the probe, or peers would take its edition for one that they have heard.
  if (isNews && instance.speaks) say({instance.message});
  const auto instanceID = instance.message.instanceID;
  instances[instanceID] = std::move(instance);
  return 0;
}

void NANDiscovery::forgetServices() {
  publishes_.clear();
  subscribes_.clear();
}

std::vector<ServiceID> NANDiscovery::publishedServices() const {
  std::set<ServiceID> services;
  for (const auto& [id, instance] : publishes_) services.insert(instance.message.serviceID);
  return {services.begin(), services.end()};
}

NANDiscovery::DatapathTerms NANDiscovery::datapathTerms(std::uint8_t publishID) const {
  const auto found = publishes_.find(publishID);
  return found != publishes_.end() ? found->second.datapathTerms : DatapathTerms{};
}

void NANDiscovery::tick() {
  const bool isTurn = ++ticks_ % ticksBetweenTurns == 0;
  std::vector<ServiceMessage> messages;
  ServiceProbe probe{.isFromPublish = true};
  for (auto* instances : {&publishes_, &subscribes_}) {
    for (auto& [id, instance] : *instances) {
      if (++instance.age > ticksOfHaste && !isTurn) continue;
      if (instance.speaks) {
        messages.push_back(instance.message);
      } else if (instance.answers && instance.age <= ticksOfProbing) {
        probe.services.push_back({instance.message.serviceID, instance.message.edition});
      }
    }
  }
  say(std::move(messages));
  if (!probe.services.empty()) link_.announce(std::move(probe));
}

void NANDiscovery::say(std::vector<ServiceMessage> messages, const MACAddress& destination) {
  ServiceMessages frame;
  for (auto& message : messages) {
    frame.messages.push_back(std::move(message));
    if (frame.messages.size() == mostMessagesInFrame) link_.announce(std::exchange(frame, {}), destination);
  }
  if (!frame.messages.empty()) link_.announce(std::move(frame), destination);
}

void NANDiscovery::receiveMessages(const Frame& frame, const ServiceMessages& received) {
  if (received.messages.size() > mostMessagesInFrame) return;
  std::vector<ServiceMessage> answers;
  for (const auto& message : received.messages) {
    if (message.isPublish) {
      receivePublish(frame, message);
    } else {
      receiveSubscribe(frame, message, answers);
    }
  }
  say(std::move(answers), frame.source);
}

void NANDiscovery::receivePublish(const Frame& frame, const ServiceMessage& publish) {
  for (auto& [id, subscribe] : subscribes_) {
    if (subscribe.message.serviceID != publish.serviceID) continue;
    if (publish.requestorID != 0 && publish.requestorID != id) continue;
    if (!matches(subscribe.receiveFilter, publish.matchingFilter)) continue;
    if (subscribe.heardEditions.size() >= mostHeardEditions) subscribe.heardEditions.clear();
    subscribe.heardEditions.insert(publish.edition);

    const morvane80211_nan_discovery_result_received_event_data header{
        id, publish.instanceID, frame.source, frame.rssi, {}, channelRecord(socialChannel2_4GHz)};
    chip_.post(Role::nan, Event::nanDiscoveryResult, withTail(header, serviceAttributes(publish)));
  }
}

void NANDiscovery::receiveSubscribe(const Frame& frame, const ServiceMessage& subscribe,
                                    std::vector<ServiceMessage>& answers) {
  for (const auto& [id, publish] : publishes_) {
    if (!publish.answers || publish.message.serviceID != subscribe.serviceID) continue;
    if (!matches(subscribe.matchingFilter, publish.receiveFilter)) continue;
    if (!invites(subscribe.responseFilter, link_.address())) continue;

    auto& answer = answers.emplace_back(publish.message);
    answer.requestorID = subscribe.instanceID;
    if (publish.echoesFilter && !subscribe.matchingFilter.empty()) answer.matchingFilter = subscribe.matchingFilter;
    const morvane80211_nan_publish_replied_private_event_data header{
        id, frame.source, subscribe.instanceID, frame.rssi, {}, channelRecord(socialChannel2_4GHz)};
    chip_.post(Role::nan, Event::nanPublishReplied, withTail(header, serviceAttributes(subscribe)));
  }
}

void NANDiscovery::receiveProbe(const Frame& frame, const ServiceProbe& probe) {
  std::vector<ServiceMessage> messages;
  for (const auto& [id, instance] : probe.isFromPublish ? subscribes_ : publishes_) {
    const auto isNews = [&asked = instance](const ServiceProbe::Service& service) {
      return service.serviceID == asked.message.serviceID && !asked.heardEditions.contains(service.edition);
    };
    if (!instance.speaks || std::ranges::none_of(probe.services, isNews)) continue;
    auto& filter = messages.emplace_back(instance.message).responseFilter;
    if (filter.excludes) filter = {};  // The SRF lists peers with nothing new to say, but this peer has a new publish.
  }
  say(std::move(messages), frame.source);
}

const NANDiscovery::Instance* NANDiscovery::find(std::uint8_t instanceID) const {
  for (const auto* instances : {&publishes_, &subscribes_}) {
    if (const auto found = instances->find(instanceID); found != instances->end()) return &found->second;
  }
  return nullptr;
}

std::int32_t NANDiscovery::sendFollowUp(const morvane80211_nan_follow_up_transmit_data& record) {
  const auto* sender = find(record.local_service_id);
  auto info = infoOf(record.service_specific_info);
  if (!info || isGroupAddress(record.destination_address)) return errors::invalidArgument;
  if (sender == nullptr) return errors::noSuchEntry;
  if (link_.isCongested()) return errors::noBufferSpace;

  morvane80211_nan_follow_up_tx_complete_event_data report{.local_service_id = record.local_service_id,
                                                           .peer_service_id = record.requestor_instance_id,
                                                           .follow_up_token = record.follow_up_token,
                                                           .peer_nan_address = record.destination_address};
  link_.send(
      record.destination_address,
      FollowUp{sender->message.serviceID, record.local_service_id, record.requestor_instance_id, std::move(*info)},
      [this, report](Link::Outcome outcome) mutable {
        report.status = statusOf(outcome);
        chip_.post(Role::nan, Event::nanFollowUpTransferComplete, bytesOf(report));
      });
  return 0;
}

bool NANDiscovery::receiveFollowUp(const Frame& frame, const FollowUp& followUp) {
  if (find(followUp.receiverID) == nullptr) return false;
  const morvane80211_nan_follow_up_received_event_data header{
      followUp.receiverID, followUp.senderID, frame.source, frame.rssi, {}, channelRecord(socialChannel2_4GHz)};
  chip_.post(Role::nan, Event::nanFollowUpReceived, withTail(header, followUpAttributes(followUp)));
  return true;
}

}  // namespace standins::radio
