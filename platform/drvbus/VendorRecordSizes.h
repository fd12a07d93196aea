#pragma once

#include <cstddef>

namespace platform::drvbus {

/// The sizes of the records in the chip vendor's NAN events and replies, under the vendor's names.
namespace vendor_record_size {
inline constexpr std::size_t wl_event_msg_t = 48;
inline constexpr std::size_t receiveFrameHeaderV1 = 16;
inline constexpr std::size_t wl_event_rx_frame_data_v2 = 24;
inline constexpr std::size_t wl_nan_event_disc_result = 12;
inline constexpr std::size_t wl_nan_event_replied = 12;
inline constexpr std::size_t instanceEnded = 8;
inline constexpr std::size_t wl_nan_ev_receive = 12;
inline constexpr std::size_t wl_nan_conf_status = 60;
inline constexpr std::size_t wl_nan_ev_datapath_cmn = 36;
inline constexpr std::size_t wl_nan_ev_rx_bcn = 12;
inline constexpr std::size_t wl_nan_event_txs = 8;
inline constexpr std::size_t wl_nan_data_dp_txs = 8;
inline constexpr std::size_t followUpTransmitStatus = 2;
inline constexpr std::size_t wl_nan_host_assist_req = 18;
inline constexpr std::size_t wl_nan_event_oob_af_rx = 20;
inline constexpr std::size_t outOfBandFrameStatus = 4;
inline constexpr std::size_t wl_nan_cfg_ctrl2 = 8;
inline constexpr std::size_t wl_nan_election_metric_config = 4;
inline constexpr std::size_t wl_nan_awake_dws = 4;
}  // namespace vendor_record_size

}  // namespace platform::drvbus
