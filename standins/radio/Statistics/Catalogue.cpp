#include "standins/radio/Statistics/Catalogue.h"

#include <cmath>

#include <fmt/core.h>

#include "platform/base/Enumeration.h"
#include "standins/radio/Base/Channels.h"
#include "standins/radio/Statistics/Readings.h"

namespace standins::radio {
namespace {

using drvbus::statistics::Format, radioport::AccessCategory;
using Channels = std::vector<StatisticsChannel>;
using Steps = std::vector<Step>;
using R = Readings;
using Q = QueueReadings;

// Sources

Source constant(double value) {
  return [value](const R&) { return value; };
}

Source sum(Source first, Source second) {
  return [=](const R& readings) { return first(readings) + second(readings); };
}

Source times(Source source, double factor) {
  return [=](const R& readings) { return source(readings) * factor; };
}

Source exceeds(Source source, Source limit) {
  return [=](const R& readings) { return source(readings) > limit(readings); };
}

/// The sources of one interface.
struct Meter {
  InterfaceReadings R::* interface;

  Source operator()(double InterfaceReadings::* member) const {
    return [*this, member](const R& readings) { return readings.*interface.*member; };
  }
  Source operator()(AccessCategory category, auto member) const {
    return
        [=, *this](const R& readings) { return std::invoke(member, (readings.*interface).queues[rawValue(category)]); };
  }
  /// Fractions are dropped first, so that the total is the sum of what the queues show.
  Source total(auto member) const {
    return [*this, member](const R& readings) {
      double total = 0;
      for (const auto& queue : (readings.*interface).queues) total += std::floor(std::invoke(member, queue));
      return total;
    };
  }
};

struct Category {
  AccessCategory index;
  const char* name;
  const char* latencyName;
  int tid;  ///< The traffic identifier that the host uses for it.
};
constexpr Category categories[] = {{AccessCategory::bestEffort, "BE", "Be", 0},
                                   {AccessCategory::background, "BK", "Bk", 1},
                                   {AccessCategory::video, "VI", "Vi", 5},
                                   {AccessCategory::voice, "VO", "Vo", 6}};

// Shapes

/// Makes one state for each range of values, and names it after the lower bound of the range.
Steps levels(std::initializer_list<int> lowest, std::string_view unit = "") {
  Steps steps;
  for (const int from : lowest) steps.push_back({static_cast<double>(from), fmt::format("{}{}", from, unit)});
  return steps;
}

/// Makes the channels "<prefix><first>" to "<prefix><last>", of which only number `active` has the source.
Channels numbered(const std::string& prefix, int first, int last, int active = 0, const Source& source = {}) {
  Channels channels;
  for (int number = first; number <= last; ++number) {
    channels.push_back({prefix + std::to_string(number), number == active ? source : Source{}});
  }
  return channels;
}

Channels prefixed(const std::string& prefix, Channels channels) {
  for (auto& channel : channels) channel.name.insert(0, prefix);
  return channels;
}

Channels idle(Channels channels) {
  for (auto& channel : channels) channel.source = channel.events = {};
  return channels;
}

/// Builds the catalogue, with one method for each family of groups.
class CatalogueBuilder {
 public:
  CatalogueBuilder() {
    addStation();
    addAccessPoint();
    addLinkQuality();
    addPeerInterfaces();
    addChip();
    addRates();
    // The chip has two slices, each a MAC and PHY of its own. The station always uses the first.
    for (const int slice : {0, 1}) {
      addSliceLimits(slice);
      isIdle_ = slice != 0;
      addSlice(slice);
      addSliceScans(slice);
      addSliceFrames(slice);
      isIdle_ = false;
    }
    addPowerSaving();
    addBluetooth();
    addCellular();
    addDriver();
  }

  std::vector<LegendItem> items;

 private:
  void group(std::string name) { group_ = std::move(name); }
  void add(std::string subgroup, Channels channels, Format format = Format::simple, Steps steps = {}) {
    items.push_back({group_, std::move(subgroup), isIdle_ ? idle(channels) : channels, format, std::move(steps)});
  }
  void addStates(std::string subgroup, Channels channels, Steps steps) {
    add(std::move(subgroup), std::move(channels), Format::state, std::move(steps));
  }

