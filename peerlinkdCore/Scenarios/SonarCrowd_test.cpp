#include <deque>

#include <gmock/gmock.h>

#include "platform/errors/ErrorNumber.h"
#include "platform/queue/EdgeFaults.h"
#include "standins/radio/Air/Air.h"
#include "testing/AwaitResult.h"
#include "testing/FennelNode.h"
#include "testing/Seeds.h"
#include "testing/SonarService.h"

namespace peerlink::sonarCrowd {
namespace {

using DNSRecords::RecordType;
using standins::radio::Role, standins::radio::SimulatedAir;

constexpr const char* printerNames[] = {"Laser", "Inkjet", "Plotter"};

DNSRecords::Browse questionFor(const std::string& name) { return {RecordType::SRV, SonarInstance{name}.ptr}; }

/// A machine whose DNS-SD service offers printers and looks for those of the others.
struct Machine {
  Machine(platform::Simulation& simulation, const std::string& name, SonarService::Link link)
      : host{name},
        link{link},
        node{simulation, name, 0, {.preferences = {{"enableUserspaceP2POptions", 8}}}},
        sonar{std::in_place, node, link} {}

  void restartService() {
    offers.clear();
    questions.clear();
    records.clear();
    isBrowsing = false;
    sonar.emplace(node, link);
  }

  void ask(const std::string& name) {
    questions.insert(name);
    sonar->start(questionFor(name));
  }

  void takeBack(const std::string& name) {
    if (questions.erase(name) > 0) sonar->stop(questionFor(name));
  }

  void toggleOffer(const std::string& name) {
    const auto offer = offers.extract(name);
    if (!offer) return sonar->advertise(offers.emplace(name, makeOffer(name)).first->second);
    sonar->stop(offer.mapped().srv);
    sonar->stop(offer.mapped().txt);
    sonar->stop(offer.mapped().ptr);
  }

  /// Offers the same printers again, in any order.
  void restartOffers() {
    std::vector<std::string> names;
    for (const auto& [name, offer] : offers) names.insert(names.begin() + randomBelow(names.size() + 1), name);
    for (const auto& name : names) toggleOffer(name);
    for (const auto& name : names) toggleOffer(name);
  }

  void setInRange(bool isInRange) {
    node.radio().configure([&](auto& radio) { radio.isInRange = isInRange; });
  }

  /// The DNS-SD service gives a new record before it takes back the old one.
  void changeOffer(const std::string& name) {
    const auto offer = offers.find(name);
    if (offer == offers.end()) return;
    const auto replace = [&](auto& record, const auto& next) {
      if (record == next) return;
      sonar->start(next);
      sonar->stop(std::exchange(record, next));
    };
    const auto next = makeOffer(name);
    randomBelow(2) == 0 ? replace(offer->second.txt, next.txt) : replace(offer->second.srv, next.srv);
  }

  SonarInstance makeOffer(const std::string& name) const {
    SonarInstance offer{name, host, static_cast<std::uint16_t>(100 + randomBelow(100))};
    offer.txt.userInfo = {1, static_cast<std::uint8_t>('a' + randomBelow(20))};
    return offer;
  }

  /// Gives the records of that kind that the DNS-SD service has for a printer.
  std::set<std::string> known(const std::string& kind, const std::string& name) const {
    std::set<std::string> events;
    for (const auto& event : records) {
      if (event.starts_with("add " + kind + "(name: " + name)) events.insert(event);
    }
    return events;
  }

  void takeNews() {
    for (const auto& event : sonar->takeEvents()) {
      if (event.starts_with("add ")) records.insert(event);
      if (event.starts_with("remove ")) records.erase("add " + event.substr(7));
    }
  }

  Role role() const { return link == SonarService::Link::fennel ? Role::fennel : Role::nan; }

  DNSRecords::AAAA address() { return DNSRecords::AAAA::forPeer(host, {node.radio().address(role())}); }

