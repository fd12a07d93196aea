#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// The name of a NAN service. It keeps the text as it was given, but compares without regard to letter case and Unicode
/// composition.
class NANServiceName {
 public:
  static constexpr std::size_t maximumLength = 254;  ///< In bytes.

  /// The service ID, which stands for the name on the air.
  struct Hash {
    static constexpr std::size_t length = 6;

    std::array<std::uint8_t, length> data{};

    auto operator<=>(const Hash&) const = default;
    std::string description() const { return hexString(data); }
    BOOST_DESCRIBE_CLASS(Hash, (), (data), (), ())
  };

  /// None for a text that is empty, too long or not UTF-8, and for a single character other than a letter, a digit,
  /// "-", "_" or ".". Longer names may hold any characters.
  static std::optional<NANServiceName> validate(std::string_view text);

  const std::string& string() const { return string_; }

  /// The first six bytes of the SHA-256 of the lower-cased text. Peers do not normalise the text, so equal names that
  /// are composed differently have different IDs.
  Hash serviceID() const;

  std::string description() const { return "'" + string_ + "'"; }

  bool operator==(const NANServiceName& other) const { return folded_ == other.folded_; }
  std::weak_ordering operator<=>(const NANServiceName& other) const { return folded_ <=> other.folded_; }
  friend std::size_t hash_value(const NANServiceName& name) { return std::hash<std::string>{}(name.folded_); }

 private:
  explicit NANServiceName(std::string_view text);

  std::string string_;
  std::string folded_;
};

}  // namespace peerlink
