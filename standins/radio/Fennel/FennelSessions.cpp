#include "standins/radio/Fennel/FennelSessions.h"

namespace standins::radio {
namespace {

constexpr std::size_t mostUnacknowledged = 512;

constexpr IndicatedService indicatedServices[] = {
    {.name = "Vidcast", .start = 0x0400'0000, .stop = 0x0800'0000, .isLowLatency = true},
    {.name = "Tandem", .start = 0x1000'0000, .stop = 0x2000'0000, .isLowLatency = true},
    {.name = "MPRemoteCamera", .start = 0x4000'0000, .stop = 0x8000'0000},
    {.name = "Deskspan", .start = 0x0100'0000, .stop = 0x0200'0000},
    {.name = "RealTimeMode", .start = 0x0000'4000, .stop = 0x0000'8000},
    {.name = "DeviceToDeviceMigration", .start = 0x0002'0000, .stop = 0x0004'0000, .isRealTime = false},
};

}  // namespace

const IndicatedService* IndicatedService::named(std::string_view name) {
  const auto* found = std::ranges::find(indicatedServices, name, &IndicatedService::name);
  return found != std::end(indicatedServices) ? found : nullptr;
}

void FennelSessions::tell(const MACAddress& peer, const IndicatedService& service, bool isStart) {
  unacknowledged_.remove_if([&](const Indication& one) { return one.peer == peer && one.service == &service; });
  if (unacknowledged_.size() == mostUnacknowledged) unacknowledged_.pop_front();
  unacknowledged_.push_back({.serial = ++lastSerial_, .peer = peer, .service = &service, .isStart = isStart});
  send(unacknowledged_.back());
}

void FennelSessions::repeatTo(const MACAddress& peer) {
  for (const auto& indication : unacknowledged_) {
    if (indication.peer == peer) send(indication);
  }
}

void FennelSessions::send(const Indication& indication) {
  const auto option = indication.isStart ? indication.service->start : indication.service->stop;
  send_(indication.peer, option, [this, serial = indication.serial](Link::Outcome outcome) {
    if (outcome != Link::Outcome::accepted) return;
    unacknowledged_.remove_if([&](const Indication& one) { return one.serial == serial; });
  });
}

void FennelSessions::hear(const MACAddress& peer, std::uint32_t option) {
  for (const auto& service : indicatedServices) {
    if (option == service.start) startedByPeers_.emplace(peer, service.name);
    if (option == service.stop) startedByPeers_.erase({peer, service.name});
  }
}

void FennelSessions::forgetStartedBy(const MACAddress& peer) {
  std::erase_if(startedByPeers_, [&](const auto& session) { return session.first == peer; });
}

}  // namespace standins::radio
