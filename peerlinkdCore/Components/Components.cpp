#include "peerlinkdCore/Components/Components.h"

#include "PeerFabric/Errors/ErrorBridging.h"
#include "peerlinkdCore/Components/RadioResourceControls.h"

namespace peerlink {
namespace {

class NoRadioResourceManager final : public RadioResourceControls {
 public:
  void insertSchedule(std::vector<ChannelSchedule>, RadioSchedulePriority) override {}
  bool removeSchedule(RadioSchedulePriority) override { return false; }
  void addInfraPreferredChannel(const ChannelInformation&, UsagePreference) override {}
  void removeInfraPreferredChannel(const ChannelInformation&, UsagePreference) override {}
};

}  // namespace

Components::Components(Preferences preferences)
    : preferences{std::move(preferences)}, radioResourceManager{RadioResourceControls::absent()} {}

Components::~Components() = default;

std::unique_ptr<RadioResourceControls> RadioResourceControls::absent() {
  return std::make_unique<NoRadioResourceManager>();
}

}  // namespace peerlink
