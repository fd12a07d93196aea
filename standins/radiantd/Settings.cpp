/*
 * Reads the administrator's file into a new Settings value. Each entry of the account list becomes
 * a network profile, with credentials only if the file is private, and the two lookups later
 * search these accounts. Watching only calls the handler, so the caller must read the file again
 * to see a change.
 */
#include "standins/radiantd/Settings.h"

#include "platform/system/Directories.h"
#include "platform/system/Setting.h"

namespace standins::radiantd {
namespace {

std::vector<std::string> textsIn(const Setting& list) {
  std::vector<std::string> texts;
  for (const auto& element : list.elements()) texts.push_back(*element.required().text());
  return texts;
}

std::optional<crypto::SecretBytes> secretIn(const Setting& setting) {
  const auto text = setting.text();
  return text ? std::optional{crypto::SecretBytes{asBytes(*text)}} : std::nullopt;
}

Settings::Account accountIn(const Setting& entry, bool isFilePrivate) {
  entry.allowOnly({"SSID", "Domain", "Realms", "Consortia", "ProfileID", "User", "Password", "Identity"});
  Credentials credentials{entry["User"].text(), secretIn(entry["Password"]), secretIn(entry["Identity"])};
  // This drops the credentials but keeps the account, so its network stays known and is joined
  // with those of the user. It must come before the profile, whose system mode depends on what is
  // left.
  if (!isFilePrivate && (credentials.username || credentials.password || credentials.identity)) {
    logger.logError("Ignoring credentials: write {} with the mode 0600", Settings::path().string());
    credentials = {};
  }
  // A password alone does not make an account one of the machine: without a user name or an
  // identity, isSystemMode is false and the return below leaves the credentials out.
  const RdNetworkProfile profile{.ssidData = copyOf(asBytes(entry["SSID"].text().value_or(""))),
                                 .security = Security::wpa2Enterprise,
                                 .isSystemMode = credentials.username || credentials.identity,
                                 .isPossiblyHidden = entry["SSID"].isPresent(),
                                 .isPasspoint = entry["Domain"].isPresent(),
                                 .domainName = entry["Domain"].text().value_or(""),
                                 .naiRealms = textsIn(entry["Realms"]),
                                 .roamingConsortia = textsIn(entry["Consortia"]),
                                 .payloadIdentifier = entry["ProfileID"].text()};
  // Exactly one of the two must hold. A Domain alone or a valid SSID alone makes the sides differ
  // and passes; both together, or neither, make them equal and are rejected.
  if (profile.isPasspoint == isValidSSID(profile.ssidData)) entry.reject("either an SSID of 1 to 32 bytes or a Domain");
  return {profile, profile.isSystemMode ? std::optional{credentials} : std::nullopt};
}

}  // namespace

Path Settings::path() { return configurationDirectory() / "radiantd.json"; }

std::optional<Settings> Settings::read() {
  return readTrustedSettings(path(), [](const Setting& file) -> std::optional<Settings> {
    file.allowOnly(
        {"RememberJoinedNetworks", "RequireAdministratorForAssociation", "ServiceActive", "AutoJoin", "Accounts"});
    Settings settings{.configuration{file["RememberJoinedNetworks"].boolean().value_or(true),
                                     file["RequireAdministratorForAssociation"].boolean().value_or(false)},
                      .isServiceActive = file["ServiceActive"].boolean().value_or(true),
                      .joinsAutomatically = file["AutoJoin"].boolean().value_or(true)};
    constexpr std::uint32_t groupAndOthers = 0077;
    const auto status = Files::current().status(path());
    // Any permission for the group or others spoils this: 0600 & 0077 is 0, but 0640 & 0077 is
    // 0040. A file whose status cannot be read counts as not private.
    const bool isPrivate = status && (status->mode & groupAndOthers) == 0;
    for (const auto& entry : file["Accounts"].elements()) settings.accounts.push_back(accountIn(entry, isPrivate));
    return settings;
  });
}

// The handler of this function's try block turns a FileError into a log entry and null, so the
// daemon can go on without a watch. Other exceptions pass through.
Files::Token Settings::watch(const SerialQueue& queue, Task handler) try {
  return Files::current().watch(path(), queue, std::move(handler));
} catch (const FileError& error) {
  logger.logError("Changes of {} will count after a restart: {}", path().string(), error.what());
  return nullptr;
}

std::optional<Credentials> Settings::credentialsForNetwork(const SSID& ssid) const {
  // The first account with this SSID decides. If it has no credentials the result is none, even if
  // a later account with the same SSID has some.
  const auto found = std::ranges::find(accounts, ssid, [](const Account& one) { return one.profile.ssidData; });
  return found != accounts.end() ? found->credentials : std::nullopt;
}

std::optional<Credentials> Settings::credentialsForDomain(const std::string& domainName) const {
  // The names must be equal as a whole, so an account for cafe.example does not serve a subdomain
  // of it.
  const auto found = std::ranges::find_if(
      accounts, [&](const Account& one) { return one.profile.isPasspoint && one.profile.domainName == domainName; });
  return found != accounts.end() ? found->credentials : std::nullopt;
}

}  // namespace standins::radiantd
