/*
 * Runs the exported functions on a simulated platform, where a listener under the daemon's service
 * name plays the daemon. The first test sends commands before and after that listener exists, and
 * checks status and reply together. The second writes the settings file and checks when the
 * process-wide flags follow it.
 */
#include <gmock/gmock.h>

#include "WlanCtl/Morvane80211Radiant.h"
#include "WlanCtl/WlanCtlAPI/Bridge/RadiantdMsgport.h"
#include "platform/msgport/Listener.h"
#include "platform/queue/Simulation.h"
#include "platform/settings/SettingsStore.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {
namespace {

using namespace platform;

/// Gives the message back, but for two commands.
struct EchoingDaemon final : RadiantdMsgport {
  void command(Dictionary message, msgport::Reply<Dictionary> reply) override {
    // The reply is never called here, so the sender must come back with a failure by itself.
    if (message["_command"] == "ignore") return;
    reply(message["_command"] == "nod" ? Dictionary{} : Dictionary{{"Msgport Reply", message}});
  }
};

using Outcome = std::pair<std::int32_t, Value>;

// `reply` starts as the command's own reference, which serves as a marker. A call that left it
// alone would give `unset`, so an expected empty value shows that null was written.
Outcome send(Value command, Value parameters = {}) {
  auto reply = borrowedRef(command);
  const auto status =
      radiantd_send_command(borrowedRef(command), parameters.isNull() ? nullptr : borrowedRef(parameters), &reply);
  return {status, reply == borrowedRef(command) ? Value{"unset"} : adoptRef(reply)};
}

TEST(Radiant, ACommandGivesTheDaemonsReplyOrFails) {
  Simulation simulation;
  EXPECT_EQ(send("scan"), Outcome(-1, {}));

  auto listener = msgport::Listener::named("morvanesys.radiantd", SerialQueue{"daemon"}, [](const auto& connection) {
    connection->setExportedObject(msgport::ExportedObject::as<RadiantdMsgport>(std::make_shared<EchoingDaemon>()));
    connection->resume();
    return true;
  });
  listener.resume();
  EXPECT_EQ(send("scan"), Outcome(0, Dictionary{{"_command", "scan"}}));
  // The 4 given as the command wins over the 3 in the parameters, while `band` passes through.
  EXPECT_EQ(send(4, Dictionary{{"_command", 3}, {"band", 5}}), Outcome(0, Dictionary{{"_command", 4}, {"band", 5}}));
  EXPECT_EQ(send("nod"), Outcome(0, {}));
  EXPECT_EQ(send("ignore"), Outcome(-1, {}));
  EXPECT_EQ(send("scan", "no dictionary"), Outcome(-1, {}));

  Value command = "scan";
  EXPECT_EQ(radiantd_send_command(borrowedRef(command), nullptr, nullptr), 0);
}

TEST(Radiant, PreferencesAreOnUnlessTheyAreSet) {
  Simulation simulation;
  EXPECT_EQ(getP2PFirewall(), 1);

  SettingsStore preferences{"morvanesys.radiant.preferences.xml"};
  preferences.synchronize();
  preferences.set("P2PFirewall", 0);
  preferences.set("P2PDevicesManaged", -2);
  ASSERT_TRUE(preferences.commit());
  // The flag still holds the 1 that was read before the commit. Only the next `getP2PFirewall`
  // refreshes it.
  EXPECT_TRUE(gP2PFirewall());
  EXPECT_EQ(getP2PFirewall(), 0);
  EXPECT_EQ(getP2PDevicesManaged(), -2);
  EXPECT_FALSE(gP2PFirewall());
  EXPECT_TRUE(gP2PDevicesManaged());
}

}  // namespace
}  // namespace wlanctl