  void addTraffic(Meter meter) {
    Channels packets{{"Rx Packets", meter(&InterfaceReadings::received)}, {"Tx Packets", meter.total(&Q::sent)}};
    Channels bytes{{"Rx Bytes", meter(&InterfaceReadings::receivedBytes)}, {"Tx Bytes", meter.total(&Q::sentBytes)}};
    for (const auto& category : categories) {
      packets.push_back({fmt::format("{} Tx Packets", category.name), meter(category.index, &Q::sent)});
      bytes.push_back({fmt::format("{} Tx Bytes", category.name), meter(category.index, &Q::sentBytes)});
    }
    add("Data Packets", packets);
    add("Data Bytes", bytes);
  }

  void addLatencies(Meter meter) {
    Channels channels;
    for (const auto& category : categories) {
      channels.push_back({fmt::format("Completion Latency {}", category.latencyName),
                          meter(category.index, &Q::latency), meter(category.index, &Q::sent)});
    }
    add("TxCompletion Latency", channels, Format::histogram, {{0}, {2}, {10}, {50}, {250}, {1000}});
  }

  // clang-format off
  void addStation() {
    group(stationGroup_);
    const Source joins = &R::associations, linkChanges = sum(joins, &R::disassociations), scans = &R::scans;
    const auto stalls = station_.total(&Q::stalls);
    add("Association Join Counters", {
        {"Auth Success", joins}, "Auth Failed", {"Assoc Success", joins}, "Assoc Failed", "Reassoc Success",
        "Reassoc Failed", {"Link Changed", linkChanges}, "Roam Success", "Roam Failed", {"Assoc Done Success", joins},
        "Assoc Done Failed", {"Assoc Ready", joins}, {"SSID Changed", linkChanges}, {"BSSID Changed", linkChanges},
        "Deauth Received", "Dissasoc Received", "Decrypt Error", "Pruned", "Supplicant", "MAC Addr Changed",
        "RSSI Changed", "Home Channel Qual Changed", "Channel Switch Event", "Roam Prep", "Roam Scan Start",
        "Roam Scan End", {"Scan Results", scans}, "Scan Summary", {"Scan Done", scans}, "Scan Internal Done",
        "BSS Disallow Event", "Slow WiFi Symptom", {"DPS Symptom", stalls}, {"Ruinlog Triggered", &R::resets},
        "RC1 Stats", "RC2 Stats", "ESCO Traffic Indication"});
    add("Data Path Stuck", {{"Consecutive DPS Detected", &R::isStalled}, {"DPS Detected", stalls}});
    add("Manager Config", {{"Enabled", station_(&InterfaceReadings::isEnabled)}});
    addStates("Manager Config", {{"Enabled State", station_(&InterfaceReadings::isEnabled)}}, offOn_);
    addTraffic(station_);
    addStates("Phy Mode", {{"PhyMode State", isJoined_}}, {{0, "none"}, {1, "11ax"}});
    addStates("NSS", {{"NSS State", isJoined_}}, levels({0, 1, 2}));

    const auto cca = sum(&R::ownCCA, &R::otherCCA);
    add("Average CCA", {{"Interface Avgerage CCA", cca}});
    addStates("Average CCA State", {{"Interface Average CCA State", cca}},
              levels({0, 13, 25, 38, 50, 63, 75, 88}, "%"));
    add("IBSS CCA", {{"Interface IBSS CCA", &R::ownCCA}});
    add("OBSS CCA", {{"Interface OBSS CCA", &R::otherCCA}});
    add("Interference CCA", {"Interface Interference CCA"});
    add("QBSS Values", {{"Channel Utilization", cca}, {"Station Count", isJoined_}});
    add("Noise Floor", {{"Noise Floor Value", constant(noiseFloor)}});
    add("OFDM Desense", {"OFDM Desense Value"});
    add("LQM RSSI", {{"LQM RSSI value", &R::rssi}});
    addStates("LQM RSSI State", {{"LQM RSSI State", &R::rssi}},
              levels({-128, -90, -82, -75, -68, -60, -52, -45}, " dBm"));
    add("LQM SNR", {{"LQM SNR value", &R::snr}});
    addStates("LQM SNR State", {{"LQM SNR State", &R::snr}}, levels({0, 5, 10, 15, 20, 25, 30, 40}, " dB"));
    add("LQM Rates", {
        {"Expected Peak Latency", latency_}, {"Link Rate", &R::phyRate}, {"Effective Link Rate", &R::capacity},
        {"Data Transfer Rate", sum(&R::offeredRate, &R::receiveRate)},
        {"Effective Data Transfer Rate", sum(&R::sendRate, &R::receiveRate)}});
  }

