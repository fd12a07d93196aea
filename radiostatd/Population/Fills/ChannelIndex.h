#pragma once

#include <functional>
#include <map>
#include <unordered_map>

#include "platform/countertap/SampleSet.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

using countertap::SampledChannel;

inline bool containsText(std::string_view name, std::string_view text) { return name.find(text) != name.npos; }

struct ChannelSubgroup {
  std::vector<const SampledChannel*> channels;  ///< In the order of the sample set.
  std::unordered_map<std::string_view, const SampledChannel*> byName;
};

using ChannelSubgroups = std::map<std::string_view, ChannelSubgroup>;
using ChannelGroups = std::map<std::string_view, ChannelSubgroups>;

/// The group of one driver that goes by a name. The driver need not have it.
class ChannelGroup {
 public:
  ChannelGroup(const ChannelGroups& groups, std::string_view name);

  explicit operator bool() const { return subgroups_ != nullptr; }
  const std::string& name() const { return name_; }

  /// Null unless a subgroup has exactly that name.
  const ChannelSubgroup* subgroup(std::string_view name) const;
  std::optional<std::string_view> subgroupContaining(std::string_view text) const;

  /// Tell whether the group or its subgroup exists, and log what there is instead when it does not.
  bool expect() const;
  bool expect(std::string_view subgroup) const;

  /// Finds a channel, or logs that it is missing. Drivers pad and extend their names, so at the first level whose name
  /// has no exact match any name that contains it will do. The levels below must match exactly.
  const SampledChannel* find(std::string_view subgroup, std::string_view channel) const;

 private:
  const SampledChannel* lookUp(std::string_view subgroup, std::string_view channel) const;

  const ChannelGroups& groups_;
  std::string name_;
  const ChannelSubgroups* subgroups_;
};

/// The channels of a sample set by driver, group, subgroup and name. It borrows from the set, and stays valid when the
/// set is refreshed.
class ChannelIndex {
 public:
  explicit ChannelIndex(const countertap::SampleSet& samples);
  ChannelIndex(const ChannelIndex&) = delete;

  /// These look among the groups of the radio's driver, in the order of their names.
  ChannelGroup group(std::string_view name) const { return {radio_, name}; }
  std::optional<ChannelGroup> firstGroup(const std::function<bool(const ChannelGroup&)>& matches) const;
  /// Finds the first group whose name contains `text` and does not contain `unwanted`.
  std::optional<ChannelGroup> groupContaining(std::string_view text, std::string_view unwanted = {}) const;

  ChannelGroup logPipeGroup(std::string_view name) const { return {logPipe_, name}; }

  /// The names of the radio's groups, for the log.
  std::string description() const;

 private:
  ChannelGroups radio_;
  ChannelGroups logPipe_;
};

}  // namespace radiostatd
