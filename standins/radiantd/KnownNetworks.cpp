#include "standins/radiantd/KnownNetworks.h"

#include <map>

#include "platform/msgport/Codec.h"

namespace standins::radiantd {
namespace {

// All profiles must fit into one message to a client, beside the caches.
constexpr std::size_t mostProfiles = 500;
constexpr std::size_t mostHotspots = 16;
constexpr std::size_t largestEncodedProfile = 800;
constexpr std::size_t longestPassword = 128;

bool isValidProfile(const RdNetworkProfile& profile) {
  return isValidSSID(profile.ssidData) && familyOf(profile.security) != SecurityFamily::unknown &&
         msgport::encode(profile).size() <= largestEncodedProfile;
}

}  // namespace

std::optional<double> lastChosenAt(const RdNetworkProfile& profile) {
  // A record of the cloud may have any date, even one to which no second can be added.
  const auto usable = [](std::optional<double> date) { return date < 1e15 ? date : std::nullopt; };
  return std::max(usable(profile.preferredAt), usable(profile.joinedByUserAt));
}

KnownNetworks::KnownNetworks(const SerialQueue& queue, std::function<void()> changed)
    : changed_{std::move(changed)}, worker_{"storage", queue} {
  try {
    stored_ = KnownNetworksFile::read();
  } catch (const FileError& error) {
    logger.logError("Nothing about known networks is stored until radiantd restarts, because it cannot use {}",
                    error.what());
    mayReplaceFile_ = false;
  }
  std::erase_if(stored_.profiles, std::not_fn(isValidProfile));
  stored_.profiles.resize(std::min(stored_.profiles.size(), mostProfiles));
}

void KnownNetworks::setManaged(const std::vector<Settings::Account>& accounts) {
  const auto former = std::exchange(stored_.managed, {});
  for (const auto& account : accounts) {
    auto& profile = stored_.managed.emplace_back(account.profile);
    const auto isSame = [&](const RdNetworkProfile& one) {
      return one.ssidData == profile.ssidData && one.domainName == profile.domainName;
    };
    if (const auto same = std::ranges::find_if(former, isSame); same != former.end()) {
      profile.joinedByUserAt = same->joinedByUserAt;
      profile.isHidden = same->isHidden;
      profile.isPossiblyHidden = same->isPossiblyHidden;
    }
  }
  merge();
}

void KnownNetworks::changeManaged(const SSID& ssid, const std::string& domainName,
                                  const std::function<void(RdNetworkProfile&)>& note) {
  const auto joined = std::ranges::find_if(stored_.managed, [&](const RdNetworkProfile& profile) {
    return profile.isPasspoint ? profile.domainName == domainName : profile.ssidData == ssid;
  });
  if (joined == stored_.managed.end()) return;
  note(*joined);
  save({});
  merge();
}

/// What the administrator has set holds over what a user's join has stored under the same name.
void KnownNetworks::merge() {
  all_ = stored_.managed;
  for (const auto& profile : stored_.profiles) {
    if (!isManaged(profile.ssidData)) all_.push_back(profile);
  }
  changed_();
}

void KnownNetworks::remember(const RdNetworkProfile& profile, std::optional<std::uint32_t> cloudUser, Completion done) {
  if (!isValidProfile(profile)) return write([] { return outcomeOf(errors::invalidArgument); }, std::move(done));
  auto& profiles = stored_.profiles;
  const auto known = std::ranges::find(profiles, profile.ssidData, &RdNetworkProfile::ssidData);
  const bool isNew = known == profiles.end();
  if (!isNew) {
    *known = profile;
  } else {
    if (profiles.size() == mostProfiles) makeRoom();
    profiles.push_back(profile);
  }
  if (cloudUser && !profile.isPocketshare) {
    std::erase_if(stored_.cloudNews,
                  [&](const CloudNews& news) { return news.ssid == profile.ssidData && news.userID == cloudUser; });
    stored_.cloudNews.push_back({profile.ssidData, *cloudUser, isNew});
  }
  save(std::move(done));
  merge();
}

/// A user who joins many networks must not push out those of others. A network that is forgotten becomes known again
/// with the security and password of whichever namesake is joined next.
void KnownNetworks::makeRoom() {
  std::map<std::optional<std::uint32_t>, int> counts;
  for (const auto& profile : stored_.profiles) ++counts[profile.userID];
  const auto worth = [&](const RdNetworkProfile& profile) {
    return std::pair{-counts[profile.userID], std::max(lastChosenAt(profile), profile.joinedBySystemAt)};
  };
  forget(SSID{std::ranges::min_element(stored_.profiles, {}, worth)->ssidData});
}

void KnownNetworks::forget(const SSID& ssid, Completion done) {
  std::erase_if(stored_.profiles, [&](const auto& profile) { return profile.ssidData == ssid; });
  std::erase_if(stored_.cloudNews, [&](const CloudNews& news) { return news.ssid == ssid; });
  setPassword(ssid, std::nullopt);
  save(std::move(done));
  merge();
}

void KnownNetworks::tellCloud(const std::function<bool(const CloudNews&, const RdNetworkProfile&)>& tell) {
  const auto isTold = [&](const CloudNews& news) {
    const auto* profile = find(news.ssid);
    return profile == nullptr || tell(news, *profile);
  };
  if (std::erase_if(stored_.cloudNews, isTold) > 0) save({});
}

const Hotspot* KnownNetworks::findHotspot(const SSID& ssid) const {
  const auto found = std::ranges::find(stored_.hotspots, ssid, &Hotspot::ssid);
  return found != stored_.hotspots.end() ? &*found : nullptr;
}

void KnownNetworks::addHotspot(const Hotspot& hotspot) {
  auto& hotspots = stored_.hotspots;
  std::erase_if(hotspots, [&](const Hotspot& known) { return known.ssid == hotspot.ssid; });
  if (hotspots.size() == mostHotspots) hotspots.erase(hotspots.begin());
  hotspots.push_back(hotspot);
  save({});
}

void KnownNetworks::setPassword(const SSID& ssid, std::optional<Password> password, Completion done) {
  const bool isValid = isValidSSID(ssid) && (!password || password->size() <= longestPassword);
  write(
      [this, isValid, ssid, password = std::move(password)]() -> Outcome {
        if (!isValid) return posixError(errors::invalidArgument);
        const auto status = secrets_.setPassword(ssid, password);
        if (status == CredentialStatus::success || status == CredentialStatus::itemNotFound) return std::nullopt;
        return statusError(rawValue(status));
      },
      std::move(done));
}

void KnownNetworks::findPassword(const SSID& ssid, UniqueFunction<void(wifiCredstore::Found<Password>)> done) {
  worker_.run([this, ssid] { return secrets_.findPassword(ssid); }, std::move(done));
}

void KnownNetworks::save(Completion done) {
  if (!mayReplaceFile_) return write([] { return outcomeOf(errors::inputOutput); }, std::move(done));
  unsaved_.push_back(std::move(done));
  if (!isSaving_) saveAll();
}

/// Changes that come while the file is written share the next writing, so that nobody's password waits behind many.
void KnownNetworks::saveAll() {
  isSaving_ = !unsaved_.empty();
  if (!isSaving_) return;
  write(
      [this, file = stored_]() mutable {
        file_ = std::move(file);
        fileSaving_.saveNow();
        return outcomeOf(fileStatus_);
      },
      [this, saved = std::exchange(unsaved_, {})](const Outcome& failure) {
        for (const auto& done : saved) {
          if (done) done(failure);
        }
        saveAll();
      });
}

void KnownNetworks::write(UniqueFunction<Outcome()> job, Completion done) {
  worker_.run(std::move(job), [done = std::move(done)](const Outcome& failure) {
    if (failure) logger.logError("Cannot store a known network or its password: {}", failure->description);
    if (done) done(failure);
  });
}

}  // namespace standins::radiantd