  /// The driver keeps what concerns the access point under a peer whose address is all zeros.
  void addAccessPoint() {
    group(accessPointGroup_);
    add("RSSI", {{"Core 0 RSSI value", &R::rssi}, {"Core 1 RSSI value", &R::rssi}});
    addLatencies(station_);
    add("Completions", {
        {"Success", sent_}, {"Expired", station_.total(&Q::expired)}, {"No Buffers", station_.total(&Q::dropped)},
        {"No ACK", unacknowledged_}, "Tx Failure", "No Resources", "IO Error", "MB Free", "Chip Mode Error",
        "No Remote Peer", "Internal Error"});
    for (const auto& category : categories) {
      const auto of = [&](auto member) { return station_(category.index, member); };
      add(fmt::format("DataPath {}", category.name), {
          {"Total Successfull Completions", of(&Q::sent)},
          {"Duration Since Last Successful Completion", of(&Q::ageOfSuccess)},
          {"Total Failed Completions", of(&Q::failed)},
          {"Duration Since Last Failed Completion", of(&Q::ageOfFailure)},
          {"Expired Completions", of(&Q::expired)},
          {"NoACK Completions", of(&Q::unacknowledged)},
          {"OtherErr Completions", of(&Q::dropped)},
          {"Duration Since Last Enqueue", of(&Q::ageOfEnqueue)},
          {"Queued Packets Waiting For Completion", of(&Q::waiting)},
          {"Since Last Enqueue How Many Failed Completions", of(&Q::failedSinceSuccess)},
          "Since Last Enqueue How Many Successfull Completions",
          {"Since Last Success How Many Failed Completions", of(&Q::failedSinceSuccess)},
          {"Duration Since Last Enqueue At Last Check", of(&Q::ageOfEnqueue)},
          "Successfull Completions Since Last Check",
          "Failed Completions Since Last Check",
          {"Data Path Stuck Notifications", of(&Q::stalls)}});
      add(fmt::format("TxCompletion Snapshot {}", category.name), {
          {"Success", of(&Q::sent)}, "Miscellaneous Drops", {"NoBuff", of(&Q::dropped)}, "NoResources",
          {"NoAck", of(&Q::unacknowledged)}, "ChipModeError", {"Expired", of(&Q::expired)}, "TxFailure",
          "FirmwareFreePacket", "MaxRetries", "ForceLifetimeExpired"});
    }
  }

  /// The link quality monitor (LQM) has a single period of measurement, which began with the driver.
  void addLinkQuality() {
    group(accessPointGroup_);
    const Source available = &R::timeJoined;
    add("LQM Link quality monitor measurements", {
        {"CCA (%) excluding own traffic", &R::otherCCA}, {"RSSI (dB)", &R::rssi},
        {"Avg Tx Phy Rate (Mbps)", &R::phyRate}, {"Avg Rx Phy Rate (Mbps)", &R::phyRate},
        {"Mode Tx AMPDU Density", constant(aggregateLength)}, {"Time since last measurement (ms)", &R::uptime},
        "Concurrent interfaces active duration (ms)", "TVPM active duration (ms)",
        {"Actual Tx activity duration (ms)", &R::timeSending}, {"Actual Rx activity duration (ms)", &R::timeReceiving},
        {"Submitted Tx bytes", sentBytes_}, {"Successfully completed Tx bytes", sentBytes_},
        "Delayed Tx bytes from last measurement", "Off channel duration (ms)",
        {"Submitted Tx packet count", sum(sent_, failed_)},
        {"Successfully completed Tx packet (host reported) count", sent_},
        {"Max Tx queue full duration (ms) across all AC's", station_(AccessCategory::bestEffort, &Q::ageOfEnqueue)},
        {"Average Tx latency (ms)", latency_}, "BT antenna shared duration (ms)",
        {"Tx output throughput from WiFi chipset (Mbps)", &R::sendRate},
        {"Tx input throughput from NW stack (Mbps)", &R::offeredRate},
        {"Tx expected throughput for given channel conditions (Mbps)", &R::capacity},
        "Tx delayed throughput from last measurement period (Mbps)",
        {"Available duration for WLAN activity (ms)", available},
        {"Available duration for WLAN Tx activity (ms)", available},
        {"Available duration for WLAN Rx activity (ms)", available},
        {"Tx retry count", retries_}, {"Tx failure count", failed_}, {"Tx packet (FW reported) count", sent_},
        "Rx overflow errors", "Rx FCS errors", "Rx PLCP errors", "Rx CRS glitches", "Rx duplicate errors",
        "Rx replay errors", "Rx decrypt errors", "Rx retry count", {"Rx good PLCP count", heard_},
        {"Rx packet (FW reported) count", received_}, {"SNR", &R::snr},
        {"Expected Tx AMPDU density", constant(aggregateLength)}, "RC1 coex durations (ms)", "RC2 coex durations (ms)",
        "LTE coex durations (ms)", {"Rx throughput (Mbps)", &R::receiveRate}, "AP Tx data stall",
        "Rx AMPDU TxBA mismatch", "Symptoms fails", {"Is 2G band", &R::is2_4GHz}, {"Is FG traffic", isJoined_},
        "Throughput test baseline", "Throughput test result", {"Infra duty cycle", times(isJoined_, 100)},
        "Last scan reason", "AP MAC address", "Time since last recovery"});

    const auto isHeldBack = exceeds(&R::offeredRate, &R::sendRate), isLossy = exceeds(&R::loss, constant(10));
    addStates("LQM Link quality monitor states", {
        {"Tx output throughput is below expected throughput", &R::isStalled},
        {"Tx output throughput is below input throughput", isHeldBack}, "Tx frame count is too low for LQM analysis",
        "Rx frame count is too low for LQM analysis", {"Tx latency is too high", exceeds(latency_, constant(100))},
        "Tx phy rate is below expectation", {"Tx PER is too high", isLossy}, {"Tx retries are too high", isLossy},
        {"Atleast one tx queue is mostly full", station_.total(&Q::waiting)}, "Tx AMPDU density is too low",
        "Rx retries are too high", "Rx PHY PER is too high", "Rx FCS errors are too high", "Rx overflows are too high",
        "Rx duplicates are too high", "Rx replays are too high", "Rx decrypt errors are too high",
        "Rx data PER is too high", "Available WLAN duration is too low", "Available WLAN Tx duration is too low",
        "Available WLAN Rx duration is too low"},
        {{0, "FALSE"}, {1, "TRUE"}});
  }

