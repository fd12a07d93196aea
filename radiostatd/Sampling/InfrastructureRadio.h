#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "frameworks/radiostat/Message.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

class PersistedState;
class RSMorvane80211;

/// The radio interface that joins networks, as the engine and the studies see it. Any thread may call. Where there is
/// no such interface the answers are null, empty, 0 or false, and the next call looks for it again.
class InfrastructureRadio {
 public:
  /// Gives the interface's wrapper, and learns its name on the way.
  std::shared_ptr<RSMorvane80211> wrapper();
  /// Asks the driver only while the chip set is unknown.
  std::string chipSet();

  // The names of the interface and of its chip set outlive a restart.
  void save(PersistedState& state) const;
  void restore(const PersistedState& state);

  /// The registry entry id of the driver that has the statistics. It is new after each start of the driver.
  static std::uint64_t driverEntryID();

  bool isAssociated();
  bool everAssociated();
  /// Writes the current channel and its width in MHz into a message "NWACS".
  void populateChannelInfo(Message& controllerStats);

 private:
  mutable std::mutex mutex_;
  // Both are empty while they are unknown.
  std::string interfaceName_;
  std::string chipSet_;
};

}  // namespace radiostatd
