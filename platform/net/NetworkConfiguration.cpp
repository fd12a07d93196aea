/*
 * Loads the stored services, sets and interface settings into plain maps, lets callers edit them,
 * and writes them back as a whole. The constructor reads without a lock. A change goes through
 * `lock`, which reads anew and so discards earlier edits, then through `commit` and `apply`. Both
 * the default service and access to interface settings rest on `isInCurrentSet`.
 */
#include "platform/net/NetworkConfiguration.h"

namespace platform::net {
namespace {

constexpr auto defaultSet = "Automatic";

Dictionary dictionaryIn(const Value& value) { return value.as<Dictionary>().value_or(Dictionary{}); }

std::vector<std::string> textsIn(const Value& value) {
  std::vector<std::string> texts;
  for (const auto& element : value.as<Array>().value_or(Array{})) {
    if (const auto* text = element.get<std::string>()) texts.push_back(*text);
  }
  return texts;
}

Value arrayOf(const std::vector<std::string>& texts) { return Array(texts.begin(), texts.end()); }

}  // namespace

NetworkConfiguration::NetworkConfiguration() { read(); }

void NetworkConfiguration::read() {
  services.clear();
  for (const auto& [id, stored] : dictionaryIn(store_.get("Services"))) {
    Service service{textsIn(stored["Interfaces"]), dictionaryIn(stored["Protocols"])};
    // Dropping services without interfaces keeps `interfaces.back()` valid in `isInCurrentSet`.
    // The next `commit` rewrites the whole list, so they leave the store too.
    if (!service.interfaces.empty()) services[id.description()] = std::move(service);
  }
  sets.clear();
  for (const auto& [name, ids] : dictionaryIn(store_.get("Sets"))) sets[name.description()] = textsIn(ids);
  if (sets.empty()) sets[defaultSet] = {};
  currentSet = store_.get("CurrentSet").as<std::string>().value_or(defaultSet);
  interfaceSettings_.clear();
  for (const auto& [name, settings] : dictionaryIn(store_.get("Interfaces"))) {
    interfaceSettings_[name.description()] = dictionaryIn(settings);
  }
}

bool NetworkConfiguration::lock() {
  lock_ = store_.lock();
  // The lock comes first, so that no other session can change what is then synchronised and read.
  if (!succeeds(lock_ != nullptr, "Permission denied") || !succeeds(store_.synchronize(), "Configuration unreadable")) {
    return false;
  }
  read();
  return true;
}

bool NetworkConfiguration::commit() {
  Dictionary storedServices, storedSets, storedInterfaces;
  for (const auto& [id, service] : services) {
    storedServices.set(id, Dictionary{{"Interfaces", arrayOf(service.interfaces)}, {"Protocols", service.protocols}});
  }
  for (const auto& [name, ids] : sets) storedSets.set(name, arrayOf(ids));
  for (const auto& [name, settings] : interfaceSettings_) storedInterfaces.set(name, settings);
  store_.set("Services", std::move(storedServices));
  store_.set("Sets", std::move(storedSets));
  store_.set("CurrentSet", currentSet);
  store_.set("Interfaces", std::move(storedInterfaces));
  return succeeds(store_.commit(), "Configuration not written");
}

bool NetworkConfiguration::apply() { return succeeds(store_.apply(), "Change not announced"); }

bool NetworkConfiguration::succeeds(bool hasSucceeded, std::string_view errorText) {
  // Only a view is kept, so the text must outlive the session, as a literal does. Success leaves
  // an older text in place.
  if (!hasSucceeded) errorText_ = errorText;
  return hasSucceeded;
}

bool NetworkConfiguration::isInCurrentSet(const std::string& interfaceName) const {
  const auto set = sets.find(currentSet);
  // Identifiers without a service are skipped. With the interfaces {ppp0, eth0}, only eth0
  // matches.
  return set != sets.end() && std::ranges::any_of(set->second, [&](const auto& id) {
           return services.contains(id) && services.at(id).interfaces.back() == interfaceName;
         });
}

bool NetworkConfiguration::establishDefaultService(const std::string& interfaceName) {
  if (!succeeds(sets.contains(currentSet), "No such set")) return false;
  if (isInCurrentSet(interfaceName)) return true;
  services.try_emplace(interfaceName, Service{{interfaceName}});
  sets[currentSet].push_back(interfaceName);
  return true;
}

Dictionary* NetworkConfiguration::interfaceSettings(const std::string& interfaceName) {
  // The first access creates empty settings, which `commit` then stores. The pointer holds until
  // the next `read` clears the map.
  return isInCurrentSet(interfaceName) ? &interfaceSettings_[interfaceName] : nullptr;
}

}  // namespace platform::net
