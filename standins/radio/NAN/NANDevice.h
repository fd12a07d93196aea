#pragma once

#include "standins/radio/NAN/NANCluster.h"
#include "standins/radio/NAN/NANDatapaths.h"
#include "standins/radio/NAN/NANDiscovery.h"

namespace standins::radio {

/// The NAN side of the chip. It switches cluster, discovery and datapaths on and off together, gives them their clock,
/// sets up what the datapaths need, and carries the out-of-band action frames. A reset leaves NAN on and takes away its
/// services and its secure datapaths.
class NANDevice final : public Subject {
 public:
  NANDevice(Chip& chip, const Station& station);

  void hear(const Frame& frame) override { link_.hear(frame); }
  void conditionsChanged() override { followDatapaths(); }
  void interfaceRemoved(Role role) override;
  void resetBegan() override;
  void peerLost(const MACAddress& peer) override { datapaths_.endThoseWith(peer); }

 private:
  std::int32_t enable();
  std::int32_t disable();
  void followDatapaths();
  void updatePreferredChannels(std::span<const NANDataLink> links);
  void updateLease(std::span<const NANDataLink> links);
  drvbus::morvane80211_nan_device_capability capabilities() const;
  std::int32_t sendOutOfBand(const drvbus::morvane80211_nan_oob_act_frm_data& record);
  bool receiveOutOfBand(const Frame& frame, const OutOfBandFrame& received);

  Chip& chip_;
  const Station& station_;
  Link link_;
  NANDiscovery discovery_;
  NANDatapaths datapaths_;
  NANCluster cluster_;
  std::set<std::uint8_t> preferredChannels_;
  Chip::Job clock_;
};

}  // namespace standins::radio
