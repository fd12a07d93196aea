/*
 * Holds the table of every metric record and the small functions that build its fields. A record
 * is a constant array of fields, and the rows at the end join each array to its key, class name,
 * groups and metric identifier. Sub-messages name their record by key as text, so an array may
 * refer to one defined further down, and the link is looked up in the rows. Messages, dictionary
 * forms and metric bytes are all driven by this data: changing a type or the order of fields here
 * changes what is stored and sent.
 */
#pragma once

#include "frameworks/radiostat/RecordSchema.h"

namespace radiostat::schema {

// Signed types are sign-extended in memory and zigzag-encoded in the metric bytes, so -1 takes one
// byte there. Turning such a field into an unsigned one changes the bytes of every value but 0.
constexpr FieldSchema i32(std::string_view name) { return {name, FieldType::int32}; }
// Used where a number may be negative and 32 bits are not to cut it.
constexpr FieldSchema i64(std::string_view name) { return {name, FieldType::int64}; }
// Values are cut to 32 bits and differences wrap there: a counter that goes from 0xFFFFFFFF to 4
// still gives a difference of 5.
constexpr FieldSchema u32(std::string_view name) { return {name, FieldType::uint32}; }
// Nothing is cut at this width. A negative number stored here reads back as a huge one and takes
// ten bytes as a varint.
constexpr FieldSchema u64(std::string_view name) { return {name, FieldType::uint64}; }
// A flag has the shape of a number, so it is set and read with number keys; only its dictionary
// value is a bool. One that is not set reads as false, and has() tells the two apart.
constexpr FieldSchema flag(std::string_view name) { return {name, FieldType::boolean}; }
// A text must not be passed to repeated(): shape() answers text whatever isRepeated says, and the
// schema test refuses the combination.
constexpr FieldSchema text(std::string_view name) { return {name, FieldType::text}; }
// A mistyped record key still compiles. The schema test finds it, because it looks up the record
// of each sub-message among the rows.
constexpr FieldSchema sub(std::string_view name, std::string_view record) { return {name, FieldType::message, record}; }
// Copies the field and changes isRepeated alone, so u64 turns from the shape number into numbers,
// and a sub-message into messages.
constexpr FieldSchema repeated(FieldSchema field) { return {field.name, field.type, field.record, true}; }
// A list of messages is the repeated form of a sub-message, so both follow the same rule for the
// record key.
constexpr FieldSchema list(std::string_view name, std::string_view record) { return repeated(sub(name, record)); }

// The fields of every metric record. The metric bytes name a field by its position, so a new field goes at the end of
// its record. No record may contain itself, however indirectly: that bounds the depth of every message. Misspelt names
// are known to the consumers of the metrics and must stay.
// clang-format off

// Network activity: the counters of the interfaces, of the access point as their peer, and of the controller.
inline constexpr FieldSchema NWA[] = {
    list("interfaceStats", "NWAIS"), sub("fennelIfStats", "NWAFennelIS"), sub("apIfStats", "NWAAPIS"),
    sub("controllerStats", "NWACS"), sub("linkQualSample", "RSTTELEMLQM"), list("scores", "QS"),
    list("btleConnections", "RSTTELEMBTLECS"), text("apProfile")};
// One bin of a distribution over time. The state is a text, so the same record serves named states
// and ranges such as "0-10". Subtracting pairs bins by position, so two messages to be compared
// must list their bins in the same order.
inline constexpr FieldSchema NWASB[] = {text("state"), u64("residentTime")};
// The kind of traffic is a signed number and is therefore zigzag-encoded: a kind of 3 is written
// as 6, while a value of 3 stays 3.
inline constexpr FieldSchema NWAT[] = {i32("traffic"), u64("value")};
// The counterpart of NWASB for counts: hits in a bin instead of time spent in a state. It carries
// the latency histograms and the lists of NWARU.
inline constexpr FieldSchema NWAHB[] = {text("bin"), u64("hits")};
// The peers nest further: NWA, NWAIS, NWAPS and NWASB make four levels. The field enabled is a u32
// and not a flag, so it comes out of a dictionary as a number.
inline constexpr FieldSchema NWAIS[] = {
    list("bytes", "NWAT"), list("packets", "NWAT"), text("role"), sub("assoc", "NWAA"), list("peers", "NWAPS"),
    u32("enabled"), list("enableStates", "NWASB"), list("phymodes", "NWASB"), list("nss", "NWASB"),
    u32("consecutivedps"), u32("dps")};
// Counterparts are not neighbours: authSuccess is at position 0 and authFailed at 2. Tidying the
// order would renumber the fields in the metric bytes. The row gives no group, so this record is
// reached through the assoc field of NWAIS.
inline constexpr FieldSchema NWAA[] = {
    u32("authSuccess"), u32("macAddrChanged"), u32("authFailed"), u32("rssiChanged"), u32("assocSuccess"),
    u32("homeChanQualChanged"), u32("assocFailed"), u32("chanSwitchEvent"), u32("reassocSuccess"), u32("roamPrep"),
    u32("reassocFailed"), u32("roamScanStart"), u32("linkChanged"), u32("roamScanEnd"), u32("roamSuccess"),
    u32("scanResults"), u32("roamFailed"), u32("scanSummary"), u32("assocDoneSuccess"), u32("scanDone"),
    u32("assocDoneFailed"), u32("scanInternalDone"), u32("assocReady"), u32("bssDisallowEvent"), u32("ssidChanged"),
    u32("slowWiFiSymptom"), u32("bssidChanged"), u32("dpsSymptom"), u32("deauthReceived"), u32("ruinlogTrig"),
    u32("disassocReceived"), u32("rc1Stats"), u32("decryptError"), u32("rc2Stats"), u32("pruned"),
    u32("escoTrafficInd"), u32("supplicant")};
// The names largely match those of NWAAPIS but the positions do not: peerCount is 3 here and 2
// there, because rtPeerCount comes first. Metric bytes of one cannot be read with the other.
inline constexpr FieldSchema NWAFennelIS[] = {
    text("role"), u32("enabled"), u32("rtPeerCount"), u32("peerCount"), u32("peersAdded"), u32("peersRemoved"),
    u32("afCount"), list("bytes", "NWAT"), list("packets", "NWAT"), list("npeers", "NWASB"),
    list("nrtpeers", "NWASB"), list("enableStates", "NWASB"), list("fennelStates", "NWASB"),
    list("txLatencyBEs", "NWAHB"), list("txLatencyBKs", "NWAHB"), list("txLatencyVOs", "NWAHB"),
    list("txLatencyVIs", "NWAHB")};
// Unlike interfaceStats, this record and NWAFennelIS occur once in NWA, so edit() reaches them and
// a second set() would replace the first.
inline constexpr FieldSchema NWAAPIS[] = {
    text("role"), u32("enabled"), u32("peerCount"), u32("peersAdded"), u32("peersRemoved"), list("bytes", "NWAT"),
    list("packets", "NWAT"), list("npeers", "NWASB"), list("enableStates", "NWASB"), list("txLatencyBEs", "NWAHB"),
    list("txLatencyBKs", "NWAHB"), list("txLatencyVOs", "NWAHB"), list("txLatencyVIs", "NWAHB")};
// The lists such as ccas, snrs and rssis hold distributions, while ccaValue, snrValue and
// rssiValue hold single numbers. The signal and noise values are signed. Both NWAIS, as a list,
// and DPSCS, as a single peer, use this record, so a new field shows up in activity metrics and in
// stall reports.
inline constexpr FieldSchema NWAPS[] = {
    text("hashID"), list("acCompletions", "NWAPACTC"), list("ccas", "NWASB"), list("snrs", "NWASB"),
    list("rssis", "NWASB"), list("txLatencyBEs", "NWAHB"), list("txLatencyBKs", "NWAHB"),
    list("txLatencyVOs", "NWAHB"), list("txLatencyVIs", "NWAHB"), list("bytes", "NWAT"), list("packets", "NWAT"),
    sub("completions", "NWATC"), i32("rssiValue"), i32("rssiValue0"), i32("rssiValue1"), i32("snrValue"),
    u32("ccaValue"), i32("nfValue"), u32("ofdmDesense"), u32("ibssCCA"), u32("obssCCA"), u32("interferenceCCA"),
    u32("qbssCCA"), u32("qbssSTACount")};
// The key is NWAPACTC_qeuedPackets, spelt as here. Lookup forgives one final "s" and no other
// difference, so a corrected spelling would find no field and the value would be skipped on
// reading.
inline constexpr FieldSchema NWAPACTC[] = {
    i32("ac"), u32("success"), u32("durSinceLastSuccessfulComp"), u32("failedComp"), u32("durSinceLastFailedComp"),
    u32("expiredComp"), u32("noAckComp"), u32("otherErrComp"), u32("durSinceLastEnqueue"), u32("qeuedPackets"),
    u32("sinceLastEnqueueHowManyFailed"), u32("sinceLastEnqueueHowManySuccess"), u32("sinceLastSuccessHowManyFailed"),
    u32("durSinceLastEnqueueAtLastCheck"), u32("successfulCompletionsAtLastCheck"),
    u32("failedCompletionsAtLastCheck"), u32("dpsNotifications")};
// Counts of packets by outcome. DPSPACTCS counts similar outcomes with other positions and
// spellings, noack here and noAck there, so values have to be copied field by field.
inline constexpr FieldSchema NWATC[] = {
    u32("success"), u32("expired"), u32("nobuf"), u32("noack"), u32("txfailure"), u32("noresources"), u32("ioerror"),
    u32("mbfree"), u32("chipmodeerror"), u32("noremotepeer"), u32("internalerror")};
// Shared by NWA and DPSCS, so a field added here reaches both metrics. Of its plain numbers,
// commandsIssued alone has 64 bits; the others wrap at 32 when samples are subtracted. The list
// rxmdpuLosts keeps its spelling next to rxmpduWMEs.
inline constexpr FieldSchema NWACS[] = {
    sub("aggregateMetrics", "NWAAM"), sub("scanActivity", "NWASA"), sub("powerActivity", "NWAPPS"),
    sub("impedingFunctions", "NWAIF"), sub("btCoex", "NWABC"), sub("phyrate", "NWARAA"),
    list("txmpduWMEs", "NWAMWME"), list("rxmpduWMEs", "NWAMWME"), list("rxmdpuLosts", "NWAML"), sub("omi", "NWAOMI"),
    sub("ruUsage", "NWARU"), u32("channelsVisited0"), u32("channelsVisited1"), u32("controllerResets"),
    u32("backoffStuck"), u64("commandsIssued"), u32("commanderHalted"), u32("ctpSuccess"), u32("ctpRS"),
    u32("lsCaptureDriverLogs"), u32("channel"), u32("channelBandwidth")};
// The counters have 64 bits except kMACRxControlFrameMatchingRA and kMACRxControlFrameOtherRA,
// whose differences wrap at 32.
inline constexpr FieldSchema NWAAM[] = {
    u64("kRxDataErrors"), u64("kRxFrames"), u64("kRxRetryBitSet"), u64("kRxGoodPLCP"), u64("kRxBadPLCP"),
    u64("kRxBadFCS"), u64("kRxCRCGlitch"), u64("kRxBadOther"), u64("kTxFrames"), u64("kTxRetransmission"),
    u64("kdot11MultipleRetryCount"), u64("kdot11RetryCount"), u64("kdot11RTSSuccessCount"),
    u64("kdot11RTSFailureCount"), u64("kCtlTxRTS"), u64("kCtlTxCTS"), u64("kMACRxDataFrameMatchingRA"),
    u64("kMACRxDataFrameOtherRA"), u32("kMACRxControlFrameMatchingRA"), u32("kMACRxControlFrameOtherRA"),
    u64("kMACRxUnicastCTStoMAC"), u64("kMACRxUnicastCTStoOther"), u64("kMACRxUnicastRTStoMAC"),
    u64("kMACRxUnicastRTStoOther")};
// Each kind of scan has its count at an even position and its duration at the next odd one:
// roamCount is 2 and roamDur is 3. A new kind added at the end as such a pair keeps the pattern.
inline constexpr FieldSchema NWASA[] = {
    u32("userCount"), u32("userDur"), u32("roamCount"), u32("roamDur"), u32("assocCount"), u32("assocDur"),
    u32("pnoBSSIDCount"), u32("pnoBSSIDDur"), u32("pnoSSIDCount"), u32("pnoSSIDDur"), u32("otherCount"),
    u32("otherDur")};
// Both durations have 64 bits, unlike the 32-bit scan durations of NWASA.
inline constexpr FieldSchema NWAPPS[] = {u64("kRadioPhyReportTxDur"), u64("kRadioPhyReportRxDur")};
// The digits 0 and 1 at the end of a name tell two instances apart; among the lists the first
// instance has no digit, as in cTLMIndexs and cTLMIndex1s. Names like these are the singular with
// a bare "s", which is what lets the client key NWAIF_cTLMIndex find its list.
inline constexpr FieldSchema NWAIF[] = {
    sub("sdbtdm", "TDM"), u32("txduty0"), u32("txduty1"), u32("txpowerbackoff0"), u32("txpowerbackoff1"),
    u32("activechains0"), u32("activechains1"), u32("temp0"), u32("temp1"), u32("voltage0"), u32("voltage1"),
    u32("ppm0"), u32("ppm1"), u32("ctlmid0"), u32("ctlmid1"), list("cTLMIndexs", "NWASB"),
    list("cTLMIndex1s", "NWASB"), list("txPowerBackoffDBs", "NWASB"), list("txPowerBackoffDB1s", "NWASB"),
    list("txDutyCyclePcts", "NWASB"), list("txDutyCyclePct1s", "NWASB"), u32("rc1Request"), u32("rc1Duration"),
    u32("rc1wlanCrit"), u32("rc1wlanCritDuration"), u32("rc2Request"), u32("rc2Duration"), u32("rc2LongGrant"),
    u32("rc2Grant"), u32("rc2cts2a")};
// The deepest chain of the schema passes here: DPSR, DPSCS, NWACS, NWAIF, TDM and TDMS, six
// levels. Code that limits the depth of a stored message has to allow for it.
inline constexpr FieldSchema TDM[] = {list("sliceStats", "TDMS")};
// SDBSS has the same fields in the same order but is another record. A TDMS key reads an SDBSS
// message as zero, and writing with it ends the process.
inline constexpr FieldSchema TDMS[] = {
    u64("txDeferDuration"), u64("txaDuration"), u64("txPriDuration"), u32("txaONCount"), u32("txaTimeoutCount"),
    u32("txaPORCount"), u32("txPathEnableReqCount"), u32("txPathMuteCount"), u32("txMuteCount"),
    u32("ackTxPowerBackoffCount"), u32("txPriorityCount"), u32("txDeferredCount")};
// The requests are split by reason in the sub-message, while request, grant and the later counters
// stand beside it in this record.
inline constexpr FieldSchema NWABC[] = {
    sub("btrequestReason", "NWABCRR"), u32("request"), u32("grant"), u32("btabort"), u32("psnullretrycount"),
    u32("ucodehighlatency"), u32("pm"), u32("wlantxpreempt"), u32("wlanrxpreempt"), u32("aptxafterpm"),
    u32("audiogrant"), u32("audiodeny"), u32("a2dpgrant"), u32("a2dpdeny"), u32("sniffgrant"), u32("sniffdeny"),
    u32("duration")};
// MMBTCS counts the same reasons in another order: sco and esco are 1 and 2 here and the other way
// round there, and so are blescan and ble at 11 and 12. Copying by position would swap them.
inline constexpr FieldSchema NWABCRR[] = {
    u32("acl"), u32("sco"), u32("esco"), u32("a2dp"), u32("sniff"), u32("pagescan"), u32("inquiryscan"), u32("page"),
    u32("inquiry"), u32("mss"), u32("park"), u32("blescan"), u32("ble"), u32("other")};
// Lists of plain numbers, whose index carries the meaning. The schema sets no length. Subtracting
// pairs elements by index, so {5, 6} less {1} is {4, 6}: an element without a counterpart keeps
// its full value.
inline constexpr FieldSchema NWARAA[] = {
    repeated(u64("ampduAGGs")), repeated(u64("rxMCSSuccess")), repeated(u64("txMCSSuccess")),
    repeated(u64("rxVHTSuccess")), repeated(u64("txVHTSuccess")), repeated(u64("rxHESuccess")),
    repeated(u64("txHESuccess")), repeated(u64("rxampduSUs")), repeated(u64("txampduSUs")),
    repeated(u64("rxampduOFDMAs")), repeated(u64("txampduOFDMAs")), repeated(u64("rxampduMUMIMOs")),
    repeated(u64("txampduMUMIMOs"))};
// The position of a field equals the number in its name, from tid0 at 0 to tid7 at 7.
inline constexpr FieldSchema NWAMWME[] = {
    u64("tid0"), u64("tid1"), u64("tid2"), u64("tid3"), u64("tid4"), u64("tid5"), u64("tid6"), u64("tid7")};
// Two sub-messages of the same record; just the field that holds it tells which of the two a
// NWAMWME is.
inline constexpr FieldSchema NWAML[] = {sub("bALost", "NWAMWME"), sub("nonBALost", "NWAMWME")};
// From position 4 on, requests and acknowledgements alternate: uLMUReq is 4 and uLMUAck is 5. The
// first four fields stand alone.
inline constexpr FieldSchema NWAOMI[] = {
    u32("scheduled"), u32("success"), u32("retries"), u32("completionDelay"), u32("uLMUReq"), u32("uLMUAck"),
    u32("txNSTSReq"), u32("txNSTSAck"), u32("rxNSSReq"), u32("rxNSSAck"), u32("chBWReq"), u32("chBWAck"),
    u32("eRSUReq"), u32("eRSUAck"), u32("dLResoundReq"), u32("dLResoundAck")};
// Both lists hold histogram bins, so they follow the pairing by position that subtracting uses.
inline constexpr FieldSchema NWARU[] = {list("txs", "NWAHB"), list("rxs", "NWAHB")};
// All five numbers are unsigned: a -1 stored here would read as 4294967295. Absence is better
// shown by leaving the field unset.
inline constexpr FieldSchema QS[] = {
    u32("channelQuality"), u32("txLoss"), u32("rxLoss"), u32("txLatency"), u32("rxLatency")};
// The six dc fields are separate numbers, at positions 4 to 9, and not a list. Each has a key of
// its own, and one that is not set leaves no gap for the others to shift into.
inline constexpr FieldSchema RSTTELEMBTLECS[] = {
    u32("start"), u32("complete"), u32("peakOutage"), u32("totalDuration"), u32("dc0"), u32("dc1"), u32("dc2"),
    u32("dc3"), u32("dc4"), u32("dc5")};

// A datapath stall (DPS): what clients announce, the samples of a study, and its report.
inline constexpr FieldSchema DPSN[] = {
    u64("timestamp"), u32("cca"), flag("callviewCallInProgress"), i32("symptom"), u32("problemAC")};
// A record of one field, so an element of probeResults takes three parts in the metric bytes: a
// count of 1, position 0 and the timestamp.
inline constexpr FieldSchema DPSAPS[] = {u64("timestamp")};
// The two flags are independent of each other, and both may be set beside any eventType.
inline constexpr FieldSchema RSTTELEMRSDAAD[] = {
    u64("timestamp"), i32("eventType"), u32("additionalInfo"), flag("changedChannel"), flag("newBSSID")};
// Texts go into the metric bytes as a length and then their bytes, so "ap" is 2, 'a', 'p'. An
// empty text that is set still costs its position and a 0.
inline constexpr FieldSchema RSTTELEMRSAAPI[] = {text("modelName"), text("modelNumber"), text("manufacturerElement")};
// Stall reports and slow Wi-Fi reports both list these events under usbEvents, so a change here
// shows in both. The duration is in seconds, as its name says.
inline constexpr FieldSchema USBEN[] = {
    u32("usbAction"), u32("usbTotal"), u64("durationSinceUSBEventInSeconds"), flag("smartCCADesenseSupported"),
    flag("isVendorMorvane")};
// One sample of the counters. Subtracting an earlier sample reduces the timestamp as well, so the
// difference holds the time between them: 900 less 400 gives 500.
inline constexpr FieldSchema DPSCS[] = {sub("controllerStats", "NWACS"), sub("peerStats", "NWAPS"), u64("timestamp")};
// The four snapshots are separate sub-messages of one record, not a list, so each is addressed by
// its own key and may be missing without moving the others.
inline constexpr FieldSchema DPSS[] = {
    sub("txCompletionSnapshotBE", "DPSPACTCS"), sub("txCompletionSnapshotBK", "DPSPACTCS"),
    sub("txCompletionSnapshotVO", "DPSPACTCS"), sub("txCompletionSnapshotVI", "DPSPACTCS"),
    sub("btSnapshot", "DPSBTS"), sub("fennelSnapshot", "DPSFENNELS")};
// The record does not say which snapshot it is; the suffix of the field in DPSS does. All counters
// have 32 bits.
inline constexpr FieldSchema DPSPACTCS[] = {
    u32("success"), u32("dropped"), u32("noBuf"), u32("noResources"), u32("noAck"), u32("chipModeError"),
    u32("expired"), u32("txFailure"), u32("firmwareFreePacket"), u32("maxRetries"), u32("forceLifetimeExp")};
// The timestamp is called ts here and is at position 2; other records call theirs timestamp.
inline constexpr FieldSchema DPSBTS[] = {u32("duration"), u32("use"), u64("ts")};
// The extra sdb field puts ts at position 3 and not at 2 as in DPSBTS, so the two are not
// interchangeable.
inline constexpr FieldSchema DPSFENNELS[] = {u32("duration"), u32("use"), u32("sdb"), u64("ts")};
// The top of a stall report: its row carries a metric identifier, which the records inside it
// lack. The epilogue and the snapshot occur once, the rest are lists. The key DPSR_dpsEpiloge is
// spelt as here, although the class name of DPSE is not.
inline constexpr FieldSchema DPSR[] = {
    sub("dpsEpiloge", "DPSE"), list("dpsCounterSamples", "DPSCS"), sub("snapshot", "DPSS"),
    list("stallNotifications", "DPSN"), list("probeResults", "DPSAPS"), list("usbEvents", "USBEN")};
// The row has no group, so there is no template to start from; edit("DPSR_dpsEpiloge") makes it in
// place. The field action is signed and actionIntVal is not, so they are encoded differently in
// the metric bytes.
inline constexpr FieldSchema DPSE[] = {
    sub("qDpsStats", "RSTTELEMRSQDS"), sub("symptomsDnsStats", "RSTTELEMRSSDS"), flag("isAssociatedAtStudyEnd"),
    sub("discoveredPeerInfo", "RSTTELEMRSPDI"), list("associationChanges", "RSTTELEMRSDAAD"),
    list("accessPointInfos", "RSTTELEMRSAAPI"), i32("studyType"), i32("action"), u32("actionIntVal"),
    u64("timestamp")};
// Three of the names begin with a capital letter, and the keys take them over unchanged, as in
// RSTTELEMRSPDI_HandwarePeers.
inline constexpr FieldSchema RSTTELEMRSPDI[] = {
    u32("numPeersDiscovered"), u32("HandwarePeers"), u32("LoungewarePeers"), u32("DeskwarePeers")};
// The thresholds travel with the values, such as probabilityThreshold with stallProbability, so a
// reader can judge a decision by the limits that applied then. The time since the previous trigger
// is in minutes.
inline constexpr FieldSchema RSTTELEMRSQDS[] = {
    i32("suppressedReason"), u64("quickDpsTimeSincePreviousTriggerMinutes"), flag("isDpsValidationDisabled"),
    flag("screenStateOn"), u32("ccaThreshold"), flag("stallPrediction"), u32("stallProbability"),
    u32("probabilityThreshold"), flag("quickDpsResetRecommendation"), u32("rssiThreshold"), u32("screenOnThreshold"),
    u32("screenOffThreshold"), u32("fennelActivityThreshold")};
// Many numbers come twice, at the start and end of the study or before and after the decision,
// under different names: netscoreAtStudyStart and netscoreAtStudyEnd. This record and
// RSTTELEMRSQDS both have a suppressedReason; the prefixes keep the keys apart, and in the form
// without prefixes their separate dictionaries do.
inline constexpr FieldSchema RSTTELEMRSSDS[] = {
    u32("totalDnsServers"), u32("numIpv4DnsServers"), u32("numIpv6DnsServers"), u32("numLocalDnsServers"),
    u32("numRemoteDnsServers"), i32("configType"), u32("netscoreAtStudyStart"), u32("stallscoreAtStudyStart"),
    u32("impactedServersAtStudyStart"), u32("netscoreHealthBeforeDecision"), u32("stallscoreHealthBeforeDecision"),
    u32("lanHealthBeforeDecision"), u32("wanHealthBeforeDecision"), flag("isCaptiveServerIPResolved"),
    u32("netscoreAtStudyEnd"), u32("stallscoreAtStudyEnd"), u32("impactedServersAtStudyEnd"),
    u32("netscoreHealthAfterDecision"), u32("stallscoreHealthAfterDecision"), u32("lanHealthAfterDecision"),
    u32("wanHealthAfterDecision"), flag("dpsNotificationReceivedDuringStudy"),
    flag("slowWiFiNotificationReceivedDuringStudy"), flag("isPingEnqueueFailing"), i32("suppressedReason"),
    i32("symptomsDnsRecommendation"), u64("symptomsDnsTimeSincePreviousTriggerMinutes"),
    flag("symptomsDnsscreenStateOn")};

// Slow Wi-Fi: the notice, the samples of the link quality monitor (LQM), and the report.
inline constexpr FieldSchema RSTTELEMSWFN[] = {
    u32("actionField"), u32("recoveryAction"), u32("recoveryReason"), u32("userInput"), u64("timestamp"),
    flag("callviewCallInProgress")};
// Has 99 fields, so the last, timestamp, is at position 98 and fits one varint byte; from position
// 128 on a position takes two. Only rSSI is signed: sNR would turn a negative number into a huge
// one. is2GBand and isFGTraffic are numbers, not flags. From txOutputBelowExpectedTrue on, each
// condition has two counters, one for true and one for false.
inline constexpr FieldSchema RSTTELEMLQM[] = {
    i64("rSSI"), u64("cCA"), u64("txFrames"), u64("rxOvflErrs"), u64("txPhyRate"), u64("rxFCSErrs"), u64("rxPhyRate"),
    u64("rxPLCPErrs"), u64("txAMPDUDensity"), u64("rxCRSErrs"), u64("measurementDurMS"), u64("rxDupErrs"),
    u64("concurrentIntDurMS"), u64("rxReplayErrs"), u64("tVPMActiveDurationMS"), u64("rxDecryErrs"),
    u64("phyTxActivityDurMS"), u64("rxRetries"), u64("phyRxActivityDurMS"), u64("rxGoodPlcps"), u64("txSubBytes"),
    u64("rxFrames"), u64("txCompBytes"), u64("sNR"), u64("txDelayBytes"), u64("txExpectedAMPDUDensity"),
    u64("offChanDurMS"), u64("rC1CoexDurationMS"), u64("txSubPkts"), u64("rC2CoexDurationMS"), u64("txCompPkts"),
    u64("lTECoexDurationMS"), u64("maxQueueFullDurMS"), u64("rxThroughput"), u64("avgTxLatencyMS"),
    u64("aPTxDataStall"), u64("bTAntennaDurMS"), u64("rxAmpduTxBaMismatch"), u64("outputThroughput"),
    u64("symptomsFails"), u64("inputThroughput"), u64("is2GBand"), u64("expectedThroughput"), u64("isFGTraffic"),
    u64("delayedThroughput"), u64("baselineThroughput"), u64("availWLANDurMS"), u64("testThroughput"),
    u64("availWLANTxDurMS"), u64("infraDutyCycle"), u64("availWLANRxDurMS"), u64("lastScanReason"), u64("txRetries"),
    u64("accessPointOUI"), u64("txFails"), u64("timeSinceLastRecovery"), u64("txOutputBelowExpectedTrue"),
    u64("txOutputBelowExpectedFalse"), u64("txOutputBelowInputTrue"), u64("txOutputBelowInputFalse"),
    u64("txLowFrameCountTrue"), u64("txLowFrameCountFalse"), u64("rxLowFrameCountTrue"), u64("rxLowFrameCountFalse"),
    u64("highTxLatencyTrue"), u64("highTxLatencyFalse"), u64("lowTxPhyRateTrue"), u64("lowTxPhyRateFalse"),
    u64("highTxPerTrue"), u64("highTxPerFalse"), u64("highTxRetriesTrue"), u64("highTxRetriesFalse"),
    u64("txQueueFullTrue"), u64("txQueueFullFalse"), u64("lowTxAMPDUDensityTrue"), u64("lowTxAMPDUDensityFalse"),
    u64("highRxRetriesTrue"), u64("highRxRetriesFalse"), u64("highRxPhyPERTrue"), u64("highRxPhyPERFalse"),
    u64("highRxFCSErrsTrue"), u64("highRxFCSErrsFalse"), u64("highRxOverflowsTrue"), u64("highRxOverflowsFalse"),
    u64("highRxDupsTrue"), u64("highRxDupsFalse"), u64("highRxReplaysTrue"), u64("highRxReplaysFalse"),
    u64("highRxDecryptErrsTrue"), u64("highRxDecryptErrsFalse"), u64("highRxDataPERTrue"), u64("highRxDataPERFalse"),
    u64("lowAvailWLANDurTrue"), u64("lowAvailWLANDurFalse"), u64("lowAvailWLANTxDurTrue"),
    u64("lowAvailWLANTxDurFalse"), u64("lowAvailWLANRxDurTrue"), u64("lowAvailWLANRxDurFalse"), u64("timestamp")};
// A report with its own metric identifier. It holds many link samples and USB events but a single
// notice, so a second slowNotice that is set replaces the first.
inline constexpr FieldSchema SWFR[] = {
    u64("timestamp"), list("linkQualSamples", "RSTTELEMLQM"), sub("slowNotice", "RSTTELEMSWFN"),
    list("usbEvents", "USBEN")};

// The metrics of the metrics service.
inline constexpr FieldSchema M11S[] = {sub("hestats", "TELEMHES")};
// omicntrs is at position 14 with a counter after it at 15, so a sub-message need not be last. The
// lists rxherus and txherus hold plain 32-bit numbers, and each of their elements wraps by itself
// when subtracted.
inline constexpr FieldSchema TELEMHES[] = {
    u32("heRxtrigMyaid"), u32("heRxtrigBasic"), u32("heRxtrigMurts"), u32("heRxtrigBsrp"), u32("heRxtrigBfmCnt"),
    u32("heRxtrigMubar"), u32("heRxhemuppduCnt"), u32("heTxtbppdu"), u32("heRxhesuppduCnt"), u32("heNullZeroAgg"),
    repeated(u32("rxherus")), repeated(u32("txherus")), u32("heTbppduNdlimCnt"), u32("heColormissCnt"),
    sub("omicntrs", "TELEMOMIC"), u32("heTxhesuppduCnt")};
// Covers ground similar to NWAOMI with fewer fields and other names, so the two need a mapping by
// name.
inline constexpr FieldSchema TELEMOMIC[] = {
    u32("heOmitxSched"), u32("heOmitxSuccess"), u32("heOmitxRetries"), u32("heOmitxDur"), u32("heOmitxUlmucfg"),
    u32("heOmitxUlmucfgAck"), u32("heOmitxTxnsts"), u32("heOmitxTxnstsAck"), u32("heOmitxDlmursdrec"),
    u32("heOmitxDlmursdrecAck")};
// The one record with a template in two groups, telemetry and placefinder. The S inside it has a
// template in telemetry alone, which does no harm: edit() needs no template.
inline constexpr FieldSchema MWFS[] = {sub("wifiStats", "S")};
// The key is the single letter, so its fields are S_txbytes and so on. avgRssi is the one signed
// field. Three names end in Mpbs and one in Mbps; the keys must use them as they stand.
inline constexpr FieldSchema S[] = {
    u64("txbytes"), u64("rxbytes"), u32("avgLatencyTx"), i32("avgRssi"), u32("powerSaveDur"), u32("linkRateMbps"),
    u32("effectiveLinkRateMpbs"), u32("dataTransferRateMpbs"), u32("effectiveDataTransferRateMpbs"),
    u32("averageCCA"), u32("phyType")};
// The same MMCC record serves the totals and, as a list, the slices, so a counter added there
// appears in both places.
inline constexpr FieldSchema MMOSAI[] = {
    sub("btCoexStats", "MMBTCS"), sub("chipCounters", "MMCC"), list("chipCountersPerSlices", "MMCC")};
// The unicast and multicast counters share TELEMWPA2C, and only the field that holds them tells
// which is which.
inline constexpr FieldSchema MMCC[] = {
    sub("frameCounters", "MMFCS"), sub("txGeneralStats", "TELEMCCT"), sub("rxGeneralStats", "TELEMCCR"),
    sub("ucastWPA2Counters", "TELEMWPA2C"), sub("mcastWPA2Counters", "TELEMWPA2C"),
    sub("rxMACCounterStats", "TELEMMCR"), sub("rxMACErrorStats", "TELEMMCRE"), sub("rxPhyErrors", "TELEMRPE")};
// Not a mirror of TELEMCCR: txerror is at position 3 because txretrans comes before it, while
// rxerror is at 2.
inline constexpr FieldSchema TELEMCCT[] = {
    u64("txbyte"), u64("txframe"), u64("txretrans"), u64("txerror"), u64("txrunt"), u64("txctl"), u64("txserr"),
    u64("txnobuf")};
// All 64-bit counters. As in the other records inside MMCC, the row has neither group nor metric
// identifier: they travel within their owner.
inline constexpr FieldSchema TELEMCCR[] = {
    u64("rxbyte"), u64("rxframe"), u64("rxerror"), u64("rxctl"), u64("rxnobuf"), u64("rxrtry"), u64("rxnondata"),
    u64("rxbadds"), u64("rxbadcm"), u64("rxfragerr"), u64("rxrunt"), u64("rxgiant"), u64("rxnoscb"),
    u64("rxbadproto"), u64("rxbadsrcmac"), u64("rxbadda"), u64("rxfilter")};
// The first key is TELEMWPA2C_tkipmicfaill, with its double l.
inline constexpr FieldSchema TELEMWPA2C[] = {
    u64("tkipmicfaill"), u64("tkipcntrmsr"), u64("tkipreplay"), u64("ccmpfmterr"), u64("ccmpreplay"),
    u64("ccmpundec"), u64("fourwayfail"), u64("wepicverr"), u64("decsuccess"), u64("tkipicverr"), u64("wepexcluded")};
// Names differ by a single letter: rxdfrmocast, rxmfrmocast and rxcfrmocast are three counters. A
// wrong letter still finds a field, so no lookup will report the mix-up.
inline constexpr FieldSchema TELEMMCR[] = {
    u64("rxdfrmucastmbss"), u64("rxmfrmucastmbss"), u64("rxcfrmucast"), u64("rxdfrmocast"), u64("rxmfrmocast"),
    u64("rxcfrmocast"), u64("rxdfrmmcast"), u64("rxmfrmmcast"), u64("rxcfrmmcast"), u64("rxrtsucast"),
    u64("rxctsucast"), u64("rxackucast"), u64("rxrtsocast"), u64("rxctsocast")};
// Kept apart from TELEMMCR, so the errors can be absent while the frame counters are set.
inline constexpr FieldSchema TELEMMCRE[] = {
    u64("rxfrmtoolong"), u64("rxfrmtooshrt"), u64("rxinvmachdr"), u64("rxbadfcs"), u64("rxbadplcp"),
    u64("rxcrsglitch"), u64("rxstrt")};
// Three counters, one of them a plain event count and two with the prefix bphy; all have 64 bits.
inline constexpr FieldSchema TELEMRPE[] = {u64("rfdisable"), u64("bphyRxcrsglitch"), u64("bphyBadplcp")};
// The order is not regular: txData is at 0 but rxData at 5, after the control frames. Code that
// works by position cannot assume that each tx is followed by its rx.
inline constexpr FieldSchema MMFCS[] = {
    sub("txData", "TELEMDF"), sub("txManagement", "TELEMMF"), sub("rxManagement", "TELEMMF"),
    sub("txControl", "TELEMCF"), sub("rxControl", "TELEMCF"), sub("rxData", "TELEMDF")};
// Used for both directions. The record itself does not tell sent from received, so a copy taken
// out of MMFCS loses that.
inline constexpr FieldSchema TELEMMF[] = {
    u64("assocRequest"), u64("assocResponse"), u64("reassocRequest"), u64("reassocResponse"), u64("probeRequest"),
    u64("probeResponse"), u64("disassoc"), u64("auth"), u64("deauth"), u64("action"), u64("beacon")};
// Like TELEMMF, one record for both directions.
inline constexpr FieldSchema TELEMCF[] = {
    u64("blockAckRequest"), u64("blockAck"), u64("psPoll"), u64("rts"), u64("cts"), u64("ack")};
// Its owner MMFCS has no template, yet this record has one in the telemetry group.
inline constexpr FieldSchema TELEMDF[] = {u64("null"), u64("qoSnull")};
// The reasons for requests match those of NWABCRR in name but not in order, and have 64 bits here
// instead of 32. The eight sub-messages at the end share MMSM. The keys with enbledState keep that
// spelling.
inline constexpr FieldSchema MMBTCS[] = {
    u64("requestsACL"), u64("requestseSCO"), u64("requestsSCO"), u64("requestsA2DP"), u64("requestsSniff"),
    u64("requestsPageScan"), u64("requestsInquiryScan"), u64("requestsPage"), u64("requestsInquiry"),
    u64("requestsMSS"), u64("requestsPARK"), u64("requestsBLE"), u64("requestsBLEScan"), u64("requestsOther"),
    u64("antennaRequests"), u64("antennaGrants"), u64("wlanPreempted"), u64("psnullExceeded"),
    u64("highUcodeLatency"), sub("tdmStateOn", "MMSM"), sub("enbledStateOn", "MMSM"), sub("hybridStateOn", "MMSM"),
    sub("tdmStateOff", "MMSM"), sub("enbledStateOff", "MMSM"), sub("hybridStateOff", "MMSM"),
    sub("antennaOwnership2BT", "MMSM"), sub("antennaOwnership2WLAN", "MMSM")};
// The count has 32 bits and the duration 64, so the count wraps long before the duration does.
inline constexpr FieldSchema MMSM[] = {u32("stateChanges"), u64("stateDuration")};
// A shell around a list. It exists as a record of its own because the metric identifier belongs to
// the whole, not to a slice.
inline constexpr FieldSchema CLTM[] = {list("sliceStats", "CLTMSS")};
// The bucket lists take the signedness of their plain counterparts: temperature and
// temperatureBucketeds are both signed, so -5 is written as 9 in either. ppmBucketeds and
// cltmIndexBucketeds have no plain counterpart.
inline constexpr FieldSchema CLTMSS[] = {
    u32("txDutyCycle"), i32("txPowerBackoff"), u32("numActiveChains"), i32("temperature"), u32("batteryVoltage"),
    u64("updateCount"), repeated(u32("txDutyCycleBucketeds")), repeated(i32("txPowerBackoffBucketeds")),
    repeated(u32("numActiveChainsBucketeds")), repeated(i32("temperatureBucketeds")),
    repeated(u32("batteryVoltageBucketeds")), repeated(u32("ppmBucketeds")), repeated(u32("cltmIndexBucketeds"))};
// Like CLTM, a shell with the identifier around the slices.
inline constexpr FieldSchema SDB[] = {list("sliceStats", "SDBSS")};
// Same fields and order as TDMS, so a new field that concerns both has to be added to each.
inline constexpr FieldSchema SDBSS[] = {
    u64("txDeferDuration"), u64("txaDuration"), u64("txPriDuration"), u32("txaONCount"), u32("txaTimeoutCount"),
    u32("txaPORCount"), u32("txPathEnableReqCount"), u32("txPathMuteCount"), u32("txMuteCount"),
    u32("ackTxPowerBackoffCount"), u32("txPriorityCount"), u32("txDeferredCount")};
// The time is in milliseconds and covers type 4; type 7 has counts alone.
inline constexpr FieldSchema LTECTB[] = {
    u64("type4BlankingCount"), u64("type4ResumeCount"), u64("type7BlankingCount"), u64("type7ResumeCount"),
    u64("type4BlankingTimeInMS")};
// Times and counts are mixed without a fixed pairing: type4HonouredCount is at position 5 and its
// time at 9. Use keys, not neighbouring positions.
inline constexpr FieldSchema LTEWCI2C[] = {
    u64("wlanRxPriTimeInMS"), u64("wlanRxPriCount"), u64("timeSharingWLANTimeInMS"),
    u64("timeSharingWLANIntervalCount"), u64("wlanProtectionFramesDueToLTECoexCount"), u64("type4HonouredCount"),
    u64("type4DueToTimerExpiryCount"), u64("lteTxPowerLimitCount"), u64("lteTxPowerLimitTimeInMS"),
    u64("type4HonouredTimeInMS")};
// The three bins are named fields and not a list, so a missing one cannot shift the others when
// messages are subtracted.
inline constexpr FieldSchema LTECC[] = {
    sub("noLTECoexBin", "LTECB"), sub("lightLTECoexBin", "LTECB"), sub("heavyLTECoexBin", "LTECB")};
// Which degree of coexistence a bin stands for is known from its field in LTECC alone.
inline constexpr FieldSchema LTECB[] = {
    u64("txassocreq"), u64("txassocrsp"), u64("rxframe"), u64("txrts"), u64("txretrans"), u64("txreassocreq"),
    u64("txreassocrsp"), u64("txdeauth"), u64("txframe"), u64("ctsnotrxafterrts"), u64("rxrtry")};
// The top of three levels: MSS, TelemSSPS and MSO.
inline constexpr FieldSchema MSS[] = {list("scanStats", "TelemSSPS")};
// The record key has mixed case, and so do its field keys, as in TelemSSPS_avgAgeScan.
// numScanModes is a list of plain numbers, while scanObjects is a list of messages.
inline constexpr FieldSchema TelemSSPS[] = {
    list("scanObjects", "MSO"), u32("numScanWifiCritical"), u32("avgAgeScan"), repeated(u32("numScanModes"))};
// Subtracting works on scanType as on any number, so a difference of two such elements no longer
// names the type.
inline constexpr FieldSchema MSO[] = {u32("scanType"), u32("numScans"), u32("durScans")};
// The durations have 64 bits and the counts 32. The last key is LS_lprxExitCntd, with its final d.
inline constexpr FieldSchema LS[] = {
    u64("phySearchDuration"), u32("phySearchCount"), u64("phyActiveDuration"), u32("phyActiveCount"),
    u32("lprxEnterCnt"), u32("lprxExitCntd")};
// Two durations, both 64 bits wide; the row gives them a metric identifier, so they are submitted
// on their own.
inline constexpr FieldSchema RS[] = {u64("retDuration"), u64("rxDuration")};
// clang-format on

/// Each row holds a key, a class name, the fields, the group types with a template of it, and its metric identifier.
inline constexpr RecordSchema records[] = {
    {"NWA", "RadiostatTelemWiFiNWActivity", NWA, activity},
    {"NWASB", "RadiostatTelemWiFiNWActivityStateBin", NWASB, activity | diagnostics},
    {"NWAT", "RadiostatTelemWiFiNWActivityTraffic", NWAT, activity | diagnostics},
    {"NWAHB", "RadiostatTelemWiFiNWActivityHistogramBin", NWAHB, activity | diagnostics},
    {"NWAIS", "RadiostatTelemWiFiNWActivityInterfaceStats", NWAIS, activity},
    {"NWAA", "RadiostatTelemWiFiNWActivityAssoc", NWAA},
    {"NWAFennelIS", "RadiostatTelemWiFiNWActivityFennelInterfaceStats", NWAFennelIS},
    {"NWAAPIS", "RadiostatTelemWiFiNWActivityAPInterfaceStats", NWAAPIS},
    {"NWAPS", "RadiostatTelemWiFiNWActivityPeerStats", NWAPS, activity},
    {"NWAPACTC", "RadiostatTelemWiFiNWActivityPerACTxCompletions", NWAPACTC, activity | diagnostics},
    {"NWATC", "RadiostatTelemWiFiNWActivityTxCompletions", NWATC},
    {"NWACS", "RadiostatTelemWiFiNWActivityControllerStats", NWACS},
    {"NWAAM", "RadiostatTelemWiFiNWActivityAggregateMetrics", NWAAM},
    {"NWASA", "RadiostatTelemWiFiNWActivityScanActivity", NWASA},
    {"NWAPPS", "RadiostatTelemWiFiNWActivityPowerStats", NWAPPS},
    {"NWAIF", "RadiostatTelemWiFiNWActivityImpedingFunctions", NWAIF},
    {"TDM", "RadiostatTelemWiFiNWActivityTDM", TDM},
    {"TDMS", "RadiostatTelemWiFiNWActivityTDMSlice", TDMS, activity | diagnostics},
    {"NWABC", "RadiostatTelemWiFiNWActivityBTCoex", NWABC},
    {"NWABCRR", "RadiostatTelemWiFiNWActivityBTCoexRequestReason", NWABCRR},
    {"NWARAA", "RadiostatTelemWiFiNWActivityRateAndAggregation", NWARAA},
    {"NWAMWME", "RadiostatTelemWiFiNWActivityMPDUWME", NWAMWME, activity | diagnostics},
    {"NWAML", "RadiostatTelemWiFiNWActivityMPDULost", NWAML, activity | diagnostics},
    {"NWAOMI", "RadiostatTelemWiFiNWActivityOMI", NWAOMI},
    {"NWARU", "RadiostatTelemWiFiNWActivityRUUsage", NWARU},
    {"QS", "RadiostatTelemWiFiQualityScore", QS, activity},
    {"RSTTELEMBTLECS", "RadiostatTelemBTLEConnectionStats", RSTTELEMBTLECS, activity},
    {"DPSN", "RadiostatTelemWiFiDPSNotification", DPSN, diagnostics},
    {"DPSAPS", "RadiostatTelemWiFiDPSActiveProbeStats", DPSAPS, diagnostics},
    {"RSTTELEMRSDAAD", "RadiostatTelemWiFiAssociationDifference", RSTTELEMRSDAAD, diagnostics},
    {"RSTTELEMRSAAPI", "RadiostatTelemWiFiAccessPointInfo", RSTTELEMRSAAPI, diagnostics},
    {"USBEN", "RadiostatTelemWiFiUSBEventNotification", USBEN, diagnostics},
    {"DPSCS", "RadiostatTelemWiFiDPSCountersSample", DPSCS, diagnostics},
    {"DPSS", "RadiostatTelemWiFiDPSSnapshot", DPSS, diagnostics},
    {"DPSPACTCS", "RadiostatTelemWiFiDPSPerACTxCompletionSnapshot", DPSPACTCS},
    {"DPSBTS", "RadiostatTelemWiFiDPSBTSnapshot", DPSBTS},
    {"DPSFENNELS", "RadiostatTelemWiFiDPSFennelSnapshot", DPSFENNELS},
    {"DPSR", "RadiostatTelemWiFiDPSReport", DPSR, diagnostics, 0x90068},
    {"DPSE", "RadiostatTelemWiFiDPSEpilogue", DPSE},
    {"RSTTELEMRSPDI", "RadiostatTelemWiFiPeerDiscoveryInfo", RSTTELEMRSPDI},
    {"RSTTELEMRSQDS", "RadiostatTelemWiFiQuickDpsStats", RSTTELEMRSQDS},
    {"RSTTELEMRSSDS", "RadiostatTelemWiFiSymptomsDnsStats", RSTTELEMRSSDS},
    {"RSTTELEMSWFN", "RadiostatTelemWiFiSlowWiFiNotification", RSTTELEMSWFN, diagnostics},
    {"RSTTELEMLQM", "RadiostatTelemLinkQualityMeasurements", RSTTELEMLQM, diagnostics},
    {"SWFR", "RadiostatTelemWiFiSlowWiFiReport", SWFR, diagnostics, 0x9006b},
    {"M11S", "TelemWiFiMetric11axStats", M11S, telemetry, 0x90101},
    {"TELEMHES", "TelemHEStats", TELEMHES, telemetry, 0x90102},
    {"TELEMOMIC", "TelemOMICounters", TELEMOMIC, telemetry},
    {"MWFS", "TelemWiFiMetricWifiStats", MWFS, telemetry | placefinder, 0x90103},
    {"S", "TelemWifiStats", S, telemetry, 0x90104},
    {"MMOSAI", "TelemWiFiMetricsManagerOneStatsAssociationInfo", MMOSAI, telemetry, 0x90105},
    {"MMCC", "TelemWiFiMetricsManagerChipCounters", MMCC, telemetry},
    {"TELEMCCT", "TelemChipCountersTx", TELEMCCT},
    {"TELEMCCR", "TelemChipCountersRx", TELEMCCR},
    {"TELEMWPA2C", "TelemWPA2Counters", TELEMWPA2C},
    {"TELEMMCR", "TelemMACCountersRx", TELEMMCR},
    {"TELEMMCRE", "TelemMACCountersRxErrors", TELEMMCRE},
    {"TELEMRPE", "TelemRxPhyErrors", TELEMRPE},
    {"MMFCS", "TelemWiFiMetricsManagerFrameCounterStats", MMFCS},
    {"TELEMMF", "TelemManagementFrames", TELEMMF},
    {"TELEMCF", "TelemControlFrames", TELEMCF},
    {"TELEMDF", "TelemDataFrames", TELEMDF, telemetry},
    {"MMBTCS", "TelemWiFiMetricsManagerBTCoexStats", MMBTCS, telemetry, 0x90106},
    {"MMSM", "TelemWiFiMetricsManagerStateMachine", MMSM},
    {"CLTM", "TelemWiFiCLTM", CLTM, telemetry, 0x90107},
    {"CLTMSS", "TelemWiFiCLTMSliceStats", CLTMSS, telemetry},
    {"SDB", "TelemWiFiSDB", SDB, telemetry, 0x90108},
    {"SDBSS", "TelemWiFiSDBSliceStats", SDBSS, telemetry},
    {"LTECTB", "TelemWiFiLTECoexTxBlanking", LTECTB, telemetry, 0x90109},
    {"LTEWCI2C", "TelemWiFiLTEWCI2Counters", LTEWCI2C, telemetry, 0x9010a},
    {"LTECC", "TelemWiFiLTECoexCounters", LTECC, telemetry, 0x9010b},
    {"LTECB", "TelemWiFiLTECoexBin", LTECB},
    {"MSS", "TelemWiFiMetricScanStats", MSS, telemetry, 0x9010c},
    {"TelemSSPS", "TelemScanStatsPerSlice", TelemSSPS, telemetry},
    {"MSO", "TelemWiFiMetricScanObject", MSO, telemetry},
    {"LS", "TelemWiFiLprxStats", LS, telemetry, 0x9010d},
    {"RS", "TelemWiFiRetStats", RS, telemetry, 0x9010e},
};

}  // namespace radiostat::schema
