/*
 * Finds the statistics channels of the Wi-Fi driver by asking it for the legend items of each
 * predicate, and keeps the list in memory and in two cache files. The constructor restores the
 * list, `build` checks it against the present drivers and searches again, and `retryFailedQueries`
 * later repeats what the driver did not answer. Searches run through `scan`, which selects
 * predicates, asks them and passes what it finds to `add`. The predicates without a result are
 * remembered in `notYetFound_`, so that narrower searches can include them.
 */
#include "radiostatd/Population/ChannelDiscovery.h"

#include "platform/countertap/Legend.h"
#include "platform/drvbus/Registry.h"
#include "radiostatd/Population/CacheFile.h"
#include "radiostatd/Population/StatisticsDriver.h"

namespace radiostatd {
namespace {

constexpr CacheFile channelsFile{
    "ch.out", Value::Kind::array,
    KindSet{Value::Kind::array, Value::Kind::dictionary, Value::Kind::text} | KindSet::numbers()};
constexpr CacheFile notYetFoundFile{"unavail.out", Value::Kind::array, {Value::Kind::array, Value::Kind::text}};

/// A busy driver holds each query for seconds, so a search gives up once it has had no answer for so long. Queries that
/// the driver refuses at once cost no time, and never end a search.
constexpr auto longestSilence = 8s;
constexpr auto pauseBeforeRetry = 5min;
constexpr std::size_t longestChannelList = 16'384;

// Either property is enough for a match, and the first pipe that matches is taken.
std::optional<drvbus::Service> findLogPipe() {
  namespace properties = drvbus::statistics::properties;
  for (const auto& pipe : drvbus::Registry::current().matchingServices({drvbus::statistics::logPipeClass})) {
    if (pipe.inheritedStringProperty(properties::logIdentifier) == "wlan0" ||
        pipe.inheritedStringProperty(properties::owner) == "morvanesys.driver.Halyard") {
      logger.logDebug("Found Match {}", drvbus::statistics::logPipeClass);
      return pipe;
    }
  }
  logger.log("Couldn't find _getLSPipeDriverForWLAN");
  return std::nullopt;
}

}  // namespace

ChannelDiscovery::ChannelDiscovery(StatisticsDriver& driver, Sampler& sampler, UsageLedger& usage, bool wasAvailable,
                                   std::uint32_t mostChannels)
    : driver_{driver}, sampler_{sampler}, usage_{usage}, mostChannels_{mostChannels} {
  const auto stored = channelsFile.read().as<Array>().value_or(Array{});
  std::vector<countertap::Channel> restored;
  for (const auto& entry : stored) {
    if (auto channel = countertap::channelFromDictionary(entry)) restored.push_back(std::move(*channel));
  }
  // The list is restored whole or not at all. One entry that cannot be read leaves `channels_`
  // empty, and that makes the next scan ask all predicates instead of working from a list with
  // gaps.
  if (restored.size() == stored.size()) add(std::move(restored));
  // `add` has just marked the cache as outdated, but these channels came from the file itself and
  // need no writing.
  isCacheOutdated_ = false;
  isAvailable_ = wasAvailable && !channels_.empty();

  const auto missing = notYetFoundFile.read().as<Array>().value_or(Array{});
  for (const auto& predicate : predicates()) {
    // The file holds descriptions, which are matched with the present predicates, so one that no
    // longer exists drops out. `notYetFound_` keeps addresses, which rely on the elements of
    // `predicates()` staying where they are.
    if (std::ranges::count(missing, Value{predicate.description()}) > 0) notYetFound_.push_back(&predicate);
  }
}

void ChannelDiscovery::build() {
  usage_.count("Find Channels Calls");
  const auto radio = findRadio();
  const auto pipe = findLogPipe();
  const auto pipeDriver = pipe ? countertap::identityOf(*pipe) : std::nullopt;
  // A driver that was not found equals no channel's driver. If neither the radio nor the pipe is
  // there, each cached channel is therefore stale.
  const auto isStale = [&](const auto& channel) { return channel.driver != radio && channel.driver != pipeDriver; };
  if (std::ranges::any_of(channels_, isStale)) {
    logger.log("No WiFi Channels exist in cache");
    usage_.count("Fault Detection: Stale DriverID Count");
    usage_.stamp("Fault Detection: Stale DriverID Date");
    // This also makes `isAvailable_` false, so the scan below is a full one.
    clear();
  }

  const bool isRescan = isAvailable_ && sampler_.isPrepared();
  if (isRescan && notYetFound_.empty()) {
    logger.log("All predicates found, searching kRSCTPCountertaperSearchMutablePredicates");
  } else if (isRescan) {
    logger.log("Some predicates not found, searching {}", notYetFound_.size());
  }
  const bool isComplete = scan(isRescan ? Search::unfoundAndMutable : Search::all);
  if (channels_.empty()) {
    logger.logError("No WiFi Channels found");
  } else if (isComplete) {
    if (pipe) {
      // The pipe lists its channels itself, without legend queries, so they are added apart from
      // the scan.
      auto pipeChannels = countertap::channelsOf(*pipe);
      if (pipeChannels.empty()) logger.logError("Couldn't get additionalChannels from LSLogPipe driver");
      logger.log("Adding {} channels to {}", pipeChannels.size(), channels_.size());
      add(std::move(pipeChannels));
    }
    logger.log("Final channel count {}", channels_.size());
    logger.log("Set cachedAvailabilityStatusPerCTPPopulatable 1");
    isAvailable_ = true;
  }
  logger.log("Finished Finding Channels and Building Caches... {}", isAvailable_ ? "Success" : "Failure");
}

// Returns false when there is no interface or radio, or when the driver fell silent. True does not
// mean that each query was answered: those that were refused quickly are left in `unanswered`.
bool ChannelDiscovery::scan(Search search) {
  hasSearched_ = true;
  const auto radio = driver_.interfaceName() ? findRadio() : std::nullopt;
  if (!radio) return false;

  // A narrower search would pass over the predicates that were found before, whose channels are no
  // longer in the list.
  if (channels_.empty()) search = Search::all;
  const auto* narrowMode = search == Search::unfound ? "Unfound" : "UnfoundAndMutable";
  logger.log("Running _scanPredicatesWithMode:kRSCTPCountertaperSearch{}Predicates",
             search == Search::all ? "AllStatic" : narrowMode);
  const auto countBefore = channels_.size();
  const auto mostBefore = mostChannels_;
  // `ask` removes from this list what was answered, so the repetition below sends only the queries
  // that failed.
  auto unanswered = select(search);
  const bool isComplete = ask(unanswered, *radio);
  // The repetition keeps the next message from lacking the fields of a query that has met a busy driver. A search for
  // what is missing is a repetition itself, and a client waits for it.
  if (isComplete && search != Search::unfound) ask(unanswered, *radio);
  // The pause counts from the end of the search. An empty answer does not lead to a retry by
  // itself, but a retry asks for all of `notYetFound_`, and so covers those predicates as well.
  nextRetry_ = unanswered.empty() ? std::nullopt : std::optional{now() + pauseBeforeRetry};
  logger.log("Finished finding Countertaper channels... {} - added {}", isComplete ? "Success" : "Error",
             channels_.size() - countBefore);
  if (channels_.size() > countBefore) logger.log("Found {} new channels", channels_.size() - countBefore);
  if (mostChannels_ > mostBefore) {
    logger.log("Increasing max known channel count by {} from {} to {}", channels_.size() - countBefore, countBefore,
               mostChannels_);
  }
  logger.log("_scanPredicatesWithMode Complete");
  return isComplete;
}

// Does nothing before the time that `scan` has set. If the scan finds no radio, that time stays as
// it is, and the next call tries again.
void ChannelDiscovery::retryFailedQueries() {
  if (nextRetry_ && now() >= *nextRetry_) scan(Search::unfound);
}

// The queries go through `query` and so count in the usage ledger, but their items are not added
// to the channels.
bool ChannelDiscovery::runLegendTest() {
  constexpr Predicate dataPaths{{.beginsWith = "Interface en", .contains = "Peer", .endsWith = "00:00:00:00:00:00"},
                                {.contains = "DataPath"}};
  constexpr int repeats = 100, mostFailuresInARow = 3;
  // An empty answer counts as a failure here, just like a refused query.
  const auto findsItems = [&] { return !query(dataPaths).value_or(Array{}).empty(); };
  logger.log("runIOLegendTest starting");
  if (!driver_.interfaceName() || !findsItems()) {
    logger.logError("runIOLegendTest failed");
    return false;
  }
  for (int done = 0, failuresInARow = 0; done < repeats && failuresInARow < mostFailuresInARow; ++done) {
    // A success sets the count back to zero, so only three failures in direct succession end the
    // loop early.
    failuresInARow = findsItems() ? 0 : failuresInARow + 1;
    if (failuresInARow > 0) logger.logError("Failed to find requests from query");
  }
  logger.log("runIOLegendTest complete: success");
  return true;
}

// Leaves `notYetFound_` and the cache files alone. As `isAvailable_` is now false,
// `writeCacheFiles` will not overwrite the files with an empty list.
void ChannelDiscovery::free() {
  if (sampler_.isPrepared()) logger.log("Clearing cachedCountertapSubbedChannels and cachedCountertapSample");
  sampler_.reset();
  // Assigning a new vector gives up the old one's storage, which `clear()` would keep.
  channels_ = std::vector<countertap::Channel>{};
  // Must be emptied together with `channels_`, or `add` would take the channels for known ones and
  // skip them when they are found again.
  known_.clear();
  mostChannels_ = 0;
  isAvailable_ = false;
  nextRetry_.reset();
}

void ChannelDiscovery::clear() {
  logger.logError("Removing Countertaper Cache");
  usage_.count("clearCountertaperCaches Calls");
  free();
  notYetFound_.clear();
}

void ChannelDiscovery::writeCacheFiles() {
  if (!isCacheOutdated_ || !isAvailable_) return logger.log("Didn't find new channels, not updating file ch.out");
  Array stored, missing;
  for (const auto& channel : channels_) stored.push_back(countertap::toDictionary(channel));
  for (const auto* predicate : notYetFound_) missing.push_back(predicate->description());
  // The second file is written only if the first one succeeded. A failure of either leaves the
  // cache marked as outdated, so a later call writes both again.
  isCacheOutdated_ = !channelsFile.write(std::move(stored)) || !notYetFoundFile.write(std::move(missing));
}

void ChannelDiscovery::removeCacheFiles() {
  channelsFile.remove();
  notYetFoundFile.remove();
}

// Uses the remembered service as long as the registry knows it, and asks the driver for a new one
// only after that.
std::optional<countertap::DriverIdentity> ChannelDiscovery::findRadio() {
  auto service = drvbus::Registry::current().service(service_);
  if (!service) {
    usage_.count("Fetch DrvService Calls");
    service_ = driver_.statisticsService();
    service = drvbus::Registry::current().service(service_);
  }
  auto identity = service ? countertap::identityOf(*service) : std::nullopt;
  if (!identity) logger.logError("Failed to retrieve driver_service_t of driver");
  return identity;
}

// Removes each predicate that gets an answer, even an empty one, and returns false once the driver
// has been silent too long. If queries fail after 3 s each, those at 0, 3 and 6 s are sent, but at
// 9 s the limit of 8 s is passed and the rest are not. Those still go through `noteOutcome` as not
// found, and stay in the list.
bool ChannelDiscovery::ask(std::vector<const Predicate*>& unanswered, const countertap::DriverIdentity& radio) {
  auto lastAnswer = now();
  const auto isSilent = [&] { return now() - lastAnswer >= longestSilence; };
  std::erase_if(unanswered, [&](const Predicate* predicate) {
    const auto items = isSilent() ? std::nullopt : query(*predicate);
    noteOutcome(*predicate, items && !items->empty());
    if (!items) return false;
    if (!items->empty()) logger.logInfo("Found {} legends pred {}", items->size(), *predicate);
    add(countertap::channelsOfLegend(*items, radio));
    lastAnswer = now();
    return true;
  });
  return !isSilent();
}

// None means that the query failed, and an empty array that the driver has nothing to match. The
// ledger counts a failure under "Zero Results" too.
std::optional<Array> ChannelDiscovery::query(const Predicate& predicate) {
  usage_.count("Legend Query Calls");
  auto items = driver_.queryLegend({predicate.group, predicate.subgroup});
  if (!items) {
    logger.logError("legendFetchError with getCountertapLegendItemsMatching pred {}", predicate);
    usage_.count("Legend Query Failed");
    usage_.count(fmt::format("Failed Pred:  {}", predicate));
  }
  if (!items || items->empty()) usage_.count(fmt::format("Zero Results Pred:  {}", predicate));
  return items;
}

std::vector<const Predicate*> ChannelDiscovery::select(Search search) const {
  std::vector<const Predicate*> selected;
  for (const auto& predicate : predicates()) {
    const bool isMutable = (predicate.flags & Predicate::mutates) != 0;
    if (search == Search::all || (search == Search::unfoundAndMutable && isMutable)) selected.push_back(&predicate);
  }
  // In a search for `unfound` the loop above selects nothing, so these are the whole selection. In
  // a search for `all` each of them is already there, and the check keeps it from being asked
  // twice.
  for (const auto* predicate : notYetFound_) {
    if (std::ranges::count(selected, predicate) == 0) selected.push_back(predicate);
  }
  return selected;
}

// Keeps each predicate in `notYetFound_` at most once. One that fails in the first pass of a scan
// is entered here, and taken out again if the repetition finds it.
void ChannelDiscovery::noteOutcome(const Predicate& predicate, bool isFound) {
  if (isFound) {
    if (std::erase(notYetFound_, &predicate) > 0) logger.log("Found a previously missing pred {}", predicate);
  } else if (std::ranges::count(notYetFound_, &predicate) > 0) {
    logger.logInfo("Failed to discover known missing {}pred {}", predicate.flags & Predicate::rare ? "rare " : "",
                   predicate);
  } else {
    logger.logInfo("Adding _cachedPredicatesNotYetFound existing count {} {}", notYetFound_.size(), predicate);
    notYetFound_.push_back(&predicate);
  }
}

void ChannelDiscovery::add(std::vector<countertap::Channel> found) {
  for (auto& channel : found) {
    if (channels_.size() == longestChannelList) return logger.logError("The driver has too many channels");
    // Different predicates can match the same channel, and rescans find old ones again. The
    // driver's entry and the channel's number together tell whether it is new.
    if (!known_.emplace(channel.driver.entryID, channel.id).second) continue;
    channels_.push_back(std::move(channel));
    // A high-water mark: it starts from the count given to the constructor, and only `free` sets
    // it back.
    mostChannels_ = std::max<std::uint32_t>(mostChannels_, channels_.size());
    isCacheOutdated_ = true;
    // The sampler was prepared for a shorter list. A search that finds nothing new does not come
    // this far, and leaves it prepared.
    sampler_.reset();
  }
}

}  // namespace radiostatd
