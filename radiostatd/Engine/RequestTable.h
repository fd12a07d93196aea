/*
 * Lists, for each kind of request, what a client must have before it is served, the counter that
 * it raises and what the log says of it. A rule is plain constant data, and a field that an entry
 * leaves out keeps its default, so an entry names only what sets its request apart. Conditions on
 * registration and on entitlement are separate, and a request can have both. Where the group comes
 * with the request, the entry asks for Needs::group without naming one, and in() fills it in.
 */
#pragma once

#include "frameworks/radiostat/GroupType.h"
#include "frameworks/radiostat/Requests.h"

namespace radiostatd {

/// What must hold for a request to be served. A request that is refused does no work and counts nothing.
struct RequestRule {
  enum class Needs {
    // Must be enough for registerMessageGroup, since a new client holds no group before that
    // request is served.
    nothing,
    // Says nothing of groups. Registrations::addQueryable looks the group up itself and answers
    // `notRegistered` when the client does not hold it.
    token,     ///< The client has sent or received its token.
    // The question that Registrations::holdsAnyGroup answers; which group it is does not matter.
    anyGroup,  ///< The client holds a group.
    group,     ///< The client holds the group `group`.
  };

  /// The rule for a request that names its group itself.
  constexpr RequestRule in(radiostat::GroupType named) const {
    // Works on a copy, so the shared constant stays as it is and the counter, entitlement and
    // announcement carry over. submitMessage.in(GroupType::radiostat), for example, still counts
    // as "Client: Submit Message" but asks for the radiostat group.
    auto rule = *this;
    // Replaces whatever the rule asked for before, so a rule that needs only a token comes to need
    // the group as well.
    rule.needs = Needs::group;
    rule.group = named;
    return rule;
  }

