#pragma once

#include "zevovaze/Base/Base.h"

/// The analytics events about networks that were joined on 6 GHz alone.
namespace zevovaze::setupMetrics {

enum class Banner { limitedNetworkJoin, limitedNetworkAlert };

/// Reports the user's answer to a dialog.
void submitModalEvent(Banner banner, std::string_view userAction);
/// Reports that the first-run setup has joined such a network, and that no dialog was shown.
void submitSetupEvent(Band band);

/// Rounds a duration up into the buckets of the analytics events. A negative one has none.
std::optional<std::uint64_t> numberWithDuration(double seconds);

}  // namespace zevovaze::setupMetrics
