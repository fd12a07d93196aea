#include <gmock/gmock.h>

#include "WlanCtl/WlanCtlAPI/Bridge/ClientFramework.h"
#include "WlanCtl/WlanCtlAPI/Fields/Record.h"
#include "frameworks/hopkit/FennelMsgportDelegates.h"
#include "frameworks/hopkit/PeerlinkMsgportProtocol.h"
#include "frameworks/hopkit/ResponderMsgport.h"
#include "platform/log/Log.h"
#include "platform/msgport/Entitlements.h"
#include "platform/msgport/Listener.h"
#include "platform/queue/MorvaneQueue.h"
#include "platform/system/Setting.h"
#include "testing/BoundLibrary.h"

namespace wlanctl {
namespace {

using namespace hopkit;
using namespace platform::msgport;
using platform::Array, platform::ByteString, platform::Dictionary, platform::Value;
using testing::ElementsAre;
using Bandwidth = WiFiChannel::Bandwidth;

/// What the daemon answers, and what it has been told.
struct Script {
  PeerlinkFennelState state;
  std::vector<Dictionary> peers;
  Dictionary statistics;
  PeerlinkError responderCode = PeerlinkError::success;
  PeerlinkError transactionCode = PeerlinkError::success;
  std::optional<platform::ErrorObject> registrationError;

