#pragma once

#include <functional>
#include <map>
#include <set>

#include "WlanCtl/WlanCtlAPI/Scan/ScanParameters.h"
#include "WlanCtl/WlanCtlAPI/Scan/ScanResult.h"

namespace wlanctl {

/// Holds the results of one scan in order of arrival, without duplicates and, if merging is asked for, with one access
/// point for each network. Two indexes find duplicates and merge partners, so adding a record never walks the list.
class ScanResultList {
 public:
  ScanResultList(const ScanParameters& parameters, const ScanFeatures& features, bool isDirected);

  void add(const ScanRecord& record);
  /// If the scan asked for it, adds to each 6 GHz result the channels on which it was announced, and drops results that
  /// were not asked for or announced.
  void applyNeighborReports();

  /// Grows with each result that is added and stays.
  std::uint64_t newest() const { return entries_.empty() ? 0 : entries_.rbegin()->first; }
  /// Moves the dictionaries out.
  Array take();
  /// Calls `use` with an array of the results, and takes them back.
  void lend(const std::function<void(Value& results)>& use);

 private:
  using Place = std::uint64_t;  ///< A place increases with each arrival.
  static constexpr Place nowhere = UINT64_MAX;

  struct Entry {
    NetworkIdentity identity;
    APMode mode;
    std::int16_t rssi;
    bool is6GHz;
    Dictionary network{};

    bool isBetterThan(const Entry& other) const { return is6GHz != other.is6GHz ? !is6GHz : rssi > other.rssi; }
  };

  Place firstDuplicate(const NetworkIdentity& identity) const;
  Place firstMergePartner(const ByteString& ssid, std::uint16_t capabilities) const;
  void insert(Entry entry);
  void remove(Place place);

  const ScanParameters parameters_;
  const ScanFeatures features_;
  const bool isDirected_;

  Place nextPlace_ = 1;
  std::map<Place, Entry> entries_;
  std::set<std::pair<NetworkIdentity, Place>> byIdentity_;
  std::set<std::tuple<ByteString, APMode, Place>> bySSID_;
};

}  // namespace wlanctl
