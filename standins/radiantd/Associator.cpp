#include "standins/radiantd/Associator.h"

#include "WlanCtl/Morvane80211Join.h"
#include "WlanCtl/Morvane80211Set.h"
#include "WlanCtl/Morvane80211Status.h"
#include "platform/net/Stack.h"
#include "platform/queue/Condition.h"
#include "platform/radioport/JoinedNetwork.h"
#include "platform/radioport/RadioPort.h"
#include "platform/system/Directories.h"
#include "platform/value/ValueRef.h"

namespace standins::radiantd {
namespace {

using radioport::RadioPort;

constexpr auto interruptionInterval = 10ms;
constexpr auto wpsPollInterval = 200ms;
constexpr TimeInterval wpsWalkTime = 120s;  ///< The user has this long to get to the access point.

/// The library joins a WEP network only with a static key. Under WPS and 802.1X the keys come later.
Dictionary withoutStaticKey(Dictionary record) {
  constexpr int infrastructureWithoutPrivacy = 1;
  if (record.remove("WEP")) record.set("CAPABILITIES", infrastructureWithoutPrivacy);
  return record;
}

std::int32_t run8021X(const Credentials& account) {
  return RadioPort::current().authenticate({account.username.value_or(""), account.password.value_or(Password{}),
                                            account.identity.value_or(crypto::SecretBytes{})});
}

/// This file holds a network's name until its join has succeeded or left no link, so that the next daemon can tell.
Path attemptMarkPath() { return runtimeDirectory() / "radiantd.joining"; }

/// Sets the mark, or removes it if there is no name. Returns the name that it had.
std::optional<SSID> exchangeAttemptMark(const SSID* ssid) {
  auto& files = Files::current();
  try {
    auto former = files.read(attemptMarkPath());
    if (ssid != nullptr) {
      files.replace(attemptMarkPath(), *ssid, Files::privateFile);
    } else if (former) {
      files.remove(attemptMarkPath());
    }
    return former;
  } catch (const FileError& error) {
    logger.logError("Cannot note the join that is under way: {}", error.what());
    return std::nullopt;
  }
}

}  // namespace

void Associator::endLeftoverAttempt(Done done) {
  worker_.run(
      [this] {
        const auto ssid = exchangeAttemptMark(nullptr);
        const auto joined = RadioPort::current().joinedNetwork();
        const bool isLeftover = joined ? !joined->isAuthenticated || joined->ssid == ssid : ssid.has_value();
        return isLeftover ? disassociate() : 0;
      },
      std::move(done));
}

void Associator::associate(std::shared_ptr<Attempt> attempt, Done done) {
  worker_.run(
      [this, attempt = std::move(attempt)]() -> std::int32_t {
        handle_.follow();
        if (attempt->isWithdrawn_) return errors::cancelled;
        exchangeAttemptMark(attempt->record["SSID"].get<SSID>());
        attempt->isRunning_ = true;
        const auto status = perform(*attempt);
        attempt->isRunning_ = false;
        // An interruption that is under way must not hit the next attempt.
        interrupter_.runAndWait([] {});

        // Another program may have joined another network meanwhile, and keeps its link.
        const auto joined = RadioPort::current().joinedNetwork();
        const bool ownsLink = status == 0 && (!joined || attempt->record["SSID"] == joined->ssid);
        if (ownsLink) linkOwner_ = attempt;
        // After a time-out the radio may still be trying, and after a failure of 802.1X or WPS its link is still up.
        if (status != 0 && status != kM11ParamErr) disassociate();
        if (!ownsLink) exchangeAttemptMark(nullptr);
        return status;
      },
      std::move(done));
}

std::int32_t Associator::perform(Attempt& attempt) {
  if (attempt.uses8021X) {
    const auto status = joinAccessPoint(attempt, withoutStaticKey(attempt.record), std::nullopt);
    if (status != 0 || !attempt.account) return status;
    return attempt.isWithdrawn_ ? errors::cancelled : run8021X(*attempt.account);
  }
  if (const auto status = attempt.wps ? winPassword(attempt) : 0) return status;
  if (const auto status = joinAccessPoint(attempt, attempt.record, attempt.password)) return status;
  const auto joined = RadioPort::current().joinedNetwork();
  return joined && joined->isAuthenticated ? 0 : kM11UnspecifiedFailureErr;
}

std::int32_t Associator::winPassword(Attempt& attempt) {
  auto record = withoutStaticKey(attempt.record);
  record.set("WPS_ASSOCIATE", true);
  if (const auto status = joinAccessPoint(attempt, std::move(record), std::nullopt)) return status;
  for (const auto deadline = now() + wpsWalkTime; now() < deadline; sleepFor(wpsPollInterval)) {
    if (attempt.isWithdrawn_) return errors::cancelled;
    auto [status, password] = RadioPort::current().enroll(attempt.wps->pin.value_or(""));
    if (!password.empty()) attempt.password = std::move(password);
    if (status != errors::busy) return status;
  }
  return kM11TimeoutErr;
}

std::int32_t Associator::joinAccessPoint(const Attempt& attempt, Dictionary record,
                                         const std::optional<Password>& password) {
  if (attempt.isWithdrawn_) return errors::cancelled;
  record.set("FORCE_BSSID", true);
  Value network = std::move(record);
  if (!password) return Morvane80211Associate(handle_.get(), borrowedRef(network), nullptr);

  if (std::ranges::count(password->bytes(), 0) > 0) return kM11ParamErr;
  auto terminated = *password;
  terminated.append(bytesOf('\0'));
  return Morvane80211Associate(handle_.get(), borrowedRef(network), asText(terminated.bytes()).data());
}

void Associator::keepLink() {
  worker_.queue.async([] { exchangeAttemptMark(nullptr); });
}

void Associator::authenticate(std::shared_ptr<Attempt> attempt, Credentials account, Done done) {
  worker_.run(
      [this, attempt = std::move(attempt), account = std::move(account)] {
        return attempt == linkOwner_ && !attempt->isWithdrawn_ ? run8021X(account) : errors::notConnected;
      },
      std::move(done));
}

void Associator::withdraw(std::shared_ptr<Attempt> attempt, Done done) {
  attempt->isWithdrawn_ = true;
  interrupter_.async([this, attempt] {
    // The first disassociation may reach the radio before the association does.
    for (; attempt->isRunning_; sleepFor(interruptionInterval)) {
      interrupterHandle_.follow();
      Morvane80211Disassociate(interrupterHandle_.get());
    }
  });
  worker_.run(
      [this, attempt = std::move(attempt)] {
        if (attempt != linkOwner_) return 0;
        const auto status = disassociate();
        exchangeAttemptMark(nullptr);
        return status;
      },
      std::move(done));
}

void Associator::leave(Done done) {
  worker_.run([this] { return disassociate(); }, std::move(done));
}

/// A driver that is busy for a moment would otherwise keep a link that a client has been told is gone, and automatic
/// joining would leave it alone as another program's.
std::int32_t Associator::disassociate() {
  constexpr TimeInterval longestPause = 1s;
  linkOwner_.reset();
  for (TimeInterval pause = interruptionInterval;; pause = pause + pause) {
    handle_.follow();
    const auto status = Morvane80211Disassociate(handle_.get());
    const bool isAbsent = !net::Stack::current().interface(handle_.name());
    if (status == 0 || isAbsent || pause > longestPause) return status;
    sleepFor(pause);
  }
}

void Associator::startIBSS(SSID ssid, std::uint8_t channel, Done done) {
  constexpr int openSystem = 1, noCipher = 0;
  Value parameters = Dictionary{{"AP_MODE_SSID_BYTES", std::move(ssid)},
                                {"CHANNEL", channel},
                                {"AP_MODE_AUTH_LOWER", openSystem},
                                {"AP_MODE_CYPHER_TYPE", noCipher}};
  worker_.run(
      [this, parameters = std::move(parameters)]() mutable {
        handle_.follow();
        const auto status =
            Morvane80211Set(handle_.get(), MORVANE80211_IOC_IBSS_MODE, 0, borrowedRef(parameters), sizeof(void*));
        if (status == 0) linkOwner_.reset();
        return status;
      },
      std::move(done));
}

}  // namespace standins::radiantd
