#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// The short byte strings with which one of our publishes or subscribes narrows discovery. The chip sends the transmit
/// filter and matches what peers send against the receive filter.
class NANMatchingFilter {
 public:
  enum class FilterType { subscribeTransmit, subscribeReceive, publishTransmit, publishReceive, rangeResponse };

  /// The raw values are the driver's.
  enum class RespondCondition : std::uint8_t { txEqualRx = 0, txNotEqualRx = 1 };
  BOOST_DESCRIBE_NESTED_ENUM(RespondCondition, txEqualRx, txNotEqualRx)

  static constexpr std::size_t maximumFilterLength = 32;  ///< Of one element, in bytes.

  FilterType type;

  explicit NANMatchingFilter(FilterType filterType) : type{filterType} {}

  /// In the order of adding. An element may be empty and may repeat.
  const std::vector<ByteString>& matchingFilterList() const { return elements_; }
  std::size_t count() const { return elements_.size(); }
  bool isEmpty() const { return elements_.empty(); }

  /// An element that is too long is left out.
  void append(ByteView element);
  void appendContentsOf(std::span<const ByteString> elements);
  /// Removes the first element that equals `element`, if there is one.
  void remove(const ByteString& element);

  std::string description() const;  ///< "<Matching Publish TX>"
  bool operator==(const NANMatchingFilter&) const = default;

 private:
  std::vector<ByteString> elements_;
};

inline constexpr Case<NANMatchingFilter::FilterType> matchingFilterTypeCases[] = {
    {NANMatchingFilter::FilterType::subscribeTransmit, "Subscribe TX"},
    {NANMatchingFilter::FilterType::subscribeReceive, "Subscribe RX"},
    {NANMatchingFilter::FilterType::publishTransmit, "Publish TX"},
    {NANMatchingFilter::FilterType::publishReceive, "Publish RX"},
    {NANMatchingFilter::FilterType::rangeResponse, "Range Response"},
};
constexpr auto& cases(NANMatchingFilter::FilterType) { return matchingFilterTypeCases; }

}  // namespace peerlink
