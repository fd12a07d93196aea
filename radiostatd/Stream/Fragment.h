#pragma once

#include "frameworks/radiostat/Message.h"
#include "platform/value/Value.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// A network-activity sample as one flat dictionary, with keys such as "interfaceStats.0.peers.0.rssiValue". A number
/// that `previous` has too is given as the signed difference. None, with the reason in the log, when the two samples
/// cannot be compared.
std::optional<Dictionary> fragmentOf(const Message& sample, const std::optional<Message>& previous);

}  // namespace radiostatd
