#pragma once

#include "PeerFabric/Base.h"
#include "platform/log/LogHandle.h"

namespace peerlink {

using platform::Deferred, platform::LogHandle;

BOOST_DEFINE_ENUM_CLASS(LogCategory, initialization, dump, userClient, driver, interface, peer, controller,
                        spiTransactions, msgport, networkAgent, dns, discoveryEngine, subscribe, publish,
                        datapathInitiator, datapathResponder, election, infraManager, localeManager, radioResources,
                        pairingKeyService, internetSharing)

/// A source file that logs names its category once: `constexpr auto logger = loggerFor(LogCategory::driver);`
constexpr LogHandle loggerFor(LogCategory category) {
  return {"morvanesys.peerlinkd", category == LogCategory::initialization ? "init" : caseText(category)};
}

/// "1 retry", "3 retries"
inline std::string retriesDescription(std::int64_t count) {
  return fmt::format("{} {}", count, count == 1 ? "retry" : "retries");
}

// The categories that many source files log under.
inline constexpr auto driverLogger = loggerFor(LogCategory::driver);
inline constexpr auto interfaceLogger = loggerFor(LogCategory::interface);
inline constexpr auto pairingLogger = loggerFor(LogCategory::pairingKeyService);
inline constexpr auto sharingLogger = loggerFor(LogCategory::internetSharing);

}  // namespace peerlink
