#include "zevovaze/Notifications/PeerlinkNotices.h"

#include "zevovaze/Notifications/Banners.h"

namespace zevovaze {
namespace {

constexpr char peerlinkBundle[] = "morvanesys.peerlinkd.UserNotification";

}  // namespace

PeerlinkNotices::PeerlinkNotices(const Context& context)
    : center_{peerlinkBundle, context.queue, [](const Notification&, const std::optional<std::string>&) {}},
      peerlinkUIAgent_{
          context.queue,
          {.addNotification = std::bind_front(&PeerlinkNotices::showRequest, this),
           .showInfrastructureDisconnect = [this](const auto&,
                                                  Done done) { showInfrastructureDisconnect(std::move(done)); },
           .disconnected = [](const hopkit::Error&) { peerLogger.log("_peerlinkUIAgent is not available"); }}} {}

void PeerlinkNotices::invalidate() {
  peerlinkUIAgent_.invalidate();
  center_.invalidate();
}

/// The desktop's banners have no subtitle, so it becomes the body's first sentence.
void PeerlinkNotices::showRequest(const hopkit::NotificationRequest& request, Done done) {
  show({.identifier = request.identifier,
        .title = request.title,
        .body = request.subtitle.empty() ? request.body : request.subtitle + " " + request.body,
        .icon = request.iconName},
       std::move(done));
}

void PeerlinkNotices::showInfrastructureDisconnect(Done done) {
  show({.identifier = "infrastructure-disconnect",
        .title = localized("kWiFiLocInfrastructureDisconnectTitle"),
        .body = localized("kWiFiLocInfrastructureDisconnectBody"),
        .icon = wifiIcon},
       std::move(done));
}

void PeerlinkNotices::show(Notification notification, Done done) {
  center_.add(std::move(notification), [done = std::move(done)](const std::optional<std::string>& error) mutable {
    done(error ? Outcome{{std::string{posixErrorDomain}, errors::notSupported, *error}} : std::nullopt);
  });
}

}  // namespace zevovaze