  void addPeerInterfaces() {
    const Meter fennel{&R::fennel};
    const auto isEnabled = fennel(&InterfaceReadings::isEnabled), peers = fennel(&InterfaceReadings::peers);
    const auto addPeerInterface = [&] {
      add("Manager Config", {{"Enabled", isEnabled}, {"Peer Count", peers}, "Peers Added", "Peers Removed"});
      addStates("Manager Config", {{"Enabled State", isEnabled}}, offOn_);
      addStates("Manager Config", {{"Peer Count State", peers}}, levels({0, 1, 2, 4}));
      addTraffic(fennel);
      addLatencies(fennel);
    };
    group(fmt::format("Interface {}", interfaceName(Role::fennel)));
    addPeerInterface();
    add("Manager Config", {"Realtime Group Peer Count"});
    addStates("Manager Config", {"Realtime Group Peer Count State"}, levels({0, 1, 2, 4}));
    add("Action Frames", {{"Input", fennel(&InterfaceReadings::received)}});
    addStates("Fennel Schedule", {{"Fennel Schedule State", isEnabled}}, {{0, "Idle"}, {1, "Discovery"}});
    group("Fennel Metrics");
    add("Fennel Snapshot", {"FENNELDuration(s)", "FENNELUse(%)", "SDB", {"TS(ms)", &R::wallTime}});

    // The radio never brings up an interface that other stations could join.
    group("Interface ap0");
    isIdle_ = true;
    addPeerInterface();
    isIdle_ = false;
  }

  /// The whole chip, its interface and each slice have these counters.
  void addFrameTotals() {
    add("Tx Counters", {
        {"Tx Bytes", sentBytes_}, {"Tx Data Frames", sent_}, {"Tx Retransmissions", retries_},
        {"Tx Data Errors", failed_}, "Tx Data Runt", "Tx Management Frames", "Tx Status Error",
        {"Tx No Buffer Error", station_.total(&Q::dropped)}});
    add("Rx Counters", {
        {"Rx Bytes", receivedBytes_}, {"Rx Data Frames", received_}, "Rx Data Errors",
        {"Rx Management Frames", &R::beacons}, "Rx Out Of Buffers", "Rx Retry bit set", "Rx Non Data", "Rx Bad DS",
        "Rx Control Or Mgmt", "Rx Fragmentation Error", "Rx Runt", "Rx Giant", "Rx No SCB", "Rx Invalid Frame",
        "Rx Bad SA MAC", "Rx Bad DA MAC", "Rx Filtered Out Frames"});
    add("Rx Error Counters", {
        "Rx Frame Too Long", "Rx Frame Too Short", "Rx Invalid MAC Hdr", "Rx Bad FCS", "Rx Bad PLCP", "Rx CRC Glitch",
        {"Rx Good PLCP", heard_}, "Any Other Rx Errors"});
  }

