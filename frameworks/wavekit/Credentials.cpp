#include "frameworks/wavekit/Credentials.h"

#include "platform/msgport/Codec.h"

namespace wavekit::wifiCredstore {
namespace {

using platform::ByteView, platform::CredentialItem, platform::CredentialQuery, platform::CredentialStatus;

constexpr std::string_view passwordService = "Wi-Fi password";
constexpr std::string_view accountService = "802.1X account";

CredentialItem itemOf(std::string_view service, ByteView name, ByteView data = {}) {
  return {.accessGroup = "morvane",
          .service = std::string{service},
          .account = platform::hexString(name),
          .data = Password{data}};
}

Found<Password> findData(std::string_view service, ByteView name) {
  auto matches = platform::credstore::copyMatching(CredentialQuery::naming(itemOf(service, name)));
  if (matches.status != CredentialStatus::success) return {matches.status};
  return {matches.status, std::move(matches.items.front().data)};
}

CredentialStatus store(const CredentialItem& item) {
  const auto status = platform::credstore::add(item);
  return status == CredentialStatus::duplicateItem ? platform::credstore::update(item) : status;
}

}  // namespace

Found<Password> findPassword(const SSID& ssid) { return findData(passwordService, ssid); }

CredentialStatus setPassword(const SSID& ssid, const Password& password) {
  return store(itemOf(passwordService, ssid, password.bytes()));
}

CredentialStatus deletePassword(const SSID& ssid) {
  return platform::credstore::remove(CredentialQuery::naming(itemOf(passwordService, ssid)));
}

Found<Credentials> findAccount(ByteView name) {
  const auto found = findData(accountService, name);
  if (!found.secret) return {found.status};
  try {
    return {found.status, platform::msgport::decode<Credentials>(found.secret->bytes())};
  } catch (const platform::msgport::Malformed&) {
    return {CredentialStatus::damaged};
  }
}

CredentialStatus setAccount(ByteView name, const Credentials& account) {
  platform::msgport::Encoder encoder;
  encoder.write(account);
  return store(itemOf(accountService, name, encoder.bytes()));
}

CredentialStatus Writer::setPassword(const SSID& ssid, const std::optional<Password>& password) {
  return make("password " + platform::hexString(ssid), [=] {
    return password ? wifiCredstore::setPassword(ssid, *password) : wifiCredstore::deletePassword(ssid);
  });
}

CredentialStatus Writer::setAccount(ByteView name, const Credentials& account) {
  return make("account " + platform::hexString(name),
              [name = platform::copyOf(name), account] { return wifiCredstore::setAccount(name, account); });
}

CredentialStatus Writer::make(const std::string& secret, Change change) {
  const auto status = change();
  refused_.erase(secret);
  if (status == CredentialStatus::unavailable) {
    refused_.emplace(secret, std::move(change));
    saving_.saveSoon();
  }
  return status;
}

bool Writer::repeatRefused() {
  std::erase_if(refused_, [](const auto& refused) { return refused.second() != CredentialStatus::unavailable; });
  return refused_.empty();
}

}  // namespace wavekit::wifiCredstore
