#pragma once

#include "platform/desktop/Authorization.h"
#include "platform/files/Files.h"
#include "standins/radiantd/Base.h"

namespace standins::radiantd {

/// What an administrator has written into radiantd.json of the configuration directory. A change counts at once.
///
///     {"RememberJoinedNetworks": true, "RequireAdministratorForAssociation": false, "ServiceActive": true,
///      "AutoJoin": true,
///      "Accounts": [{"SSID": "Office", "User": "desk-12", "Password": "secret"},
///                   {"Domain": "cafe.example", "Realms": [], "Consortia": ["5a03ba"], "Identity": "card"},
///                   {"SSID": "Campus", "ProfileID": "campus"}]}
///
/// Each account makes an 802.1X network, or the networks of a Passpoint domain, known. One without credentials is
/// joined with those of the user. Credentials count only if nobody but the file's owner has access to it.
struct Settings {
  struct Account {
    RdNetworkProfile profile;
    std::optional<Credentials> credentials;
  };

  static Path path();
  /// Returns none, with the reason in the log, if the file has a mistake.
  static std::optional<Settings> read();
  /// Returns null, with the reason in the log, if the file cannot be watched.
  static Files::Token watch(const SerialQueue& queue, Task handler);

  /// Tells whether this user may choose the machine's network.
  bool mayJoin(std::uint32_t userID) const {
    return !configuration.requireAdministratorForAssociation || authorization::isAdministrator(userID);
  }
  // Both return none unless the machine itself has an account.
  std::optional<Credentials> credentialsForNetwork(const SSID& ssid) const;
  std::optional<Credentials> credentialsForDomain(const std::string& domainName) const;

  RdConfiguration configuration;
  bool isServiceActive = true;
  bool joinsAutomatically = true;
  std::vector<Account> accounts;
};

}  // namespace standins::radiantd