  std::vector<std::string> calls;
  std::vector<std::weak_ptr<Connection>> responders;
};

/// As much of the daemon's protocol as the bridge needs.
struct BridgeRequests {
  static constexpr auto protocolName = PeerlinkMsgportProtocol::protocolName;
  virtual ~BridgeRequests() = default;
  virtual void queryFennelState(Reply<std::optional<PeerlinkFennelState>> reply) = 0;
  virtual void queryPeers(Reply<PeerlinkError> reply) = 0;
  virtual void queryFennelStatistics(Reply<Dictionary> reply) = 0;
  virtual void queryActiveServiceUniqueIdentifiers(Reply<std::vector<std::string>> reply) = 0;
  virtual void createMsgportResponder(PeerlinkMsgportResponderType type, Reply<PeerlinkError> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(BridgeRequests, (),
                      (queryFennelState, queryPeers, queryFennelStatistics, queryActiveServiceUniqueIdentifiers,
                       createMsgportResponder))

/// Plays the daemon on one connection.
struct ScriptedSession final : PeerlinkMsgportListenerProtocol,
                               BridgeRequests,
                               PeerlinkSPITransactionResponderMsgport,
                               FennelServiceDiscoveryManagerMsgport,
                               std::enable_shared_from_this<ScriptedSession> {
  ScriptedSession(Script& script, const std::shared_ptr<Connection>& client, Endpoint endpoint)
      : script{script}, client{client}, endpoint{std::move(endpoint)} {}

  template <Protocol P>
  void offer() {
    client.lock()->setExportedObject(ExportedObject::as<P>(shared_from_this()));
  }

  void endpointForType(PeerlinkEndpointType, const std::string&, Reply<Endpoint> reply) override { reply(endpoint); }

  void queryFennelState(Reply<std::optional<PeerlinkFennelState>> reply) override { reply(script.state); }
  void queryFennelStatistics(Reply<Dictionary> reply) override { reply(script.statistics); }
  void queryActiveServiceUniqueIdentifiers(Reply<std::vector<std::string>> reply) override { reply({"a", "b", "c"}); }
  void queryPeers(Reply<PeerlinkError> reply) override {
    for (const auto& peer : script.peers) {
      client.lock()->call<&PeerlinkFennelPeerQueryMsgportDelegate::addedPeer>(peer, Reply<std::monostate>{});
    }
    reply(PeerlinkError::success);
  }
  void createMsgportResponder(PeerlinkMsgportResponderType type, Reply<PeerlinkError> reply) override {
    reply(script.responderCode);
    if (script.responderCode != PeerlinkError::success) return;
    script.responders.push_back(client);
    if (type == PeerlinkMsgportResponderType::transaction) offer<PeerlinkSPITransactionResponderMsgport>();
    if (type == PeerlinkMsgportResponderType::trafficPolicy) offer<FennelServiceDiscoveryManagerMsgport>();
  }

  void beginTransaction(PeerlinkSPITransactionType type, Reply<PeerlinkError> reply) override {
    script.calls.push_back(fmt::format("begin {}", platform::rawValue(type)));
    reply(script.transactionCode);
  }
  void endTransaction(PeerlinkSPITransactionType type, Reply<PeerlinkError> reply) override {
    script.calls.push_back(fmt::format("end {}", platform::rawValue(type)));
    reply(script.transactionCode);
  }

  void trafficRegistration(FennelTrafficRegistrationConfiguration traffic, bool isEnabled,
                           Reply<Outcome> reply) override {
    script.calls.push_back(fmt::format("{} {} {} {}", isEnabled ? "set" : "clear", traffic.uniqueIdentifier,
                                       platform::hexString(traffic.peerAddress.data), traffic.options));
    reply(script.registrationError);
  }
  void reserveTrafficRegistrations(FennelTrafficRegistrationConfiguration, bool, Reply<Outcome>) override {}
  void setFennelSuspendedState(bool, Reply<Outcome>) override {}

  Script& script;
  const std::weak_ptr<Connection> client;
  const Endpoint endpoint;
};

void setEntitled(bool isEntitled) {
  const Dictionary entry{{"Program", platform::Process::current().identity().executable},
                         {"Entitlements", Dictionary{{peerlinkEntitlement, isEntitled}}}};
  platform::writeConfigurationFile(entitlementTablePath(), {{"Clients", Array{entry}}});
}

constexpr std::uint8_t untouched = 0xEE;

/// A record as the caller gave it, but for the patches.
ByteString patched(std::size_t length, const std::vector<BoundLibrary::Patch>& patches, std::uint8_t fill = untouched) {
  ByteString record(length, fill);
  for (const auto& [offset, bytes] : patches) RecordWriter{record}.putBytes(offset, bytes);
  return record;
}

class BridgeTest : public testing::Test, protected BoundLibrary {
 protected:
  BridgeTest() { setEntitled(true); }

  void startDaemon() {
    daemon.emplace(platform::Machine::current(), platform::Process::Identity{"/usr/libexec/peerlinkd"});
    daemon->run([&] {
      const platform::SerialQueue queue{"daemon"};
      const auto link = listen(Listener::anonymous(queue, offering<BridgeRequests>({})));
      listen(Listener::named(peerlinkServiceName, queue, offering<PeerlinkMsgportListenerProtocol>(link)));
    });
  }

  std::int32_t get(std::int32_t type, ByteString& data) { return send(Morvane80211RawGet, type, data); }
  std::int32_t set(std::int32_t type, ByteString data) { return send(Morvane80211RawSet, type, data); }

  std::int32_t send(decltype(Morvane80211RawGet) raw, std::int32_t type, ByteString& data) {
    request = {.req_type = type, .req_len = static_cast<std::uint32_t>(data.size()), .req_data = data.data()};
    return raw(handle, &request);
  }

  ByteString got(std::int32_t type, std::size_t length) {
    ByteString data(length, untouched);
    EXPECT_EQ(get(type, data), 0) << type;
    return data;
  }

  Script script;
  std::optional<platform::Process> daemon;
  morvane80211req request{};
  platform::LogCapture log;

 private:
  static Endpoint listen(Listener listener) {
    listener.resume();
    const auto kept = std::make_shared<Listener>(std::move(listener));
    platform::Process::current().keep(kept);
    return kept->endpoint();
  }

  template <Protocol P>
  Listener::Delegate offering(const Endpoint& link) {
    return [this, link](const std::shared_ptr<Connection>& connection) {
      std::make_shared<ScriptedSession>(script, connection, link)->offer<P>();
      connection->resume();
      return true;
    };
  }
};

using BridgeBinding = BridgeTest;

TEST_F(BridgeBinding, TakesAnEntitledProcessThatNamesTheFennelInterface) {
  const auto isBridged = [&](const char* name) {
    EXPECT_EQ(Morvane80211BindToInterface(handle, name), 0);
    ByteString zeros(4);
    return get(MORVANE80211_IOC_FENNEL_GUARD_TIME, zeros) == 0;
  };
  EXPECT_TRUE(isBridged("fennel0"));
  EXPECT_TRUE(radio.requests().empty());
  EXPECT_FALSE(isBridged("en0"));
  setEntitled(false);
  EXPECT_FALSE(isBridged("fennel0"));
  EXPECT_EQ(log.count("fennel0 using compatibility mode"), 1U);
}

TEST_F(BridgeBinding, GoesToTheDriverWithoutTheFramework) {
  const auto& missing = platform::Process::current().the<ClientFramework>(platform::SharedLibrary{"nosuch"});
  EXPECT_EQ(Morvane80211BindToInterface(handle, "fennel0"), 0);
  EXPECT_FALSE(log.contains("compatibility mode"));
  EXPECT_FALSE(missing.requestor.beginTransaction({}));
}

TEST_F(BridgeBinding, HaltsMonitoringAndStartsNone) {
  int releases = 0;
  const Morvane80211EventBlock block{.invoke = [](void*, std::uint32_t, void*, std::uint32_t) {},
                                     .release = [](void* count) { ++*static_cast<int*>(count); },
                                     .context = &releases};
  MorvaneQueue queue{platform::SerialQueue{"events"}};
  ASSERT_EQ(Morvane80211RawEventMonitoringInit(handle, &queue, block), 0);
  ASSERT_EQ(Morvane80211BindToInterface(handle, "fennel0"), 0);
  simulation.settle();
  EXPECT_EQ(releases, 1);

  EXPECT_EQ(Morvane80211RawEventMonitoringInit(handle, &queue, block), 0);
  EXPECT_EQ(releases, 2);
  EXPECT_EQ(Morvane80211StartMonitoringEvent(handle, 1), kM11ParamErr);
}

class Bridge : public BridgeTest {
 protected:
  Bridge() {
    startDaemon();
    Morvane80211BindToInterface(handle, "fennel0");
  }

  Value copied(std::int32_t type) {
    MorvaneValueRef value = nullptr;
    EXPECT_EQ(Morvane80211CopyValue(handle, type, nullptr, &value), 0);
    return platform::adoptRef(value);
  }

  std::int32_t registerTandem() { return set(164, patched(184, {{16, {'T'}}, {168, {1}}}, 0)); }
};

TEST_F(Bridge, WritesOnlyTheFieldsThatTheStateGives) {
  script.state = {.isEnabled = true,
                  .substate = 0x105,
                  .peerMasterChannel{6},
                  .peerPrimaryPreferredChannel{149},
                  .peerSecondaryPreferredChannel{44}};
  EXPECT_EQ(got(117, 12), patched(12, {{8, {1, 0, 0, 0}}}));
  EXPECT_EQ(got(132, 8), patched(8, {{4, {6, 0, 0, 0}}}));
  EXPECT_EQ(got(148, 24), patched(24, {{8, {5, 1, 0, 0}}}));
  EXPECT_EQ(got(164, 184), patched(184, {{168, {3, 0, 0, 0}}}));
  EXPECT_EQ(got(205, 8), patched(8, {{4, {44, 0, 0, 0}}}));
  EXPECT_EQ(got(217, 8), patched(8, {{4, {0, 0, 0, 0}}}));
  EXPECT_EQ(got(244, 12), patched(12, {{4, {149, 0, 6, 0, 44, 0}}}));

  daemon.reset();
  EXPECT_EQ(got(117, 12), patched(12, {{8, {0, 0, 0, 0}}}));
}

TEST_F(Bridge, TheChannelSequenceIsCutToItsRoom) {
  script.state.channelSequence = {
      {.channelNumber = 52, .bandwidth = Bandwidth::width80MHz, .is5GHz = true, .isDFS = true},
      {.channelNumber = 6, .bandwidth = Bandwidth::width20MHz, .is2_4GHz = true},
      {.channelNumber = 5, .bandwidth = Bandwidth{9}}};
  EXPECT_EQ(got(129, 400),
            patched(400, {{5, {3}}, {16, {52, 0, 0, 0, 0x10, 0x05}}, {28, {6, 0, 0, 0, 0x0A}}, {40, {5}}}, 0));

  script.state.channelSequence.assign(300, {44});
  const auto full = got(129, 400);
  EXPECT_EQ(full[5], 32);
  EXPECT_THAT(std::span{full}.last(12), ElementsAre(44, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0));
}

TEST_F(Bridge, RefusesOrAnswersWithZeros) {
  ByteString eight(8);
  EXPECT_EQ(set(117, ByteString(12)), kM11NotSupportedErr);
  EXPECT_EQ(Morvane80211LastError(), kM11NotSupportedErr);
  EXPECT_EQ(get(117, eight), kM11ParamErr);
  EXPECT_EQ(set(164, eight), kM11ParamErr);
  for (const auto type : {97, 116, 117}) {
    morvane80211req withoutData{.req_type = type, .req_len = 12};
    EXPECT_EQ(Morvane80211RawGet(handle, &withoutData), kM11ParamErr);
  }
  EXPECT_FALSE(log.contains("unsupported"));

  EXPECT_EQ(get(300, eight), kM11NotSupportedErr);
  EXPECT_TRUE(log.contains("unsupported get ioctl on fennel0 for unknown Morvane80211_IOC_[300]"));
  EXPECT_EQ(got(116, 20), ByteString(20));
  EXPECT_EQ(got(163, 8), ByteString(8));
  EXPECT_EQ(log.count("unsupported get for MORVANE80211_IOC_FENNEL_S"), 2U);
}

TEST_F(Bridge, SpeaksForTheInfrastructureInterface) {
  answer(MORVANE80211_IOC_OP_MODE, {{4, {7}}});
  EXPECT_EQ(got(15, 8)[4], 7);
  EXPECT_STREQ(request.req_if_name, "en0");
  EXPECT_EQ(got(97, 5), patched(5, {{0, {'e', 'n', '0', 0}}}));
  EXPECT_EQ(got(96, 4), patched(4, {}));
  EXPECT_EQ(request.req_val, 6);

  ByteString data(3);
  EXPECT_EQ(get(97, data), kM11NoMemoryErr);
  radio.configure([](auto& configuration) { configuration.opensUserClients = false; });
  radio.refuse({.status = platform::errors::busy, .number = platform::drvbus::Request::power});
  EXPECT_EQ(get(19, data), -1);
  EXPECT_EQ(Morvane80211LastError(), platform::errors::busy);

  radio.unplug();
  EXPECT_EQ(get(19, data), kM11NotSupportedErr);
  EXPECT_EQ(get(97, data), kM11ParamErr);
}

TEST_F(Bridge, ThePeerDatabaseIsCutToItsRoom) {
  script.peers.resize(150);
  script.peers[0] = {{"STATION_HOSTNAME", "Küche"},
                     {"STATION_MAC", ByteString{1, 2, 3, 4, 5, 6, 7}},
                     {"STATION_FENNEL_ELECTION_METRIC", 530U},
                     {"STATION_RSSI", -61},
                     {"STATION_FENNEL_SERVICES", Array(12, std::string(70, 's'))}};
  script.peers[1] = {{"STATION_HOSTNAME", std::string(32, 'h')}};
  const auto peers = *copied(MORVANE80211_IOC_FENNEL_PEER_DATABASE).as<Array>();
  ASSERT_EQ(peers.size(), 100U);
  EXPECT_EQ(peers[0]["STATION_HOSTNAME"], "Küche");
  EXPECT_EQ(peers[0]["STATION_RSSI"], -61);
  EXPECT_EQ(peers[0]["STATION_FENNEL_SERVICES"], Array(10, std::string(63, 's')));

  const auto raw = got(203, 208'480);
  const RecordReader record{raw};
  EXPECT_THAT(record.bytes(0, 8), ElementsAre(untouched, untouched, untouched, untouched, 100, 0, 0, 0));
  EXPECT_THAT(record.bytes(8 + 32, 7), ElementsAre(1, 2, 3, 4, 5, 6, untouched));
  EXPECT_THAT(record.bytes(8 + 80, 5), ElementsAre(0x12, 2, 0, 0, untouched));
  EXPECT_THAT(record.bytes(8 + 1405 + 62, 3), ElementsAre('s', 0, 's'));
  EXPECT_THAT(record.bytes(8 + 2064 + 30, 2), ElementsAre('h', 0));
  EXPECT_EQ(record.at<std::int64_t>(8 + 2064 + 92), 0);
  EXPECT_EQ(raw[8 + 100 * 2064 + 92], untouched);
}

TEST_F(Bridge, StatisticsComeBackAsTheDaemonGaveThem) {
  const Dictionary bin{{"FENNEL_STATS_HISTOGRAM_BIN_START", -80.0},
                       {"FENNEL_STATS_HISTOGRAM_BIN_END", -60.0},
                       {"FENNEL_STATS_HISTOGRAM_BIN_VALUE", 4}};
  const Dictionary state{{"FENNEL_STATS_STATE_COUNT", 2}, {"FENNEL_STATS_STATE_DURATION", std::int64_t{1} << 40}};
  script.statistics = {{"FENNEL_STATS_NUM_PEERS", 0x103},
                       {"FENNEL_STATS_DYNSDB_ALLOWED", 9},
                       {"FENNEL_STATS_PARENTRSSI", Array(5, bin)},
                       {"FENNEL_STATS_STATES", Array(60, state)}};
  const auto statistics = copied(MORVANE80211_IOC_FENNEL_STATISTICS);
  EXPECT_EQ(statistics["FENNEL_STATS_NUM_PEERS"], 3);
  EXPECT_EQ(statistics["FENNEL_STATS_RXBYTES"], 0);
  EXPECT_EQ(statistics["FENNEL_STATS_PARENTRSSI"], Array(3, bin));
  EXPECT_EQ(statistics["FENNEL_STATS_STATES"], Array(52, state));

  const auto raw = got(223, 2848);
  EXPECT_THAT(RecordReader{raw}.bytes(2760, 3), ElementsAre(9, 0, untouched));
  for (const auto offset : {0, 88, 304, 356, 1184, 2820}) EXPECT_EQ(raw[offset], untouched) << offset;
}

TEST_F(Bridge, SocialTimeSlotsAreOneTransactionOfTheProcess) {
  EXPECT_EQ(set(163, patched(8, {{4, {1}}}, 0)), 0);
  Morvane80211Close(handle);
  Morvane80211Open(&handle);
  Morvane80211BindToInterface(handle, "fennel0");
  EXPECT_EQ(set(163, patched(8, {{4, {0}}})), 0);
  EXPECT_THAT(script.calls, ElementsAre("begin 9", "end 9"));
  EXPECT_EQ(script.responders.size(), 1U);

  script.transactionCode = PeerlinkError::invalidRequest;
  EXPECT_EQ(set(163, ByteString(8)), kM11GenericErr);
  daemon.reset();
  EXPECT_EQ(set(163, ByteString(8)), kM11GenericErr);
}

TEST_F(Bridge, RegistersAndClearsTraffic) {
  EXPECT_EQ(
      set(164, patched(184, {{4, {2, 0, 0, 0, 0, 9}}, {12, {2}}, {16, {'a', 'b', 'c'}}, {168, {1}}, {172, {0xA}}}, 0)),
      0);
  auto overlong = patched(184, {{12, {200}}, {16, ByteString(128, 'x')}, {172, {0x7}}}, 0);
  EXPECT_EQ(send(Morvane80211RawSet, 164, overlong), 0);
  EXPECT_EQ(overlong[16 + 127], 0);
  Value olderKeys =
      Dictionary{{"FENNEL_TR_UID", "Tandem"}, {"FENNEL_TR_IFNAME", "fennel0"}, {"FENNEL_TR_ACTIVE", true}};
  EXPECT_EQ(Morvane80211Set(handle, 164, 0, platform::borrowedRef(olderKeys), 0), 0);
  EXPECT_EQ(set(164, patched(184, {{16, {0xFF}}}, 0)), kM11ParamErr);
  EXPECT_THAT(script.calls, ElementsAre("set ab 020000000009 3", "clear " + std::string(127, 'x') + " 000000000000 1",
                                        "set Tandem 000000000000 0"));

  script.registrationError = {"somewhere", 16};
  EXPECT_EQ(registerTandem(), 16);
  EXPECT_EQ(Morvane80211LastError(), 16);

  ASSERT_EQ(script.responders.size(), 1U);
  simulation.settle();
  EXPECT_FALSE(script.responders[0].expired());
  Morvane80211Close(std::exchange(handle, nullptr));
  simulation.settle();
  EXPECT_TRUE(script.responders[0].expired());
}

TEST_F(Bridge, RegistersAgainAfterARefusalOrTheDaemonsEnd) {
  script.responderCode = PeerlinkError::unavailable;
  EXPECT_EQ(registerTandem(), 7);
  script.responderCode = PeerlinkError::success;
  EXPECT_EQ(registerTandem(), 0);

  daemon.reset();
  simulation.settle();
  EXPECT_EQ(registerTandem(), 1);
  startDaemon();
  EXPECT_EQ(registerTandem(), 0);
}

}  // namespace
}  // namespace wlanctl
