#include "WlanCtl/WlanCtlAPI/Bridge/FennelBridge.h"

#include "WlanCtl/Morvane80211RawRequests.h"
#include "WlanCtl/Morvane80211RequestTypes.h"
#include "WlanCtl/WlanCtlAPI/Bridge/ClientFramework.h"
#include "WlanCtl/WlanCtlAPI/Bridge/FennelAnswers.h"
#include "WlanCtl/WlanCtlAPI/Fields/FennelFields.h"
#include "platform/text/Unicode.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {
namespace {

using fields::FennelChannel;
using State = hopkit::PeerlinkFennelState;
using SyncEnabled = drvbus::morvane80211_fennel_sync_enabled;
using ChannelSequence = drvbus::morvane80211_fennel_sync_channel_sequence;
using Strategy = drvbus::morvane80211_fennel_strategy;
using OperatingMode = drvbus::morvane80211_fennel_oper_mode;
using PreferredChannels = drvbus::morvane80211_fennel_preferred_channels;
using SocialTimeSlots = drvbus::morvane80211_fennel_social_time_slots;
using Registration = drvbus::morvane80211_fennel_peer_traffic_registration;

constexpr std::string_view bridgeFunction = "_Morvane80211FennelCompatibilityInternal";

struct Call {
  const Handle& handle;
  drvbus::RequestRecord& record;
  MutableBytes data = dataOf(record);
};

const ClientFramework& framework() { return ClientFramework::current(); }
State currentState() { return framework().state.currentState(); }

// Requests that the infrastructure interface answers

std::int32_t copyFirstInterfaceName(Morvane80211Ref handle, std::string& name) {
  MorvaneValueRef names = nullptr;
  const auto status = Morvane80211GetIfListCopy(handle, &names);
  if (status == 0) name = platform::adoptRef(names).get<Array>()->front().description();
  return status;
}

Reply forwardToInfrastructure(Call& call) {
  Morvane80211Ref temporary = nullptr;
  if (const auto status = Morvane80211Open(&temporary)) return Reply::failure(status);
  const std::unique_ptr<Handle, decltype(&Morvane80211Close)> closing{temporary, Morvane80211Close};

  std::string name;
  if (const auto status = copyFirstInterfaceName(temporary, name)) return Reply::failure(status);
  if (const auto status = Morvane80211BindToInterface(temporary, name.c_str())) return Reply::failure(status);

  auto& record = call.record;
  platform::setFixedFieldText(record.interfaceName, name);
  morvane80211req request{.req_if_name{},
                          .req_type = record.type,
                          .req_val = record.value,
                          .req_len = static_cast<std::uint32_t>(call.data.size()),
                          .req_data = call.data.empty() ? nullptr : call.data.data()};
  const auto status = Morvane80211RawGet(temporary, &request);
  record.value = request.req_val;
  record.length = request.req_len;
  return {status, status != 0 ? Morvane80211LastError() : 0};
}

Reply getParent(Call& call) {
  std::string name;
  auto* handle = const_cast<Handle*>(&call.handle);  // The exported calls know no constant handles.
  if (call.record.data == nullptr || copyFirstInterfaceName(handle, name) != 0) {
    return Reply::failure(kM11ParamErr);
  }
  name.push_back('\0');
  if (name.size() > call.data.size()) return Reply::failure(kM11NoMemoryErr);
  platform::copyPrefix(call.data, platform::asBytes(name));
  return {};
}

// Gets

Reply getRole(Call& call) {
  call.record.value = rawValue(drvbus::morvane80211_virt_if_create_data::Role::fennel);
  return {};
}

Reply getZeros(Call& call) {
  if (call.data.size() != call.record.length) return Reply::failure(kM11ParamErr);
  std::ranges::fill(call.data, 0);
  logger.logError("{}: unsupported get for {} on fennel0", bridgeFunction,
                  convertMorvane80211IOCTLToString(call.record.type));
  return {};
}

Reply getPeerDatabase(Call& call) {
  writePeerDatabase(call.data, framework().monitor.queryPeerDatabase());
  return {};
}

Reply getStatistics(Call& call) {
  writeStatistics(call.data, framework().monitor.copyStatistics());
  return {};
}

void fillSyncEnabled(SyncEnabled& record) { record.enabled = currentState().isEnabled; }
void fillChannelSequence(ChannelSequence& record) { record = channelSequenceRecord(currentState().channelSequence); }
void fillMasterChannel(FennelChannel& record) { record.channel = currentState().peerMasterChannel.channelNumber; }
void fillStrategy(Strategy& record) { record.param = currentState().substate; }
void fillOperatingMode(OperatingMode& record) { record.mode = 0; }

void fillSecondaryMasterChannel(FennelChannel& record) {
  record.channel = currentState().peerSecondaryPreferredChannel.channelNumber;
}

void fillPreferredChannels(PreferredChannels& record) {
  const auto state = currentState();
  record.preferred = static_cast<std::uint16_t>(state.peerPrimaryPreferredChannel.channelNumber);
  record.master = static_cast<std::uint16_t>(state.peerMasterChannel.channelNumber);
  record.secondary_preferred = static_cast<std::uint16_t>(state.peerSecondaryPreferredChannel.channelNumber);
}

void fillActiveServices(Registration& record) {
  record.active = static_cast<std::uint32_t>(framework().monitor.copyActiveServiceUniqueIdentifiers().size());
}

// Sets

Reply setSocialTimeSlots(Call& call) {
  // The daemon switches the social time slots on while a transaction of this type is open.
  constexpr auto type = hopkit::PeerlinkSPITransactionType::vidcastSoloMode;
  const auto& requestor = framework().requestor;
  const bool isEnabled = RecordReader{call.data}.at<SocialTimeSlots>(0).enabled != 0;
  const bool isDone = isEnabled ? requestor.beginTransaction(type) : requestor.endTransaction(type);
  return isDone ? Reply{} : Reply::failure(kM11GenericErr);
}

/// Zero-terminates the identifier, in the caller's record too. A length of 0 means that the caller gave none.
std::string terminatedIdentifier(Registration& record) {
  constexpr std::size_t longest = sizeof record.unique_id - 1;
  const std::size_t given = record.unique_id_length;
  record.unique_id[given != 0 ? std::min(given, longest) : longest] = '\0';
  return record.unique_id;
}

hopkit::FennelTrafficRegistrationOptions optionsFor(std::uint32_t indication) {
  namespace Option = hopkit::FennelTrafficRegistrationOption;
  constexpr std::pair<std::uint32_t, hopkit::FennelTrafficRegistrationOptions> bits[] = {
      {0x2, Option::overInfrastructure}, {0x8, Option::peerIndication}};
  hopkit::FennelTrafficRegistrationOptions options = 0;
  for (const auto& [bit, option] : bits) options |= (indication & bit) != 0 ? option : 0;
  return options;
}

Reply setTrafficRegistration(Call& call) {
  auto record = RecordReader{call.data}.at<Registration>(0);
  const hopkit::FennelTrafficRegistrationConfiguration configuration{
      terminatedIdentifier(record), {record.address}, optionsFor(record.rtPeerIndication)};
  RecordWriter{call.data}.put<Registration>(0, record);
  if (!platform::isValidUTF8(configuration.uniqueIdentifier)) return Reply::failure(kM11ParamErr);

  const auto& managers = framework().discoveryManager;
  auto& manager = call.handle.fennelDiscoveryManager;
  std::call_once(call.handle.hasFennelDiscoveryManager, [&] { manager = managers.make(); });
  if (!manager) return Reply::failure(kM11GenericErr);

  const auto change = record.active != 0 ? managers.setTrafficRegistration : managers.clearTrafficRegistration;
  const auto error = change(*manager, configuration);
  return error ? Reply::failure(static_cast<std::int32_t>(error->code)) : Reply{};
}

// Dispatch

using Handler = Reply (*)(Call&);

struct Row {
  std::int32_t type;
  Handler get;
  std::size_t length = 0;  ///< The caller's data must have this length; 0 means that it is not checked.
  Handler set = nullptr;
};

/// Makes the row for a get that sets some fields of the caller's record.
template <class Record, void (*fill)(Record&)>
constexpr Row filling(std::int32_t type, Handler set = nullptr) {
  const Handler get = [](Call& call) {
    auto record = RecordReader{call.data}.at<Record>(0);
    fill(record);
    RecordWriter{call.data}.put<Record>(0, record);
    return Reply{};
  };
  return {.type = type, .get = get, .length = sizeof(Record), .set = set};
}

constexpr Row rows[] = {
    {.type = MORVANE80211_IOC_CARD_CAPABILITIES, .get = forwardToInfrastructure},
    {.type = MORVANE80211_IOC_OP_MODE, .get = forwardToInfrastructure},
    {.type = MORVANE80211_IOC_POWER, .get = forwardToInfrastructure},
    {.type = MORVANE80211_IOC_SUPPORTED_CHANNELS, .get = forwardToInfrastructure},
    {.type = MORVANE80211_IOC_VIRTUAL_IF_ROLE, .get = getRole},
    {.type = MORVANE80211_IOC_VIRTUAL_IF_PARENT, .get = getParent},

    filling<SyncEnabled, fillSyncEnabled>(MORVANE80211_IOC_FENNEL_SYNC_ENABLED),
    filling<ChannelSequence, fillChannelSequence>(MORVANE80211_IOC_FENNEL_SYNCHRONIZATION_CHANNEL_SEQUENCE),
    filling<FennelChannel, fillMasterChannel>(MORVANE80211_IOC_FENNEL_MASTER_CHANNEL),
    filling<FennelChannel, fillSecondaryMasterChannel>(MORVANE80211_IOC_FENNEL_SECONDARY_MASTER_CHANNEL),
    filling<Strategy, fillStrategy>(MORVANE80211_IOC_FENNEL_STRATEGY),
    filling<OperatingMode, fillOperatingMode>(MORVANE80211_IOC_FENNEL_OPER_MODE),
    filling<PreferredChannels, fillPreferredChannels>(MORVANE80211_IOC_FENNEL_PREFERRED_CHANNELS),
    filling<Registration, fillActiveServices>(MORVANE80211_IOC_FENNEL_PEER_TRAFFIC_REGISTRATION,
                                              setTrafficRegistration),
    {.type = MORVANE80211_IOC_FENNEL_SOCIAL_TIME_SLOTS,
     .get = getZeros,
     .length = sizeof(SocialTimeSlots),
     .set = setSocialTimeSlots},
    {.type = MORVANE80211_IOC_FENNEL_PEER_DATABASE, .get = getPeerDatabase, .length = fields::fennelPeerDatabaseLength},
    {.type = MORVANE80211_IOC_FENNEL_STATISTICS, .get = getStatistics, .length = sizeof(fields::FennelStatistics)},

    {.type = MORVANE80211_IOC_FENNEL_SYNC_PARAMS, .get = getZeros},
    {.type = MORVANE80211_IOC_FENNEL_EXTENSION_STATE_MACHINE_PARAMETERS, .get = getZeros},
    {.type = MORVANE80211_IOC_FENNEL_ELECTION_ALGORITHM_ENABLED, .get = getZeros},
    {.type = MORVANE80211_IOC_FENNEL_ELECTION_ID, .get = getZeros},
    {.type = MORVANE80211_IOC_FENNEL_GUARD_TIME, .get = getZeros},
    {.type = MORVANE80211_IOC_FENNEL_ELECTION_METRIC, .get = getZeros},
    {.type = MORVANE80211_IOC_FENNEL_AVAILABILITY_WINDOW_AP_ALIGNMENT, .get = getZeros},
    {.type = MORVANE80211_IOC_FENNEL_SYNC_STATE, .get = getZeros},
    {.type = MORVANE80211_IOC_FENNEL_ELECTION_RSSI_THRESHOLDS, .get = getZeros},
    {.type = MORVANE80211_IOC_FENNEL_PRESENCE_MODE, .get = getZeros},
    {.type = MORVANE80211_IOC_FENNEL_ELECTION_PARAMS, .get = getZeros},
    {.type = MORVANE80211_IOC_FENNEL_AF_TX_MODE, .get = getZeros},
    {.type = MORVANE80211_IOC_FENNEL_ENCRYPTION_TYPE, .get = getZeros},
    {.type = MORVANE80211_IOC_FENNEL_TANDEM_DIAGNOSTICS, .get = getZeros},
};

Reply dispatch(Call call, bool isGet) {
  const auto type = call.record.type;
  const auto* row = std::ranges::find(rows, type, &Row::type);
  if (row == std::end(rows)) {
    logger.logFault("{}: unsupported {} ioctl on fennel0 for {}[{}]", bridgeFunction, isGet ? "get" : "set",
                    convertMorvane80211IOCTLToString(type), type);
    return Reply::failure(kM11NotSupportedErr);
  }
  const auto handler = isGet ? row->get : row->set;
  if (handler == nullptr) return Reply::failure(kM11NotSupportedErr);
  if (row->length != 0 && call.data.size() != row->length) return Reply::failure(kM11ParamErr);
  return handler(call);
}

}  // namespace

bool processSupportsFennelCompatibility() { return framework().connection.supportsPeerlink(); }

Reply sendToFennelBridge(const Handle& handle, Direction direction, drvbus::RequestRecord& record) {
  const auto reply = dispatch({handle, record}, direction == Direction::get);
  return {reply.status, reply.error, record.value, record.length};
}

}  // namespace wlanctl