  void addMIB() {
    add("dot11 MIB Counters", {
        "MSDU successfully transmits >= 1 attempt", "MSDU successfully transmits > 1 attempt",
        "CTS Rxd in response to RTS", "CTS not Rxd in response to RTS"});
  }

  void addReceivedByAddress() {
    add("Rx MAC Counters", {
        {"Rx Data Frame matching RA", received_}, "Rx Management Frame matching RA",
        {"Rx Control Frame matching RA", sent_}, "Rx Data Frame other RA", "Rx Management Frame other RA",
        "Rx Control Frame other RA", "Rx Data Frame Multicast", {"Rx Management Frame Multicast", &R::beacons},
        "Rx Control Frame Multicast", "Rx RTS to MAC", "Rx CTS to MAC", {"Rx ACK to MAC", sent_}, "Rx RTS to Other",
        "Rx CTS to Other"});
  }

  void addControlFrames(const std::string& direction, Source acknowledgements) {
    add(direction + "Control Frame Counters",
        prefixed(direction, {"Block Ack Request", "Block Ack", "PS Poll", "RTS", "CTS", {"Ack", acknowledgements}}));
  }

  void addChip() {
    const Source joins = &R::associations;
    group(stationGroup_ + " Chip");
    addFrameTotals();
    addReceivedByAddress();
    add("Rx Phy Error Counters", {"Rx RF Disabled", "Rx bphy Rx Glitch", "Rx bphy Bad PLCP"});
    add("Tx Management Frame Counters", prefixed("Tx ", {
        {"Assoc Request", joins}, "Assoc Response", "Reassoc Request", "Reassoc Response", {"Probe Request", &R::scans},
        "Probe Response", {"Dissassoc", &R::disassociations}, {"Auth", joins}, "Deauth", "Action", "Beacon"}));
    add("Rx Management Frame Counters", prefixed("Rx ", {
        "Assoc Request", {"Assoc Response", joins}, "Reassoc Request", "Reassoc Response", "Probe Request",
        "Probe Response", "Dissassoc", {"Auth", joins}, "Deauth", "Action", {"Beacon", &R::beacons}}));
    addControlFrames("Tx ", received_);
    addControlFrames("Rx ", sent_);
    add("Tx Data Frame Counters", {"Tx NULL", "Tx QOS NULL", {"SU MPDU Data", sent_}, "OFDMA MPDU Data"});
    add("Rx Data Frame Counters", {
        "Rx NULL", "Rx QOS NULL", {"SU MPDU Data", received_}, "OFDMA MPDU Data", "MU MIMO MPDU Data"});
    add("Tx Data Byte Counters", {{"SU MPDU Bytes", sentBytes_}, "OFDMA MPDU Bytes"});
    add("Rx Data Byte Counters", {{"SU MPDU Bytes", receivedBytes_}, "OFDMA MPDU Bytes", "MU MIMO MPDU Bytes"});
    add("Chip HE Counters", {
        "Rx Trigger with My AID", "Rx Trigger Basic", "Rx Trigger MU-RTS", "Tx Null AMPDU in Rsp to BSRP",
        "Rx Trigger BFM Count", "Rx Trigger MU BAR", "Rx MU PPDU", "Tx TBPPDU",
        {"Rx SU PPDU", times(received_, 1.0 / aggregateLength)}, "Tx Null AMPDU in Rsp to Basic Trig", "Tx Null TBPPDU",
        "Color miss Count"});
    add("Chip HE Rx Resource Units", prefixed("Rx RU size ", resourceUnits_));
    add("Chip HE Tx Resource Units", prefixed("Tx RU size ", resourceUnits_));

    group("Chip");
    addFrameTotals();
    addMIB();
    addReceivedByAddress();
    add("Bytes Transferred", {{"Bytes Sent", sentBytes_}, {"Bytes Received", receivedBytes_}});
    for (const auto* subgroup : {"WPA2 Counters", "WPA2 Multicast Counters"}) {
      add(subgroup, {
          "TKIP Local MIC Failures", "TKIP Counter Measures Invoked", "TKIP Replays", "CCMP Format Errors",
          "CCMP Replays", "CCMP Decrypt Errors", "4-way Handshake Failures", "WEP ICV Error Count",
          "Decrypt Success Count", "TKIP ICV Error Count", "WEP Excluded Count"});
    }
    group("Chip Frames");
    addControlFrames("Tx ", received_);
  }

