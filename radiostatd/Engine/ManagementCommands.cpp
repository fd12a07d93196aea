/*
 * Carries out numbered maintenance commands on the engine and describes the outcome in a
 * dictionary. A command is named for the log, dispatched to the populator, the saving or the
 * persistence files, and its result is completed with its number and its success. Success and
 * error are separate: an unknown command, or a file with no entry for the populator, is
 * unsuccessful but carries no error.
 */
#include "radiostatd/Engine/ManagementCommands.h"

#include "radiostatd/Engine/RSEngine.h"

namespace radiostatd {
namespace {

/// The names are in the order of the commands' numbers.
constexpr std::string_view commandNames[] = {"ReloadViaUnpersist",
                                             "BuildSubscription",
                                             "ErrorNextCreateOrUpdateSample",
                                             "Persist",
                                             "ClearCaches",
                                             "RemovePersistFiles",
                                             "RunIOLegendTest",
                                             "ScanPredicatesNotYetFound",
                                             "ForceStudyErrorFromMsg"};

// A default result is a failure without an error, so a command that has worked must say so
// explicitly.
struct CommandResult {
  bool isSuccess = false;
  std::optional<RSError> error;
  Dictionary more;  ///< Further entries of the answer.
};

// The same text goes to the log and, as "Details", into the answer.
CommandResult failedCommand(ErrorCode code, std::string_view details) {
  logger.logError("{}", details);
  return {.error = code, .more = {{"Details", details}}};
}

// Takes only the populator's entry from the file; the engine's other state stays as it is, even if
// the file holds something else for it.
CommandResult restorePopulator(RSEngine& engine) {
  const auto content = engine.persistenceFile.read();
  if (const auto* failure = std::get_if<PersistenceFile::Failure>(&content)) {
    // Each case has to return. Control that left the switch would reach the std::get below while
    // the variant still holds a failure, and that throws.
    switch (*failure) {
      case PersistenceFile::Failure::noFile:
        return failedCommand(ErrorCode::noPersistenceFile, "No persistence file");
      case PersistenceFile::Failure::noKey:
        logger.logError("Couldn't get key to unobscure persistence file, triggering removal of persistence file");
        // The file cannot be read without its key, so it is removed. A repeated command then
        // reports noPersistenceFile instead of noObscureKeyFile.
        engine.removePersistenceFiles();
        return failedCommand(ErrorCode::noObscureKeyFile, "No unobscure persistence file");
      case PersistenceFile::Failure::cipherFailed:
        return failedCommand(ErrorCode::internalError, "Cipher failed");
      case PersistenceFile::Failure::unreadableRoot:
        return failedCommand(ErrorCode::internalError, "Failed to unarchive root persistence");
    }
  }
  const auto& state = std::get<PersistedState>(content);
  const auto size = state.sizeOf(persisted::populator);
  if (!size) return {};
  logger.log("ctpReporterWrapperData size: {}", *size);
  auto result = engine.messages.populator.restore(state.get(persisted::populator))
                    ? CommandResult{.isSuccess = true}
                    : failedCommand(ErrorCode::internalError, "Failed to unarchive RSCountertaperMessagePopulator");
  // The size is added after a failed restoration too, next to its details.
  result.more.set("ctpReporterWrapperData size", *size);
  return result;
}

/// The populator begins anew also when the file has nothing for it.
CommandResult reloadPopulator(RSEngine& engine) {
  // Clearing comes before reading, so a file that is missing or cannot be deciphered leaves an
  // empty populator and not its former state.
  engine.messages.populator.restore({});
  auto result = restorePopulator(engine);
  if (result.isSuccess) {
    logger.log("Unpersisting Success");
  } else {
    logger.logError("Failed to unpersist, alloc new RSCountertaperMessagePopulator");
  }
  return result;
}

CommandResult carryOut(RSEngine& engine, ManagementCommand command) {
  auto& populator = engine.messages.populator;
  switch (command) {
    case ManagementCommand::reloadViaUnpersist:
      return reloadPopulator(engine);
    case ManagementCommand::buildSubscription:
      populator.determineChannels(Populator::Asker::studyOrCommand);
      break;
    case ManagementCommand::errorNextCreateOrUpdateSample:
      populator.injectErrorOnNextCreateOrUpdateSample();
      break;
    case ManagementCommand::persist:
      engine.saving.saveNow();
      populator.persistCTPObjects(/*isTerminating=*/false);
      break;
    case ManagementCommand::clearCaches:
      populator.freeCTPCaches();
      break;
    case ManagementCommand::removePersistFiles:
      engine.removePersistenceFiles();
      break;
    case ManagementCommand::runIOLegendTest:
      if (!populator.runIOLegendTest()) return {.error = ErrorCode::internalError};
      break;
    case ManagementCommand::scanPredicatesNotYetFound:
      populator.scanPredicatesNotYetFoundAndMutable();
      break;
    case ManagementCommand::forceStudyErrorFromMsg:
      engine.messages.forceStudyError();
      break;
    // An enum can hold a number that has no enumerator, such as 9, so this case can be reached by
    // a client's request.
    default:
      logger.logError("Unknown command");
      return {};
  }
  return {.isSuccess = true};
}

}  // namespace

Outcome<Dictionary> runManagementCommand(RSEngine& engine, ManagementCommand command) {
  // The check keeps unknown numbers from reading past the table: 8 gives the last name, 9 gives
  // "Unknown".
  const auto name = rawValue(command) < std::size(commandNames) ? commandNames[rawValue(command)] : "Unknown";
  logger.logDebug("kRSCTPCommand{} start", name);
  auto [isSuccess, error, answer] = carryOut(engine, command);
  logger.logDebug("kRSCTPCommand{} end", name);
  answer.set("Command", rawValue(command));
  answer.set("Success", isSuccess);
  logger.log("Replying Now msg {}", answer);
  // The dictionary is returned along with the error, not instead of it. A reload whose file cannot
  // be deciphered gives internalError together with command 0, success false and the details
  // "Cipher failed".
  return {std::move(answer), error};
}

}  // namespace radiostatd
