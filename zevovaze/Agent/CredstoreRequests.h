#pragma once

#include <list>

#include "frameworks/wavekit/UserAgent.h"
#include "frameworks/wavepanes/DialogWindow.h"
#include "platform/msgport/Peer.h"
#include "zevovaze/Base/Base.h"

namespace zevovaze {

/// Puts a password into the user's credential store, or removes the stored one, and asks nobody.
void storePassword(const Context& context, SSID ssid, std::optional<Password> password, Reply<> reply);

/// Serves one client's requests for the user's stored passwords. Unless the client is entitled to them, the user must
/// confirm each request. Releasing the object withdraws its questions.
class CredstoreRequests : public std::enable_shared_from_this<CredstoreRequests> {
 public:
  CredstoreRequests(const Context& context, wavepanes::DialogWindow& window, msgport::Peer client);

  void queryPassword(const SSID& ssid, Reply<std::optional<Password>> reply);
  /// No password removes the stored one.
  void setPassword(const SSID& ssid, std::optional<Password> password, Reply<> reply);

 private:
  /// `done` gets no error if the client may use the network's password.
  void checkAccess(const SSID& ssid, Completion done);
  void readPasswordIfAllowed(const SSID& ssid, Reply<std::optional<Password>> reply);

  const Context& context_;
  wavepanes::DialogWindow& window_;
  const msgport::Peer client_;
  std::list<wavepanes::DialogWindow::PendingQuestion> questions_;
};

}  // namespace zevovaze
