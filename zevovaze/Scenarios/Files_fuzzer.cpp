/*
 * Feeds arbitrary bytes to code that reads files from disk. A table pairs the path of each file
 * with a call that reads it. An input picks one entry, the rest of it becomes the file's content
 * on a simulated machine, and the reader then runs in the same simulated process.
 */
#include "frameworks/nearby/Script.h"
#include "frameworks/wavekit/Credentials.h"
#include "platform/msgport/Entitlements.h"
#include "platform/queue/Simulation.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"
#include "standins/radiantd/KnownNetworksFile.h"
#include "standins/radiantd/Settings.h"
#include "standins/radio/Configuration/RadioConfiguration.h"

namespace {

using namespace platform;
namespace radiantd = standins::radiantd;

void readRadioConfiguration() try { standins::radio::RadioConfiguration::fromFile(); } catch (const SettingError&) {
  // The radio refuses to start with a mistake in its file.
}

// Paths are functions so that they are worked out inside the simulated process. Lambdas without
// captures convert to plain function pointers.
constexpr struct {
  Path (*path)();
  void (*read)();
} files[] = {
    {nearby::Script::path, [] { nearby::Script::read(); }},
    {radiantd::Settings::path, [] { radiantd::Settings::read(); }},
    {[] { return configurationDirectory() / "radio.json"; }, readRadioConfiguration},
    {msgport::entitlementTablePath, [] { msgport::isEntitled({.executable = "/a"}, "a"); }},
    {[] { return stateDirectory() / "radiantd.known-networks.json"; }, [] { radiantd::KnownNetworksFile::read(); }},
    {[] { return stateDirectory() / "credentials/0/items"; }, [] { wavekit::wifiCredstore::findPassword({'a'}); }},
};

}  // namespace

/// The first byte chooses one of the files of a machine with the agent; the rest is its content.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  // Without a first byte there is nothing to choose by, and `size - 1` would wrap around.
  if (size == 0) return 0;
  // The remainder keeps the index in range: with six entries, a first byte of 8 picks index 2,
  // `radio.json`.
  const auto& file = files[data[0] % std::size(files)];
  Simulation simulation;
  Machine machine{simulation, "desk"};
  Process{machine, {"/a"}}.run([&] {
    Files::current().replace(file.path(), {data + 1, size - 1}, Files::privateFile);
    file.read();
  });
  return 0;
}
