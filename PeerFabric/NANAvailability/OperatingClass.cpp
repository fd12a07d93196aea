#include "PeerFabric/NANAvailability/OperatingClass.h"

namespace peerlink {
namespace {

using enum ChannelFlag;

/// The numbers of neighbouring 20 MHz channels differ by this much.
constexpr unsigned channelSpacing = 4;

template <unsigned first, unsigned last, unsigned step = 1>
constexpr auto run = [] {
  std::array<std::uint8_t, (last - first) / step + 1> numbers{};
  for (std::size_t index = 0; index < numbers.size(); ++index) numbers[index] = first + index * step;
  return numbers;
}();

constexpr std::uint8_t fiveGHz80MHzCenters[] = {42, 58, 106, 122, 138, 155};

constexpr OperatingClass table[] = {
    {81, {band2_4GHz, width20MHz}, run<1, 13>},
    {82, {band2_4GHz, width20MHz}, run<14, 14>},
    {83, {band2_4GHz, width40MHz}, run<1, 9>},
    {84, {band2_4GHz, width40MHz, extensionChannelAbove}, run<5, 13>},
    {115, {band5GHz, width20MHz}, run<36, 48, 4>},
    {116, {width40MHz}, run<36, 44, 8>},
    {117, {band5GHz, width40MHz, extensionChannelAbove}, run<40, 48, 8>},
    {118, {band5GHz, width20MHz}, run<52, 64, 4>},
    {119, {band5GHz, width40MHz}, run<52, 60, 8>},
    {120, {band5GHz, width40MHz, extensionChannelAbove}, run<56, 64, 8>},
    {121, {band5GHz, width20MHz}, run<100, 144, 4>},
    {122, {band5GHz, width40MHz}, run<100, 140, 8>},
    {123, {band5GHz, width40MHz, extensionChannelAbove}, run<104, 144, 8>},
    {124, {band5GHz, width20MHz}, run<149, 161, 4>},
    {125, {band5GHz, width20MHz}, run<149, 165, 4>},
    {126, {band5GHz, width40MHz}, run<149, 157, 8>},
    {127, {band5GHz, width40MHz, extensionChannelAbove}, run<153, 161, 8>},
    {128, {band5GHz, width80MHz}, fiveGHz80MHzCenters},
    {130, {band5GHz, width80MHz}, fiveGHz80MHzCenters},
    {131, {band6GHz, width20MHz}, run<1, 233, 4>},
    {132, {band6GHz, width40MHz, extensionChannelAbove}, run<3, 227, 8>},
    {133, {band6GHz, width80MHz}, run<7, 215, 16>},
    {134, {band6GHz, width160MHz}, run<15, 207, 32>},
};

}  // namespace

std::span<const OperatingClass> operatingClassTable() { return table; }

const OperatingClass* OperatingClass::find(std::uint8_t number) {
  const auto* row = std::ranges::find(table, number, &OperatingClass::number);
  return row == std::end(table) ? nullptr : row;
}

std::optional<std::size_t> OperatingClass::indexOf(Channel channel) const {
  const auto found = std::ranges::find(channels, channel.number);
  if (found == channels.end()) return std::nullopt;
  return found - channels.begin();
}

unsigned OperatingClass::blockSize() const {
  if (flags.contains(width160MHz)) return 8;
  return flags.contains(width80MHz) ? 4 : 0;
}

Channel OperatingClass::blockMember(std::uint8_t center, unsigned position) const {
  const unsigned lowest = center - (blockSize() - 1) * channelSpacing / 2;
  return Channel{lowest + position * channelSpacing};
}

std::optional<OperatingClass::Place> OperatingClass::placeOf(Channel primary) const {
  for (std::size_t block = 0; block < channels.size(); ++block) {
    for (unsigned position = 0; position < blockSize(); ++position) {
      if (blockMember(channels[block], position) == primary) return Place{block, position};
    }
  }
  return std::nullopt;
}

std::optional<ChannelInformation> resolveChannel(std::uint8_t operatingClass, std::uint8_t number) {
  const auto* row = OperatingClass::find(operatingClass);
  if (row == nullptr) return std::nullopt;

  const Channel channel{number};
  const bool goesByList = !row->flags.contains(width80MHz);
  if (!row->placeOf(channel) && !(goesByList && row->indexOf(channel))) return std::nullopt;
  return ChannelInformation{channel, row->flags};
}

}  // namespace peerlink
