#pragma once

#include "radiostatd/Engine/ClientDirectory.h"
#include "radiostatd/Submission/Submitters.h"

namespace radiostatd {

class PersistedState;

/// Which client holds each group, with the group's submitter. A registration is made under the client's token, and so
/// outlives its connection and the daemon's process. It belongs to the engine's queue.
class Registrations {
 public:
  /// `didChange` is called after each change that must be persisted.
  Registrations(SerialQueue queue, RSMessageTelemStore& store, ClientDirectory& clients,
                std::function<void()> didChange)
      : queue_{std::move(queue)}, store_{store}, clients_{clients}, didChange_{std::move(didChange)} {}

  bool holds(const std::string& token, GroupType group) const { return find(token, group) != nullptr; }
  bool holdsAnyGroup(const std::string& token) const;

  /// Gives the group to the client. Its former holder loses all of its groups.
  std::optional<RSError> add(const std::string& token, GroupType group);
  std::optional<RSError> addQueryable(const std::string& token, GroupType group, const Dictionary& identifier);

  std::optional<RSError> submit(const std::string& token, GroupType group, const Message& message);
  /// Sends the client the metrics service's current configuration. False when the group's sink is another.
  bool tellConfiguration(const std::string& token, GroupType group) const;
  /// Asks a client that has connected for the metrics that it still owes.
  void clientDidConnect(const std::string& token) const;

  void save(PersistedState& state) const;
  void restore(const PersistedState& state);

 private:
  struct Holder {
    std::string token;
    std::unique_ptr<RSMessageTelemSubmitter> submitter;
    std::shared_ptr<RSTelemQueryableMessageRegistration> queryable;  ///< Only the metrics service queries.
  };

  const Holder* find(const std::string& token, GroupType group) const;
  bool enter(const std::string& token, GroupType group);

  const SerialQueue queue_;
  RSMessageTelemStore& store_;
  ClientDirectory& clients_;
  const std::function<void()> didChange_;
  std::map<GroupType, Holder> holders_;
};

}  // namespace radiostatd
