/*
 * Turns an arbitrary byte string into a client session with a simulated daemon, and aborts when
 * the daemon no longer answers or ends with another status than expected. The input is unarchived
 * once; the dictionary, its first key and the raw bytes then feed a row of calls on one
 * connection, made from inside the client's process. The replies are ignored, since only the
 * daemon's survival is judged, once the simulation has settled.
 */
#include "frameworks/radiostat/RadiostatMsgport.h"
#include "platform/msgport/Connection.h"
#include "platform/text/Unicode.h"
#include "platform/value/Archive.h"
#include "testing/AnalyticsNode.h"

namespace radiostatd {
namespace {

/// The input is the archive of a dictionary, which goes to every request that takes one; its first key goes to
/// those that take a text. Whatever it holds, the daemon must go on serving and end in good order.
void fuzz(ByteView input) {
  using Daemon = RSMsgportConnectionDelegate;
  const auto hostile = unarchive(input, KindSet::all()).value_or(Value{}).as<Dictionary>();
  // An input that is not the archive of a dictionary ends here, before a simulated machine is set
  // up for it.
  if (!hostile) return;

  // An empty dictionary has no first key to dereference, so it gives an empty text, as does a
  // first key that is not a string.
  const auto text =
      hostile->empty() ? "" : repairedUTF8(hostile->begin()->first.value().as<std::string>().value_or(""));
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
      daemon->call<&Daemon::getNewMessageForKey>(text, group, Daemon::Reply{});
    }
    daemon->call<&Daemon::getMessageForUUID>(text, Daemon::Reply{});
    daemon->call<&Daemon::summarizeDeviceAnalyticsForNetwork>(text, loadPrefix<std::uint64_t>(input).value_or(0),
                                                              Daemon::Reply{});
    daemon->call<&Daemon::trapCrashMiniTracerDumpReady>(text, Daemon::Reply{});
    daemon->call<&Daemon::lqmRuinlogReceiveBlock>(copyOf(input), text, Daemon::Reply{});
    daemon->call<&Daemon::ingestMessage>(*hostile, Daemon::Reply{});
    daemon->call<&Daemon::submitRadiostatMessage>(RSMessage{"metric", RSMessage::sendAsEvent, *hostile},
                                                  Daemon::Reply{});
    daemon->call<&Daemon::registerForQueryableMessage>(*hostile, GroupType::metricsService, Daemon::Reply{});
    daemon->call<&Daemon::convertWiFiStatsIntoPercentile>(*hostile, 0, *hostile, Daemon::Reply{});
    daemon->call<&Daemon::setDeviceAnalyticsConfiguration>(*hostile, Daemon::Reply{});
    daemon->call<&Daemon::triggerDatapathDiagnosticsAndCollectUpdates>(ReplyStyle::atOnce, *hostile, Daemon::Reply{});
  });
  simulation.settle();
  // The order matters: the daemon must first answer a request without an error, and only then is
  // it terminated. 143 is 128 + 15, the status of a process that ends on SIGTERM.
  if (node.program.ask(&Client::getUsageStats).error || node.terminateDaemon() != 143) std::abort();
}

}  // namespace
}  // namespace radiostatd

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  radiostatd::fuzz({data, size});
  return 0;
}
