#pragma once

#include "frameworks/skyshelf/Engine.h"
#include "zevovaze/Base/Base.h"

namespace zevovaze {

/// The local side of cloud sync: the radio daemon's known networks and the credential stores. The engine's calls wait
/// for the agent's queue and the daemon, so each change sees the result of the one before.
class LocalNetworks final : public skyshelf::Callbacks {
 public:
  explicit LocalNetworks(const Context& context) : context_{context} {}

 private:
  /// Tells the engine whether its change is settled. One that is put off is made when the radio is back.
  using Settled = std::function<void(bool)>;

  bool addLocalNetwork(const SSID& ssid, const Dictionary& record, Security former) override;
  bool removeLocalNetwork(const SSID& ssid) override;
  bool hasCredential(const RdNetworkProfile& profile) override;
  std::optional<RdNetworkProfile> cloudRecordToProfile(const Dictionary& record) override;
  std::optional<Dictionary> profileToCloudRecord(const RdNetworkProfile& profile) override;
  std::optional<std::vector<RdNetworkProfile>> copyLocalNetworks() override;
  void log(std::string_view message) override;

  // The rest runs on the agent's queue.
  void remember(const Dictionary& record, Security former, const std::optional<Password>& password,
                const Settled& settled);
  void forget(const SSID& ssid, const Settled& settled);
  /// Tells whether the client's copy of the known networks is the daemon's. It is empty while the daemon is away.
  bool isRadioPresent() const;
  /// A request that the daemon refuses is settled. One that fails because the daemon has gone is put off.
  static Completion settling(Settled settled);

  const Context& context_;
};

}  // namespace zevovaze
