// Follows each statistics channel from the radio through the daemon into the field that a client gets. The radio gives
// every counter a value of its own, and the rows below say in which fields those values must arrive.

#include <bit>
#include <numeric>
#include <set>
#include <sstream>

#include <gmock/gmock.h>

#include "frameworks/radiostat/MessageForms.h"
#include "radiostatd/Population/Fills/Population.h"
#include "standins/radio/Statistics/Legend.h"
#include "testing/AnalyticsNode.h"

namespace radiostatd {
namespace {

using drvbus::statistics::Format;
using standins::radio::statisticsCatalogue;

/// The numbers of messages by their paths, such as "NWA.scores.1.txLoss".
using Leaves = std::map<std::string, std::uint64_t>;

/// Numbers all simple channels, states and buckets in the order of the catalogue. A state has lasted that many
/// milliseconds, and was entered `entriesOffset` times more than that.
struct NumberedChannels {
  // Keeps a state's entry count apart from its time. The seventh number gives a state 7 ms and
  // 100007 entries, so a field filled from the wrong one of the two words shows a value that its
  // row does not expect.
  static constexpr std::uint64_t entriesOffset = 100'000;

  // Numbers start at 1 and are not reused. Zero therefore stays free to mean "nothing arrived",
  // and a wrong value in a failed check leads back to one channel or state of the catalogue.
  NumberedChannels() {
    std::uint64_t number = 0;
    for (const auto& item : statisticsCatalogue()) {
      for (std::size_t channel = 0; channel < item.channels.size(); ++channel) {
        // A channel's place in this list must match its ID: `answer` finds it by the distance from
        // `firstChannelID`. This relies on the radio giving out IDs in the order of the catalogue
        // without gaps.
        auto& words = wordsOfChannel.emplace_back();
        // A channel without steps still carries one value, hence at least one turn. A channel with
        // six steps takes six numbers in a row, which is what "name*6" in a row counts on.
        for (std::size_t step = 0; step < std::max<std::size_t>(item.steps.size(), 1); ++step) {
          // Items that share a group and subgroup append to the same list. A row therefore goes on
          // counting from one channel to the next, whether the numbers come from several channels
          // or from the steps of one.
          numbers[{item.group, item.subgroup}].push_back(++number);
          // The radio reports a state's time in units a thousand times finer than the messages
          // show. Number 7 is sent as 7000 and must arrive as 7. Other formats send the number as
          // it is.
          words.push_back(item.format == Format::state ? number * 1000 : number);
          if (item.format == Format::state) words.push_back(number + entriesOffset);
        }
      }
    }
  }

  // Stands in for the radio's own sampling. The input is a plain row of 8-byte channel IDs, so its
  // length must be a multiple of eight. The answer holds just the words, in the order in which the
  // IDs were asked, with nothing between them.
  std::int32_t answer(standins::radio::Call& call) const {
    ByteString sample;
    for (auto ids = call.input; !ids.empty(); ids = ids.subspan(sizeof(std::uint64_t))) {
      // An ID beyond the catalogue makes `at` throw, so a request for an unknown channel cannot
      // pass as an empty sample.
      for (const auto word : wordsOfChannel.at(*loadPrefix<std::uint64_t>(ids) - standins::radio::firstChannelID)) {
        std::ranges::copy(bytesOf(word), std::back_inserter(sample));
      }
    }
    return call.answer(sample);
  }

  // The words to send for each channel, by its position in the whole catalogue. A state channel
  // holds two words for each step, the time and then the entries. `numbers` keeps the plain values
  // that the rows expect.
  std::vector<std::vector<std::uint64_t>> wordsOfChannel;
  std::map<std::pair<std::string, std::string>, std::vector<std::uint64_t>> numbers;
};

/// An element of a list is named by its position, or by the number that labels it. The one value of a bin needs no
/// name. Texts and zeros are left out.
void collectLeaves(const Value& value, const std::string& path, Leaves& leaves) {
  // The labels name an element of a list and are no readings, so they are skipped as fields. The
  // bin values pass on the path of their bin: a bin at position 2 of "ccas" with a residentTime of
  // 7 becomes "ccas.2" = 7.
  static const std::set<std::string> labels{"traffic", "ac", "scanType"}, binValues{"value", "residentTime", "hits"};
  if (const auto* fields = value.get<Dictionary>()) {
    for (const auto& [key, field] : *fields) {
      const auto name = key.description();
      if (!labels.contains(name)) collectLeaves(field, binValues.contains(name) ? path : path + '.' + name, leaves);
    }
  } else if (const auto* elements = value.get<Array>()) {
    for (std::size_t position = 0; const auto& element : *elements) {
      auto name = position++;
      // An element without a label keeps its position. One whose "ac" is 3 is found under ".3"
      // wherever it stands in the list, so rows for labelled lists do not depend on the order of
      // the elements.
      for (const auto& label : labels) name = element[label].number<std::size_t>().value_or(name);
      collectLeaves(element, fmt::format("{}.{}", path, name), leaves);
    }
  } else if (const auto number = value.number<std::uint64_t>().value_or(0)) {
    // A bin must not hold two different numbers under value names, because both would be written
    // to the same path and the later would replace the earlier.
    leaves[path] = number;
  }
}

/// Collects what the rows expect. A field that several rows name holds the sum of their channels.
class Wiring {
 public:
  // Keeps only a reference, so the channels must outlive this object.
  explicit Wiring(const NumberedChannels& channels) : channels_{channels} {}