  /// The link uses one modulation and coding scheme (MCS) of 802.11ax, and aggregates of one length.
  void addRates() {
    for (const auto& [direction, frames] : {std::pair{"Rx", received_}, std::pair{"Tx", sent_}}) {
      const auto addList = [&](const std::string& subgroup, int first, int last, int active = 0, Source source = {}) {
        add(subgroup, numbered(subgroup + ' ', first, last, active, source));
      };
      group("Rate");
      addList(fmt::format("{} MCS Success", direction), 0, 7);
      addList(fmt::format("{} VHT Success", direction), 0, 9);
      addList(fmt::format("{} HE Success", direction), 0, 11, linkMCS, frames);
      group("AMPDU");
      const auto aggregates = times(frames, 1.0 / aggregateLength);
      const std::pair<const char*, Source> kinds[] = {
          {"", aggregates}, {"SU ", aggregates}, {"OFDMA ", {}}, {"MU-MIMO ", {}}};
      for (const auto& [kind, source] : kinds) {
        addList(fmt::format("{} MPDU in {}AMPDU Usage", direction, kind), 1, longestAggregate, aggregateLength, source);
      }
    }
  }

  void addSlice(int slice) {
    group(fmt::format("Slice {}", slice));
    addFrameTotals();
    addMIB();
    add("Tx OFDMA RU Counters", prefixed("RU ", resourceUnits_));
    add("Rx OFDMA RU Counters", prefixed("RU ", resourceUnits_));
    add("OMI Counters", {
        "Total number of OMIs scheduled", "OMI Tx Success", "OMI retries as TxDone not set",
        "Accumulated duration of OMI completion time(ms)", "UL MU enable/disable change request",
        "UL MU enable/disable request txed successfully", "Tx NSTS change request",
        "Tx NSTS change request txed successfully", "Rx NSS change request", "Rx NSS change request txed successfully",
        "Channel Width change request", "Channel Width hange request txed successfully", "ER SU enable/disable req",
        "ER SU enable/disable req txed successfully", "DL MU-MIMO Resound recommendation change req",
        "DL MU-MIMO Resound recommendation request txed successfully"});

    const auto percentLeft = [](Source used) { return sum(constant(100), times(used, -1)); };
    const auto latencyScore = percentLeft(times(exceeds(latency_, constant(100)), 100));
    group(fmt::format("WiFi Quality Score Slice {}", slice));
    add("Counters", {
        {"Channel Quality Score", percentLeft(&R::otherCCA)}, {"Tx Loss Score", percentLeft(&R::loss)},
        {"Rx Loss Score", constant(100)}, {"Tx Latency Score", latencyScore}, {"Rx Latency Score", constant(100)}});
  }

  /// Readers drop a duration that comes before its count.
  void addSliceScans(int slice) {
    group(fmt::format("Slice {}", slice));
    add("Count Per Scan Type - since LinkUp", {
        {"User Scan Cnt - since LinkUp", &R::scans}, "Assoc Scan Cnt - since LinkUp", "Roam Scan Cnt - since LinkUp",
        "PNO Scan Cnt - since LinkUp", "Other Scan Cnt - since LinkUp", "Scan While Roam Cnt - since LinkUp"});
    add("Dur   Per Scan Type - since LinkUp", {
        "User Scan Dur - since LinkUp", "Assoc Scan Dur - since LinkUp", "Roam Scan Dur - since LinkUp",
        "PNO Scan Dur - since LinkUp", "Other Scan Dur - since LinkUp",
        {"Session Dur - since LinkUp", &R::timeJoined}});
    add("Count Per Scan Mode", {{"High Accuracy Scan Cnt", &R::scans}, "Low Span Scan Cnt ", "Low Power Scan Cnt"});

    const double lowChannels = std::ranges::count_if(supportedChannels, is2_4GHz);
    group(fmt::format("Channel Switch: Slice {}", slice));
    add("Channels Visited", {
        {"2.4 GHz", times(&R::scans, lowChannels)},
        {"5 GHz", times(&R::scans, std::size(supportedChannels) - lowChannels)}});
  }

