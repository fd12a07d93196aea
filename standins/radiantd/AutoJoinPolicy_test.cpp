#include "standins/radiantd/AutoJoinPolicy.h"

#include <functional>
#include <sstream>

#include <fmt/ranges.h>
#include <gtest/gtest.h>

#include "WlanCtl/Morvane80211Status.h"

namespace standins::radiantd {
namespace {

/// Plays a script of steps, and tells what the policy has decided. The machine has been on "Attic" for an hour, and
/// nobody is logged in.
class AutoJoinScript {
  using Policy = AutoJoinPolicy;
  using Action = Policy::Action;

 public:
  AutoJoinScript() {
    join(/*isAutomatic=*/false);
    time_ += 1h;
    decisions_.clear();
  }

  /// Returns "search", the names of the networks to join, with "?" if the user may be asked for an account, and each
  /// pause before a search. A word that is no step lists the networks that a search hears.
  std::string play(const std::string& script) {
    std::istringstream words{script};
    for (std::string word; words >> word;) {
      const auto step = steps_.find(word);
      step != steps_.end() ? step->second() : hear(word);
    }
    return fmt::format("{}", fmt::join(decisions_, " "));
  }

 private:
  /// A user has chosen "Office" last and "Cafe" first. A "2" names the weaker access point of a network.
  static Policy::Candidate candidate(const std::string& name) {
    const auto ssid = name.substr(0, name.find('2'));
    const std::map<std::string, Policy::Candidate> known{
        {"Cafe", {.profile = {.security = Security::none}, .chosenAt = 1}},
        {"Attic", {.profile = {.security = Security::wpa2Personal}, .chosenAt = 2}},
        {"Office", {.profile = {.security = Security::wpa2Enterprise}, .chosenAt = 3}},
        {"Phone", {.profile = {.security = Security::wpa2Personal, .isPocketshare = true}, .chosenAt = 4}},
    };
    auto found = known.at(ssid);
    found.network = {.ssidData = copyOf(asBytes(ssid)),
                     .bssid = MACAddress{2, static_cast<std::uint8_t>(name.back())},
                     .rssi = ssid == name ? -50 : -60,
                     .securities = {found.profile.security}};
    return found;
  }

  Policy::Circumstances now() const { return {time_, link_, lastNetwork_, isBusy_, true, user_}; }

  void note(const Policy::Decision& decision) {
    const std::map<Action, std::string> verbs{
        {Action::search, "search"}, {Action::ask, "ask:"}, {Action::offer, "offer"}, {Action::leave, "leave"}};
    if (decision.action == Action::none || decision.action == Action::withdraw) return;
    auto text = decision.action == Action::join ? "" : verbs.at(decision.action);
    if (const auto& candidate = decision.candidate) {
      text += asText(candidate->network.ssidData);
      if (candidate->network.rssi == -60) text += "2";
      if (candidate->needsAccount() && decision.mayAsk) text += "?";
      joining_ = candidate->network;
    }
    decisions_.push_back(text);
  }

  void hear(const std::string& list) {
    std::vector<Policy::Candidate> heard;
    std::istringstream names{list};
    for (std::string name; std::getline(names, name, '+');) heard.push_back(candidate(name));
    note(policy_.networksHeard(std::move(heard), now()));
  }
  void change(Link next) {
    const auto before = std::exchange(link_, std::move(next));
    if (link_.isJoined()) lastNetwork_ = link_.network;
    note(policy_.linkChanged(before, now()));
  }
  void join(bool isAutomatic) {
    isBusy_ = true;
    change({.isPowerOn = true, .network = joining_, .details = {.isAuthenticated = true}});
    isBusy_ = false;
    note(policy_.joinEnded({.isAutomatic = isAutomatic}, std::nullopt, now()));
  }
  void fail(std::int32_t status) {
    note(policy_.joinEnded({.isAutomatic = true, .userID = user_}, outcomeOf(status), now()));
  }
  void answer(std::int32_t status) { note(policy_.userAnswered(user_.value(), outcomeOf(status), now())); }

  void pause() {
    decisions_.push_back(fmt::format("{}s", (policy_.searchAt() - time_).seconds()));
    time_ = policy_.searchAt();
    note(policy_.proceed(now()));
  }
  void beginClientsJoin() {
    clientsJoin_ = {};
    note(policy_.joinWillBegin(clientsJoin_, now()));
    isBusy_ = true;
  }
  void failClientsJoin() {
    link_ = {.isPowerOn = true};
    isBusy_ = false;
    note(policy_.joinEnded(clientsJoin_, outcomeOf(errors::networkUnreachable), now()));
  }

