// Prints the station's counters once a second, as radiostatd reports them, and tells the daemon when the link has
// stalled: the daemon does not notice that by itself.
//
// It ends with status 0 after three readings in which traffic flows, and with 3 when the daemon has not cured a stall.

#include <fmt/core.h>

#include "frameworks/radiostat/Client.h"
#include "frameworks/radiostat/Templates.h"
#include "frameworks/radiostat/Timestamp.h"
#include "platform/queue/Process.h"
#include "platform/queue/Timer.h"

namespace {

using namespace platform;
using namespace radiostat;

constexpr auto stallAge = 7s;     // The daemon resets the chip only after 6.5 s without a success.
constexpr auto timeForCure = 6s;  // The daemon makes a quick reset within this time of the notice, or not at all.
constexpr int healthyReadingsWanted = 3;
constexpr int stillStalledStatus = 3;

class LinkWatch {
 public:
  void query() {
    client_.registerMessageGroup(GroupType::networkActivity);
    client_.queryNetworkActivity([this](const Response<Message>& activity) {
      if (activity.error) return retry(*activity.error);
      show(*activity.result);
      Timer::scheduleOneShot(1s, queue_, [this] { query(); });
    });
  }

 private:
  void show(const Message& activity) {
    const auto& accessPoint = activity.list("NWA_interfaceStats").front().list("NWAIS_peers").front();
    const auto& completions = accessPoint.sub("NWAPS_completions");
    std::uint32_t queued = 0;
    auto silence = TimeInterval::never();
    for (const auto& category : accessPoint.list("NWAPS_acCompletions")) {
      queued += category.u32("NWAPACTC_qeuedPackets");
      const std::chrono::milliseconds age{category.u32("NWAPACTC_durSinceLastSuccessfulComp")};
      silence = std::min<TimeInterval>(silence, age);
    }
    tell(fmt::format("sent {:5}  expired {:5}  queued {:3}  last success {:4.1f} s ago  chip resets {}",
                     completions.u32("NWATC_success"), completions.u32("NWATC_expired"), queued,
                     silence.fractionalSeconds(), activity.sub("NWA_controllerStats").u32("NWACS_controllerResets")));

    const bool isFlowing = queued == 0 && silence < 1s;
    if (isFlowing && ++healthyReadings_ == healthyReadingsWanted) Process::current().exit(EXIT_SUCCESS);
    if (isFlowing) return;
    if (noticeSent_ && now() - *noticeSent_ > timeForCure) Process::current().exit(stillStalledStatus);
    const bool isStalled = queued > 0 && silence >= stallAge;  // An idle link has nothing to send.
    if (!noticeSent_ && isStalled) reportStall(accessPoint);
  }

  void reportStall(const Message& accessPoint) {
    constexpr std::uint32_t allAccessCategories = 0b1111;
    auto notice = makeMessage("DPSN");
    notice.set("DPSN_timestamp", getTelemTimestamp());
    notice.set("DPSN_problemAC", allAccessCategories);
    notice.set("DPSN_cca", accessPoint.u32("NWAPS_ccaValue"));
    tell("reporting a datapath stall (DPSN)");
    noticeSent_ = now();
    client_.triggerDatapathDiagnostics(notice, ReplyStyle::atOnce, [](const std::optional<ErrorObject>& error) {
      if (error) fail(*error);
    });
  }

  /// A daemon that is just coming up gets a few seconds.
  void retry(const ErrorObject& error) {
    if (now() > patienceEnd_) fail(error);
    if (!std::exchange(isWaiting_, true)) tell("waits for radiostatd: " + error.description);
    Timer::scheduleOneShot(50ms, queue_, [this] { query(); });
  }

  static void tell(std::string_view news) {
    fmt::print("  linkwatch  {}\n", news);
    std::fflush(stdout);
  }

  static void fail(const ErrorObject& error) {
    tell(error.description);
    Process::current().exit(EXIT_FAILURE);
  }

  const SerialQueue queue_{"linkwatch"};
  const Client client_{queue_, {.token = "linkwatch"}};
  const TimePoint patienceEnd_ = now() + 30s;
  bool isWaiting_ = false;
  std::optional<TimePoint> noticeSent_;
  int healthyReadings_ = 0;
};

}  // namespace

int main(int count, char**) {
  if (count > 1) {
    fmt::print(stderr, "usage: linkwatch\n");
    return 2;
  }
  LinkWatch watch;
  watch.query();
  Process::serve();
}
