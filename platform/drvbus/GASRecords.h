#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

/// An ANQP query that the driver runs: `Request::gasRequest`, `Event::gasDone`, and a get of `Request::gasResults` for
/// each result.
namespace platform::drvbus {

struct morvane80211_gas_request {
  static constexpr std::uint32_t mostNetworks = 63;
  /// The driver expects `query_size` to be this much more than the bytes of the query.
  static constexpr std::uint16_t querySizeExcess = 4;

  struct Network {
    std::uint16_t channel{};
    std::array<std::uint8_t, 6> bssid{};
    std::uint32_t pad{};
  };

  std::array<std::uint8_t, 8> pad1{};
  std::uint16_t query_size{};
  std::array<std::uint8_t, 518> query{};  ///< ANQP elements.
  std::uint32_t num_networks{};
  std::uint32_t pad2{};
  std::array<Network, mostNetworks> networks{};
  std::array<std::uint8_t, 8> pad3{};
};
static_assert(sizeof(morvane80211_gas_request) == 1300 && offsetof(morvane80211_gas_request, networks) == 536);

enum class GASStatus : std::uint32_t { success = 0, failed = 1, timedOut = 2, poweredOff = 4 };

struct morvane80211_gas_done {
  std::uint32_t data_size{};
  std::uint32_t num_results{};
  GASStatus status{};
};

struct morvane80211_gas_result {
  static constexpr std::uint32_t elementRoom = 6144;

  std::uint16_t channel{};
  std::uint16_t pad{};
  std::int16_t status{};  ///< Of the access point's response.
  std::uint16_t length{};
  std::array<std::uint8_t, 6> bssid{};
  std::array<std::uint8_t, elementRoom> elements{};
};
static_assert(sizeof(morvane80211_gas_result) == 6158);

}  // namespace platform::drvbus
