#pragma once

#include <optional>

#include "platform/base/Bytes.h"
#include "platform/base/Enumeration.h"
#include "platform/base/Record.h"

namespace hopkit {

/// One DNS-SD question or record, for either link. `examples/sonar.cpp` shows how keys and values are written.
///
/// - Without a value, the key is a question: PTR browses for a service type, SRV resolves an instance that the browse
///   has found, and AAAA asks for the address of a host.
/// - With a value, the record is advertised. A service goes on the air once its PTR, TXT and SRV records are there.
/// - With `isResolve`, the record must be the PTR of an instance that the browse has found.
struct FennelServiceDiscoveryConfiguration {
  platform::ByteString serviceKey;  ///< The owner name, the big-endian record type and a version byte.
  std::optional<platform::ByteString> serviceValue;
  bool isResolve = false;
};
BOOST_DESCRIBE_STRUCT(FennelServiceDiscoveryConfiguration, (), (serviceKey, serviceValue, isResolve))

enum class DNSServiceDiscoveryEventType : std::uint64_t {
  add = 0,  ///< With an empty key and value, it says that assisted discovery has started.
  remove = 1,
  lostPeer = 3,  ///< The record is the AAAA record of a Fennel peer that is no longer heard.
};
BOOST_DESCRIBE_ENUM(DNSServiceDiscoveryEventType, add, remove, lostPeer)

}  // namespace hopkit
