#include "zevovaze/Agent/Subjects.h"

namespace zevovaze {

Subjects::Subjects(const SerialQueue& queue, bool isRescueimage, RdWiFiClient::EventHandler onRadioEvent,
                   std::shared_ptr<UserAgent> daemonRequests)
    : window{queue, [this] { wifi.userAgentCanShowDialogs(); }},
      wifi{queue, std::move(onRadioEvent), std::move(daemonRequests)},
      context{.queue = queue,
              .blockingQueue = SerialQueue{"morvanesys.zevovaze.credstore"},
              .wifi = wifi,
              .defaults = defaults,
              .isRescueimage = isRescueimage} {}

}  // namespace zevovaze