  /// Selects the group of the rows that follow, and the message or sub-message that they fill.
  void from(std::string group, std::string path) {
    group_ = std::move(group);
    path_ = std::move(path);
  }

  /// `fields` names a field for each number of the subgroup in turn. "name*3" stands for the first three elements of a
  /// list, and "-" for a number that this message does not show.
  void row(const std::string& subgroup, const std::string& subMessage, const std::string& fields,
           std::uint64_t offset = 0) {
    // A group or subgroup that the catalogue does not have makes `at` throw. The texts in the rows
    // must therefore match the catalogue to the letter, down to doubled spaces.
    const auto& numbers = channels_.numbers.at({group_, subgroup});
    std::size_t next = 0;
    std::istringstream words{fields};
    for (std::string word; words >> word;) {
      const auto star = word.find('*');
      // The sub-message is put directly before the field's name, so it has to bring its own dot.
      // Without one it is the beginning of the name: "requests" and "ACL" give "requestsACL".
      const auto name = word.substr(0, star), path = path_ + '.' + subMessage + name;
      // The position in the subgroup moves on with every element, also with those skipped by "-".
      // In "-*5 avgAgeScan" the field therefore takes the sixth number. A row that names more
      // fields than there are numbers throws at `numbers.at`.
      for (int element = 0; element < (star == word.npos ? 1 : std::stoi(word.substr(star + 1))); ++element, ++next) {
        if (name == "-") continue;
        // Adding instead of assigning lets a field collect several channels, within one row or
        // over several. The offset is added once for each number, not once for the field.
        expected[star == word.npos ? path : fmt::format("{}.{}", path, element)] += numbers.at(next) + offset;
      }
    }
  }

  /// The list holds a 0, and then all numbers of the subgroup.
  void listFromOne(const std::string& subgroup, const std::string& field) {
    for (int position = 0; const auto number : channels_.numbers.at({group_, subgroup})) {
      // The first number goes to position 1. Position 0 needs no entry here, because
      // `collectLeaves` leaves out zeros.
      expected[fmt::format("{}.{}.{}", path_, field, ++position)] = number;
    }
  }

