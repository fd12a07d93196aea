/*
 * Keeps Wi-Fi passwords and 802.1X accounts as items of the credential store, under a service text
 * and a name in hex digits. Both setters of Writer go through set, which writes at once and keeps
 * a change in refused_ if the store is unavailable. The save schedule then has repeatRefused try
 * the kept changes again, and Writer::findPassword looks among them before it asks the store.
 */
#include "frameworks/wavekit/Credentials.h"

#include "platform/msgport/Codec.h"

namespace wavekit::wifiCredstore {
namespace {

using platform::ByteView, platform::CredentialItem, platform::CredentialQuery, platform::CredentialStatus;

constexpr std::string_view passwordService = "Wi-Fi password";
constexpr std::string_view accountService = "802.1X account";

// A name may hold any bytes, so it is spelled in hex: the SSID "ab" becomes the account "6162".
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

}  // namespace

Found<Password> findPassword(const SSID& ssid) { return findData(passwordService, ssid); }

Found<Credentials> findAccount(ByteView name) {
  const auto found = findData(accountService, name);
  if (!found.secret) return {found.status};
  try {
    return {found.status, platform::msgport::decode<Credentials>(found.secret->bytes())};
  } catch (const platform::msgport::Malformed&) {
    return {CredentialStatus::damaged};
  }
}

Found<Password> Writer::findPassword(const SSID& ssid) const {
  const auto refused = refused_.find({passwordService, ssid});
  if (refused == refused_.end()) return wifiCredstore::findPassword(ssid);
  // A refused removal is kept as an entry without a password, and so reads as not found even while
  // the store still has the old one.
  return {refused->second ? CredentialStatus::success : CredentialStatus::itemNotFound, refused->second};
}

CredentialStatus Writer::setPassword(const SSID& ssid, const std::optional<Password>& password) {
  return set({passwordService, ssid}, password);
}

CredentialStatus Writer::setAccount(ByteView name, const Credentials& account) {
  platform::msgport::Encoder encoder;
  encoder.write(account);
  return set({accountService, platform::copyOf(name)}, Password{encoder.bytes()});
}

CredentialStatus Writer::set(const Name& name, const std::optional<Password>& secret) {
  const auto status = write(name, secret);
  // An older refused change must go whatever the new status is, or a later repeat would overwrite
  // the newer secret.
  refused_.erase(name);
  if (status == CredentialStatus::unavailable) {
    refused_.emplace(name, secret);
    saving_.saveSoon();
  }
  return status;
}

CredentialStatus Writer::write(const Name& name, const std::optional<Password>& secret) {
  const auto item = itemOf(name.first, name.second, secret ? secret->bytes() : ByteView{});
  if (!secret) return platform::credstore::remove(CredentialQuery::naming(item));
  const auto status = platform::credstore::add(item);
  // Adding comes first, and an item that exists already is updated instead.
  return status == CredentialStatus::duplicateItem ? platform::credstore::update(item) : status;
}

bool Writer::repeatRefused() {
  std::erase_if(refused_, [](const auto& refused) {
    // Any other status, even another failure, drops the entry, so only an unavailable store leads
    // to a further try.
    return write(refused.first, refused.second) != CredentialStatus::unavailable;
  });
  return refused_.empty();
}

}  // namespace wavekit::wifiCredstore
