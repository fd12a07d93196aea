#include "frameworks/hopkit/PeerlinkFennelStateMonitor.h"

#include "frameworks/hopkit/ClientSession.h"
#include "frameworks/hopkit/FennelMsgportDelegates.h"

namespace hopkit {
namespace {

using Configuration = PeerlinkFennelStateMonitorConfiguration;
using MonitorDelegate = PeerlinkFennelStateMonitorMsgportDelegate;

class MonitorSession final : public ClientSession, public MonitorDelegate {
 public:
  explicit MonitorSession(const PeerlinkFennelStateMonitor::Handlers& handlers)
      : ClientSession{handlers.ended}, handlers_{handlers} {}

  void updatedFennelState(const PeerlinkFennelState& state) override { tell(handlers_.updatedState, state); }
  void updatedStatistics() override { tell(handlers_.updatedStatistics); }
  void updatedRealtimeMode(bool isOn) override { tell(handlers_.updatedRealtimeMode, isOn); }
  void threadCoexistenceEvent(const platform::Dictionary& event) override {
    tell(handlers_.threadCoexistenceEvent, event);
  }
  void softAPChannelChangedEvent(bool isEnabled, std::uint16_t channelNumber) override {
    tell(handlers_.softAPChannelChanged, isEnabled, channelNumber);
  }
  void channelSequenceChangedEvent(const std::vector<WiFiChannel>& sequence) override {
    tell(handlers_.channelSequenceChanged, sequence);
  }
  void availabilityUpdated(const FennelTrafficRegistrationService& service,
                           const std::optional<platform::ErrorObject>& conflict) override {
    tell(handlers_.availabilityUpdated, service, conflict);
  }

 private:
  const PeerlinkFennelStateMonitor::Handlers handlers_;
};

std::uint64_t optionsFor(const PeerlinkFennelStateMonitor::Handlers& handlers) {
  const auto wanted = [](const auto& handler, std::uint64_t option) { return handler ? option : 0; };
  return wanted(handlers.updatedState, Configuration::state) |
         wanted(handlers.updatedStatistics, Configuration::statistics) |
         wanted(handlers.updatedRealtimeMode, Configuration::realtimeMode) |
         wanted(handlers.threadCoexistenceEvent, Configuration::threadCoexistence) |
         wanted(handlers.softAPChannelChanged, Configuration::softAPChannel) |
         wanted(handlers.channelSequenceChanged, Configuration::channelSequence);
}

}  // namespace

PeerlinkFennelStateMonitor::PeerlinkFennelStateMonitor(const platform::SerialQueue& queue, const Handlers& handlers,
                                                       std::vector<FennelTrafficRegistrationService> services)
    : session_{ClientSession::start<&PeerlinkMsgportProtocol::startMonitoringFennelState, MonitorDelegate>(
          std::make_shared<MonitorSession>(handlers), PeerlinkEndpointType::fennel, queue,
          Configuration{optionsFor(handlers), std::move(services)})} {}

}  // namespace hopkit
