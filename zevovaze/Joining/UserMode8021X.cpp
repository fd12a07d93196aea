#include "zevovaze/Joining/UserMode8021X.h"

#include "WlanCtl/Morvane80211Status.h"
#include "frameworks/wavepanes/DialogWindow.h"
#include "platform/value/PropertyList.h"
#include "zevovaze/State/UIState.h"

namespace zevovaze {
namespace {

bool isCompleteAccount(const Credentials& account) {
  return account.identity || (account.username && account.password);
}

/// Returns what is wrong with a request, or none.
std::optional<std::string> faultOf(const UserMode8021XRequest& request, const RdInterface& interface) {
  if (request.interfaceName.empty()) return "No interface name specified";
  if (request.interfaceName != interface.name) {
    return "Could not find Wi-Fi interface with name " + request.interfaceName;
  }
  const auto& identity = request.credentials.identity;
  if (identity && identity->empty()) return "Failed to create IdentityRef from data";
  return std::nullopt;
}

}  // namespace

UserMode8021X::UserMode8021X(const Context& context, const UIState& uiState, wavepanes::DialogWindow& window)
    : context_{context}, uiState_{uiState}, window_{window} {}

void UserMode8021X::startWithSSID(AssociationID association, UserMode8021XRequest request, Reply<> reply) {
  if (const auto fault = faultOf(request, context_.wifi.interface())) {
    eapolLogger.log("{}", *fault);
    return reply(radioError(kM11ParamErr));
  }
  search_ = std::make_shared<Search>(
      Search{.association = association, .request = std::move(request), .reply = std::move(reply)});
  if (const auto& given = search_->request.credentials; isCompleteAccount(given))
    return startEAPOL(given, /*isNew=*/true);
  context_.runBlocking([name = search_->request.ssid] { return wifiCredstore::findAccount(name).secret; },
                       weakly(std::weak_ptr{search_},
                              [this](Search&, std::optional<Credentials> stored) { didReadStore(std::move(stored)); }));
}

void UserMode8021X::startWithPasspointDomainName(AssociationID association, const std::string& domainName,
                                                 const std::string& interfaceName, Reply<> reply) {
  startWithSSID(association, {.interfaceName = interfaceName, .ssid = copyOf(asBytes(domainName)), .remember = true},
                std::move(reply));
}

void UserMode8021X::startWithProfile(AssociationID association, ByteView profile, const std::string& interfaceName,
                                     Reply<> reply) {
  const auto account = parsePropertyList(asText(profile)).value_or(Value{})[eapolProfileAccountKey].as<std::string>();
  if (!account) {
    eapolLogger.log("Could not unserialize EAPOL client profile");
    return reply(radioError(kM11ParamErr));
  }
  startWithSSID(association, {.interfaceName = interfaceName, .ssid = copyOf(asBytes(*account)), .remember = true},
                std::move(reply));
}

void UserMode8021X::joinDidComplete() {
  const auto& interface = context_.wifi.interface();
  if (interface.isJoined() && familyOf(interface.security) == SecurityFamily::enterprise) rejectedAccounts_.clear();
}

void UserMode8021X::end(const Outcome& outcome) {
  const auto search = std::move(search_);
  search->reply(outcome);
}

void UserMode8021X::didReadStore(std::optional<Credentials> stored) {
  const auto& username = search_->request.credentials.username;
  const bool isUsable = stored && (!username || username == stored->username) && !rejectedAccounts_.contains(*stored);
  if (isUsable) return startEAPOL(*std::move(stored), /*isNew=*/false);
  askForAccount(statusError(rawValue(CredentialStatus::itemNotFound)));
}

/// A user who is busy with another join is asked after it, because its end makes the daemon try again.
void UserMode8021X::askForAccount(const ErrorObject& reason) {
  const auto& request = search_->request;
  if (request.disableUserInteraction || uiState_.isJoinInProgress()) return end(reason);
  const auto& network = context_.wifi.interface().network;
  const auto& name = network ? network->ssidData : request.ssid;  // An account's own name would tell the user nothing.
  search_->question =
      window_.ask(wavepanes::AccountQuestion{displayName(name)}, [this](const wavepanes::Action& answer) {
        if (answer.kind != wavepanes::Action::Kind::accept) return end(posixError(errors::cancelled));
        startEAPOL(answer.credentials, /*isNew=*/true);
      });
}

void UserMode8021X::startEAPOL(Credentials account, bool isNew) {
  auto done = [this, account, isNew](const Search& search, const Outcome& outcome) {
    const auto& request = search.request;
    if (outcome) {
      eapolLogger.log("Failed to start EAPOL on interface {}, returned error {}", request.interfaceName,
                      outcome->description);
      // The stored password may have expired, and the user may have mistyped the new one.
      if (outcome->code == errors::accessDenied) {
        if (!isNew) rejectedAccounts_.add(account);
        return askForAccount(*outcome);
      }
    } else if (isNew && request.remember) {
      context_.blockingQueue.async(
          [&secrets = *context_.secrets, name = request.ssid, account] { secrets.setAccount(name, account); });
    }
    end(outcome);
  };
  context_.wifi.startEAPOL(search_->association, std::move(account), weakly(std::weak_ptr{search_}, std::move(done)));
}

}  // namespace zevovaze