  const std::string host;
  const SonarService::Link link;
  FennelNode node;
  std::optional<SonarService> sonar;
  bool isBrowsing = false;
  std::map<std::string, SonarInstance> offers;
  std::set<std::string> questions;  ///< These names have been asked for and not been taken back.
  std::set<std::string> records;    ///< The DNS-SD service has these, each as the event that added it.
};

/// Three machines that share one of the links. Their services' calls cross each other, resets, refusals and deaths, and
/// the air loses up to a fifth of its frames.
class SonarCrowd : public testing::TestWithParam<std::uint64_t> {
 protected:
  SonarCrowd() {
    const auto link = GetParam() % 2 == 0 ? SonarService::Link::fennel : SonarService::Link::wiFiAware;
    for (const auto* name : {"attic", "cellar", "porch"}) machines.emplace_back(simulation, name, link);
  }

  /// The last browse or advertise ends the datapaths without a word, so the DNS-SD service itself forgets their
  /// records.
  void toggleBrowse(Machine& machine) {
    const auto question = SonarInstance{"any"}.ptr.identifier;
    machine.isBrowsing = !machine.isBrowsing;
    if (machine.isBrowsing) return machine.sonar->start(question);
    platform::awaitResult<std::optional<hopkit::Error>>(
        simulation, [&](auto done) { machine.sonar->discovery.stop({keyData(question), valueData(question)}, done); });
    machine.takeNews();
    if (machine.sonar->hasEnded()) return;
    for (const auto* name : printerNames) EXPECT_THAT(machine.known("TXT", name), testing::IsEmpty()) << machine.host;
    if (machine.offers.empty()) machine.records.clear();
  }

  /// A daemon gives up when the driver is too busy for it at its start.
  void restartWhatHasEnded() {
    simulation.settle();
    for (auto& machine : machines) {
      if (machine.node.daemon().hasEnded()) machine.node.startDaemon();
      if (machine.sonar->hasEnded()) machine.restartService();
    }
  }

  void causeTrouble() {
    auto& machine = anyOf(machines);
    const std::string name = anyOf(printerNames);
    switch (randomBelow(30)) {
      case 0:
        return machine.restartService();
      case 1:
        machine.node.startDaemon();
        return machine.restartService();
      case 2:
      case 3:
        return machine.node.radio().reset();
      case 4:
      case 5:
        return machine.node.radio().refuse(
            {.status = platform::errors::busy, .every = 1 + randomBelow(4), .times = 1 + randomBelow(2)});
      case 6:
      case 7:
        return toggleBrowse(machine);
      case 8:
      case 9:
      case 10:
        return machine.ask(name);
      case 11:
        return machine.takeBack(name);
      case 12:
      case 13:
      case 14:
      case 15:
        return machine.toggleOffer(name);
      case 16:
        return machine.restartOffers();
      case 17:
        return machine.setInRange(randomBelow(2) == 0);
      case 18:
        return machine.node.radio().removeInterface(machine.role());
      case 19:
      case 20:
        return machine.node.radio().restoreInterface(machine.role());
      default:
        return machine.changeOffer(name);
    }
  }

  /// Gives the events that may add a record of the machine's offer. While others still have its former address, a
  /// machine that comes back with another one goes by that address and not by its name.
  static std::set<std::string> addedBy(Machine& machine, const std::string& name, auto SonarInstance::* record) {
    const auto found = machine.offers.find(name);
    if (found == machine.offers.end()) return {};
    auto nameless = found->second;
    nameless.srv.hostname = hexString(machine.address().address.address);
    return {added(found->second.*record), added(nameless.*record)};
  }

  /// Gives the events that may add a record of the offers that the machine can know of.
  std::set<std::string> offered(const Machine& machine, const std::string& name, auto SonarInstance::* record) {
    std::set<std::string> events;
    for (auto& other : machines) {
      if (&other != &machine) events.merge(addedBy(other, name, record));
    }
    return events;
  }

