/*
 * Sends commands to the radio daemon over a message port, and reads two switches from a settings
 * file. A command opens a connection of its own, blocks for the answer and then invalidates the
 * connection. The `getP2P` functions read the file afresh and also store the outcome in flags
 * shared by the whole process. The `gP2P` functions return only those flags, which are false until
 * the matching `getP2P` function has run.
 */
#include "WlanCtl/Morvane80211Radiant.h"
#include "WlanCtl/WlanCtlAPI/Base.h"
#include "WlanCtl/WlanCtlAPI/Bridge/RadiantdMsgport.h"
#include "platform/msgport/Connection.h"
#include "platform/queue/Process.h"
#include "platform/queue/WaitForResult.h"
#include "platform/settings/SettingsStore.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {
namespace {

namespace msgport = platform::msgport;
using platform::Dictionary;

constexpr std::int32_t commandFailed = -1;

// The command replaces any `_command` among the parameters. Success needs only a dictionary as the
// answer: if that lacks `Msgport Reply`, the status is 0 and `*reply` keeps the null that the
// caller stored.
std::int32_t sendCommand(const platform::Value& command, Dictionary message, MorvaneValueRef* reply) {
  message.set("_command", command);
  const auto connection = msgport::Connection::open({std::string{radiantdServiceName}},
                                                    platform::SerialQueue{"morvanesys.lib80211.radiantd"});
  const auto answer = platform::waitForResult<msgport::Answer<Dictionary>>([&](auto done) {
    connection->call<&RadiantdMsgport::command>(std::move(message), done);
    connection->resume();
  });
  connection->invalidate();

  const auto* answered = std::get_if<Dictionary>(&answer);
  if (answered == nullptr) return commandFailed;
  const auto* result = answered->find("Msgport Reply");
  if (result != nullptr && reply != nullptr) *reply = platform::ownedRef(*result);
  return 0;
}

/// The preferences as this process last read them.
struct P2PPreferences {
  std::atomic<bool> devicesManaged = false;
  std::atomic<bool> firewall = false;
};

P2PPreferences& p2pPreferences() { return platform::Process::current().the<P2PPreferences>(); }

// An entry that is missing or has no number leaves the default of 1. The caller gets the number
// itself, but the flag only whether it is nonzero: -2 gives -2 and true.
std::int32_t readPreference(std::string_view key, std::atomic<bool>& isOn) {
  std::int32_t value = 1;
  exported([&] {
    platform::SettingsStore preferences{"morvanesys.radiant.preferences.xml"};
    preferences.synchronize();
    const auto stored = preferences.get(key);
    value = stored.as<bool>() == false ? 0 : stored.number<std::int32_t>().value_or(value);
    return 0;
  });
  isOn = value != 0;
  return value;
}

}  // namespace

extern "C" std::int32_t radiantd_send_command(MorvaneValueRef command, MorvaneValueRef parameters,
                                              MorvaneValueRef* reply) {
  // Cleared before the checks, so that a failure leaves null and not the caller's old value.
  if (reply != nullptr) *reply = nullptr;
  const auto* given = platform::payloadOf<Dictionary>(parameters);
  // Null parameters are allowed and become an empty dictionary, but parameters of another type
  // fail.
  if (command == nullptr || (parameters != nullptr && given == nullptr)) return commandFailed;
  const auto status = exported(
      [&] { return sendCommand(*platform::valueOf(command), given != nullptr ? *given : Dictionary{}, reply); });
  return status == 0 ? 0 : commandFailed;
}

extern "C" std::int32_t getP2PDevicesManaged() {
  return readPreference("P2PDevicesManaged", p2pPreferences().devicesManaged);
}
extern "C" std::int32_t getP2PFirewall() { return readPreference("P2PFirewall", p2pPreferences().firewall); }

extern "C" bool gP2PDevicesManaged() { return p2pPreferences().devicesManaged; }
extern "C" bool gP2PFirewall() { return p2pPreferences().firewall; }

}  // namespace wlanctl
