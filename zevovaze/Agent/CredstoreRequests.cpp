/*
 * Reads, stores and removes Wi-Fi passwords for a client, with the store's work passed to
 * `runBlocking` and the results handed to replies. A read first finds out whether the password
 * exists, then checks access, then reads it; a change begins with the access check. That check
 * passes entitled clients at once and otherwise keeps a pending question in a list until the user
 * answers.
 */
#include "zevovaze/Agent/CredstoreRequests.h"

#include <algorithm>

#include "platform/desktop/Authorization.h"
#include "platform/msgport/Entitlements.h"

namespace zevovaze {
namespace {

constexpr std::int32_t badParameterStatus = -50;

Outcome outcomeOf(CredentialStatus status) {
  if (status == CredentialStatus::success) return std::nullopt;
  return statusError(static_cast<std::int32_t>(status));
}

bool isInSystemAccessGroup(const msgport::Peer& client) {
  // A missing entitlement, or one that is not an array, yields null and so counts as no
  // membership.
  const auto groups = msgport::entitlement(client, "credstore-access-groups").as<Array>();
  return groups && std::ranges::count(*groups, Value{"morvane"}) > 0;
}

}  // namespace

void storePassword(const Context& context, SSID ssid, std::optional<Password> password, Reply<> reply) {
  context.runBlocking([&secrets = *context.secrets, ssid = std::move(ssid),
                       password = std::move(password)] { return secrets.setPassword(ssid, password); },
                      [reply = std::move(reply)](CredentialStatus status) mutable { reply(outcomeOf(status)); });
}

CredstoreRequests::CredstoreRequests(const Context& context, wavepanes::DialogWindow& window, msgport::Peer client)
    : context_{context}, window_{window}, client_{std::move(client)} {}

// The user is not asked about a password that does not exist.
void CredstoreRequests::queryPassword(const SSID& ssid, Reply<std::optional<Password>> reply) {
  // Only the status leaves this first lookup. The password itself is not handed on before access
  // is granted.
  context_.runBlocking([ssid] { return wifiCredstore::findPassword(ssid).status; },
                       [weak = weak_from_this(), ssid, reply = std::move(reply)](CredentialStatus status) mutable {
                         if (const auto failure = outcomeOf(status)) return reply({failure, std::nullopt});
                         // The object may have been released during the lookup, in which case no
                         // question is put to the user.
                         if (const auto self = weak.lock()) self->readPasswordIfAllowed(ssid, std::move(reply));
                       });
}

void CredstoreRequests::readPasswordIfAllowed(const SSID& ssid, Reply<std::optional<Password>> reply) {
  checkAccess(ssid, [this, ssid, reply = std::move(reply)](const Outcome& refusal) mutable {
    if (refusal) return reply({refusal, std::nullopt});
    // Looks the password up again, since the first lookup kept only its status. It may have
    // changed or gone while the question was open, so this second status is the one reported.
    context_.runBlocking([ssid] { return wifiCredstore::findPassword(ssid); },
                         [reply = std::move(reply)](wifiCredstore::Found<Password> found) mutable {
                           reply({outcomeOf(found.status), std::move(found.secret)});
                         });
  });
}

void CredstoreRequests::setPassword(const SSID& ssid, std::optional<Password> password, Reply<> reply) {
  checkAccess(ssid,
              [this, ssid, password = std::move(password), reply = std::move(reply)](const Outcome& refusal) mutable {
                if (refusal) return reply(refusal);
                storePassword(context_, ssid, std::move(password), std::move(reply));
              });
}

void CredstoreRequests::checkAccess(const SSID& ssid, Completion done) {
  // Comes before the entitlement check, so even an entitled client gets an error for a name that
  // is too long or is not text.
  if (ssid.size() > longestSSID || !stringFromData(ssid)) return done(statusError(badParameterStatus));
  if (isInSystemAccessGroup(client_)) return done(std::nullopt);

  const wavepanes::AccessQuestion access{
      .itemName = displayName(ssid),
      .clientPath = client_.executable.empty() ? client_.description() : client_.executable};
  // The slot must exist before the question is asked, because the handler uses its position to
  // remove it. List positions stay valid while other questions come and go.
  const auto question = questions_.emplace(questions_.end());
  *question = window_.ask(access, [this, question, done = std::move(done)](const wavepanes::Action& answer) mutable {
    questions_.erase(question);
    // Any answer other than accept counts as a denial.
    done(answer.kind == wavepanes::Action::Kind::accept ? Outcome{} : statusError(authorization::denied));
  });
}

}  // namespace zevovaze
