#pragma once

#include "frameworks/wavekit/RdNetwork.h"
#include "platform/credstore/CredentialStore.h"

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
platform::CredentialStatus setPassword(const SSID& ssid, const Password& password);
platform::CredentialStatus deletePassword(const SSID& ssid);

/// An 802.1X account is kept under a network's name or a Passpoint domain.
Found<Credentials> findAccount(platform::ByteView name);
platform::CredentialStatus setAccount(platform::ByteView name, const Credentials& account);

}  // namespace wifiCredstore
}  // namespace wavekit
