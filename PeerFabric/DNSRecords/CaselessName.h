#pragma once

#include <compare>
#include <functional>
#include <string>

#include "platform/text/Unicode.h"

namespace peerlink::DNSRecords {

/// The name of a service or an instance. It keeps its spelling, but compares and hashes without regard to case.
struct CaselessName {
  std::string text;

  CaselessName() = default;
  CaselessName(std::string spelling) : text{std::move(spelling)} {}
  CaselessName(const char* spelling) : text{spelling} {}

  std::weak_ordering operator<=>(const CaselessName& other) const {
    if (text == other.text) return std::weak_ordering::equivalent;
    return platform::lowercased(text) <=> platform::lowercased(other.text);
  }
  bool operator==(const CaselessName& other) const { return std::is_eq(*this <=> other); }
  friend std::size_t hash_value(const CaselessName& name) {
    return std::hash<std::string>{}(platform::lowercased(name.text));
  }

  const std::string& description() const { return text; }
};

}  // namespace peerlink::DNSRecords