  // The fields must stay in this order, because designated initialisers have to follow the order
  // of declaration. Correcting a misspelt key would begin a second count beside the stored one.
  // The view does not own its text, which here is a literal and so lasts as long as the process.
  std::string_view counter;  ///< Its key in the usage ledger. The misspelt ones stand in stored ledgers.
  // An entry that leaves this out is open to clients that have not registered, unless an
  // entitlement restricts it.
  Needs needs = Needs::nothing;
  // Has a meaning only with Needs::group. Four entries, submitMessage among them, ask for a group
  // but name none, and are complete only after in().
  radiostat::GroupType group{};
  // Comes on top of `needs` and does not replace it: issueCountertapManagementCommand asks for
  // both the networkActivity group and the test entitlement.
  std::string_view entitlement;  ///< One beside that of the connection.
  // Concerns the entitlement alone, not a missing token or group. It matters only in an entry that
  // names an entitlement; killDaemon, for one, leaves it false, so a client without the
  // entitlement gets no `clientNotEntitled`.
  bool explainsRefusal = false;  ///< Whether a client without it gets `clientNotEntitled`; else its request is dropped.
  // Independent of the entitlement: getUsageStats has an entitlement and no line, while
  // triggerDeviceAnalyticsStoreMigration has a line and needs only its group.
  std::string_view announcement;  ///< A line for the log.
};

namespace requests {

using enum RequestRule::Needs;
using radiostat::GroupType;
namespace entitlements = radiostat::entitlements;

// clang-format off
inline constexpr RequestRule
    establishConnection{.counter = "Client: Establish Connection"},
    registerMessageGroup{.counter = "Client: Register Message Group"},
    getMessageForUUID{.counter = "Client: Get New Message For UUID", .needs = anyGroup},
    getNewMessageForKey{.counter = "Client: Get New Message For Key", .needs = group},
    getMessagesModel{.counter = "Client: Get Message Model For Group", .needs = group},
    submitMessage{.counter = "Client: Submit Message", .needs = group},
    submitRadiostatMessage{.counter = "Client: Submit Radiostat Message", .needs = group, .group = GroupType::radiostat},
    ingestMessage{.counter = "Client: Ingest Message", .needs = anyGroup},
    registerForQueryableMessage{.counter = "Client: Register for Queryable Message", .needs = token},
    clientConfigChangeDelegateSet{.counter = "Client: Client Config Change Deligate", .needs = group},
    triggerQueryForNWActivity{.counter = "Client: Trigger Query for NW Activity"},
    convertWiFiStatsIntoPercentile{.counter = "Client: Convert WiFi Stats into Percentile",
                                   .needs = group, .group = GroupType::networkActivity},
    triggerDatapathDiagnostics{.counter = "Client: Trigger Datapath Diagnostic"},
    getDpsStats{.counter = "Client: Get DPS Stats", .entitlement = entitlements::base, .explainsRefusal = true},
    getUsageStats{.counter = "Client: Get Usage Stats", .entitlement = entitlements::base, .explainsRefusal = true},
    killDaemon{.counter = "Client: Kill Daemon", .entitlement = entitlements::test,
               .announcement = "Received killDaemon via Msgport - this shouldn't happen outside of unit tests"},
    clearMessageStore{.counter = "Client: Clear Message Store", .entitlement = entitlements::test,
                      .announcement = "Received clearMessageStoreAndReply via Msgport - this shouldn't happen outside "
                                      "of unit tests"},
    trapCrashMiniTracerDumpReady{.counter = "Client: Trap Crash Mini Tracer Dump",
                                 .entitlement = entitlements::firmwareTrap,
                                 .announcement = "Received trapCrashMiniTracerDumpReady via Msgport, usually this due "
                                                 "to skiffd detecting the "
                                                 "kMorvane80211DriverAvailabilityFlagHasTrapRuinlogMiniDump flag in a "
                                                 "driver availability message"},
    lqmRuinlogNotify{.counter = "Client: LQM Ruinlog Notify", .entitlement = entitlements::firmwareTrap,
                     .announcement = "Received lqmRuinlogNotify via Msgport"},
    lqmRuinlogReceiveBlock{.counter = "Client: LQM Ruinlog Receive", .entitlement = entitlements::firmwareTrap,
                           .announcement = "Received lqmRuinlogReceiveBlock via Msgport"},
    trigger11axPerfStudy{.counter = "Client: Trigger 11ax Perf Study", .entitlement = entitlements::performanceStudy,
                         .announcement = "Received trigger11axPerfStudyAndReply via Msgport"},
    setDeviceAnalyticsConfiguration{.counter = "Client: Set Device Analytics Config",
                                    .needs = group, .group = GroupType::radiostat},
    getDeviceAnalyticsConfiguration{.counter = "Client: Get Device Analytics Config",
                                    .needs = group, .group = GroupType::radiostat},
    summarizeDeviceAnalyticsForNetwork{.counter = "Client: Summarize Device Analytics For Network",
                                       .needs = group, .group = GroupType::radiostat},
    triggerDeviceAnalyticsStoreMigration{.counter = "Client: Trigger Device Analytics Store Migration",
                                         .needs = group, .group = GroupType::radiostat,
                                         .announcement = "Received triggerDeviceAnalyticsStoreMigrationAndReply via "
                                                         "Msgport"},
    sendMemoryPressureRequest{.counter = "Client: Send Memory Pressure Request", .entitlement = entitlements::test,
                              .announcement = "Received MemoryPressure request via Msgport - this shouldn't happen "
                                              "outside of unit tests"},
    issueCountertapManagementCommand{.counter = "Client: Issue Countertap Managemen Command",
                                     .needs = group, .group = GroupType::networkActivity,
                                     .entitlement = entitlements::test, .explainsRefusal = true,
                                     .announcement = "Received issueCountertapManagementCommand request via Msgport - "
                                                     "this shouldn't happen outside of unit tests"};
// clang-format on

}  // namespace requests
}  // namespace radiostatd