  void addSliceFrames(int slice) {
    group(fmt::format("Slice Frames: slice  {}", slice));
    addControlFrames("Tx ", received_);
    addControlFrames("Rx ", sent_);
    add("Tx Data Frame Counters", {"Tx NULL", "Tx QOS NULL"});
    add("Rx Data Frame Counters", {"Rx NULL", "Rx QOS NULL"});

    const auto perTID = [](const char* name, const Source& first = {}) {
      return numbered(std::string(24, ' ') + name, 0, 7, 0, first);
    };
    auto sent = perTID("Tx MPDU Tid");
    for (const auto& category : categories) sent[category.tid].source = station_(category.index, &Q::sent);
    group(fmt::format("Tx MPDU WME Slice {}", slice));
    add("Counters", sent);
    group(fmt::format("Rx MPDU WME Slice {}", slice));
    add("Counters", perTID("Rx MPDU Tid", received_));
    group(fmt::format("Rx MPDU Lost Slice {}", slice));
    add("Counters", perTID("Rx LOST MPDU BA Tid"));
    add("Counters", perTID("Rx LOST MPDU NonBA Tid"));
  }

  /// Temperature, voltage and power management (TVPM), time division (TDM) and Bluetooth never hold the chip back.
  void addSliceLimits(int slice) {
    const auto dutyCycle = constant(100), chains = constant(1), temperature = constant(40), voltage = constant(38);
    group(fmt::format("TVPM Slice {}", slice));
    add("Temperature Voltage Power Management", {
        {"Tx Duty Cycle (%)", dutyCycle}, "Tx Power Backoff (1/4dBm)", {"Active Chains", chains},
        {"Temperature (C)", temperature}, {"Battery Voltage (10xV)", voltage}, "PPM", "CTLM Index", "TVPM Updates"});
    addStates("Tx Duty Cycle (%)", {{"Tx Duty Cycle", dutyCycle}}, levels({0, 50, 100}, "%"));
    addStates("Tx Power Backoff", {"Tx Power Backoff"}, levels({0, 3, 6}, " dB"));
    addStates("Active Chains", {{"Active Chains", chains}}, levels({0, 1, 2}));
    addStates("Temperature (C)", {{"Temperature", temperature}}, levels({0, 60, 90}, " C"));
    addStates("Battery Voltage (10xV)", {{"Battery Voltage", voltage}}, levels({0, 34, 38}));
    addStates("PPM", {"PPM"}, levels({0, 50, 100}));
    addStates("CTLM Index", {"CTLM Index"}, levels({0, 50, 100}));

    group(fmt::format("TDM Slice {}", slice));
    add("TDM Counters", {
        "TXA Defer Duration", "TXA On Duration", "TXA Priority Duration", "TXA Set On", "TXA Timeout Count",
        "Path Off Requests", "Path Unmute Requests", "Path Mute Requests", "Active Tx Muted",
        "Active Tx Power Backedoff", "TXA Priority Taken", "TXA Defer Count"});
    group(fmt::format("BT LE Connection Stats Slice {}", slice));
    add("Counters", prefixed("BT LE Cnx ", {"Start", "Complete", "Peak Outage", "Total Duration"}));
    add("Counters", numbered("BT LE Cnx DC ", 0, 5));
  }

  void addPowerSaving() {
    group("WLAN Power");
    add("Phy Scan", {
        {"User Scan Count", &R::scans}, "User Scan Dur", "Roam Scan Count", "Roam Scan Dur", "Assoc Scan Count",
        "Assoc Scan Dur", "PNO BSSID Scan Count", "PNO BSSID Scan Dur", "PNO SSID  Scan Count", "PNO SSID  Scan Dur",
        "Other Scan Count", "Other Scan Dur"});
    add("Phy Activity", {{"Radio Tx Dur", &R::timeSending}, {"Radio Rx Dur", &R::timeReceiving}});
    add("PM Awake", {{"PM Associated   Dur", &R::timeJoined}});
    // Low-power reception (LPRX) and early termination of reception (RxET) save power.
    group("Slice 0 LPRX");
    add("Rx LPRX Counters", {
        "PHY Search Duration FW counters", "PHY Search Count FW counters",
        {"PHY Active Duration FW counters", &R::timeReceiving}, {"PHY Active Count FW counters", heard_},
        "Enter Count FW counters", "Exit Count FW counters"});
    group("Slice 0 RxET");
    add("Rx RxET Counters", {"RxET Duration FW counters", {"Total Rx Duration FW counters", &R::timeReceiving}});
  }

