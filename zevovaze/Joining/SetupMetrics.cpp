#include "zevovaze/Joining/SetupMetrics.h"

#include "platform/sinks/EventSink.h"

namespace zevovaze::setupMetrics {
namespace {

void submit(std::string_view name, std::string_view kind, const Dictionary& payload) {
  eventSink::sendLazy(name, [&] {
    logger.log("Submitting limited network {} metric='{}'", kind, payload.description());
    return payload;
  });
}

const char* stringFromChannelBand(Band band) {
  switch (band) {
    case Band::ghz2:
      return "2";
    case Band::ghz5:
      return "5";
    case Band::ghz6:
      return "6";
    default:
      return nullptr;
  }
}

}  // namespace

void submitModalEvent(Banner banner, std::string_view userAction) {
  const auto* type = banner == Banner::limitedNetworkJoin ? "limitednetworkjoin" : "limitednetworkalert";
  submit("morvanesys.wifi.6eNotification", "event", {{"UserAction", userAction}, {"BannerType", type}});
}

void submitSetupEvent(Band band) {
  const auto* bandText = stringFromChannelBand(band);
  if (!bandText) return;
  Dictionary payload{{"infraBand", bandText}};
  if (band == Band::ghz6) {
    payload.set("isSplitSSID", true);
    payload.set("suppressedBanner", true);
  }
  submit("morvanesys.wifi.setup", "setup event", payload);
}

std::optional<std::uint64_t> numberWithDuration(double seconds) {
  struct Range {
    std::uint64_t from;
    std::uint64_t bucket;
  };
  constexpr Range ranges[] = {{.from = 900, .bucket = 1800}, {.from = 300, .bucket = 300}, {.from = 60, .bucket = 60}};
  const auto whole = seconds < 0 ? std::nullopt : Value{seconds}.number<std::uint64_t>();
  for (const auto [from, bucket] : ranges) {
    if (whole >= from) return (*whole / bucket + 1) * bucket;
  }
  return whole;
}

}  // namespace zevovaze::setupMetrics
