/*
 * Sorts the channels of a sample set into nested maps and answers lookups by name. The constructor
 * keeps the maps of two drivers, the radio's and the log pipe's, and each ChannelGroup is a light
 * view of one of them. Keys and channel pointers refer to the sample set, and groups refer to the
 * index, so the set must outlive the index and the index its groups. A failed lookup yields null
 * or an empty optional.
 */
#include "radiostatd/Population/Fills/ChannelIndex.h"

namespace radiostatd {
namespace {

// Gives null for an absent name and, unlike operator[], never inserts an entry.
template <class Map>
const typename Map::mapped_type* entryOf(const Map& map, std::string_view name) {
  const auto found = map.find(name);
  return found != map.end() ? &found->second : nullptr;
}

// Accepts a null subgroup, so that callers can chain it to entryOf without a test between them.
const SampledChannel* channelIn(const ChannelSubgroup* subgroup, std::string_view name) {
  const auto* channel = subgroup ? entryOf(subgroup->byName, name) : nullptr;
  return channel ? *channel : nullptr;
}

std::string namesIn(const auto& map) {
  std::vector<std::string_view> names;
  for (const auto& entry : map) names.push_back(entry.first);
  return fmt::format("[{}]", fmt::join(names, ", "));
}

// A driver also counts as the radio's when only one of its groups has the text in its name.
bool isRadioDriver(std::string_view driver, const ChannelGroups& groups) {
  return containsText(driver, "WLAN") ||
         std::ranges::any_of(groups, [](const auto& group) { return containsText(group.first, "WLAN"); });
}

}  // namespace

// A null subgroups_ marks an absent group. The groups are kept as well, for the log and for the
// inexact search in lookUp.
ChannelGroup::ChannelGroup(const ChannelGroups& groups, std::string_view name)
    : groups_{groups}, name_{name}, subgroups_{entryOf(groups, name)} {}

const ChannelSubgroup* ChannelGroup::subgroup(std::string_view name) const {
  return subgroups_ ? entryOf(*subgroups_, name) : nullptr;
}

std::optional<std::string_view> ChannelGroup::subgroupContaining(std::string_view text) const {
  if (!subgroups_) return std::nullopt;
  for (const auto& entry : *subgroups_) {
    if (containsText(entry.first, text)) return entry.first;
  }
  return std::nullopt;
}

bool ChannelGroup::expect() const {
  if (subgroups_) return true;
  logger.logError("Failed to find group {}, we have {}", name_, Deferred{[&] { return namesIn(groups_); }});
  return false;
}

bool ChannelGroup::expect(std::string_view name) const {
  if (!expect()) return false;
  if (subgroup(name)) return true;
  logger.logError("Failed to find subgroup {}, we have {}", name, Deferred{[&] { return namesIn(*subgroups_); }});
  return false;
}

const SampledChannel* ChannelGroup::find(std::string_view subgroup, std::string_view channel) const {
  const auto* found = lookUp(subgroup, channel);
  if (!found) logger.logError("Failed to find {} {} {}", name_, subgroup, channel);
  return found;
}

const SampledChannel* ChannelGroup::lookUp(std::string_view subgroupName, std::string_view channelName) const {
  const auto logSearch = [](std::string_view level, std::string_view name, const auto& choices) {
    logger.logDebug("Looking for {} {}, choices are {}", level, name, Deferred{[&] { return namesIn(choices); }});
  };
  // The channel may be null here: the name matched, but the channel was not beneath it. The caller
  // then goes on to the next name.
  const auto useMatch = [](std::string_view name, const SampledChannel* channel) {
    logger.logDebug("Found match with contains {}", name);
    if (channel) logger.logDebug("Using match");
    return channel;
  };
  // No group has the exact name. A wanted "Chip" may then be served by "en0 Chip", but only if the
  // exact subgroup and channel lie beneath it; otherwise the next group in name order is tried.
  if (!subgroups_) {
    logSearch("group", name_, groups_);
    for (const auto& [name, subgroups] : groups_) {
      if (!containsText(name, name_)) continue;
      if (const auto* channel = useMatch(name, channelIn(entryOf(subgroups, subgroupName), channelName)))
        return channel;
    }
    return nullptr;
  }
  const auto* exact = subgroup(subgroupName);
  if (!exact) {
    logSearch("subgroup", subgroupName, *subgroups_);
    for (const auto& [name, other] : *subgroups_) {
      if (!containsText(name, subgroupName)) continue;
      if (const auto* channel = useMatch(name, channelIn(&other, channelName))) return channel;
    }
    return nullptr;
  }
  if (const auto* channel = channelIn(exact, channelName)) return channel;
  logSearch("channel", channelName, exact->byName);
  // Searches the vector and not the hash map, so that among several similar names the first of the
  // sample set wins.
  const auto similar =
      std::ranges::find_if(exact->channels, [&](auto* each) { return containsText(each->name, channelName); });
  return similar != exact->channels.end() ? useMatch((*similar)->name, *similar) : nullptr;
}

ChannelIndex::ChannelIndex(const countertap::SampleSet& samples) {
  std::map<std::string_view, ChannelGroups> drivers;
  for (const auto& channel : samples.channels()) {
    // Such channels cannot be addressed by group and subgroup, so they are left out of the index.
    if (channel.group.empty() || channel.subgroup.empty()) continue;
    auto& subgroup = drivers[channel.driver.name][channel.group][channel.subgroup];
    // The first channel of a name is kept. A duplicate enters neither the map nor the vector,
    // which keeps the two in step.
    if (subgroup.byName.emplace(channel.name, &channel).second) {
      subgroup.channels.push_back(&channel);
    } else {
      logger.logError("how is there already a channel here? {} {} {} {}", channel.driver.name, channel.group,
                      channel.subgroup, channel.name);
    }
  }
  // Drivers come in the order of their names and the first match of each kind is kept. The copies
  // outlive the local map because their views and pointers lead to the sample set.
  for (const auto& [driver, groups] : drivers) {
    if (radio_.empty() && isRadioDriver(driver, groups)) radio_ = groups;
    if (logPipe_.empty() && containsText(driver, "LSPipe")) logPipe_ = groups;
  }
}

std::optional<ChannelGroup> ChannelIndex::firstGroup(const std::function<bool(const ChannelGroup&)>& matches) const {
  for (const auto& entry : radio_) {
    if (auto candidate = group(entry.first); matches(candidate)) return candidate;
  }
  return std::nullopt;
}

std::optional<ChannelGroup> ChannelIndex::groupContaining(std::string_view text, std::string_view unwanted) const {
  for (const auto& [name, subgroups] : radio_) {
    if (containsText(name, text) && (unwanted.empty() || !containsText(name, unwanted))) return group(name);
  }
  return std::nullopt;
}

std::string ChannelIndex::description() const { return namesIn(radio_); }

}  // namespace radiostatd
