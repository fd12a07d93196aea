#include "radiostatd/Persistence/PersistenceFile.h"

#include "testing/AnalyticsNode.h"

namespace radiostatd {
namespace {

constexpr PersistedEntry allEntries[] = {persisted::usage,
                                         persisted::messageStore,
                                         persisted::processRegistration,
                                         persisted::queryableHandlers,
                                         persisted::populator,
                                         persisted::slowRecoveryBudget,
                                         persisted::captiveServer,
                                         persisted::quickRecoveryBudget,
                                         persisted::quickRecoveryStatistics,
                                         persisted::infraInterface,
                                         persisted::chipSet};

/// The input is tried as the root of the file. If it is the archive of an array, a daemon is also started from a file
/// whose entries are the array's elements. Whatever they hold, it must serve and end in good order.
void fuzz(ByteView input) {
  if (const auto state = PersistedState::fromRootArchive(input)) {
    for (const auto& entry : allEntries) state->get(entry);
  }
  const auto values = unarchive(input, KindSet::all()).value_or(Value{}).as<Array>();
  if (!values) return;

  Simulation simulation;
  AnalyticsNode node{simulation};
  node.administer([&] {
    PersistedState state;
    for (std::size_t index = 0; index < std::min(values->size(), std::size(allEntries)); ++index) {
      state.put(allEntries[index], (*values)[index]);
    }
    PersistenceFile{PersistenceFile::directoryIn("/")}.write(state);
  });
  node.startDaemon();
  simulation.runFor(2min);
  if (node.program.ask(&Client::getUsageStats).error || node.terminateDaemon() != 143) std::abort();
}

}  // namespace
}  // namespace radiostatd

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  radiostatd::fuzz({data, size});
  return 0;
}
