/*
 * Checks, from hand-written samples, which channels end up in which message fields and which error
 * a missing channel raises. A test queues channels with `simple`, `states` and their wrappers,
 * then `filled` turns the queue into a sample set, runs the matching populatables and returns the
 * message. The queue outlives a call, so a test can add or remove channels and fill again to see
 * what changes. The error belongs to the latest call, so it must be checked before the next one.
 * Many expectations compare the whole printed message, which also catches fields that should have
 * stayed unset.
 */
#include <gmock/gmock.h>

#include "frameworks/radiostat/MessageForms.h"
#include "platform/queue/Simulation.h"
#include "radiostatd/Population/Fills/Population.h"

namespace radiostatd {
namespace {

using ::testing::ElementsAre;

constexpr auto en0 = "Interface en0", en0Chip = "Interface en0 Chip", en0Peer = "Interface en0 Peer 00:00:00:00:00:00";

/// Fills messages from sample sets that are written by hand.
class Fills : public ::testing::Test {
 protected:
  // A channel and its raw sample words. The count of words has to suit the format: one for a
  // simple value, two for each state, one for each histogram bucket.
  struct Sampled {
    countertap::Channel channel;
    std::vector<std::uint64_t> words;
  };

  void simple(std::string group, std::string subgroup, std::string name, std::int64_t value) {
    // The cast keeps the bits of a negative value, so -52 is stored as a huge unsigned word and
    // still reads back as -52 from a signed field.
    sampled.push_back({{.driver = {1, "Test WLAN"}, .group = group, .subgroup = subgroup, .name = name},
                       {static_cast<std::uint64_t>(value)}});
  }

  /// Each state has its residency in microseconds, and has been entered once more than the one before it.
  void states(std::string group, std::string subgroup, std::string name,
              std::vector<std::pair<std::string, std::uint64_t>> residencies) {
    // Borrows the naming from `simple`, then changes the new entry into a state channel. The
    // placeholder word has to be cleared, or it would shift the pairs that follow.
    simple(group, subgroup, name, 0);
    auto& [channel, words] = sampled.back();
    channel.format = countertap::Format::state;
    channel.unit = countertap::Unit::microseconds;
    words.clear();
    for (const auto& [state, residency] : residencies) {
      channel.states.push_back(state);
      // The size is taken after the push, so the entry counts run 1, 2, 3. With "BT" at 6'000 and
      // "Wlan" at 7'000 the words are 6000, 1, 7000, 2.
      words.insert(words.end(), {residency, channel.states.size()});
    }
  }

  // Sends ten times as many frames as it receives, so a sum that mixes up the two directions
  // shows: 100 received go with 1000 sent.
  void frameCounters(const char* group, std::int64_t frames) {
    simple(group, "Rx Counters", "Rx Data Frames", frames);
    simple(group, "Rx Error Counters", "Rx Bad FCS", 0);
    simple(group, "Tx Counters", "Tx Data Frames", 10 * frames);
    simple(group, "dot11 MIB Counters", "CTS Rxd in response to RTS", 0);
  }

