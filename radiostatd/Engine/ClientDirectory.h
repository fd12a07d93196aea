#pragma once

#include "radiostatd/Submission/QueryableRegistration.h"

namespace platform::msgport {
class Connection;
}

namespace radiostatd {

/// The live connections of each client token, and the calls that the daemon makes to its clients. It belongs to the
/// engine's queue.
class ClientDirectory final : public RSQueryableMessageDelegate {
 public:
  /// A connection speaks for one token. When a second instance of a program comes and goes, the first one is reached
  /// again.
  void add(const std::string& token, std::shared_ptr<msgport::Connection> connection);
  void remove(const msgport::Connection& connection);

  /// A client that is not connected is woken, and hears of the configuration when it has come back.
  void tellConfiguration(const std::string& token, GroupType group, const TelemConfiguration& configuration) const;

  bool hasConnectionForProcessToken(const std::string& token) override { return connections_.contains(token); }
  void submitQueriedMetric(const std::string& token, const Dictionary& identifier,
                           std::function<void(std::optional<std::int64_t>)> answer) override;
  void sendWakeUpNotificationForProcessWithName(const std::string& token) override;

 private:
  std::multimap<std::string, std::shared_ptr<msgport::Connection>> connections_;  ///< The latest of a token is last.
};

}  // namespace radiostatd
