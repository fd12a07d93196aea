/*
 * Keeps the table of which client holds which group, and routes submissions, queries and
 * configuration to the holder's submitter. add() and restore() both go through enter(), which
 * builds the submitter and evicts a former holder; the other methods look the holder up with
 * find(). A group has one holder at a time, while a client may hold several groups. Changes that a
 * client makes are announced through didChange_, so that the engine saves them.
 */
#include "radiostatd/Engine/Registrations.h"

#include "radiostatd/Persistence/PersistenceFile.h"

namespace radiostatd {

// Gives null both for a group that nobody holds and for one that another client holds. The pointer
// leads into the map, and is valid only until that entry is erased.
const Registrations::Holder* Registrations::find(const std::string& token, GroupType group) const {
  const auto holder = holders_.find(group);
  return holder != holders_.end() && holder->second.token == token ? &holder->second : nullptr;
}

bool Registrations::holdsAnyGroup(const std::string& token) const {
  return std::ranges::any_of(holders_, [&](const auto& entry) { return entry.second.token == token; });
}

std::optional<RSError> Registrations::add(const std::string& token, GroupType group) {
  // Registering again changes nothing: the submitter and its open queries stay as they are, and no
  // save is asked for.
  if (holds(token, group)) {
    logger.logInfo("token is already registered (token: {})", trimTokenForLogging(token));
    return std::nullopt;
  }
  if (!enter(token, group)) return ErrorCode::unsupportedByEndpoint;
  logger.logDebug("Msgport: registering message group type: {} for process: {}", numberOf(group),
                  trimTokenForLogging(token));
  didChange_();
  return std::nullopt;
}

/// The submitter is made first, so that a registration that fails evicts nobody.
bool Registrations::enter(const std::string& token, GroupType group) {
  Holder holder{token, makeSubmitter(group, store_, queue_, [this, token, group](const auto& configuration) {
                  clients_.tellConfiguration(token, group, configuration);
                })};
  if (!holder.submitter) return false;
  // Only this kind of submitter has a connection to query over, so `queryable` stays null for the
  // others and must be tested before use.
  if (const auto* telem = dynamic_cast<const RSTelemMessageSubmitter*>(holder.submitter.get())) {
    holder.queryable = std::make_shared<RSTelemQueryableMessageRegistration>(token, telem->telemServerConnection(),
                                                                             queue_, clients_, didChange_);
  }

  if (const auto former = holders_.find(group); former != holders_.end()) {
    // A copy, because erasing the entries below destroys the string that it is taken from.
    const auto evicted = former->second.token;
    logger.log(
        "Msgport: Found an old token for RSGroupType: {} ({}). Purging it now as a process is trying to register for "
        "the same group type",
        numberOf(group), trimTokenForLogging(evicted));
    // The metrics service would otherwise wait forever for what it has asked of that client.
    if (const auto* metrics = find(evicted, GroupType::metricsService)) metrics->queryable->answerAllQueries();
    // All of the evicted client's groups go, not just the contested one. If A holds
    // networkActivity and radiostat and B registers for radiostat, B gets radiostat and
    // networkActivity is left without a holder.
    std::erase_if(holders_, [&](const auto& entry) { return entry.second.token == evicted; });
  } else {
    logger.logDebug("Msgport: No old tokens for newly registered RSGroupType: {} - no purge necessary.",
                    numberOf(group));
  }
  // emplace() would leave an existing entry untouched, so the former holder must be gone by now.
  holders_.emplace(group, std::move(holder));
  return true;
}

std::optional<RSError> Registrations::addQueryable(const std::string& token, GroupType group,
                                                   const Dictionary& identifier) {
  if (group != GroupType::none && group != GroupType::metricsService) {
    logger.logError("RSGroupType {} doesn't support queryable messages", numberOf(group));
    return ErrorCode::unsupportedByEndpoint;
  }
  const auto* holder = find(token, group);
  if (!holder) {
    logger.log("Trying to register for a queryable message before registering for the RSMessageTelemGroup?");
    return ErrorCode::notRegistered;
  }
  const auto error = holder->queryable->registerProcess(identifier);
  if (!error) didChange_();
  return error;
}

std::optional<RSError> Registrations::submit(const std::string& token, GroupType group, const Message& message) {
  const auto* holder = find(token, group);
  if (!holder) {
    logger.logError("no submitter to submit to, has this RSGroupType been registered?");
    return ErrorCode::messageNotRegistered;
  }
  const auto error = holder->submitter->submitMessage(message);
  // Told only of a message that the submitter has accepted; a refused one leaves the queries as
  // they were.
  if (!error && holder->queryable) holder->queryable->messageSubmitted(message.metricID());
  return error;
}

bool Registrations::tellConfiguration(const std::string& token, GroupType group) const {
  const auto* holder = find(token, group);
  // The result is null, and the answer false, also when the client does not hold the group.
  const auto* telem = holder ? dynamic_cast<const RSTelemMessageSubmitter*>(holder->submitter.get()) : nullptr;
  if (telem) telem->iterateConfigChange();
  return telem != nullptr;
}

void Registrations::clientDidConnect(const std::string& token) const {
  const auto* holder = find(token, GroupType::metricsService);
  if (!holder) return;
  tellConfiguration(token, GroupType::metricsService);  // It may have changed while the client was away.
  holder->queryable->newConnection();
}

void Registrations::save(PersistedState& state) const {
  Dictionary tokens, queryables;
  for (const auto& [group, holder] : holders_) {
    // Both dictionaries use the group's number as key, by which restore() pairs them again.
    // Submitters are not saved but made anew by enter().
    tokens.set(numberOf(group), holder.token);
    if (holder.queryable) queryables.set(numberOf(group), holder.queryable->archived());
  }
  state.put(persisted::processRegistration, tokens);
  state.put(persisted::queryableHandlers, queryables);
}

void Registrations::restore(const PersistedState& state) {
  const auto tokens = state.get(persisted::processRegistration).as<Dictionary>().value_or(Dictionary{});
  const auto queryables = state.get(persisted::queryableHandlers);
  for (const auto& [number, token] : tokens) {
    // An entry with a key that is no number, or with a missing or empty token, is passed over, as
    // is a group for which enter() finds no submitter. The other entries are still restored.
    if (!number.integer() || token.as<std::string>().value_or("").empty()) continue;
    const GroupType group{*number.integer()};
    if (!enter(*token.get<std::string>(), group)) continue;
    if (const auto& queryable = holders_.at(group).queryable) queryable->restore(queryables[number]);
  }
}

}  // namespace radiostatd
