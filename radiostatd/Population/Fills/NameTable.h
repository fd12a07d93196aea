#pragma once

#include <array>

#include "frameworks/radiostat/Message.h"
#include "radiostatd/Population/Fills/ChannelIndex.h"

namespace radiostatd {

enum class Match { contains, is, beginsWith, endsWith };

/// A test of a name, with regard to case. The empty test passes every name.
struct NameTest {
  Match match = Match::contains;
  std::string_view text;

  bool operator()(std::string_view name) const;
};

struct NamedField {
  std::string_view name;
  AnyKey field;
  std::array<std::string_view, 2> unless;  ///< Texts that the name must not contain.
};

/// Says which fields the simple channels of some groups and subgroups go to.
struct NameTable {
  NameTest group;
  NameTest subgroup;
  std::array<std::optional<MessageKey>, 2> path;  ///< The sub-messages on the way to the fields.
  Match match = Match::endsWith;                  ///< How a channel's name is held against the rows.
  std::span<const NamedField> rows;
};

/// Gives the first row that `name` matches, or null.
const NamedField* findRow(std::span<const NamedField> rows, Match match, std::string_view name);

/// Stores a simple channel by the first row of the first table that it matches, and tells whether there was one. A
/// number is set, and a list of numbers is appended to.
bool storeByName(Message& message, const SampledChannel& channel, std::span<const NameTable> tables);

/// Does that with every channel of a sample set.
void storeByName(Message& message, const countertap::SampleSet& samples, std::span<const NameTable> tables);

}  // namespace radiostatd