  /// The list holds each state's share of the time, in hundredths of a percent.
  void shares(const std::string& subgroup, const std::string& field) {
    const auto& numbers = channels_.numbers.at({group_, subgroup});
    // The starting value 0.0 keeps the sum in floating point, so the division below is not a
    // whole-number one.
    const auto total = std::accumulate(numbers.begin(), numbers.end(), 0.0);
    for (int position = 0; const auto number : numbers) {
      // The share is cut off, not rounded, and must agree with the message exactly. The numbers 1,
      // 2 and 3 add up to 6 and give 1666, 3333 and 5000.
      expected[fmt::format("{}.{}.{}", path_, field, position++)] =
          static_cast<std::uint64_t>(static_cast<double>(number) / total * 10'000);
    }
  }

  // The expected numbers by the same paths that `collectLeaves` builds, so that the two maps can
  // be compared key by key.
  Leaves expected;

 private:
  const NumberedChannels& channels_;
  std::string group_, path_;
};

// clang-format off
void wireTraffic(Wiring& w) {
  // The digits are the names of list elements. The third number of the subgroup belongs to element
  // 3 and the fourth to element 2, and the last two change places in the same way.
  w.row("Data Bytes", "bytes.", "0 1 3 2 5 4");
  w.row("Data Packets", "packets.", "0 1 3 2 5 4");
}

void wireLatencies(Wiring& w) {
  // One subgroup feeds four lists of six. Index 5 is the last element of txLatencyBEs and index 6
  // the first of txLatencyBKs, so the order of the four names matters.
  w.row("TxCompletion Latency", "", "txLatencyBEs*6 txLatencyBKs*6 txLatencyVIs*6 txLatencyVOs*6");
}

void wireInterfaces(Wiring& w) {
  const std::string interface = "NWA.interfaceStats.0", peer = interface + ".peers.0";
  w.from("Interface en0", interface);
  w.row("Association Join Counters", "assoc.",
        "authSuccess authFailed assocSuccess assocFailed reassocSuccess reassocFailed linkChanged roamSuccess "
        "roamFailed assocDoneSuccess assocDoneFailed assocReady ssidChanged bssidChanged deauthReceived "
        "disassocReceived decryptError pruned supplicant macAddrChanged rssiChanged homeChanQualChanged "
        "chanSwitchEvent roamPrep roamScanStart roamScanEnd scanResults scanSummary scanDone scanInternalDone "
        "bssDisallowEvent slowWiFiSymptom dpsSymptom ruinlogTrig rc1Stats rc2Stats escoTrafficInd");
  w.row("Manager Config", "", "enabled enableStates*2");
  w.row("Phy Mode", "", "phymodes*2");
  w.row("NSS", "", "nss*3");
  w.row("Data Path Stuck", "", "consecutivedps dps");
  wireTraffic(w);
  // The chip's counters are expected twice, in the interface and in its first peer. Each path gets
  // a full copy of the numbers; nothing is divided between them.
  for (const auto& path : {interface, peer}) {
    w.from("Interface en0 Chip", path);
    w.row("Rx Data Byte Counters", "bytes.", "6 8 10");
    w.row("Tx Data Byte Counters", "bytes.", "7 9");
    // The consumers of the peer's counters expect OFDMA and MU-MIMO frames the other way round.
    w.row("Rx Data Frame Counters", "packets.", path == peer ? "- - 6 10 8" : "- - 6 8 10");
    w.row("Tx Data Frame Counters", "packets.", "- - 7 9");
  }

  // Goes back to the interface's own group while the path stays on the peer. The bytes and packets
  // that were expected in the interface above are expected here once more.
  w.from("Interface en0", peer);
  wireTraffic(w);
  const std::pair<const char*, const char*> linkValues[] = {
      {"Average CCA State", "ccas*8"}, {"LQM SNR State", "snrs*8"}, {"LQM RSSI State", "rssis*8"},
      {"LQM RSSI", "rssiValue"}, {"LQM SNR", "snrValue"}, {"Average CCA", "ccaValue"}, {"Noise Floor", "nfValue"},
      {"OFDM Desense", "ofdmDesense"}, {"IBSS CCA", "ibssCCA"}, {"OBSS CCA", "obssCCA"},
      {"Interference CCA", "interferenceCCA"}, {"QBSS Values", "qbssCCA qbssSTACount"}};
  for (const auto& [subgroup, fields] : linkValues) w.row(subgroup, "", fields);

  const std::string accessPoint = "Interface en0 Peer 00:00:00:00:00:00";
  // The codes are the "ac" labels by which `collectLeaves` names the elements of acCompletions.
  // They do not follow the order of the names: VO is 4 and VI is 5.
  for (const auto& [name, code] : {std::pair{"BK", 2}, {"BE", 3}, {"VO", 4}, {"VI", 5}}) {
    w.from(accessPoint, peer);
    w.row(fmt::format("DataPath {}", name), fmt::format("acCompletions.{}.", code),
          "success durSinceLastSuccessfulComp failedComp durSinceLastFailedComp expiredComp noAckComp otherErrComp "
          "durSinceLastEnqueue qeuedPackets sinceLastEnqueueHowManyFailed sinceLastEnqueueHowManySuccess "
          "sinceLastSuccessHowManyFailed durSinceLastEnqueueAtLastCheck successfulCompletionsAtLastCheck "
          "failedCompletionsAtLastCheck dpsNotifications");
    // The snapshots belong to another message, so this moves the target away from the peer. Each
    // turn of the loop, and the code after it, must therefore select the peer again.
    w.from(accessPoint, "DPSS");
    w.row(fmt::format("TxCompletion Snapshot {}", name), fmt::format("txCompletionSnapshot{}.", name),
          "success dropped noBuf noResources noAck chipModeError expired txFailure firmwareFreePacket maxRetries "
          "forceLifetimeExp");
  }
  w.from(accessPoint, peer);
  wireLatencies(w);
  w.row("RSSI", "", "rssiValue0 rssiValue1");
  w.row("Completions", "completions.",
        "success expired nobuf noack txfailure noresources ioerror mbfree chipmodeerror noremotepeer internalerror");

  w.from(accessPoint, "NWA.linkQualSample");
  w.row("LQM Link quality monitor measurements", "",
        "cCA rSSI txPhyRate rxPhyRate txAMPDUDensity measurementDurMS concurrentIntDurMS tVPMActiveDurationMS "
        "phyTxActivityDurMS phyRxActivityDurMS txSubBytes txCompBytes txDelayBytes offChanDurMS txSubPkts txCompPkts "
        "maxQueueFullDurMS avgTxLatencyMS bTAntennaDurMS outputThroughput inputThroughput expectedThroughput "
        "delayedThroughput availWLANDurMS availWLANTxDurMS availWLANRxDurMS txRetries txFails txFrames rxOvflErrs "
        "rxFCSErrs rxPLCPErrs rxCRSErrs rxDupErrs rxReplayErrs rxDecryErrs rxRetries rxGoodPlcps rxFrames sNR "
        "txExpectedAMPDUDensity rC1CoexDurationMS rC2CoexDurationMS lTECoexDurationMS rxThroughput aPTxDataStall "
        "rxAmpduTxBaMismatch symptomsFails is2GBand isFGTraffic baselineThroughput testThroughput infraDutyCycle "
        "lastScanReason accessPointOUI timeSinceLastRecovery");
  std::string conditions;
  for (const auto* name : {
           "txOutputBelowExpected", "txOutputBelowInput", "txLowFrameCount", "rxLowFrameCount", "highTxLatency",
           "lowTxPhyRate", "highTxPer", "highTxRetries", "txQueueFull", "lowTxAMPDUDensity", "highRxRetries",
           "highRxPhyPER", "highRxFCSErrs", "highRxOverflows", "highRxDups", "highRxReplays", "highRxDecryptErrs",
           "highRxDataPER", "lowAvailWLANDur", "lowAvailWLANTxDur", "lowAvailWLANRxDur"}) {
    // Each condition takes two numbers, the one for false first. The 21 names give 42 fields, and
    // the condition at index 2, txLowFrameCount, takes the numbers at indices 4 and 5.
    conditions += fmt::format("{0}False {0}True ", name);
  }
  w.row("LQM Link quality monitor states", "", conditions);

  // Both interfaces begin with the same ten numbers. The second one has five more, so rtPeerCount
  // takes index 10 and nrtpeers the indices 11 to 14.
  const std::string peers = "enabled peerCount peersAdded peersRemoved enableStates*2 npeers*4";
  w.from("Interface ap0", "NWA.apIfStats");
  w.row("Manager Config", "", peers);
  wireTraffic(w);
  wireLatencies(w);
  w.from("Interface fennel0", "NWA.fennelIfStats");
  w.row("Manager Config", "", peers + " rtPeerCount nrtpeers*4");
  w.row("Action Frames", "", "afCount");
  w.row("Fennel Schedule", "", "fennelStates*2");
  wireTraffic(w);
  wireLatencies(w);
  w.from("Fennel Metrics", "DPSS");
  w.row("Fennel Snapshot", "fennelSnapshot.", "duration use sdb ts");
}

void wireController(Wiring& w) {
  const std::string controller = "NWA.controllerStats";
  // Selects the group anew for each row, so these rows can be reordered freely. The calls on `w`
  // further down do not have that freedom, since they depend on the last `from`.
  const auto row = [&](const char* group, const char* subgroup, const char* subMessage, const char* fields) {
    w.from(group, controller);
    w.row(subgroup, subMessage, fields);
  };
  row("WLAN Power", "Phy Scan", "scanActivity.",
      "userCount userDur roamCount roamDur assocCount assocDur pnoBSSIDCount pnoBSSIDDur pnoSSIDCount pnoSSIDDur "
      "otherCount otherDur");
  row("WLAN Power", "Phy Activity", "powerActivity.", "kRadioPhyReportTxDur kRadioPhyReportRxDur");
  row("RC1 Coex", "Counters", "impedingFunctions.", "rc1Request rc1Duration rc1wlanCrit rc1wlanCritDuration");
  row("RC2 Coex", "Counters", "impedingFunctions.", "rc2Request rc2Duration rc2LongGrant rc2Grant rc2cts2a");
  row("Chip Frames", "Tx Control Frame Counters", "aggregateMetrics.", "-*4 kCtlTxCTS");
  // Dashes hold the places of numbers that the message leaves out. Here they cover the indices 1,
  // 4, 6 to 8 and 11, which brings kMACRxUnicastRTStoMAC to index 9. Removing one would shift all
  // fields behind it.
  row("Chip", "Rx MAC Counters", "aggregateMetrics.",
      "kMACRxDataFrameMatchingRA - kMACRxControlFrameMatchingRA kMACRxDataFrameOtherRA - kMACRxControlFrameOtherRA -*3 "
      "kMACRxUnicastRTStoMAC kMACRxUnicastCTStoMAC - kMACRxUnicastRTStoOther kMACRxUnicastCTStoOther");
  row("BT Coex", "Counters", "btCoex.", "request grant btabort psnullretrycount ucodehighlatency");
  row("BT Coex", "Extra Counters", "btCoex.",
      "pm wlantxpreempt wlanrxpreempt aptxafterpm audiogrant audiodeny a2dpgrant a2dpdeny sniffgrant sniffdeny");
  row("BT Coex", "Antenna Request Reason", "btCoex.btrequestReason.",
      "acl sco esco a2dp sniff pagescan inquiryscan page inquiry mss park blescan ble other");
  row("BT Coex", "Antenna Ownership", "btCoex.", "- duration");
  row("Controller", "Driver Availability", "", "controllerResets");
  row("TX STATUS", "TX Backoff Stuck", "", "backoffStuck");
  row("Commander", "Counters", "", "commandsIssued commanderHalted");
  row("Countertaper API", "UpdateReport Calls", "", "ctpSuccess ctpRS");
  row("Logsnare", "Pipe DriverLogs", "", "lsCaptureDriverLogs");

  for (const auto& [direction, prefix] : {std::pair{"Rx", "rx"}, {"Tx", "tx"}}) {
    w.from("Rate", controller + ".phyrate");
    for (const auto& [kind, count] : {std::pair{"MCS", 8}, {"VHT", 10}, {"HE", 12}}) {
      // For "Rx" and "HE" this reads the subgroup "Rx HE Success" and expects its twelve numbers
      // in rxHESuccess.0 to rxHESuccess.11.
      w.row(fmt::format("{} {} Success", direction, kind), "", fmt::format("{}{}Success*{}", prefix, kind, count));
    }
    w.from("AMPDU", controller + ".phyrate");
    for (const auto& [kind, field] : {std::pair{"SU", "SUs"}, {"OFDMA", "OFDMAs"}, {"MU-MIMO", "MUMIMOs"}}) {
      w.listFromOne(fmt::format("{} MPDU in {} AMPDU Usage", direction, kind), fmt::format("{}ampdu{}", prefix, field));
    }
  }
  // Still uses the group "AMPDU" and the path of phyrate, which the last turn of the loop has
  // selected.
  w.listFromOne("Tx MPDU in AMPDU Usage", "ampduAGGs");
}

/// In the names of these rows, {0} is the slice's number. {1} is the same for slice 1, and empty for slice 0.
void wireSlice(Wiring& w, int slice) {
  // The patterns are put together at run time, hence `fmt::runtime`. "cTLMIndex{1}s" becomes
  // "cTLMIndexs" for slice 0 and "cTLMIndex1s" for slice 1, while "temp{0}" becomes "temp0" and
  // "temp1".
  const auto named = [&](const std::string& text) { return fmt::format(fmt::runtime(text), slice, slice ? "1" : ""); };
  const auto from = [&](const char* group, const char* path) { w.from(named(group), named(path)); };
  const auto row = [&](const char* subgroup, const char* subMessage, const char* fields) {
    w.row(subgroup, named(subMessage), named(fields));
  };
  const auto* tids = "tid0 tid1 tid2 tid3 tid4 tid5 tid6 tid7";
  const auto* timeDivision =
      "txDeferDuration txaDuration txPriDuration txaONCount txaTimeoutCount txaPORCount txPathEnableReqCount "
      "txPathMuteCount txMuteCount ackTxPowerBackoffCount txPriorityCount txDeferredCount";

  from("Slice {0}", "NWA.controllerStats");
  // The fields of aggregateMetrics, omi and ruUsage carry no slice number. As this function runs
  // once for each slice, `row` adds the two up: kRxFrames must be the sum of the second numbers of
  // both slices.
  row("Rx Counters", "aggregateMetrics.", "- kRxFrames kRxDataErrors - - kRxRetryBitSet");
  row("Rx Error Counters", "aggregateMetrics.", "-*3 kRxBadFCS kRxBadPLCP kRxCRCGlitch kRxGoodPLCP kRxBadOther");
  row("Tx Counters", "aggregateMetrics.", "- kTxFrames kTxRetransmission");
  row("dot11 MIB Counters", "aggregateMetrics.",
      "kdot11MultipleRetryCount kdot11RetryCount kdot11RTSSuccessCount kdot11RTSFailureCount");
  row("OMI Counters", "omi.",
      "scheduled success retries completionDelay uLMUReq uLMUAck txNSTSReq txNSTSAck rxNSSReq rxNSSAck chBWReq chBWAck "
      "eRSUReq eRSUAck dLResoundReq dLResoundAck");
  row("Tx OFDMA RU Counters", "ruUsage.", "txs*6");
  row("Rx OFDMA RU Counters", "ruUsage.", "rxs*6");
  from("Slice Frames: slice  {0}", "NWA.controllerStats");
  row("Tx Control Frame Counters", "aggregateMetrics.", "-*3 kCtlTxRTS");
  from("Channel Switch: Slice {0}", "NWA.controllerStats");
  // The field is named twice on purpose: it holds the sum of the subgroup's two numbers. If they
  // were 7 and 8, channelsVisited would have to be 15.
  row("Channels Visited", "", "channelsVisited{0} channelsVisited{0}");
  from("Tx MPDU WME Slice {0}", "NWA.controllerStats");
  row("Counters", "txmpduWMEs.{0}.", tids);
  from("Rx MPDU WME Slice {0}", "NWA.controllerStats");
  row("Counters", "rxmpduWMEs.{0}.", tids);
  from("Rx MPDU Lost Slice {0}", "NWA.controllerStats.rxmdpuLosts.{0}");
  w.row("Counters", "bALost.", tids);
  // Both rows read the same sixteen numbers. The first takes indices 0 to 7, and this one skips
  // these and takes 8 to 15.
  w.row("Counters", "nonBALost.", std::string{"-*8 "} + tids);
  from("TDM Slice {0}", "NWA.controllerStats.impedingFunctions.sdbtdm");
  row("TDM Counters", "sliceStats.{0}.", timeDivision);
  // The same twelve numbers must arrive in two messages, so both rows use one list of fields.
  from("TDM Slice {0}", "SDB");
  row("TDM Counters", "sliceStats.{0}.", timeDivision);
  from("WiFi Quality Score Slice {0}", "NWA.scores.{0}");
  row("Counters", "", "channelQuality txLoss rxLoss txLatency rxLatency");
  from("BT LE Connection Stats Slice {0}", "NWA.btleConnections.{0}");
  row("Counters", "", "start complete peakOutage totalDuration dc0 dc1 dc2 dc3 dc4 dc5");

  from("TVPM Slice {0}", "NWA.controllerStats.impedingFunctions");
  row("Temperature Voltage Power Management", "",
      "txduty{0} txpowerbackoff{0} activechains{0} temp{0} voltage{0} ppm{0} ctlmid{0}");
  row("CTLM Index", "", "cTLMIndex{1}s*3");
  row("Tx Power Backoff", "", "txPowerBackoffDB{1}s*3");
  row("Tx Duty Cycle (%)", "", "txDutyCyclePct{1}s*3");
  from("TVPM Slice {0}", "CLTM.sliceStats.{0}");
  // The same subgroup as in the network activity above, but with another choice of fields: indices
  // 5 and 6 are left out here, and index 7, the updateCount, is named only here.
  row("Temperature Voltage Power Management", "",
      "txDutyCycle txPowerBackoff numActiveChains temperature batteryVoltage - - updateCount");
  const std::pair<const char*, std::string> bucketed[] = {
      {"Tx Duty Cycle (%)", "txDutyCycle"}, {"Tx Power Backoff", "txPowerBackoff"},
      {"Active Chains", "numActiveChains"}, {"Temperature (C)", "temperature"},
      {"Battery Voltage (10xV)", "batteryVoltage"}, {"PPM", "ppm"}, {"CTLM Index", "cltmIndex"}};
  // Shares are taken of the total over all numbers of a subgroup. For the three subgroups that
  // also fill lists above, this includes whatever lies beyond the first three numbers named there.
  for (const auto& [subgroup, field] : bucketed) w.shares(subgroup, field + "Bucketeds");

  from("Slice {0}", "MSS.scanStats.{0}");
  row("Count Per Scan Type - since LinkUp", "scanObjects.", "0.numScans 1.numScans 2.numScans 3.numScans 4.numScans");
  row("Dur   Per Scan Type - since LinkUp", "scanObjects.", "0.durScans 1.durScans 2.durScans 3.durScans 4.durScans");
  // The first five numbers went to the scan objects by type. The sixth has a field of its own
  // outside that list, both here and in the row for the durations.
  row("Count Per Scan Type - since LinkUp", "", "-*5 numScanWifiCritical");
  row("Dur   Per Scan Type - since LinkUp", "", "-*5 avgAgeScan");
  row("Count Per Scan Mode", "", "numScanModes*3");
}

// The caller must have selected the group and path. For "Rx" and "Control" the rows read "Rx
// Control Frame Counters" and fill "frameCounters.rxControl.".
void wireFrameCounters(Wiring& w, bool hasManagementFrames) {
  const auto wire = [&](const char* direction, const char* prefix) {
    const auto row = [&](const char* kind, const char* fields) {
      w.row(fmt::format("{} {} Frame Counters", direction, kind), fmt::format("{}{}.", prefix, kind), fields);
    };
    row("Control", "blockAckRequest blockAck psPoll rts cts ack");
    row("Data", "null qoSnull");
    // Leaves only the current direction, so the other one is still wired. Without this check the
    // lookup of a management subgroup would throw for a group that has none.
    if (!hasManagementFrames) return;
    row("Management", "assocRequest assocResponse reassocRequest reassocResponse probeRequest probeResponse disassoc "
                      "auth deauth action beacon");
  };
  wire("Rx", "frameCounters.rx");
  wire("Tx", "frameCounters.tx");
}

void wireChipCounters(Wiring& w) {
  w.from("Interface en0 Chip", "MMOSAI.chipCounters");
  w.row("Tx Counters", "txGeneralStats.", "txbyte txframe txretrans txerror txrunt txctl txserr txnobuf");
  w.row("Rx Counters", "rxGeneralStats.",
        "rxbyte rxframe rxerror rxctl rxnobuf rxrtry rxnondata rxbadds rxbadcm rxfragerr rxrunt rxgiant rxnoscb "
        "rxbadproto rxbadsrcmac rxbadda rxfilter");
  w.row("Rx MAC Counters", "rxMACCounterStats.",
        "rxdfrmucastmbss rxmfrmucastmbss rxcfrmucast rxdfrmocast rxmfrmocast rxcfrmocast rxdfrmmcast rxmfrmmcast "
        "rxcfrmmcast rxrtsucast rxctsucast rxackucast rxrtsocast rxctsocast");
  w.row("Rx Error Counters", "rxMACErrorStats.",
        "rxfrmtoolong rxfrmtooshrt rxinvmachdr rxbadfcs rxbadplcp rxcrsglitch rxstrt");
  w.row("Rx Phy Error Counters", "rxPhyErrors.", "rfdisable bphyRxcrsglitch bphyBadplcp");
  wireFrameCounters(w, true);
  w.from("Chip", "MMOSAI.chipCounters");
  const auto* security = "tkipmicfaill tkipcntrmsr tkipreplay ccmpfmterr ccmpreplay ccmpundec fourwayfail wepicverr "
                         "decsuccess tkipicverr wepexcluded";
  w.row("WPA2 Counters", "ucastWPA2Counters.", security);
  w.row("WPA2 Multicast Counters", "mcastWPA2Counters.", security);
  for (const int slice : {0, 1}) {
    // The two spaces are part of the group's name in the catalogue. With a single one the lookup
    // would fail.
    w.from(fmt::format("Slice Frames: slice  {}", slice), fmt::format("MMOSAI.chipCountersPerSlices.{}", slice));
    wireFrameCounters(w, false);
  }
}

void wireCoexistence(Wiring& w) {
  w.from("BT Coex", "DPSS");
  w.row("Coex Snapshot", "btSnapshot.", "duration use ts");
  w.from("BT Coex", "MMBTCS");
  w.row("Counters", "", "antennaRequests antennaGrants wlanPreempted psnullExceeded highUcodeLatency");
  w.row("Antenna Request Reason", "requests",
        "ACL SCO eSCO A2DP Sniff PageScan InquiryScan Page Inquiry MSS PARK BLEScan BLE Other");
  const std::array<const char*, 3> machines[] = {
      {"TDM State", "tdmStateOff", "tdmStateOn"}, {"Enabled State", "enbledStateOff", "enbledStateOn"},
      {"Hybrid State", "hybridStateOff", "hybridStateOn"},
      {"Antenna Ownership", "antennaOwnership2WLAN", "antennaOwnership2BT"}};
  for (const auto& [subgroup, first, second] : machines) {
    w.row(subgroup, "", fmt::format("{}.stateDuration {}.stateDuration", first, second));
    // Reads the same two states again, now for how often they were entered. A state with number 7
    // must show a stateDuration of 7 and stateChanges of 100007.
    w.row(subgroup, "", fmt::format("{}.stateChanges {}.stateChanges", first, second), NumberedChannels::entriesOffset);
  }

  w.from("RC1 Coex", "LTECTB");
  w.row("Type 4 Requests", "", "type4BlankingCount type4ResumeCount");
  w.row("Type 7 Requests", "", "type7BlankingCount type7ResumeCount");
  w.row("Type 7 State", "", "- type4BlankingTimeInMS");  // Both types share this field, and the later one wins.
  w.from("RC1 Coex", "LTEWCI2C");
  w.row("WLAN Specific Counters", "",
        "wlanRxPriTimeInMS wlanRxPriCount timeSharingWLANTimeInMS timeSharingWLANIntervalCount "
        "wlanProtectionFramesDueToLTECoexCount");
  w.row("Type 4 Requests", "", "type4HonouredCount type4DueToTimerExpiryCount");
  w.row("Type 4 State", "", "- type4HonouredTimeInMS");
  w.row("LTE Specific Counters", "", "lteTxPowerLimitCount lteTxPowerLimitTimeInMS");
  w.from("RC1 Coex", "LTECC");
  for (const auto& [load, bin] : {std::pair{"No", "no"}, {"Light", "light"}, {"Heavy", "heavy"}}) {
    w.row(fmt::format("{} LTE Frame Counters", load), fmt::format("{}LTECoexBin.", bin),
          "txassocreq txassocrsp rxframe txrts txretrans txreassocreq txreassocrsp txdeauth txframe ctsnotrxafterrts "
          "rxrtry");
  }
}

void wireSummaries(Wiring& w) {
  w.from("Interface en0 Chip", "TELEMHES");
  w.row("Chip HE Counters", "he",
        "RxtrigMyaid RxtrigBasic RxtrigMurts RxtrigBsrp RxtrigBfmCnt RxtrigMubar RxhemuppduCnt Txtbppdu RxhesuppduCnt "
        "NullZeroAgg TbppduNdlimCnt ColormissCnt");
  w.row("Chip HE Rx Resource Units", "", "rxherus*6");
  w.row("Chip HE Tx Resource Units", "", "txherus*6");
  w.from("Slice 1", "TELEMHES");  // Both slices have these counters, and the later one wins.
  w.row("OMI Counters", "omicntrs.heOmitx",
        "Sched Success Retries Dur Ulmucfg UlmucfgAck Txnsts TxnstsAck -*6 Dlmursdrec DlmursdrecAck");

  w.from("Interface en0 Chip", "S");
  w.row("Tx Counters", "", "txbytes");
  w.row("Rx Counters", "", "rxbytes");
  w.from("Interface en0", "S");
  w.row("LQM RSSI", "", "avgRssi");
  w.row("Average CCA", "", "averageCCA");
  w.row("LQM Rates", "",
        "avgLatencyTx linkRateMbps effectiveLinkRateMpbs dataTransferRateMpbs effectiveDataTransferRateMpbs");
  w.from("WLAN Power", "S");
  w.row("PM Awake", "", "powerSaveDur");

  w.from("Slice 0 LPRX", "LS");
  w.row("Rx LPRX Counters", "",
        "phySearchDuration phySearchCount phyActiveDuration phyActiveCount lprxEnterCnt lprxExitCntd");
  w.from("Slice 0 RxET", "RS");
  w.row("Rx RxET Counters", "", "retDuration rxDuration");
}
// clang-format on

class ChannelWiring : public testing::Test {
 protected:
  /// Asks the daemon for a message of each kind that it fills.
  Dictionary allMessages() {
    Dictionary messages;
    for (const auto& populatable : populatables) {
      const auto& record = *populatable.record.record;
      // A record may belong to several groups, given as bits. The lowest one is used: the bits
      // 1100 give group 2. At least one bit must be set, or the result is no valid group.
      const GroupType group{std::countr_zero(record.groups)};
      EXPECT_FALSE(node.program.ask(&Client::registerMessageGroup, group));
      const auto [message, error] = node.program.ask(&Client::getNewMessage, std::string{record.key}, group);
      EXPECT_EQ(error, std::nullopt) << record.key;
      // `value` throws when no message came, which ends the test before the message is used below.
      EXPECT_FALSE(message.value().empty()) << record.key;
      messages.set(record.key, dictionaryRepresentation(*message));
    }
    return messages;
  }

