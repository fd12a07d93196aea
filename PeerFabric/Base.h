#pragma once

#include "frameworks/hopkit/PeerlinkError.h"
#include "platform/base/Bytes.h"
#include "platform/base/Fatal.h"
#include "platform/base/TextForm.h"
#include "platform/queue/Time.h"

/// The types and functions of the platform that the whole daemon uses without a prefix.
namespace peerlink {

using namespace std::chrono_literals;

using hopkit::PeerlinkError;

using platform::allCases, platform::Case, platform::caseText, platform::fromRaw, platform::fromText, platform::rawValue;
using platform::append, platform::asBytes, platform::asText, platform::copyOf, platform::hexString;
using platform::ByteString, platform::ByteView, platform::MutableBytes;
using platform::fatal, platform::Overloaded, platform::textOf;
using platform::TimeInterval, platform::TimePoint;

}  // namespace peerlink