  void addBluetooth() {
    group("BT Coex");
    add("Counters", {"Antenna Requests", "Antenna Grants", "WLAN Preempted", "PSNULL exceeded", "High UCode Latency"});
    add("Extra Counters", {
        "PM Protection Success", "WLAN Tx Preemption", "WLAN Rx Preemption", "AP Tx after PM Protection",
        "Periodic Audio Grant Count", "Periodic Audio Deny Count", "A2DP Grant Count", "A2DP Deny Count",
        "Sniff Grant Count", "Sniff Deny Count"});
    add("Antenna Request Reason", {
        "ACL", "SCO", "eSCO", "A2DP", "Sniff", "Page Scan", "Inquity Scan", "Page", "Inquiry", "MSS", "PARK",
        "BLE Scan", "BLE", "Other"});
    addStates("Antenna Ownership", {"Antenna Ownership while on 2GHz"}, {{0, "Wlan"}, {1, "BT"}});
    for (const auto* name : {"TDM State", "Enabled State", "Hybrid State"}) addStates(name, {name}, offOn_);
    add("Coex Snapshot", {"BTDuration(s)", "BTUse(%)", {"TS(ms)", &R::wallTime}});
  }

  /// RC1 and RC2 are two more radios with which the chip could share its antenna. The first is the LTE modem.
  void addCellular() {
    group("RC1 Coex");
    add("Counters", {"RC1 Request", "RC1 Duration", "WLAN Crit", "WLAN Crit Duration"});
    for (const int type : {4, 7}) {
      add(fmt::format("Type {} Requests", type), {"Tx Blanking Requests", "Tx Resume Requests"});
      addStates(fmt::format("Type {} State", type), {"Tx State"}, {{0, "Sending"}, {1, "Blanking"}});
    }
    add("WLAN Specific Counters", {
        "WLAN Rx Pri assertions Duration", "WLAN Rx Pri assertions Count", "WLAN Timesharing Duration",
        "WLAN Timesharking Count", "WLAN Control frames Tx due to LTE"});
    add("LTE Specific Counters", {"Power Limit Requests", "Power Limit Duration"});
    const Channels frames{
        {"Tx Assoc Request", &R::associations}, "Tx Assoc Response", {"Rx Data Frames", received_}, "Tx RTS",
        {"Tx Retransmissions", retries_}, "Tx Reassoc Request", "Tx Reassoc Response", "Tx Deauth",
        {"Tx Data Frames", sent_}, "CTS not Rxd in response to RTS", "Rx Retry bit set"};
    add("No LTE Frame Counters", frames);
    add("Light LTE Frame Counters", idle(frames));
    add("Heavy LTE Frame Counters", idle(frames));
    group("RC2 Coex");
    add("Counters", {
        "RC2 Request", "RC2 Duration", "Grant Delay Larger than 4.5ms", "Grant", "Successfully TXed CTS2A"});
  }
  // clang-format on

  void addDriver() {
    group("Controller");
    add("Driver Availability", {{"Driver Transitioned to Unavailable", &R::resets}});
    group("TX STATUS");
    add("TX Backoff Stuck", {"Backoff Stuck Detected"});
    group("Commander");
    add("Counters", {"Commands Issued", {"Commander Quiesce", &R::resets}});
    group("Countertaper API");
    add("UpdateReport Calls", {{"Success", &R::samples}, {"radiostatd", &R::samples}});
    group(std::string{logPipeGroup});
    add("Pipe DriverLogs", {{std::string(23, ' ') + "Capture Requests", &R::resets}});
  }

  /// An aggregate (A-MPDU) of this link has so many frames.
  static constexpr int aggregateLength = 4, longestAggregate = 63;

  const std::string stationGroup_ = fmt::format("Interface {}", interfaceName(Role::infrastructure));
  const std::string accessPointGroup_ = stationGroup_ + " Peer 00:00:00:00:00:00";
  const Steps offOn_{{0, "Off"}, {1, "On"}};
  /// Readers take the sizes of resource units (RU) by position, so they ascend.
  const Channels resourceUnits_{"26", "52", "106", "242", "484", "996"};

  const Meter station_{&R::station};
  const Source isJoined_ = station_(&InterfaceReadings::peers);
  const Source sent_ = station_.total(&Q::sent);
  const Source sentBytes_ = station_.total(&Q::sentBytes);
  const Source retries_ = station_.total(&Q::retries);
  const Source unacknowledged_ = station_.total(&Q::unacknowledged);
  const Source failed_ = station_.total(&Q::failed);
  const Source latency_ = station_(AccessCategory::bestEffort, &Q::latency);
  const Source received_ = station_(&InterfaceReadings::received);
  const Source receivedBytes_ = station_(&InterfaceReadings::receivedBytes);
  const Source heard_ = sum(received_, &R::beacons);

  std::string group_;
  bool isIdle_ = false;  ///< The channels that are added meanwhile lose their sources.
};

}  // namespace

const std::vector<LegendItem>& statisticsCatalogue() {
  static const auto items = CatalogueBuilder{}.items;
  return items;
}

}  // namespace standins::radio
