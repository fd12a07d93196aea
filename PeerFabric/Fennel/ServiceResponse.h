#pragma once

#include "PeerFabric/Bytes/BinaryDecoder.h"
#include "PeerFabric/DNSRecords/DNSRecords.h"

namespace peerlink::FennelActionFrame {

/// One record of a service that the sender advertises. On the air its name has a compact form of its own, with
/// two-byte codes for well-known services and endings.
struct ServiceResponse {
  std::variant<DNSRecords::PTR, DNSRecords::TXT, DNSRecords::SRV> record;

  /// The instance that the record is about.
  const DNSRecords::PTR& name() const;

  static ServiceResponse read(BinaryDecoder& in);
  bool operator==(const ServiceResponse&) const = default;
};
BOOST_DESCRIBE_STRUCT(ServiceResponse, (), (record))

}  // namespace peerlink::FennelActionFrame
