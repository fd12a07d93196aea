#pragma once

#include <map>

#include "frameworks/wavekit/RdNetwork.h"
#include "platform/credstore/CredentialStore.h"
#include "platform/files/SaveSchedule.h"

namespace wavekit {

using Password = platform::crypto::SecretBytes;

/// What a user has given to join a network. A personal network needs only the password.
struct Credentials {
  static constexpr bool isSecret = true;

  std::optional<std::string> username;
  std::optional<Password> password;
  std::optional<platform::crypto::SecretBytes> identity;  ///< A certificate and its key, for 802.1X.

  bool operator==(const Credentials&) const = default;
};
BOOST_DESCRIBE_STRUCT(Credentials, (), (username, password, identity))

/// The Wi-Fi secrets in the credential store of the current user. The calls read and write files, and so may block.
namespace wifiCredstore {

template <class Secret>
struct Found {
  platform::CredentialStatus status{};
  std::optional<Secret> secret;  ///< It is there exactly if the status is `success`.
};

Found<Password> findPassword(const SSID& ssid);
/// An 802.1X account is kept under a network's name or a Passpoint domain.
Found<Credentials> findAccount(platform::ByteView name);

/// Changes secrets, and makes a change again that a full disk has refused, unless the same secret has been changed
/// since. All calls belong on its queue, which they may block.
class Writer {
 public:
  explicit Writer(platform::SerialQueue queue) : saving_{std::move(queue), [this] { return repeatRefused(); }} {}

  /// Gives the password as it was last set, also if it could not be stored yet.
  Found<Password> findPassword(const SSID& ssid) const;
  /// No password removes the stored one.
  platform::CredentialStatus setPassword(const SSID& ssid, const std::optional<Password>& password);
  platform::CredentialStatus setAccount(platform::ByteView name, const Credentials& account);
  /// Makes the refused changes once more, for a process that is about to end. Returns false if some are still refused.
  bool repeatRefused();

 private:
  using Name = std::pair<std::string_view, platform::ByteString>;  ///< The kind of secret, and what it belongs to.
  platform::CredentialStatus set(const Name& name, const std::optional<Password>& secret);
  static platform::CredentialStatus write(const Name& name, const std::optional<Password>& secret);

  std::map<Name, std::optional<Password>> refused_;  ///< The newest of each secret, or none if it is to be removed.
  platform::SaveSchedule saving_;
};

}  // namespace wifiCredstore
}  // namespace wavekit
