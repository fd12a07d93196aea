/*
 * Turns a JSON store file into a map of network entries and back. Reading takes the file's bytes
 * through `parseEntries`, and writing builds one dictionary per entry and replaces the file. Both
 * directions run `dropStalest`, so neither a map that was read nor a file that was written exceeds
 * `mostEntries`.
 */
#include "frameworks/skyshelf/Store.h"

#include "platform/base/Enumeration.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Process.h"
#include "platform/system/Directories.h"
#include "platform/value/JSON.h"

namespace skyshelf {
namespace {

using namespace platform;

constexpr auto modifiedAtKey = "ModifiedAt";
constexpr auto recordKey = "Record";
constexpr auto formerSecurityKey = "FormerSecurity";

// Pairs sort by date and then by name, so equal dates still give a definite order. With 1026
// entries the two oldest go. Tombstones count like any other entry and can be dropped too.
void dropStalest(Entries& entries) {
  if (entries.size() <= mostEntries) return;
  std::vector<std::pair<Date, std::string>> byAge;
  // The names are copied, so they stay valid while the loop below erases from the map that they
  // came from.
  for (const auto& [name, entry] : entries) byAge.emplace_back(entry.modifiedAt, name);
  std::ranges::sort(byAge);
  for (const auto& [date, name] : std::span{byAge}.first(byAge.size() - mostEntries)) entries.erase(name);
}

}  // namespace

std::optional<Entries> parseEntries(std::string_view text) {
  const auto content = parseJSON(text);
  if (!content || !content->get<Dictionary>()) return std::nullopt;
  Entries entries;
  for (const auto& [name, entry] : *content->get<Dictionary>()) {
    const auto modifiedAt = entry[modifiedAtKey].as<Date>();
    const auto& record = entry[recordKey];
    // A null record makes a tombstone. A record of another type, such as a number, must not pass
    // for one, or a damaged entry would report a network as removed.
    if (modifiedAt && (record.isNull() || record.get<Dictionary>())) {
      // `writeEntries` leaves this key out for `Security::none`, and here a missing key becomes 0.
      // The round trip therefore needs `none` to keep the value 0.
      entries[name.description()] = {*modifiedAt, record.as<Dictionary>(),
                                     wavekit::Security{entry[formerSecurityKey].as<std::int64_t>().value_or(0)}};
    }
  }
  dropStalest(entries);
  return entries;
}

Entries readEntries(const Path& file) {
  const auto content = Files::current().read(file);
  // A missing file gives an empty map, while text that is not a store gives no map at all. Only
  // the second case throws.
  auto entries = content ? parseEntries(asText(*content)) : Entries{};
  if (!entries) throw FileError{errors::invalidArgument, file};
  return *std::move(entries);
}

void writeEntries(const Path& file, Entries entries) {
  dropStalest(entries);
  Dictionary content;
  for (auto& [name, entry] : entries) {
    Dictionary stored{{modifiedAtKey, entry.modifiedAt}};
    // The record can be moved out because `entries` is this function's own parameter.
    if (entry.record) stored.set(recordKey, *std::move(entry.record));
    if (entry.formerSecurity != wavekit::Security::none) stored.set(formerSecurityKey, rawValue(entry.formerSecurity));
    content.set(name, std::move(stored));
  }
  Files::current().replace(file, asBytes(jsonText(std::move(content), JSONStyle::indented)), Files::privateFile);
}

Path accountFolder() {
  const auto shared = Process::current().environment("MORVANE_CLOUD").value_or("");
  // A variable that is set but empty counts as unset.
  return shared.empty() ? stateDirectory() / "skyshelf/account" : Path{shared};
}

Path storeFile(StoreKind kind) {
  return accountFolder() / (kind == StoreKind::legacy ? "networks.legacy.json" : "networks.json");
}

}  // namespace skyshelf
