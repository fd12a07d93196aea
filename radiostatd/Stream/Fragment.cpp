/*
 * Turns a message into a flat dictionary and, given an earlier message, replaces its integers by
 * their growth. Both messages take the same way through flattened(), so that equal paths give
 * equal keys to compare.
 */
#include "radiostatd/Stream/Fragment.h"

#include "frameworks/radiostat/MessageForms.h"

namespace radiostatd {
namespace {

// Joins names and list positions with dots: {"a": [{"b": 7}]} becomes "a.0.b" = 7. An empty
// dictionary or list leaves no key.
void flatten(const std::string& path, const Value& value, Dictionary& flat) {
  const auto prefix = path.empty() ? path : path + '.';
  if (const auto* fields = value.get<Dictionary>()) {
    for (const auto& [name, field] : *fields) flatten(prefix + name.description(), field, flat);
  } else if (const auto* list = value.get<Array>()) {
    for (std::size_t index = 0; index < list->size(); ++index) {
      flatten(prefix + std::to_string(index), (*list)[index], flat);
    }
  } else {
    flat.set(path, value);
  }
}

Dictionary flattened(Dictionary report) {
  Dictionary flat;
  flatten("", std::move(report), flat);
  return flat;
}

}  // namespace

std::optional<Dictionary> fragmentOf(const Message& sample, const std::optional<Message>& previous) {
  auto report = dictionaryRepresentation(sample);
  if (!previous) {
    logger.logInfo("Missing previous fragment, writing single fragment");
    return flattened(std::move(report));
  }

  auto previousReport = dictionaryRepresentation(*previous);
  // Only the number of top-level keys is compared. A difference further down does not prevent the
  // comparison.
  if (previousReport.size() != report.size()) {
    logger.logInfo("Not diffing - previousFragment.keys.count {} wifiFragment {}", previousReport.size(),
                   report.size());
    return std::nullopt;
  }
  if (!previous->has("NWA_interfaceStats") || !previous->has("NWA_controllerStats")) {
    logger.logError("bad flattenedAndTransformed: the previous sample lacks interfaceStats or controllerStats");
    return std::nullopt;
  }

  auto fragment = flattened(std::move(report));
  for (const auto& [key, before] : flattened(std::move(previousReport))) {
    auto* current = fragment.find(key);
    // Texts, fractions and values without a counterpart stay as they are. The unsigned subtraction
    // wraps and the cast restores the sign: 125 after 130 gives -5.
    if (!current || !current->isInteger() || !before.isInteger()) continue;
    *current = static_cast<std::int64_t>(*current->number<std::uint64_t>() - *before.number<std::uint64_t>());
  }
  return fragment;
}

}  // namespace radiostatd
