#pragma once

#include "PeerFabric/Bytes/BinaryDecoder.h"
#include "PeerFabric/Bytes/BinaryEncoder.h"

namespace peerlink {

/// The number by which a Fennel device ranks itself and the root of its tree. Metrics are ordered by number alone, but
/// a custom metric never equals a named one, so do not use them as keys of an ordered map.
class FennelElectionMetric {
 public:
  enum class Named : std::uint32_t {
    initial = 61,
    loungeboxNoSoloPrivate = 64,
    loungeboxPrivateElectionCapable = 80,
    nonLoungeboxNoSoloNoPrivateElection = 96,
    nonLoungeboxSoloAndPrivateElectionCapable = 505,
    loungeboxSoloAndPrivateElectionCapableInDataMode = 650,
    timeSyncMode = 655,
  };
  BOOST_DESCRIBE_NESTED_ENUM(Named, initial, loungeboxNoSoloPrivate, loungeboxPrivateElectionCapable,
                             nonLoungeboxNoSoloNoPrivateElection, nonLoungeboxSoloAndPrivateElectionCapable,
                             loungeboxSoloAndPrivateElectionCapableInDataMode, timeSyncMode)

  FennelElectionMetric() = default;
  FennelElectionMetric(Named name) : rawValue_{platform::rawValue(name)}, name_{name} {}

  static FennelElectionMetric custom(std::uint32_t number) { return {number, std::nullopt}; }
  /// Gives the named metric that has this number, or else a custom one.
  static FennelElectionMetric fromRawValue(std::uint32_t number) { return {number, fromRaw<Named>(number)}; }

  std::uint32_t rawValue() const { return rawValue_; }

  static FennelElectionMetric read(BinaryDecoder& in) { return fromRawValue(in.u32()); }
  void write(BinaryEncoder& out) const { out.write(rawValue_); }

  bool operator==(const FennelElectionMetric&) const = default;
  std::weak_ordering operator<=>(const FennelElectionMetric& other) const { return rawValue_ <=> other.rawValue_; }
  friend std::size_t hash_value(const FennelElectionMetric& metric) { return metric.rawValue_; }
  std::string description() const { return name_ ? textOf(*name_) : fmt::format("custom({})", rawValue_); }

 private:
  FennelElectionMetric(std::uint32_t number, std::optional<Named> name) : rawValue_{number}, name_{name} {}

  std::uint32_t rawValue_ = 0;
  std::optional<Named> name_;
};

}  // namespace peerlink