  const std::map<std::string, std::function<void()>> steps_{
      {"hour", [this] { time_ += 1h; }},
      {"pause", [this] { pause(); }},
      {"start", [this] { note(policy_.start(now())); }},
      {"retry", [this] { note(policy_.retry(now())); }},

      {"off", [this] { change({}); }},
      {"on", [this] { change({.isPowerOn = true}); }},
      {"lost", [this] { change({.isPowerOn = true, .wasLostInvoluntarily = true}); }},
      {"left", [this] { change({.isPowerOn = true}); }},
      {"left-to-join", [this] { change({.isPowerOn = true, .wasLeftToJoin = true}); }},
      {"held", [this] { change({.isPowerOn = true, .isHeld = true}); }},

      {"none", [this] { hear(""); }},
      {"refused", [this] { note(policy_.networksHeard(std::nullopt, now())); }},
      {"ok", [this] { join(/*isAutomatic=*/true); }},
      {"wrong", [this] { fail(kM11InvalidPMKErr); }},
      {"unsupported", [this] { fail(kM11AuthAlgorithmUnsupportedErr); }},
      {"full", [this] { fail(kM11TimeoutErr); }},
      {"missing", [this] { fail(rawValue(CredentialStatus::itemNotFound)); }},
      {"rejected", [this] { fail(errors::accessDenied); }},
      {"cancelled", [this] { fail(errors::cancelled); }},

      {"client", [this] { beginClientsJoin(); }},
      {"client-ok", [this] { join(/*isAutomatic=*/false); }},
      {"client-fails", [this] { failClientsJoin(); }},

      {"ada", [this] { user_ = 1000; }},
      {"bob", [this] { user_ = 1001; }},
      {"dialogs", [this] { note(policy_.userCame(user_.value(), now())); }},
      {"declines", [this] { answer(errors::cancelled); }},
      {"busy", [this] { answer(errors::busy); }},
      {"errs", [this] { answer(errors::networkUnreachable); }},
  };

