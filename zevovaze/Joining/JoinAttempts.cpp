#include "zevovaze/Joining/JoinAttempts.h"

#include "platform/desktop/Workspace.h"
#include "zevovaze/Joining/Join.h"

namespace zevovaze {
namespace {

constexpr std::chrono::seconds maxANQPAge{20};

ErrorObject credentialError() { return statusError(rawValue(CredentialStatus::itemNotFound)); }

void associateWith(Join& join, Authentication authentication, Completion done) {
  join.associate({.network = join.network(),
                  .authentication = std::move(authentication),
                  .remember = join.details.remember,
                  .isPossiblyHidden = join.details.isPossiblyHidden},
                 std::move(done));
}

/// Returns a completion that, after a join that is to be remembered has succeeded, lets `store` write secrets.
Completion storingOnSuccess(const Context& context, const Join& join, auto store, Completion done) {
  if (!join.details.remember) return done;
  return [&context, store = std::move(store), done = std::move(done)](Outcome outcome) {
    if (!outcome) context.blockingQueue.async([&secrets = *context.secrets, store] { store(secrets); });
    done(std::move(outcome));
  };
}

}  // namespace

bool lacksCredentials(const ErrorObject& error) { return error.code == rawValue(CredentialStatus::itemNotFound); }

void JoinAttempts::withoutPassword(Join& join, Completion done) {
  associateWith(join, authentication::Personal{}, std::move(done));
}

void JoinAttempts::withSetupUtility(Join& join, Completion done) {
  const auto& bssid = join.network().bssid;
  const bool isOpened = bssid && workspace::openURL("radiantconfig://assist?macaddr=" + colonHexString(*bssid),
                                                    "morvanesys.radiant.radiantutility");
  done(isOpened ? std::nullopt : Outcome{credentialError()});
}

void JoinAttempts::withGivenPassword(Join& join, Completion done) {
  const auto& password = join.details.credentials.password;
  if (!password) return done(credentialError());
  auto store = [ssid = join.network().ssidData, password](wifiCredstore::Writer& secrets) {
    secrets.setPassword(ssid, password);
  };
  associateWith(join, authentication::Personal{password},
                storingOnSuccess(context_, join, std::move(store), std::move(done)));
}

void JoinAttempts::withUserPassword(Join& join, Completion done) {
  if (!join.details.mayUseStoredSecrets) return done(credentialError());
  context_.runBlocking([ssid = join.network().ssidData] { return wifiCredstore::findPassword(ssid); },
                       join.then([&join, done = std::move(done)](wifiCredstore::Found<Password> found) mutable {
                         if (!found.secret) return done(credentialError());
                         associateWith(join, authentication::Personal{std::move(found.secret)}, std::move(done));
                       }));
}

void JoinAttempts::withSystemCredentials(Join& join, Completion done) {
  associateWith(join, authentication::System{}, std::move(done));
}

void JoinAttempts::withGivenAccount(Join& join, Completion done) {
  withAccount(join, join.details.credentials, std::move(done));
}

void JoinAttempts::withUserAccount(Join& join, Completion done) {
  if (!join.details.mayUseStoredSecrets) return done(credentialError());
  auto find = [names = accountNamesOf(join.network())] {
    std::optional<Credentials> account;
    for (const auto& name : names) {
      if (!account) account = wifiCredstore::findAccount(name).secret;
    }
    return account;
  };
  context_.runBlocking(std::move(find),
                       join.then([this, &join, done = std::move(done)](std::optional<Credentials> account) mutable {
                         if (!account) return done(credentialError());
                         withAccount(join, *account, std::move(done));
                       }));
}

void JoinAttempts::withAccount(Join& join, const Credentials& account, Completion done) {
  learnOperator(join, [this, &join, account, done = std::move(done)]() mutable {
    auto store = [names = accountNamesOf(join.network()), account](wifiCredstore::Writer& secrets) {
      for (const auto& name : names) secrets.setAccount(name, account);
    };
    associateWith(join, authentication::Enterprise{account},
                  storingOnSuccess(context_, join, std::move(store), std::move(done)));
  });
}

void JoinAttempts::withPasspointProfile(Join& join, Completion done) {
  learnOperator(join, [this, &join, done = std::move(done)]() mutable {
    const auto domain = passpointDomain(join.network());
    if (!domain || domain->empty()) return done(credentialError());
    join.associate({.network = join.network(), .authentication = authentication::Passpoint{*domain}}, std::move(done));
  });
}

void JoinAttempts::learnOperator(Join& join, Task next) {
  if (!join.network().isPasspoint || passpointDomain(join.network()) ||
      std::ranges::none_of(context_.wifi.allNetworkProfiles(), &RdNetworkProfile::isPasspoint)) {
    return next();
  }
  context_.wifi.queryANQPElements(join.network(), maxANQPAge,
                                  join.then([next = std::move(next)](const Outcome&) mutable { next(); }));
}

std::optional<std::string> JoinAttempts::passpointDomain(const RdNetwork& network) const {
  const auto& cache = context_.wifi.cachedANQPElements();
  const auto elements = std::ranges::find_if(cache, [&](const RdANQPElements& entry) {
    return entry.bssid == network.bssid && entry.channel.number == network.channel.number;
  });
  if (elements == cache.end()) return std::nullopt;
  const auto* profile = RdFindPasspointNetworkProfile(context_.wifi.allNetworkProfiles(), *elements);
  return profile ? std::optional{profile->domainName} : std::nullopt;
}

std::vector<ByteString> JoinAttempts::accountNamesOf(const RdNetwork& network) const {
  std::vector<ByteString> names;
  const auto* profile = RdFindNetworkProfile(context_.wifi.allNetworkProfiles(), network.ssidData);
  if (profile && profile->payloadIdentifier) names.push_back(copyOf(asBytes(*profile->payloadIdentifier)));
  names.push_back(network.ssidData);
  if (const auto domain = passpointDomain(network)) names.push_back(copyOf(asBytes(*domain)));
  return names;
}

void JoinAttempts::withWPS(Join& join, Completion done) {
  if (join.network().requiresWPSPin && !join.details.wpsPin) return done(credentialError());
  associateWith(join, authentication::WPS{join.details.wpsPin}, std::move(done));
}

void JoinAttempts::withTetherDevice(Join& join, Completion done) { join.connectToTetherDevice(std::move(done)); }

}  // namespace zevovaze
