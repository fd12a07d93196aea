#include "zevovaze/State/Diagnostics.h"

#include "frameworks/tracewise/TqClient.h"
#include "platform/sandbox/UserDirectories.h"

namespace zevovaze {
namespace {

constexpr int mostReportsOfOneName = 1000;

/// Turns "report.json.gz" into "report-2.json.gz". The first file has no number.
std::string numberedName(std::string name, int number) {
  return number == 1 ? name : name.insert(std::min(name.find('.'), name.size()), fmt::format("-{}", number));
}

/// Anybody can guess the name and put a file or a link there first, so the copy is always a new file.
Path copyToSharedDirectory(const Path& file) {
  const auto content = Files::current().read(file);
  if (!content) throw FileError{errors::noSuchEntry, file};
  for (int number = 1;; ++number) {
    try {
      auto copy = sharedTemporaryDirectory() / numberedName(file.filename(), number);
      Files::current().create(copy, *content);
      return copy;
    } catch (const FileError& error) {
      if (error.number != errors::exists || number == mostReportsOfOneName) throw;
    }
  }
}

std::tuple<Outcome, std::optional<std::string>> publishReport(const Outcome& error, const std::optional<Path>& file) {
  if (!file) return {error, std::nullopt};
  try {
    return {std::nullopt, "file://" + copyToSharedDirectory(*file).string()};
  } catch (const FileError& failure) {
    return {posixError(failure.number), std::nullopt};
  }
}

}  // namespace

void Diagnostics::createReport(Reply<std::optional<std::string>> reply) {
  // The copy is made on Tracewise's queue, because the next collection replaces the file.
  tracewise::TqClient{}.collectLogs(
      {{tracewise::LogItemID::wifiReport}}, {.compress = true},
      [reply = std::move(reply)](const Outcome& error, const std::optional<Path>& file) mutable {
        reply(publishReport(error, file));
      });
}

// The level lives in a file, so both calls run on the queue that may block.
void Diagnostics::queryDebugLogging(Reply<bool> reply) {
  context_.blockingQueue.async([reply = std::move(reply)]() mutable {
    reply({std::nullopt, tracewise::TqClient{}.queryDebugConfiguration().wifi == tracewise::DebugLevel::on});
  });
}

void Diagnostics::setDebugLogging(bool isEnabled, Reply<> reply) {
  const auto level = isEnabled ? tracewise::DebugLevel::on : tracewise::DebugLevel::off;
  context_.blockingQueue.async([level, reply = std::move(reply)]() mutable {
    reply(tracewise::TqClient{}.setDebugConfiguration({.wifi = level}));
  });
}

}  // namespace zevovaze
