#include "standins/radio/Chip/Link.h"

#include "platform/queue/Random.h"

namespace standins::radio {
namespace {

constexpr int mostAttempts = 12;
constexpr auto retryInterval = 40ms;
constexpr std::size_t mostPendingFrames = 256;
constexpr std::size_t mostPeers = 256;

}  // namespace

void Link::open() {
  chip_.raiseAntenna();
  // Peers may still remember the sequence numbers that this address used before.
  lastSequence_ = randomInFullRange<std::uint32_t>();
  isOpen_ = true;
}

void Link::clear() {
  close();
  outboxes_.clear();
  peers_.clear();
  traffic_ = {};
}

void Link::announce(Frame::Body body, const MACAddress& destination) {
  ++traffic_.sentFrames;
  chip_.transmit({.link = role_, .source = address(), .destination = destination, .body = std::move(body)});
}

bool Link::isCongested() const {
  std::size_t pending = 0;
  for (const auto& [destination, outbox] : outboxes_) pending += outbox.frames.size();
  return pending >= mostPendingFrames;
}

void Link::send(const MACAddress& destination, Frame::Body body, Completion completion) {
  if (++lastSequence_ == 0) ++lastSequence_;
  auto& frames = outboxes_[destination].frames;
  frames.push_back({{role_, address(), destination, 0, lastSequence_, std::move(body)}, std::move(completion)});
  if (frames.size() == 1) attempt(destination);
}

void Link::attempt(MACAddress destination) {
  auto& outbox = outboxes_.at(destination);
  auto& pending = outbox.frames.front();
  if (pending.attempts == mostAttempts) return finish(destination, Outcome::unanswered);
  if (pending.attempts++ > 0) count(destination, &Traffic::retries);
  chip_.transmit(pending.frame);
  outbox.retry = chip_.after(retryInterval, [this, destination] { attempt(destination); });
}

void Link::finish(MACAddress destination, Outcome outcome) {
  count(destination, outcome == Outcome::unanswered ? &Traffic::failedFrames : &Traffic::sentFrames);
  auto& frames = outboxes_.at(destination).frames;
  const auto completion = std::move(frames.front().completion);
  frames.pop_front();
  if (frames.empty()) {
    outboxes_.erase(destination);
  } else {
    attempt(destination);
  }
  if (completion) completion(outcome);
}

void Link::hear(const Frame& frame) {
  if (frame.link != role_) return;
  if (const auto* acknowledgement = std::get_if<Acknowledgement>(&frame.body)) {
    return hearAcknowledgement(frame, *acknowledgement);
  }
  if (!isOpen_) return;
  const auto own = address();
  const bool isForAll = isGroupAddress(frame.destination);
  if (frame.source == own || (!isForAll && frame.destination != own)) return;
  if (isForAll || frame.sequence == 0) {
    passUp(frame);
    return;
  }

  if (std::exchange(peer(frame.source).lastSequence, frame.sequence) != frame.sequence) {
    const bool isAccepted = passUp(frame);
    peer(frame.source).wasAccepted = isAccepted;
  }
  chip_.transmit({role_, own, frame.source, 0, 0, Acknowledgement{frame.sequence, peer(frame.source).wasAccepted}});
}

void Link::hearAcknowledgement(const Frame& frame, const Acknowledgement& acknowledgement) {
  const auto found = outboxes_.find(frame.source);
  if (found == outboxes_.end()) return;
  const auto& sent = found->second.frames.front().frame;
  if (sent.source != frame.destination || sent.sequence != acknowledgement.sequence) return;
  finish(frame.source, acknowledgement.isAccepted ? Outcome::accepted : Outcome::refused);
}

bool Link::passUp(const Frame& frame) {
  count(frame.source, &Traffic::receivedFrames);
  traffic_.lastRSSI = peer(frame.source).traffic.lastRSSI = frame.rssi;
  const auto& receive = receivers_[frame.body.index()];
  return receive && receive(frame);
}

Link::Peer& Link::peer(const MACAddress& address) {
  if (peers_.size() >= mostPeers && !peers_.contains(address)) {
    peers_.erase(std::ranges::min_element(peers_, {}, [](const auto& entry) { return entry.second.lastUsed; }));
  }
  auto& known = peers_[address];
  known.lastUsed = now();
  return known;
}

void Link::count(const MACAddress& address, std::uint64_t Traffic::* counter) {
  ++(traffic_.*counter);
  ++(peer(address).traffic.*counter);
}

Traffic Link::trafficWith(const MACAddress& peer) const {
  const auto found = peers_.find(peer);
  return found != peers_.end() ? found->second.traffic : Traffic{};
}

}  // namespace standins::radio
