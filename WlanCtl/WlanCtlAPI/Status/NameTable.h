#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <span>

namespace wlanctl {

struct NamedNumber {
  std::int64_t number;
  const char* name;
};

inline const char* nameIn(std::span<const NamedNumber> table, std::int64_t number, const char* fallback) {
  const auto row = std::ranges::find(table, number, &NamedNumber::number);
  return row != table.end() ? row->name : fallback;
}

}  // namespace wlanctl
