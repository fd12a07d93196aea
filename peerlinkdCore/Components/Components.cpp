#include "peerlinkdCore/Components/Components.h"

#include "PeerFabric/Errors/ErrorBridging.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "peerlinkdCore/Components/ActivityCoordinatorControls.h"
#include "peerlinkdCore/Components/RadioResourceControls.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"

namespace peerlink {
namespace {

class NoActivityCoordinator final : public ActivityCoordinatorControls {
 public:
  void handle(const std::shared_ptr<MsgportSession>& session, hopkit::PeerlinkMsgportResponderType type,
              Reply<PeerlinkError> reply) override {
    constexpr auto logger = loggerFor(LogCategory::spiTransactions);
    if (!fromRaw<hopkit::PeerlinkMsgportResponderType>(rawValue(type))) {
      logger.logError("Unhandled Msgport responder type: {}", rawValue(type));
      return reply(PeerlinkError::invalidRequest);
    }
    logger.logError("Failed to accept {} because there is no activity coordinator", *session);
    reply(PeerlinkError::unavailable);
  }

  std::vector<Registration> activeTrafficRegistrations() const override { return {}; }
  void deactivateAllActivities() override {}
  void updateTrafficRegistration(const Registration&, const std::shared_ptr<MsgportSession>&,
                                 Completion completion) override {
    completion(errorObject(WiFiError{PeerlinkError::unavailable}));
  }
  void clearTrafficRegistration(const Registration&, const std::shared_ptr<MsgportSession>&,
                                Completion completion) override {
    completion(errorObject(WiFiError{PeerlinkError::unavailable}));
  }
  void endActivity(const Registration&) override {}
  void showInfrastructureDisconnectOnRetroMode(const hopkit::FennelTrafficRegistrationService&) override {}
};

class NoRadioResourceManager final : public RadioResourceControls {
 public:
  void insertSchedule(std::vector<ChannelSchedule>, RadioSchedulePriority) override {}
  bool removeSchedule(RadioSchedulePriority) override { return false; }
  void addInfraPreferredChannel(const ChannelInformation&, UsagePreference) override {}
  void removeInfraPreferredChannel(const ChannelInformation&, UsagePreference) override {}
};

}  // namespace

Components::Components(Preferences preferences)
    : preferences{std::move(preferences)},
      radioResourceManager{RadioResourceControls::absent()},
      activityCoordinator{ActivityCoordinatorControls::absent()} {}

Components::~Components() = default;

std::shared_ptr<ActivityCoordinatorControls> ActivityCoordinatorControls::absent() {
  return std::make_shared<NoActivityCoordinator>();
}

std::unique_ptr<RadioResourceControls> RadioResourceControls::absent() {
  return std::make_unique<NoRadioResourceManager>();
}

}  // namespace peerlink