  const NumberedChannels channels;
  Simulation simulation;
  // Built from the simulation and therefore declared after it. The node is also destroyed first,
  // while the simulation and the channels that the scripted answer reads still exist.
  AnalyticsNode node{simulation};
};

TEST_F(ChannelWiring, TheRadioHasChannelsForEveryPredicateAndEveryMessage) {
  node.radio().join("Attic");
  simulation.runFor(10s);
  allMessages();
  const auto usage = node.program.ask(&Client::getUsageStats).result.value().description();
  // Shows that the text does report on the search for channels. Otherwise an empty text would pass
  // the next check, which only looks for something absent.
  EXPECT_THAT(usage, testing::HasSubstr("Legend Query Calls"));
  EXPECT_THAT(usage, testing::Not(testing::HasSubstr(" Pred: ")));
}

TEST_F(ChannelWiring, EveryChannelArrivesInItsOwnField) {
  // Must be in place before the first message is asked for. Only the sampling is replaced; the
  // daemon still finds the channels through the radio's own legend, so the IDs it sends are real
  // ones.
  node.radio().script(drvbus::statistics::sampleRequest, radioport::Direction::get,
                      [this](auto& call) { return channels.answer(call); });
  auto messages = allMessages();

  // Some records are filled both by themselves and as part of another.
  const auto activity = messages["NWA"];
  // The copies are compared as a whole and then removed, because the rows name only one place for
  // each record. Left in, each of their numbers would be reported below as a path without a row.
  EXPECT_EQ(messages["DPSCS"]["controllerStats"], activity["controllerStats"]);
  EXPECT_EQ(messages["DPSCS"]["peerStats"],
            activity["interfaceStats"].get<Array>()->at(0)["peers"].get<Array>()->at(0));
  EXPECT_EQ(messages["RSTTELEMLQM"], activity["linkQualSample"]);
  EXPECT_EQ(messages["MMOSAI"]["btCoexStats"], messages["MMBTCS"]);
  messages.remove("DPSCS");
  messages.remove("RSTTELEMLQM");
  messages.find("MMOSAI")->get<Dictionary>()->remove("btCoexStats");

  Wiring wiring{channels};
  // The order of these functions does not matter, since each selects its own group first and the
  // numbers of shared fields are added up.
  for (const auto wire : {wireInterfaces, wireController, wireChipCounters, wireCoexistence, wireSummaries}) {
    wire(wiring);
  }
  for (const int slice : {0, 1}) wireSlice(wiring, slice);

  Leaves found;
  for (const auto& [key, message] : messages) collectLeaves(message, key.description(), found);
  // A path that did not arrive reads as 0 here and fails against its expected number. The lookup
  // also inserts it into `found`, which does not disturb the next loop, as such paths are all
  // expected.
  for (const auto& [path, number] : wiring.expected) EXPECT_EQ(found[path], number) << path;
  // The opposite direction: a number that arrives in a field without a row is an error too. New
  // fields in a message therefore need a row above.
  for (const auto& [path, number] : found) EXPECT_TRUE(wiring.expected.contains(path)) << "no row names " << path;
}

}  // namespace
}  // namespace radiostatd
