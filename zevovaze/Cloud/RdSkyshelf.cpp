#include "zevovaze/Cloud/RdSkyshelf.h"

#include "platform/system/Directories.h"
#include "platform/value/PropertyList.h"

namespace zevovaze {

RdSkyshelf::RdSkyshelf(const Context& context) : context_{context} { schedule(); }

void RdSkyshelf::schedule() {
  engineQueue_.async([this] { engine_.schedule(); });
}

void RdSkyshelf::synchronize() {
  engineQueue_.async([this] { engine_.mergeKnownNetworksToCloud(); });
}

void RdSkyshelf::addProfile(RdNetworkProfile profile) {
  engineQueue_.async([this, profile = std::move(profile)] { engine_.addNetworkToCloud(profile); });
}

void RdSkyshelf::removeProfile(SSID ssid) {
  engineQueue_.async([this, ssid = std::move(ssid)] { engine_.removeNetworkFromCloud(ssid); });
}

void RdSkyshelf::dumpCloudKVS(Task done) {
  engineQueue_.async([this, done = std::move(done)]() mutable {
    dump(skyshelf::StoreKind::legacy, "morvanesys.wifi.syncable-networks.legacy.plist");
    dump(skyshelf::StoreKind::current, "morvanesys.wifi.syncable-networks.plist");
    context_.queue.async(std::move(done));
  });
}

void RdSkyshelf::invalidate(Task done) {
  engineQueue_.async([this, done = std::move(done)]() mutable {
    engine_.unschedule();
    done();
  });
}

void RdSkyshelf::dump(skyshelf::StoreKind kind, std::string_view fileName) {
  const auto store = engine_.copyCompleteKVS(kind);
  if (!store) return;
  // A property list cannot hold control characters, and one network with such a name must not spoil the dump.
  Dictionary records;
  for (const auto& [name, record] : *store) {
    if (propertyListText(Dictionary{{name, record}})) records.set(name, record);
  }
  if (records.size() < store->size())
    logger.log("Leaving {} records out of {}", store->size() - records.size(), fileName);
  try {
    Files::current().replace(homeDirectory() / ".local/state/log" / fileName,
                             asBytes(propertyListText(records).value()), Files::privateFile);
  } catch (const FileError& error) {
    logger.log("Failed to dump the cloud store: {}", error.what());
  }
}

}  // namespace zevovaze
