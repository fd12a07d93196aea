#pragma once

#include <functional>

#include "WlanCtl/WlanCtlAPI/Scan/ScanParameters.h"
#include "WlanCtl/WlanCtlAPI/Scan/ScanResult.h"

namespace wlanctl {

/// Holds the results of one scan in order of arrival, without duplicates and, if merging is asked for, with one access
/// point for each network.
class ScanResultList {
 public:
  ScanResultList(const ScanParameters& parameters, const ScanFeatures& features, bool isDirected);

  void add(const ScanRecord& record);
  /// If the scan asked for it, adds to each 6 GHz result the channels on which it was announced, and drops results that
  /// were not asked for or announced.
  void applyNeighborReports();

  /// Moves the dictionaries out.
  Array take();
  /// If there is a new result since the last call, calls `use` with an array of them all, and takes them back.
  void lendNews(const std::function<void(Value& results)>& use);

 private:
  struct Entry {
    NetworkIdentity identity;
    APMode mode;
    std::int16_t rssi;
    bool is6GHz;
    Dictionary network{};
    bool isNew = true;

    bool isBetterThan(const Entry& other) const { return is6GHz != other.is6GHz ? !is6GHz : rssi > other.rssi; }
  };

  const ScanParameters parameters_;
  const ScanFeatures features_;
  const bool isDirected_;
  std::vector<Entry> entries_;
};

}  // namespace wlanctl
