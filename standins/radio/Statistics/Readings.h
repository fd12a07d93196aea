#pragma once

#include <array>

#include "platform/radioport/JoinedNetwork.h"

namespace standins::radio {

/// What the chip knows of one transmit queue. Counts only grow, and ages are in milliseconds.
struct QueueReadings {
  double sent = 0;  ///< Frames that were acknowledged.
  double sentBytes = 0;
  double retries = 0;
  double unacknowledged = 0;  ///< Frames that were given up after their last retry.
  double expired = 0;         ///< Frames that waited behind a stalled queue.
  double dropped = 0;         ///< Frames for which the channel had no room.
  double stalls = 0;

  double waiting = 0;  ///< Frames that are in the queue now.
  double latency = 0;  ///< In milliseconds.
  double ageOfSuccess = 0;
  double ageOfFailure = 0;
  double ageOfEnqueue = 0;
  double failedSinceSuccess = 0;

  double failed() const { return unacknowledged + expired + dropped; }
};

/// What the chip knows of one interface's traffic.
struct InterfaceReadings {
  std::array<QueueReadings, platform::radioport::accessCategoryCount> queues;
  double received = 0;
  double receivedBytes = 0;
  double isEnabled = 0;
  double peers = 0;
};

/// Everything from which the statistics channels take their values, at one moment. The numbers have fractions, so that
/// a counter grows evenly however often it is read. A truth value is 0 or 1.
struct Readings {
  InterfaceReadings station, fennel;

  // These count up from the start of the driver. Durations are in milliseconds.
  double uptime = 0;
  double timeJoined = 0;
  double timeSending = 0;
  double timeReceiving = 0;
  double beacons = 0;
  double scans = 0;
  double associations = 0;
  double disassociations = 0;
  double resets = 0;
  double samples = 0;

  // These describe the link as it is now.
  double wallTime = 0;  ///< Milliseconds since 1970.
  double rssi = 0;      ///< In dBm.
  double snr = 0;       ///< In dB.
  double is2_4GHz = 0;
  double ownCCA = 0;    ///< Clear channel assessment (CCA): the percentage of the time that this link keeps it busy.
  double otherCCA = 0;  ///< The same for overlapping networks (OBSS).
  double loss = 0;      ///< In percent.
  double isStalled = 0;
  // Rates are in Mbit/s.
  double phyRate = 0;
  double capacity = 0;  ///< What is left of the PHY rate after overhead and other networks.
  double offeredRate = 0;
  double sendRate = 0;
  double receiveRate = 0;
};

}  // namespace standins::radio
