/*
 * Turns the legend in a driver's registry entry into channels, and converts a single channel to
 * and from its stored form. channelsOf gets the driver's identity and the parsed legend and hands
 * both to channelsOfLegend, which reads the shared part of an item once and copies it for each
 * channel. The stored form has the shape of a legend item, so the same readers check both. A
 * reader fills its caller's object step by step and may leave it half filled, so the object counts
 * only if the reader returns true.
 */
#include "platform/countertap/Legend.h"

#include "platform/log/LogHandle.h"
#include "platform/value/PropertyList.h"

namespace platform::countertap {
namespace {

namespace legend = drvbus::statistics::legend;
namespace properties = drvbus::statistics::properties;

constexpr LogHandle legendLog{"morvanesys.countertap", "legend"};

constexpr std::string_view driverIDKey = "DriverID";
constexpr std::string_view driverNameKey = "DriverName";
// Limits how much a single legend item can make the reader allocate. A longer list fails the whole
// item.
constexpr std::size_t mostStatesOrBuckets = 128;
constexpr std::size_t longestName = 255;

/// An absent name reads as empty.
bool readName(const Value& value, std::string& name) {
  const auto* text = value.get<std::string>();
  // Only null passes here. A value of another type or a text of more than 255 bytes fails, and the
  // name stays as it was.
  if (!text || text->size() > longestName) return value.isNull();
  name = *text;
  return true;
}

bool readBucket(const Value& value, Channel::Bucket& bucket) {
  const auto* bounds = value.get<Array>();
  if (!bounds || bounds->size() != 2) return false;
  const auto lower = bounds->front().integer<std::int64_t>(), upper = bounds->back().integer<std::int64_t>();
  // The bucket is set only when both bounds could be read, so it is not left with one new bound.
  if (lower && upper) bucket = {*lower, *upper};
  return lower && upper;
}

// Appends to the list, which must therefore be empty at the start. The size is checked before
// anything is added, but a bad element has already added its entry when reading stops there.
template <class T>
bool readList(const Value& value, std::vector<T>& list, bool (*read)(const Value&, T&)) {
  const auto* elements = value.get<Array>();
  return elements && elements->size() <= mostStatesOrBuckets &&
         std::ranges::all_of(*elements, [&](const Value& element) { return read(element, list.emplace_back()); });
}

/// Reads what all channels of an item share.
bool readShared(const Value& item, Channel& channel) {
  const auto& info = item[legend::info];
  if (!readName(item[legend::group], channel.group) || !readName(item[legend::subgroup], channel.subgroup) ||
      !readName(info[legend::unitLabel], channel.unitLabel)) {
    return false;
  }
  // Both may be empty, but a subgroup needs a group.
  if (channel.group.empty() && !channel.subgroup.empty()) return false;
  // A missing or unreadable unit becomes 0 and does not fail the item. Other numbers are kept as
  // they are, so they come back unchanged from the stored form.
  channel.unit = Unit{info[legend::unit].integer<std::uint64_t>().value_or(0)};
  // Without a format the channel keeps its default and is simple, and any states or buckets are
  // ignored.
  if (info[legend::format].isNull()) return true;

  channel.format = Format{info[legend::format].integer<std::uint8_t>().value_or(0)};
  switch (channel.format) {
    case Format::simple:
      return true;
    case Format::state:
      // A missing list fails the item, while an empty one is accepted.
      return readList(info[legend::states], channel.states, readName);
    case Format::histogram:
      return readList(info[legend::buckets], channel.buckets, readBucket);
  }
  // The cast above accepts any 8-bit number, so one that matches none of the cases ends here.
  return false;
}

bool readOwn(const Value& legendChannel, Channel& channel) {
  const auto* parts = legendChannel.get<Array>();
  // Parts after the id and the name are ignored. The name may be null, but its place in the list
  // must exist.
  if (!parts || parts->size() < 2) return false;
  const auto id = parts->front().integer<std::uint64_t>();
  channel.id = id.value_or(0);
  return id && readName((*parts)[1], channel.name);
}

}  // namespace

std::optional<DriverIdentity> identityOf(const drvbus::Service& service) {
  // A missing property is replaced by empty bytes, so it takes the same path as data from which no
  // identifier can be loaded.
  const auto entryID = loadPrefix<std::uint64_t>(service.dataProperty(properties::entryID).value_or(ByteString{}));
  const auto name = service.stringProperty(properties::driverName);
  if (!entryID || !name) return std::nullopt;
  return DriverIdentity{*entryID, *name};
}

std::vector<Channel> channelsOfLegend(const Array& items, const DriverIdentity& driver) {
  std::vector<Channel> channels;
  for (const auto& item : items) {
    Channel shared{.driver = driver};
    const auto* legendChannels = item[legend::channels].get<Array>();
    if (!legendChannels || !readShared(item, shared)) {
      // The group and subgroup may be empty here, since the item can fail before they are read.
      legendLog.logError("Skipping a malformed legend item of group {} subgroup {}", shared.group, shared.subgroup);
      continue;
    }
    for (const auto& legendChannel : *legendChannels) {
      // Each channel starts from a fresh copy, so an id read before a bad name cannot reach the
      // next channel.
      if (auto channel = shared; readOwn(legendChannel, channel)) {
        channels.push_back(std::move(channel));
      } else {
        legendLog.logError("Failed to create channel groupName {} subgroup {}, continuing", shared.group,
                           shared.subgroup);
      }
    }
  }
  return channels;
}

std::vector<Channel> channelsOf(const drvbus::Service& service) {
  const auto driver = identityOf(service);
  const auto text = service.dataProperty(drvbus::keys::countertapLegend);
  const auto items = text ? parsePropertyList(asText(*text)) : std::nullopt;
  // A service without an identity, or without a legend that parses to a list, yields no channels
  // and no error.
  if (!driver || !items || !items->get<Array>()) return {};
  return channelsOfLegend(*items->get<Array>(), *driver);
}

Dictionary toDictionary(const Channel& channel) {
  Dictionary info{{legend::format, static_cast<std::uint8_t>(channel.format)},
                  {legend::unit, static_cast<std::uint64_t>(channel.unit)},
                  {legend::unitLabel, channel.unitLabel}};
  // Only the list that belongs to the format is written, as readShared looks at no other.
  if (channel.format == Format::state) info.set(legend::states, Array(channel.states.begin(), channel.states.end()));
  if (channel.format == Format::histogram) {
    Array buckets;
    for (const auto& bucket : channel.buckets) buckets.push_back(Array{bucket.lower, bucket.upper});
    info.set(legend::buckets, std::move(buckets));
  }
  // Array(1, ...) makes a list of one element, the pair of id and name. channelFromDictionary
  // insists on exactly one.
  return {{driverIDKey, channel.driver.entryID}, {driverNameKey, channel.driver.name},
          {legend::group, channel.group},        {legend::subgroup, channel.subgroup},
          {legend::info, std::move(info)},       {legend::channels, Array(1, Array{channel.id, channel.name})}};
}

std::optional<Channel> channelFromDictionary(const Value& stored) {
  const auto entryID = stored[driverIDKey].integer<std::uint64_t>();
  const auto* legendChannels = stored[legend::channels].get<Array>();
  // The 0 only fills the place of a missing identifier, which the check below rejects.
  Channel channel{.driver = {.entryID = entryID.value_or(0)}};
  if (!entryID || !readName(stored[driverNameKey], channel.driver.name) || !readShared(stored, channel) ||
      !legendChannels || legendChannels->size() != 1 || !readOwn(legendChannels->front(), channel)) {
    return std::nullopt;
  }
  return channel;
}

}  // namespace platform::countertap
