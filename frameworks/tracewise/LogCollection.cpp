/*
 * Produces the Wi-Fi report and stores a collection of such items as a JSON file. `wifiReport`
 * combines the system version, the debug level and the state of the joined network into a
 * dictionary. `writeCollection` turns the dictionary it is given into indented text, compresses it
 * on request and leaves it as the folder's newest file.
 */
#include "frameworks/tracewise/LogCollection.h"

#include "frameworks/tracewise/Weaknesses.h"
#include "platform/base/Enumeration.h"
#include "platform/files/Gzip.h"
#include "platform/radioport/RadioPort.h"
#include "platform/sandbox/UserDirectories.h"
#include "platform/system/SystemVersion.h"
#include "platform/text/Unicode.h"
#include "platform/value/JSON.h"

namespace tracewise {
namespace {

using namespace platform;

// The weaknesses come from the same table as the single tests, so the report and `runDiagnostics`
// agree about a network in the same state.
Dictionary reportOn(const radioport::JoinedNetwork& network) {
  return {{"SSID", ssidText(network.ssid)},
          {"Weaknesses", weaknessNames(network)},
          {"Authenticated", network.isAuthenticated},
          {"HasAddresses", network.hasAddresses},
          {"Captive", network.isCaptive},
          {"DNSServers", Array{network.dnsServers.begin(), network.dnsServers.end()}},
          {"DNSAnswers", network.dnsAnswers},
          {"PacketLossByAccessCategory", Array{network.packetLoss.begin(), network.packetLoss.end()}}};
}

}  // namespace

Dictionary wifiReport(const TqDebugConfiguration& debugConfiguration) {
  const auto system = systemVersion();
  const auto network = radioport::RadioPort::current().joinedNetwork();
  // Without a joined network, "JoinedNetwork" is still present but holds a null value.
  return {{"Date", Date{referenceTime()}.description()},
          {"System", Dictionary{{"Name", system.productName.value_or("")},
                                {"Version", system.productVersion.value_or("")},
                                {"Build", system.buildVersion.value_or("")}}},
          {"DebugLevel", rawValue(debugConfiguration.wifi)},
          {"JoinedNetwork", network ? Value{reportOn(*network)} : Value{}}};
}

Path writeCollection(const Dictionary& items, TqCollectionConfiguration configuration) {
  auto& files = Files::current();
  const auto folder = userCacheDirectory("tracewise");
  // Everything in the folder goes before the new file is written, so nothing else may be kept
  // there. If the write then fails, the previous collection is already gone.
  for (const auto& previous : files.list(folder)) files.remove(folder / previous);

  auto name =
      "WiFiDiagnostics_" + Date{referenceTime()}.description() + (configuration.compress ? ".json.gz" : ".json");
  // Some file systems do not accept the colons of a time of day in a file name.
  std::erase(name, ':');
  const auto text = jsonText(items, JSONStyle::indented);
  files.replace(folder / name, configuration.compress ? gzipped(asBytes(text)) : copyOf(asBytes(text)),
                Files::privateFile);
  return folder / name;
}

}  // namespace tracewise
