#include "frameworks/radiostat/RadiostatMsgport.h"
#include "platform/msgport/Connection.h"
#include "platform/value/Archive.h"
#include "testing/AnalyticsNode.h"

namespace radiostatd {
namespace {

/// The input is the archive of a dictionary, which goes to every request that takes one. Whatever it holds, the daemon
/// must go on serving and end in good order.
void fuzz(ByteView input) {
  using Daemon = RSMsgportConnectionDelegate;
  const auto hostile = unarchive(input, KindSet::all()).value_or(Value{}).as<Dictionary>();
  if (!hostile) return;

  Simulation simulation;
  AnalyticsNode node{simulation};
  node.program.process.run([&] {
    const auto daemon = msgport::Connection::open({std::string{serviceName}}, node.program.queue);
    daemon->resume();
    daemon->call<&Daemon::establishConnection>(std::nullopt, Daemon::Reply{});
    for (const auto group : {GroupType::metricsService, GroupType::locationReporter, GroupType::networkActivity,
                             GroupType::datapathDiagnostics, GroupType::radiostat}) {
      daemon->call<&Daemon::registerMessageGroup>(group, Daemon::Reply{});
      daemon->call<&Daemon::submitMessage>(*hostile, group, Daemon::Reply{});
    }
    daemon->call<&Daemon::ingestMessage>(*hostile, Daemon::Reply{});
    daemon->call<&Daemon::submitRadiostatMessage>(RSMessage{"metric", RSMessage::sendAsEvent, *hostile},
                                                  Daemon::Reply{});
    daemon->call<&Daemon::registerForQueryableMessage>(*hostile, GroupType::metricsService, Daemon::Reply{});
    daemon->call<&Daemon::convertWiFiStatsIntoPercentile>(*hostile, 0, *hostile, Daemon::Reply{});
    daemon->call<&Daemon::setDeviceAnalyticsConfiguration>(*hostile, Daemon::Reply{});
    daemon->call<&Daemon::triggerDatapathDiagnosticsAndCollectUpdates>(ReplyStyle::atOnce, *hostile, Daemon::Reply{});
  });
  simulation.settle();
  if (node.program.ask(&Client::getUsageStats).error || node.terminateDaemon() != 143) std::abort();
}

}  // namespace
}  // namespace radiostatd

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  radiostatd::fuzz({data, size});
  return 0;
}
