/*
 * Routes a simple channel to a message field: the group and subgroup select a table, the channel's
 * name selects a row, and the table's path leads to the sub-message that holds the field.
 */
#include "radiostatd/Population/Fills/NameTable.h"

namespace radiostatd {

bool NameTest::operator()(std::string_view name) const {
  switch (match) {
    case Match::contains:
      return containsText(name, text);
    case Match::is:
      return name == text;
    case Match::beginsWith:
      return name.starts_with(text);
    case Match::endsWith:
      return name.ends_with(text);
  }
  return false;
}

const NamedField* findRow(std::span<const NamedField> rows, Match match, std::string_view name) {
  // Unused places in the exclusion list are empty texts. They must be skipped, because an empty
  // text occurs in every name and would rule out every row.
  const auto isInName = [&](std::string_view text) { return !text.empty() && containsText(name, text); };
  for (const auto& row : rows) {
    if (NameTest{match, row.name}(name) && std::ranges::none_of(row.unless, isInName)) return &row;
  }
  return nullptr;
}

bool storeByName(Message& message, const SampledChannel& channel, std::span<const NameTable> tables) {
  if (channel.format != countertap::Format::simple) return false;
  for (const auto& table : tables) {
    if (!table.group(channel.group) || !table.subgroup(channel.subgroup)) continue;
    const auto* row = findRow(table.rows, table.match, channel.name);
    // A table that fits the group but has no row for the name does not end the search; a later
    // table may still match.
    if (!row) continue;

    auto* target = &message;
    // Walked only after a row is found, so an unmatched channel does not touch the sub-messages.
    // Unset steps are passed over.
    for (const auto& step : table.path) {
      if (step) target = &target->edit(*step);
    }
    if (row->field.field().isRepeated) {
      target->append(NumbersKey{row->field}, channel.simpleValue());
    } else {
      target->set(NumberKey{row->field}, channel.simpleValue());
    }
    return true;
  }
  return false;
}

void storeByName(Message& message, const countertap::SampleSet& samples, std::span<const NameTable> tables) {
  for (const auto& channel : samples.channels()) storeByName(message, channel, tables);
}

}  // namespace radiostatd
