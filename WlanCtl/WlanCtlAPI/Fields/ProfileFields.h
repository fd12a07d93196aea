#pragma once

#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

/// These bits name the bands in the roam profiles and in those for Bluetooth coexistence.
namespace wlanctl::profile_bands {

inline constexpr std::uint32_t on2_4GHz = 0x2;
inline constexpr std::uint32_t on5GHz = 0x4 | 0x8;

}  // namespace wlanctl::profile_bands

/// This record holds the roam profiles of one band.
namespace wlanctl::roam_profile {

inline constexpr std::size_t recordLength = 124;
inline constexpr std::size_t bandOffset = 4;
inline constexpr std::size_t countOffset = 8;
inline constexpr std::size_t slotsOffset = 12;
inline constexpr std::size_t slotSize = 28;
inline constexpr std::size_t mostSlots = 4;

inline constexpr Field slotFields[] = {
    {0, fields::i32, "ROAM_PROF_ROAM_FLAGS"},
    {4, fields::i8, "ROAM_PROF_ROAM_TRIGGER"},
    {5, fields::i8, "ROAM_PROF_RSSI_LOWER"},
    {6, fields::i8, "ROAM_PROF_ROAM_DELTA"},
    {9, fields::i8, "ROAM_PROF_RSSI_BOOST_THRESH_2G"},
    {10, fields::i8, "ROAM_PROF_RSSI_BOOST_DELTA_2G"},
    {11, fields::i8, "ROAM_PROF_RSSI_BOOST_THRESH_5G"},
    {12, fields::i8, "ROAM_PROF_RSSI_BOOST_DELTA_5G"},
    {16, fields::i16, "ROAM_PROF_NFSCAN"},
    {18, fields::i16, "ROAM_PROF_FULLSCAN_PERIOD"},
    {20, fields::i16, "ROAM_PROF_INIT_SCAN_PERIOD"},
    {22, fields::i16, "ROAM_PROF_BACKOFF_MULTIPLIER"},
    {24, fields::i16, "ROAM_PROF_MAX_SCAN_PERIOD"},
};
inline constexpr Field slot6GHzFields[] = {
    {13, fields::i8, "ROAM_PROF_RSSI_BOOST_THRESH_6G"},
    {14, fields::i8, "ROAM_PROF_RSSI_BOOST_DELTA_6G"},
};

inline constexpr Field ownBoost2GHzFields[] = {
    {7, fields::i8, "ROAM_PROF_RSSI_BOOST_THRESH_2G"},
    {8, fields::i8, "ROAM_PROF_RSSI_BOOST_DELTA_2G"},
};
inline constexpr Field ownBoost5GHzFields[] = {
    {7, fields::i8, "ROAM_PROF_RSSI_BOOST_THRESH_5G"},
    {8, fields::i8, "ROAM_PROF_RSSI_BOOST_DELTA_5G"},
};

/// A slot holds the boost of the profile's own band a second time, where older firmware looks for it.
constexpr Fields ownBoostFields(std::uint32_t band) {
  if (band == profile_bands::on2_4GHz) return ownBoost2GHzFields;
  return (band & profile_bands::on5GHz) != 0 ? ownBoost5GHzFields : Fields{};
}

/// Returns "ROAM_PROF_BAND" if it names exactly one band.
inline std::optional<std::uint32_t> bandOf(const Dictionary& profiles) {
  const auto band = fieldNumber<std::uint32_t>(profiles["ROAM_PROF_BAND"]);
  return band && std::has_single_bit(*band) ? band : std::nullopt;
}

}  // namespace wlanctl::roam_profile

/// This record holds one profile of the coexistence manager (UCM), which shares the antennas with Bluetooth.
namespace wlanctl::ucm_profile {

inline constexpr std::size_t recordLength = 56;

inline constexpr Field commonFields[] = {
    {0, fields::i16, "UCM_VERSION"},
    {4, fields::i8, "UCM_PROFILE_INDEX"},
    {5, fields::i8, "UCM_MODE_STRONG_WL_BT"},
    {6, fields::i8, "UCM_MODE_WEAK_WL"},
    {7, fields::i8, "UCM_MODE_WEAK_BT"},
    {8, fields::i8, "UCM_MODE_WEAK_WL_BT"},
    {9, fields::i8, "UCM_MODE_WL_HI_LO_RSSI_THRESH"},
    {10, fields::i8, "UCM_MODE_WL_LO_HI_RSSI_THRESH"},
    {11, fields::i8, "UCM_MODE_BT_HI_LO_RSSI_THRESH"},
    {12, fields::i8, "UCM_MODE_BT_LO_HI_RSSI_THRESH"},
    {13, fields::i8, "UCM_DESENSE_WL_HI_LO_RSSI_THRESH"},
    {14, fields::i8, "UCM_DESENSE_WL_LO_HI_RSSI_THRESH"},
    {15, fields::i8, "UCM_ACK_PWR_WL_HI_LO_RSSI_THRESH"},
    {16, fields::i8, "UCM_ACK_PWR_WL_LO_HI_RSSI_THRESH"},
    {17, fields::i8, "UCM_TX_PWR_WL_HI_LO_RSSI_THRESH"},
    {18, fields::i8, "UCM_TX_PWR_WL_LO_HI_RSSI_THRESH"},
};
/// Only versions 2 and 3 have this field.
inline constexpr Field hybridAntennaFields[] = {{19, fields::i8, "UCM_HYBRID_ANT_CORE_CONFIG"}};

inline constexpr Field chainPowerFields[] = {
    {3, fields::i8, "UCM_ACK_PWR_STRONG_RSSI"},
    {4, fields::i8, "UCM_ACK_PWR_WEAK_RSSI"},
    {5, fields::i8, "UCM_TX_PWR_STRONG_RSSI"},
    {6, fields::i8, "UCM_TX_PWR_WEAK_RSSI"},
};
inline constexpr Field desenseLevelFields[] = {{0, fields::i8, "UCM_DESENSE_LEVEL"}};
inline constexpr Field desenseRSSIFields[] = {
    {1, fields::i8, "UCM_DESENSE_STRONG_RSSI"},
    {2, fields::i8, "UCM_DESENSE_WEAK_RSSI"},
};

/// Gives the fields that an entry of "UCM_CHAIN_ATTR" has besides its powers.
constexpr Fields chainDesenseFields(std::uint16_t version) {
  if (version == 1 || version == 2) return desenseLevelFields;
  return version == 3 ? desenseRSSIFields : Fields{};
}

inline constexpr std::size_t chainCountOffset = 3;
inline constexpr std::size_t indexOffset = 4;
inline constexpr std::size_t chainsOffset = 20;
inline constexpr std::size_t chainSize = 7;
inline constexpr std::size_t mostChains = 5;

}  // namespace wlanctl::ucm_profile