  Policy policy_;
  TimePoint time_{1};
  Link link_{.isPowerOn = true};
  std::optional<RdNetwork> lastNetwork_;
  RdNetwork joining_ = candidate("Attic").network;
  Join clientsJoin_;
  bool isBusy_ = false;
  std::optional<std::uint32_t> user_;
  std::vector<std::string> decisions_;
};

TEST(AutoJoinPolicy, Rules) {
  const std::tuple<const char*, const char*, const char*> rules[] = {
      // When the machine searches.
      {"The first search after a change is silent, and then they follow each other ever more slowly",
       "lost none pause none pause none start none pause", "search 5s search offer 10s search offer search 5s search"},
      {"The pauses grow to a minute, or to five if a known network was tried in vain",
       "lost Attic full pause Attic full pause Attic full pause Attic full pause Attic full pause Attic full pause "
       "Attic full pause none pause Office missing pause",
       "search Attic 5s search Attic offer 10s search Attic offer 20s search Attic offer 40s search Attic offer 80s "
       "search Attic offer 160s search Attic offer 300s search offer 60s search Office offer 300s search"},
      {"A router that still refuses after a long absence is soon tried again",
       "lost none pause none pause none pause none pause none pause none pause none pause Attic full pause",
       "search 5s search offer 10s search offer 20s search offer 40s search offer 60s search offer 60s "
       "search offer 60s search Attic offer 80s search"},
      {"A search that the radio has refused is repeated soon", "lost none pause none pause refused pause",
       "search 5s search offer 10s search 5s search"},
      {"Nothing undoes a departure that somebody has chosen", "ada left retry dialogs", ""},
      {"But for a new wish", "left start", "search"},
      {"Another program's join may come to nothing", "left-to-join pause", "30s search"},
      {"A program that holds the station has it alone", "held retry", ""},
      {"The machine comes back afterwards", "held left", "search"},
      {"The machine goes back from a client's join that fails", "client client-fails", "search"},
      {"It does not if it was offline by choice", "left client client-fails", ""},
      {"No join puts off the next search", "lost none client pause client-fails", "search 5s search"},
      {"A radio that was off is back", "lost Attic off on", "search Attic search"},
      {"An access point that keeps dropping the machine is joined ever more slowly",
       "lost Attic ok lost Attic ok lost pause Attic ok hour lost", "search Attic search Attic 5s search Attic search"},

      // Which network it joins.
      {"The network that the user has chosen last is the best", "lost Cafe+Office+Attic full full full",
       "search Office Attic Cafe"},
      {"Of its access points, the strongest is the best", "lost Attic2+Attic full full", "search Attic Attic2"},
      {"One that has just dropped the machine comes last", "lost Attic ok lost Attic2+Attic full",
       "search Attic search Attic2 Attic"},
      {"A rejected account goes to one access point only", "lost Office+Office2+Attic rejected full",
       "search Office Attic"},
      {"One that has refused the machine five times comes after the others until it works again",
       "lost Attic+Attic+Attic+Attic+Attic+Attic+Cafe full full full full full ok hour lost Attic+Cafe full ok hour "
       "lost Attic+Cafe",
       "search Attic Attic Attic Attic Attic Cafe search Cafe Attic search Attic"},
      {"So does one that has dropped it five times",
       "lost Attic+Cafe ok lost Attic+Cafe ok lost pause Attic+Cafe ok lost pause Attic+Cafe ok lost pause "
       "Attic+Cafe ok lost pause Attic+Cafe ok hour lost Attic+Cafe",
       "search Attic search Attic 5s search Attic 10s search Attic 20s search Attic 40s search Cafe search Cafe"},
      {"Whenever the machine comes back, such a network gets one more try",
       "lost Attic+Attic+Attic+Attic+Attic+Cafe full full full full full ok off on Attic+Cafe full ok off on "
       "Attic+Cafe ok hour lost Attic+Cafe",
       "search Attic Attic Attic Attic Attic Cafe search Attic Cafe search Attic search Attic"},
      {"None is worse than the others while no network lets the machine in",
       "lost Attic+Attic+Attic+Attic+Attic+Cafe full full full full full full pause Attic+Cafe",
       "search Attic Attic Attic Attic Attic Cafe 5s search Attic"},
      {"One whose account was missing does not",
       "lost Office+Office+Office+Office+Office+Office+Cafe missing missing missing missing missing",
       "search Office Office Office Office Office Office"},
      {"A phone's hotspot is only offered", "lost Phone pause Phone", "search 5s search offer"},

      // Whom it asks.
      {"A user is asked for a wrong password, one question at a time",
       "ada lost Attic wrong pause Attic wrong pause Attic wrong",
       "search Attic 5s search Attic ask:Attic 10s search Attic"},
      {"A refused authentication algorithm may mean a wrong password too",
       "ada lost Attic unsupported pause Attic unsupported", "search Attic 5s search Attic ask:Attic"},
      {"An open network that refuses the machine has no password to ask for", "ada lost Cafe wrong pause Cafe wrong",
       "search Cafe 5s search Cafe offer"},
      {"One who declines gets another way online at once",
       "ada lost Attic wrong pause Attic wrong declines Attic wrong",
       "search Attic 5s search Attic ask:Attic search Attic offer"},
      {"The next user is asked too", "ada lost Attic wrong pause Attic wrong bob pause Attic wrong",
       "search Attic 5s search Attic ask:Attic 10s search Attic ask:Attic"},
      {"One who is busy is asked later", "ada lost Attic wrong pause Attic wrong busy pause Attic wrong pause",
       "search Attic 5s search Attic ask:Attic 10s search Attic ask:Attic 20s search"},
      {"One whose answer has failed reads why",
       "ada lost Attic wrong pause Attic wrong errs pause Attic wrong pause Attic wrong",
       "search Attic 5s search Attic ask:Attic 10s search Attic 5s search Attic ask:Attic"},
      {"A user is asked for an account until they decline",
       "ada lost Office missing pause Office missing pause Office cancelled pause Office",
       "search Office 5s search Office? offer 10s search Office? offer 20s search Office"},
      {"That of the lost network may have expired, and is asked for at once", "lost Office ok ada lost Attic+Office",
       "search Office search Office?"},
      {"A user who comes may have the account for a better network",
       "lost Office+Attic missing ok ada dialogs left Office+Attic", "search Office Attic leave search Office"},
      {"Nobody who comes changes what somebody has chosen", "lost Office+Attic missing client client-ok ada dialogs",
       "search Office Attic"},
  };
  for (const auto& [rule, script, decisions] : rules) EXPECT_EQ(AutoJoinScript{}.play(script), decisions) << rule;
}

}  // namespace
}  // namespace standins::radiantd
