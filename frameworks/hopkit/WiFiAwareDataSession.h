#pragma once

#include <optional>

#include "frameworks/hopkit/WiFiMACAddress.h"

namespace hopkit {

/// Names one of the datapaths that subscribers have opened to a publisher.
struct WiFiAwarePublisherDataSessionHandle {
  std::uint8_t datapathID = 0;
  WiFiMACAddress initiatorDataAddress;

  auto operator<=>(const WiFiAwarePublisherDataSessionHandle&) const = default;
};
BOOST_DESCRIBE_STRUCT(WiFiAwarePublisherDataSessionHandle, (), (datapathID, initiatorDataAddress))

/// A client's report of trouble on a data session, which makes the driver save its log.
struct WiFiAwareDataSessionIssueReport {
  std::optional<std::uint64_t> rtpSequenceNumber;

  bool operator==(const WiFiAwareDataSessionIssueReport&) const = default;
};
BOOST_DESCRIBE_STRUCT(WiFiAwareDataSessionIssueReport, (), (rtpSequenceNumber))

}  // namespace hopkit
