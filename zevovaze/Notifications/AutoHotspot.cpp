#include "zevovaze/Notifications/AutoHotspot.h"

#include "platform/base/Enumeration.h"
#include "platform/settings/UserDefaults.h"
#include "platform/text/Displayable.h"
#include "platform/value/UUID.h"
#include "zevovaze/Notifications/Banners.h"
#include "zevovaze/State/UIState.h"

namespace zevovaze {
namespace {

constexpr char hotspotBundle[] = "morvanesys.wifi.usernotifications.autohotspot";
constexpr char askToJoinCategory[] = "morvanesys.wifi.usernotifications.autohotspot.category.atj";
constexpr char lowBatteryCategory[] = "morvanesys.wifi.usernotifications.autohotspot.category.lowbattery";
constexpr char turnOnCategory[] = "morvanesys.wifi.usernotifications.autohotspot.category.auto";

// The misspelling in these names is known outside this program.
constexpr char joinHotspotAction[] = "morvanesys.wifi.usernoticiations.autohotspot.actions.join";
constexpr char automaticAction[] = "morvanesys.wifi.usernoticiations.autohotspot.actions.automatic";
constexpr char neverAction[] = "morvanesys.wifi.usernoticiations.autohotspot.actions.never";
constexpr char disconnectAction[] = "morvanesys.wifi.usernoticiations.autohotspot.actions.disconnect";
constexpr char turnOnAction[] = "morvanesys.wifi.usernoticiations.autohotspot.actions.turn_on";
constexpr char suppressTurnOnKey[] = "morvanesys.wifi.usernoticiations.autohotspot.suppress_auto";

/// After the user has chosen to join, no hotspot is offered for this long.
constexpr TimeInterval quietAfterJoin = 20s;

/// The log gives these numbers. No banner has a button for `automatic` or `never`, because neither has an effect.
enum class ResponseAction { other = 0, dismiss = 1, join = 2, automatic = 3, never = 4, disconnect = 5, turnOn = 6 };

ResponseAction responseActionOf(const std::optional<std::string>& identifier) {
  using enum ResponseAction;
  constexpr std::pair<std::string_view, ResponseAction> actions[] = {{joinHotspotAction, join},
                                                                     {automaticAction, automatic},
                                                                     {neverAction, never},
                                                                     {disconnectAction, disconnect},
                                                                     {turnOnAction, turnOn}};
  if (!identifier) return dismiss;
  for (const auto& [name, action] : actions) {
    if (name == *identifier) return action;
  }
  return other;
}

void logUnhandled(ResponseAction action) {
  logger.log("Unhandled RdAutoHotspotNotificationResponseAction ({})", rawValue(action));
}

}  // namespace

RdAutoHotspotNotifications::RdAutoHotspotNotifications(const Context& context, UIState& uiState)
    : context_{context},
      uiState_{uiState},
      center_{hotspotBundle, context.queue, std::bind_front(&RdAutoHotspotNotifications::didReceiveResponse, this)} {}

void RdAutoHotspotNotifications::showAutoHotspotNotification(const RdTetherDevice& device, bool isRetry,
                                                             const std::string& interfaceName) {
  if (!isRetry && lastTetherDeviceJoinedAt_ && now() - *lastTetherDeviceJoinedAt_ < quietAfterJoin) {
    return logger.log("Invoked within {} of previous user join response, will not present notification.",
                      quietAfterJoin.seconds());
  }
  offer(device, interfaceName,
        {.category = askToJoinCategory,
         .title = localized(isRetry ? "kWiFiLocPocketshareFailureTitle" : "kWiFiLocPocketshareAvailableTitle"),
         .body = localized(isRetry ? "kWiFiLocPocketshareFailureBody" : "kWiFiLocPocketshareAvailableBody",
                           displayable(device.deviceName)),
         .actions = {{joinHotspotAction, localized("kWiFiLocJoinButton")}}});
}

void RdAutoHotspotNotifications::showLowBatteryNotification(const RdTetherDevice& device,
                                                            const std::string& interfaceName) {
  Notification warning{.category = lowBatteryCategory,
                       .title = localized("kWiFiLocPocketshareLowBatteryTitle"),
                       .body = localized("kWiFiLocPocketshareLowBatteryBody", displayable(device.deviceName))};
  if (context_.mayJoin()) warning.actions = {{disconnectAction, localized("kWiFiLocDisconnectButton")}};
  offer(device, interfaceName, std::move(warning));
}

void RdAutoHotspotNotifications::showTurnOnAutoHotspotNotification() {
  if (context_.defaults.get<bool>(suppressTurnOnKey) == true) {
    return logger.log("User already responded to one-time notification, will not present notification.");
  }
  context_.defaults.set(suppressTurnOnKey, true);
  center_.add({.identifier = textOf(UUID::random()),
               .category = turnOnCategory,
               .title = localized("kWiFiLocPocketshareEnableAutomaticTitle"),
               .body = localized("kWiFiLocPocketshareEnableAutomaticBody"),
               .icon = wifiIcon,
               .actions = {{turnOnAction, localized("kWiFiLocTurnOnButton")}}},
              &logFailureToAdd);
}

/// The warning of a phone's battery goes with the link to it, but an offer stands until there is another link.
void RdAutoHotspotNotifications::bssidDidChange(bool isJoined) {
  purge(context_.wifi.interface().name, isJoined ? "" : lowBatteryCategory);
}

/// A radio that has been unplugged counts as off, and its interface has no name any more.
void RdAutoHotspotNotifications::powerStateDidChange() {
  if (!context_.wifi.interface().isPowerOn) purgeAll();
}

/// A phone's battery stays low when its hotspot has given the machine an address.
void RdAutoHotspotNotifications::networkPathIsNowAvailable() {
  purge(context_.wifi.interface().name, askToJoinCategory);
}

void RdAutoHotspotNotifications::offer(const RdTetherDevice& device, const std::string& interfaceName,
                                       Notification notification) {
  if (interfaceName.empty()) return logger.log("No interface name specified, will not present notification.");
  // A banner can vanish without an answer, for example with the notification server. Its offer is then over.
  std::erase_if(offers_, [&](const auto& entry) { return !center_.contains(entry.second.deviceIdentifier); });
  const auto present = offers_.find(interfaceName);
  if (present != offers_.end() && present->second.deviceIdentifier == device.deviceIdentifier &&
      present->second.category == notification.category) {
    return logger.log("Notification is already pending/delivered for this interface. Ignoring.");
  }
  purge(interfaceName);
  // A phone has one banner, which from now on speaks for this interface.
  std::erase_if(offers_, [&](const auto& entry) { return entry.second.deviceIdentifier == device.deviceIdentifier; });
  offers_[interfaceName] = {device, notification.category};
  notification.identifier = device.deviceIdentifier;
  notification.icon = wifiIcon;
  center_.add(std::move(notification), &logFailureToAdd);
}

void RdAutoHotspotNotifications::purge(const std::string& interfaceName, std::string_view onlyCategory) {
  const auto present = offers_.find(interfaceName);
  if (present == offers_.end() || (!onlyCategory.empty() && present->second.category != onlyCategory)) return;
  center_.remove(present->second.deviceIdentifier);
  offers_.erase(present);
}

void RdAutoHotspotNotifications::purgeAll() {
  for (const auto& [_, device] : std::exchange(offers_, {})) center_.remove(device.deviceIdentifier);
}

void RdAutoHotspotNotifications::didReceiveResponse(const Notification& notification,
                                                    const std::optional<std::string>& actionIdentifier) {
  const auto action = responseActionOf(actionIdentifier);
  if (notification.category == turnOnCategory) {
    if (action != ResponseAction::turnOn) return logUnhandled(action);
    logger.log("Received 'turn on' action");
    return context_.wifi.receivedAutoHotspotNotificationResponse({.mode = AutoHotspotMode::automatic});
  }

  const auto offer = std::ranges::find(offers_, notification.identifier,
                                       [](const auto& entry) { return entry.second.deviceIdentifier; });
  if (offer == offers_.end()) {
    return logger.log("Received response for an untracked notification (identifier={})", notification.identifier);
  }
  const auto interfaceName = offer->first;
  const RdTetherDevice device = offer->second;
  offers_.erase(offer);

  const bool shouldConnect = action == ResponseAction::join;
  if (notification.category == askToJoinCategory && (shouldConnect || action == ResponseAction::dismiss)) {
    logger.log("Received {} action for {}", shouldConnect ? "join" : "dismiss", device);
    lastTetherDeviceJoinedAt_ = shouldConnect ? std::optional{now()} : std::nullopt;
    passOnResponse(shouldConnect, device, interfaceName);
  } else if (notification.category == lowBatteryCategory && action == ResponseAction::disconnect) {
    logger.log("Received disconnect action for tether device {}", device);
    disconnect(interfaceName);
  } else {
    logUnhandled(action);
  }
}

void RdAutoHotspotNotifications::passOnResponse(bool shouldConnect, const RdTetherDevice& device,
                                                const std::string& interfaceName) {
  if (!context_.mayJoin()) return logger.log("Failed authorization for association");
  // The end of the join clears this mark, or else the daemon's offer to retry.
  if (shouldConnect) uiState_.setJoinViaAutoHotspotInProgress(true);
  context_.wifi.receivedAutoHotspotNotificationResponse(
      {.shouldConnect = shouldConnect, .device = device, .interfaceName = interfaceName},
      [this, shouldConnect, device](const Outcome& error) {
        logger.log("Auto-hotspot response {} (shouldConnect={}, device={}, error={})", error ? "failed" : "succeeded",
                   shouldConnect, device, error);
        if (error && shouldConnect) uiState_.setJoinViaAutoHotspotInProgress(false);
      });
}

void RdAutoHotspotNotifications::disconnect(const std::string& interfaceName) {
  const auto& interface = context_.wifi.interface();
  if (interface.name != interfaceName) {
    return logger.log("Failed to get an interface by name ({}) from RdWiFiClient. Cannot disconnect as instructed.",
                      interfaceName);
  }
  // The banner would have gone with a change of network, so this one is the phone's.
  if (interface.network) context_.wifi.disassociateFrom(interface.network->ssidData);
}

}  // namespace zevovaze