  /// Adds the least with which a network-activity message has no error.
  void mandatoryChannels() {
    simple(en0Peer, "DataPath VI", "Total Successfull Completions", 11);
    // Residencies are given in microseconds but expected in whole milliseconds, rounded down:
    // 1'900 becomes 1 and 3'000 becomes 3.
    states(en0, "Average CCA State", "Interface Average CCA State", {{"0-50", 1'900}, {"51-100", 3'000}});
    states(en0, "LQM RSSI State", "LQM RSSI State", {{"good", 1'000}});
    simple(en0, "LQM RSSI", "LQM RSSI value", -52);
    simple(en0Peer, "TxCompletion Latency", "Completion Latency Be", 0);
    // Reshapes the entry just pushed into a histogram, so these lines must directly follow its
    // `simple` call. The two words are the hits of the two buckets, in the same order.
    sampled.back().channel.format = countertap::Format::histogram;
    sampled.back().channel.unitLabel = "ms";
    sampled.back().channel.buckets = {{0, 9}, {10, 99}};
    sampled.back().words = {4, 5};
    frameCounters("Chip", 100);
    simple("Chip", "Rx MAC Counters", "Rx CTS to MAC", 1);
    simple("Chip Frames", "Tx Control Frame Counters", "Tx RTS", 9);
    simple("Rate", "Tx HE Success", "Tx HE Success 0", 1);
    simple(en0Peer, "LQM Link quality monitor measurements", "RSSI (dB)", -53);
    states(en0Peer, "LQM Link quality monitor states", "Tx PER is too high", {{"TRUE", 2'900}, {"FALSE", 7'000}});
  }

  // Compares whole names, in every group at once. Removing "LQM RSSI" therefore leaves "LQM RSSI
  // State" in place.
  void removeSubgroup(std::string_view subgroup) {
    std::erase_if(sampled, [&](const auto& each) { return each.channel.subgroup == subgroup; });
  }

  // Builds everything afresh from `sampled`, so calls share only that queue. The result's `error`
  // replaces the previous one and is empty when nothing was missing.
  Message filled(RecordKey record) {
    std::vector<countertap::Channel> channels;
    for (const auto& each : sampled) channels.push_back(each.channel);
    countertap::SampleSet samples{channels};
    // Lays the words of all channels end to end in the order of the channels; `next` carries the
    // position from one channel to the following one. A channel with too many or too few words
    // would shift every later value.
    for (auto next = samples.words().begin(); const auto& each : sampled)
      next = std::ranges::copy(each.words, next).out;

    const ChannelIndex index{samples};
    Population population{samples, index, "en0"};
    Message message{record};
    // Does not stop at the first match, so several populatables may contribute to one record.
    for (const auto& populatable : populatables) {
      if (message.is(populatable.record)) populatable.populate(message, population);
    }
    error = population.error;
    return message;
  }

  Message controller() { return filled("DPSCS").sub("DPSCS_controllerStats"); }
  static std::string textOf(const Message& message, AnyKey key) {
    return dictionaryRepresentation(message)[key.field().name].description();
  }

  Simulation simulation;
  std::vector<Sampled> sampled;
  std::optional<RSError> error;
};

TEST_F(Fills, ANetworkActivityMessageTakesEveryKindOfChannel) {
  mandatoryChannels();
  simple(en0, "Data Packets", "VO Tx Packets", 3);
  simple(en0, "Data Packets", "Tx Packets", 7);
  simple(en0Chip, "Rx Data Frame Counters", "OFDMA MPDU Data", 8);
  simple("Interface fennel0 Peer 02:00:00:00:00:01", "Manager Config", "Peer Count", 9);
  simple("Interface fennel1", "Manager Config", "Peer Count", 2);
  // The score is 2^32 + 5, and the expected 5 shows that only the low 32 bits reach the field. It
  // also comes from slice 1, so an empty element must hold the place of slice 0.
  simple("WiFi Quality Score Slice 1", "Counters", "Tx Loss Score", (std::int64_t{1} << 32) + 5);
  const auto activity = filled("NWA");
  EXPECT_EQ(error, std::nullopt);

  const auto& interface = activity.list("NWA_interfaceStats")[0];
  EXPECT_EQ(interface.text("NWAIS_role"), "en0");
  // By position in `TrafficCategory`, 4 is `txVO`, 1 is `tx` and 8 is `rxOFDMA`. The last comes
  // from the chip's group, the others from the interface's own.
  EXPECT_EQ(textOf(interface, "NWAIS_packets"),
            "[{traffic = 4, value = 3}, {traffic = 1, value = 7}, {traffic = 8, value = 8}]");
  const auto& peer = interface.list("NWAIS_peers")[0];
  EXPECT_EQ(textOf(peer, "NWAPS_packets"),
            "[{traffic = 4, value = 3}, {traffic = 1, value = 7}, {traffic = 10, value = 8}]");
  EXPECT_EQ(textOf(peer, "NWAPS_acCompletions"), "[{ac = 5, success = 11}]");
  EXPECT_EQ(textOf(peer, "NWAPS_ccas"),
            R"([{residentTime = 1, state = "0-50"}, {residentTime = 3, state = "51-100"}])");
  EXPECT_EQ(textOf(peer, "NWAPS_txLatencyBEs"), R"([{bin = "0 - 9 ms", hits = 4}, {bin = "10 - 99 ms", hits = 5}])");
  EXPECT_EQ(peer.i32("NWAPS_rssiValue"), -52);

  // The peer count of 9 belongs to a peer's group, not to an interface, so the role and the count
  // must both come from "Interface fennel1".
  EXPECT_EQ(textOf(activity, "NWA_fennelIfStats"), R"({peerCount = 2, role = "Interface fennel1"})");
  EXPECT_FALSE(activity.has("NWA_apIfStats"));
  EXPECT_EQ(textOf(activity, "NWA_scores"), "[{}, {txLoss = 5}]");
  EXPECT_EQ(textOf(activity, "NWA_linkQualSample"), "{highTxPerFalse = 7, highTxPerTrue = 2, rSSI = -53}");
}

TEST_F(Fills, TheFirstMissingMandatoryChannelNamesTheError) {
  // Cases that remove two subgroups fix the order of the checks, since just one error is reported.
  // Together they put completions and latency before CCA, then RSSI, frame counters, MCS and
  // lastly output below expected. Removing CCA and latency, for example, must report latency.
  const std::pair<std::vector<std::string_view>, ErrorCode> cases[] = {
      {{"DataPath VI", "Average CCA State"}, ErrorCode::txCompletionsMissing},
      {{"Average CCA State", "LQM RSSI State"}, ErrorCode::ccaMissing},
      {{"LQM RSSI State"}, ErrorCode::rssiMissing},
      {{"LQM RSSI", "Rx MAC Counters"}, ErrorCode::rssiMissing},
      {{"Average CCA State", "TxCompletion Latency"}, ErrorCode::txLatencyBeMissing},
      {{"Rx MAC Counters", "Tx HE Success"}, ErrorCode::txRxFrameCountersMissing},
      {{"Tx Control Frame Counters"}, ErrorCode::txRxFrameCountersMissing},
      {{"Tx HE Success", "LQM Link quality monitor states"}, ErrorCode::heVHTMCSMissing},
      {{"LQM Link quality monitor states"}, ErrorCode::txOutputBelowExpectedMissing},
      {{"LQM Link quality monitor measurements"}, ErrorCode::txOutputBelowExpectedMissing},
  };
  for (const auto& [subgroups, code] : cases) {
    // `mandatoryChannels` appends, so without the clear the channels left from the previous case
    // would hide what this case removes.
    sampled.clear();
    mandatoryChannels();
    for (const auto subgroup : subgroups) removeSubgroup(subgroup);
    filled("NWA");
    EXPECT_EQ(error, code) << subgroups[0];
  }
}

TEST_F(Fills, OnlyTheFirstLevelWithoutAnExactNameIsRelaxed) {
  // The group's name carries a suffix, which uses up the one inexact match that a lookup is
  // allowed. "Commands Issued" is exact and is found, whereas the indented "  Commander Quiesce"
  // would need a second and stays unset.
  simple("Commander (main)", "Counters", "Commands Issued", 1);
  simple("Commander (main)", "Counters", "  Commander Quiesce", 2);
  // Here the group and subgroup are exact, so the indented channel name may still be matched
  // loosely.
  simple("Controller", "Driver Availability", "  Driver Transitioned to Unavailable", 3);
  // Both channels have the same three names; the one sampled first, with 4, is expected to win.
  simple("Countertaper API", "All UpdateReport Calls", "Success", 4);
  simple("Countertaper API", "All UpdateReport Calls", "Success", 5);
  const auto stats = controller();
  EXPECT_EQ(stats.u32("NWACS_commandsIssued"), 1U);
  EXPECT_FALSE(stats.has("NWACS_commanderHalted"));
  EXPECT_EQ(stats.u32("NWACS_controllerResets"), 3U);
  EXPECT_EQ(stats.u32("NWACS_ctpSuccess"), 4U);
}

TEST_F(Fills, AggregatesSumTheSlicesOrElseTakeTheChip) {
  mandatoryChannels();
  // Refills the message on every call, so an `error` checked afterwards belongs to that filling.
  const auto framesAndRTS = [this] {
    const auto sums = controller().sub("NWACS_aggregateMetrics");
    return std::vector{sums.u64("NWAAM_kRxFrames"), sums.u64("NWAAM_kTxFrames"), sums.u64("NWAAM_kCtlTxRTS")};
  };
  EXPECT_THAT(framesAndRTS(), ElementsAre(100, 1000, 9));

  // A single slice is enough to set the chip's figures aside: the sums fall from 100 and 1000 to 2
  // and 20. No slice has an RTS count yet, so that sum is 0 and the error is raised, although the
  // chip still has 9.
  frameCounters("Slice 1", 2);
  EXPECT_THAT(framesAndRTS(), ElementsAre(2, 20, 0));
  EXPECT_EQ(error, ErrorCode::txRxFrameCountersMissing);

  // With both slices complete, the sums are 3 + 2, 30 + 20 and 1 + 6.
  frameCounters("Slice 0", 3);
  simple("Slice Frames: slice  0", "Tx Control Frame Counters", "Tx RTS", 1);
  simple("Slice Frames: slice  1", "Tx Control Frame Counters", "Tx RTS", 6);
  EXPECT_THAT(framesAndRTS(), ElementsAre(5, 50, 7));
  EXPECT_EQ(error, std::nullopt);

  // Takes the sent frames from the chip and both slices. The received sum is then 3, slice 0's
  // share alone, and RTS is 0, so the gap also cuts off what would have been added after it.
  removeSubgroup("Tx Counters");
  EXPECT_THAT(framesAndRTS(), ElementsAre(3, 0, 0));
  EXPECT_EQ(error, ErrorCode::txRxFrameCountersMissing);
}

TEST_F(Fills, NumberedChannelsAndSlicesKeepTheirPositions) {
  // Same subgroup and channel as a rate counter but in an interface's group, so 99 must not appear
  // among the rates.
  simple("Interface fennel0", "Tx HE Success", "Tx HE Success 0", 99);
  // Sampled out of order to show sorting by number rather than by text, where "10" would precede
  // "2". The rates close up to [2, 10, 33], and 34 is left out.
  for (const int rate : {10, 2, 33, 34}) simple("Rate", "Tx HE Success", fmt::format("Tx HE Success {}", rate), rate);
  // Unlike the rates, these values stand at the index of their size: 51 at 1 and 52 at 2. Index 0
  // holds 0 rather than the sampled 50, and size 64 is dropped.
  for (const int size : {2, 0, 1, 64}) {
    simple("AMPDU", "Tx MPDU in AMPDU Usage", fmt::format("Tx MPDU in AMPDU Usage {}", size), 50 + size);
  }
  simple("AMPDU", "Rx MPDU in SU AMPDU Usage", "Total", 99);
  // Equal counters of the two slices are added: 4 + 4 for OMI, and 1 + 1 and 2 + 2 in the bins
  // that carry the channel names.
  for (const auto* slice : {"Slice 0", "Slice 1"}) {
    simple(slice, "OMI Counters", "OMI Tx Success", 4);
    simple(slice, "Tx OFDMA RU Counters", "Tx RU size 26", 1);
    simple(slice, "Tx OFDMA RU Counters", "Tx RU size 106", 2);
  }
  simple("Slice 0", "OMI Counters", "Rx NSS change request", 1);
  simple("Rx MPDU Lost Slice 1", "Counters", std::string(24, ' ') + "Rx LOST MPDU NonBA Tid7", 6);
  // The values are summed, 3 + 4 = 7; counting the channels would give 2.
  for (const int channel : {3, 4})
    simple("Channel Switch: Slice 1", "Channels Visited", std::to_string(channel), channel);
  // "BT Idle" also contains "BT" and comes later, so the expected duration is its 2 ms and not the
  // 1 ms of "BT".
  states("BT Coex", "Antenna Ownership", "Antenna Ownership while on 2GHz",
         {{"BT", 1'000}, {"BT Idle", 2'000}, {"Wlan", 3'000}});

  const auto stats = controller();
  EXPECT_EQ(textOf(stats, "NWACS_phyrate"), "{ampduAGGs = [0, 51, 52], txHESuccess = [2, 10, 33]}");
  EXPECT_EQ(textOf(stats, "NWACS_omi"), "{success = 8}");
  EXPECT_EQ(textOf(stats, "NWACS_ruUsage"),
            R"({txs = [{bin = "Tx RU size 26", hits = 2}, {bin = "Tx RU size 106", hits = 4}]})");
  EXPECT_EQ(textOf(stats, "NWACS_rxmdpuLosts"), "[{}, {bALost = {}, nonBALost = {tid7 = 6}}]");
  EXPECT_EQ(stats.u32("NWACS_channelsVisited1"), 7U);
  EXPECT_EQ(stats.sub("NWACS_btCoex").u32("NWABC_duration"), 2U);
}

TEST_F(Fills, ASnapshotNeedsOneAccessCategory) {
  simple("Fennel Metrics", "Fennel Snapshot", "FENNELUse(%)", 30);
  EXPECT_EQ(description(filled("DPSS")), "DPSS {fennelSnapshot = {use = 30}}");
  EXPECT_EQ(error, ErrorCode::txCompletionSnapshotMissing);

  // The earlier channel is still queued, so this adds one access category to the same samples, and
  // that alone clears the error.
  simple(en0Peer, "TxCompletion Snapshot VI", "NoAck", 2);
  EXPECT_EQ(textOf(filled("DPSS"), "DPSS_txCompletionSnapshotVI"), "{noAck = 2}");
  EXPECT_EQ(error, std::nullopt);
}

TEST_F(Fills, ChipCountersGoToTheChipOrTheirSlice) {
  simple(en0Chip, "Tx Counters", "Tx Bytes", 1);
  simple(en0Chip, "Tx Counters", "Tx Data Errors", 0);
  // The interface's chip group already has this counter, so its 1 is expected and not 99. The
  // multicast counter below exists only under "Chip" and is taken from there.
  simple("Chip", "Tx Counters", "Tx Bytes", 99);
  simple("Chip", "WPA2 Multicast Counters", "CCMP Replays", 2);
  simple("Slice Frames: slice  1", "Tx Control Frame Counters", "Tx Block Ack", 4);
  simple("BT Coex", "Antenna Request Reason", "eSCO", 5);
  states("BT Coex", "Antenna Ownership", "Owner", {{"BT", 6'000}, {"Wlan", 7'000}});
  // Its state is also called "BT", but the expected duration of 6 must come from the antenna's
  // ownership.
  states("BT Coex", "TDM State", "State", {{"BT", 8'000}});
  const auto info = filled("MMOSAI");
  EXPECT_EQ(textOf(info, "MMOSAI_chipCounters"),
            "{mcastWPA2Counters = {ccmpreplay = 2}, txGeneralStats = {txbyte = 1}}");
  EXPECT_FALSE(info.has("MMOSAI_chipCountersPerSlices")) << "slice 1 must not take the place of slice 0";
  EXPECT_EQ(textOf(info, "MMOSAI_btCoexStats"),
            "{antennaOwnership2BT = {stateChanges = 1, stateDuration = 6}, "
            "antennaOwnership2WLAN = {stateChanges = 2, stateDuration = 7}, requestseSCO = 5}");

  // Once slice 0 has data the list appears, with slice 1's earlier counter in second place.
  simple("Slice Frames: slice  0", "Rx Data Frame Counters", "Rx QOS NULL", 3);
  EXPECT_EQ(textOf(filled("MMOSAI"), "MMOSAI_chipCountersPerSlices"),
            "[{frameCounters = {rxData = {qoSnull = 3}}}, {frameCounters = {txControl = {blockAck = 4}}}]");
}

TEST_F(Fills, SlicesStandInTheOrderInWhichTheyOccur) {
  simple("TVPM Slice 1", "Values", "Temperature (C)", -4);
  // The buckets are shares in ten-thousandths: 1 of 4 gives 2500 and 3 of 4 gives 7500. Such short
  // times would all be 0 in milliseconds, so the shares must come from finer values.
  states("TVPM Slice 1", "Temperature (C)", "Time", {{"cold", 1}, {"warm", 3}});
  simple("TDM Slice 1", "TDM Counters", "TXA Defer Count", 2);
  simple("Slice 1", "Dur   Per Scan Type - since LinkUp", "PNO Scan Dur - since LinkUp", 9);
  // The count and the duration of roam scans lie in different subgroups and must meet in one scan
  // object, with 5 and 6. The PNO duration has no count beside it and yields no object.
  simple("Slice 1", "Count Per Scan Type - since LinkUp", "Roam Scan Cnt - since LinkUp", 5);
  simple("Slice 1", "Dur   Per Scan Type - since LinkUp", "Roam Scan Dur - since LinkUp", 6);
  simple("Slice 0", "Count Per Scan Mode", "Low Power Scan Cnt", 7);
  EXPECT_EQ(description(filled("CLTM")),
            "CLTM {sliceStats = [{temperature = -4, temperatureBucketeds = [2500, 7500]}, {}]}");
  // Here the slice keeps its numbered position, in contrast to the other two records, where slice
  // 1 comes first.
  EXPECT_EQ(description(filled("SDB")), "SDB {sliceStats = [{}, {txDeferredCount = 2}]}");
  EXPECT_EQ(description(filled("MSS")),
            "MSS {scanStats = [{scanObjects = [{durScans = 6, numScans = 5, scanType = 2}]}, {numScanModes = [7]}]}");
}

TEST_F(Fills, APowerLimitCountsBesideWhateverElseItsChannelFills) {
  // One channel feeds two fields, so both must read 4; neither may use it up for the other.
  simple("RC1 Coex", "Type 4 Requests", "Tx Blanking Requests with Power Limit Request", 4);
  const auto counters = filled("LTEWCI2C");
  EXPECT_EQ(counters.u64("LTEWCI2C_type4HonouredCount"), 4);
  EXPECT_EQ(counters.u64("LTEWCI2C_lteTxPowerLimitCount"), 4);
}

TEST_F(Fills, TheOlderMetricsPickTheirChannelsByName) {
  // Small values mark the channels to be picked and 99 those to be ignored, so a wrong pick shows
  // in the printed text. "Data Link Rate" differs from a wanted name by one word, and "Interface
  // en1" only by its interface.
  simple(en0, "Average", "Link Rate", 1);
  simple(en0, "Average", "Effective Link Rate", 2);
  simple(en0, "Average", "Data Link Rate", 99);
  simple(en0, "Average", "Effective Data Transfer Rate (Mbps)", 3);
  simple(en0, "Data Bytes", "Tx Bytes", 99);
  simple("Interface en1", "Average", "Link Rate", 99);
  // A sampled zero is kept, and sizes without a channel leave no gap, so the list is [0, 4].
  simple("Slice 0", "Rx OFDMA RU Counters", "Rx RU size 26", 0);
  simple("Slice 0", "Rx OFDMA RU Counters", "Rx RU size 242", 4);
  simple("Slice 0", "OMI Counters", "OMI Tx Success", 5);
  simple("Slice 0 LPRX", "Rx LPRX Counters", "Exit Count FW counters", 6);
  simple("Slice 0 LPRX", "Rx LPRX Counters", "Enter Count", 99);
  simple("Slice 0 RxET", "Rx RxET Counters", "RxET Duration FW counters", 7);
  // Two records read this channel under different field names, so 8 is expected in both. The 9 ms
  // of "Blanking" is shared in the same way.
  simple("RC1 Coex", "Type 4 Requests", "Tx Resume Requests", 8);
  states("RC1 Coex", "Type 4 State", "State", {{"Blanking", 9'000}, {"Idle", 99'000}});
  simple("RC1 Coex", "Light LTE Frame Counters", "Tx RTS", 10);

  EXPECT_EQ(description(filled("S")),
            "S {effectiveDataTransferRateMpbs = 3, effectiveLinkRateMpbs = 2, linkRateMbps = 1}");
  EXPECT_EQ(description(filled("TELEMHES")), "TELEMHES {omicntrs = {heOmitxSuccess = 5}, rxherus = [0, 4]}");
  EXPECT_EQ(description(filled("LS")), "LS {lprxExitCntd = 6}");
  EXPECT_EQ(description(filled("RS")), "RS {retDuration = 7}");
  EXPECT_EQ(description(filled("LTECTB")), "LTECTB {type4BlankingTimeInMS = 9, type4ResumeCount = 8}");
  EXPECT_EQ(description(filled("LTEWCI2C")), "LTEWCI2C {type4DueToTimerExpiryCount = 8, type4HonouredTimeInMS = 9}");
  EXPECT_EQ(description(filled("LTECC")), "LTECC {lightLTECoexBin = {txrts = 10}}");
}

}  // namespace
}  // namespace radiostatd