  /// Of several machines that offer a printer of one name, any may be the one that the DNS-SD service has heard of.
  void expectTruth(Machine& machine, const std::string& kind, auto SonarInstance::* record) {
    machine.takeNews();
    for (const std::string name : printerNames) {
      const auto offered = this->offered(machine, name, record);
      const auto known = machine.known(kind, name);
      EXPECT_EQ(machine.records.contains(added(SonarInstance{name}.ptr)), !offered.empty()) << machine.host << name;
      if (!offered.empty()) {
        EXPECT_THAT(known, testing::ElementsAre(testing::AnyOfArray(offered))) << machine.host;
      } else if (kind == "TXT" || machine.link == SonarService::Link::fennel) {
        EXPECT_THAT(known, testing::IsEmpty()) << machine.host;  // On NAN, a datapath may outlast its service.
      }
    }
  }

  /// Of several machines that offer a printer of one name, the text and the port are those of the same one.
  void expectOneSource(const Machine& machine, const std::string& name) {
    const auto has = [&](const std::string& event) { return machine.records.contains(event); };
    EXPECT_TRUE(std::ranges::any_of(machines,
                                    [&](auto& other) {
                                      return std::ranges::any_of(addedBy(other, name, &SonarInstance::txt), has) &&
                                             std::ranges::any_of(addedBy(other, name, &SonarInstance::srv), has);
                                    }))
        << machine.host << name;
  }

  void expectAddresses(const Machine& machine) {
    for (auto& other : machines) {
      for (const auto& [name, offer] : other.offers) {
        if (!machine.records.contains(added(offer.srv))) continue;
        EXPECT_THAT(machine.records, testing::Contains(added(other.address()))) << machine.host;
      }
    }
  }

  platform::Simulation simulation{GetParam()};
  std::deque<Machine> machines;
};
INSTANTIATE_TEST_SUITE_P(Seeds, SonarCrowd, seeds(4));

TEST_P(SonarCrowd, BrowsersBelieveWhatIsOffered) {
  SimulatedAir::current().loss = 0.1 * static_cast<double>(GetParam() / 2 % 3);
  platform::EdgeFaults::current().setRate(platform::EdgeFault::driverRequestIsLate, 20);
  for (int step = 0; step < 60; ++step) {
    causeTrouble();
    if (randomBelow(2) == 0) simulation.runFor(1ms * randomBelow(3000));
    if (randomBelow(4) == 0) restartWhatHasEnded();
  }
  SimulatedAir::current().loss = 0;
  platform::EdgeFaults::current().setRate(platform::EdgeFault::driverRequestIsLate, 0);
  for (auto& machine : machines) {
    machine.node.radio().restoreInterface(machine.role());
    machine.node.radio().stopRefusing();
    machine.setInRange(true);
  }
  simulation.runFor(30s);  // A daemon may still wait for late answers before it offers its service.
  restartWhatHasEnded();
  simulation.runFor(180s);
  for (auto& machine : machines) {
    if (!machine.isBrowsing) continue;
    expectTruth(machine, "TXT", &SonarInstance::txt);
    for (const auto& name : machine.questions) {
      if (offered(machine, name, &SonarInstance::srv).empty()) continue;
      EXPECT_THAT(machine.known("SRV", name), testing::SizeIs(1)) << machine.host << " has no answer for " << name;
    }
    for (const auto* name : printerNames) machine.ask(name);
  }
  simulation.runFor(60s);
  for (auto& machine : machines) {
    if (!machine.isBrowsing) continue;
    expectTruth(machine, "SRV", &SonarInstance::srv);
    for (const std::string name : printerNames) {
      if (!offered(machine, name, &SonarInstance::srv).empty()) expectOneSource(machine, name);
    }
    expectAddresses(machine);
  }

  for (auto& machine : machines) machine.sonar.reset();
  simulation.runFor(60s);
  for (auto& machine : machines) {
    EXPECT_EQ(machine.node.census(), NANCensus{});
    EXPECT_FALSE(machine.node.isFennelEnabled());
  }
  EXPECT_EQ(simulation.pendingAlarms(), 0);
}

}  // namespace
}  // namespace peerlink::sonarCrowd
