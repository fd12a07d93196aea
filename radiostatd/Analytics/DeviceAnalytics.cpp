#include "radiostatd/Analytics/DeviceAnalytics.h"

#include "frameworks/radiostat/Requests.h"
#include "platform/settings/UserDefaults.h"
#include "platform/value/JSON.h"
#include "radiostatd/Stream/MetricStream.h"

namespace radiostatd {
namespace {

constexpr auto lastPassKey = "RS_LAST_JSON_PROCESSED_DATE";
/// A JSON file whose only member has this key names another file, which holds a sample of the metric stream.
constexpr auto streamMember = "RS_DEVICE_ANALYTICS_DATAPATH_METRIC_STREAM";
constexpr std::size_t filesThatForceAPass = 50;

/// Reads "radiostat_2025-03-01-134559250.json" as 13:45:59.250 UTC of that day.
std::optional<Date> dateInFileName(std::string_view name) {
  constexpr std::string_view prefix = "radiostat_", pattern = "yyyy-MM-dd-HHmmssSSS";
  if (name.size() < prefix.size() + pattern.size()) return std::nullopt;
  const auto part = [&](std::string_view letters) {
    return name.substr(prefix.size() + pattern.find(letters), letters.size());
  };
  const auto second = Date::parse(fmt::format("{}T{}:{}:{}Z", part("yyyy-MM-dd"), part("HH"), part("mm"), part("ss")));
  if (!second || part("SSS").find_first_not_of("0123456789") != name.npos) return std::nullopt;
  return Date{second->referenceTime + std::stoi(std::string{part("SSS")}) / 1000.0};
}

bool isPlainFileName(std::string_view name) {
  return !name.empty() && name != "." && name != ".." && name.find('/') == name.npos && name.find('\0') == name.npos;
}

}  // namespace

std::optional<RSError> DeviceAnalytics::setConfiguration(const Dictionary& configuration) {
  logger.log("Received configuration: {}", configuration);
  bool hasKnownKey = false;
  const auto take = [&]<class T>(const char* key, T current) {
    if (!configuration.contains(key)) return current;
    hasKnownKey = true;
    const auto value = configuration[key].number<T>().value_or(0);
    logger.log("Updated {} to {}", key, value);
    return value;
  };
  const auto passOn = [&](const char* key, std::uint64_t AnalyticsProcessor::* setting) {
    const auto value = take(key, processor_ ? processor_->*setting : 0);
    if (processor_) processor_->*setting = value;
  };

  processingInterval_ = 1s * take(deviceAnalytics::processingInterval, processingInterval_.count());
  ageOutInterval_ = 1s * take(deviceAnalytics::ageOutInterval, ageOutInterval_.count());
  passOn(deviceAnalytics::testDateDiffDays, &AnalyticsProcessor::testDateDiffDays);
  passOn(deviceAnalytics::deploymentMetricDiffDays, &AnalyticsProcessor::deploymentMetricDiffDays);
  passOn(deviceAnalytics::roamSamples, &AnalyticsProcessor::numRoamSamples);
  if (hasKnownKey) return std::nullopt;
  logger.logError("For grouptype: {} invalid configuration", numberOf(GroupType::radiostat));
  return ErrorCode::lacksRequiredArgument;
}

Dictionary DeviceAnalytics::configuration() const {
  return {{deviceAnalytics::processingInterval, processingInterval_.count()},
          {deviceAnalytics::ageOutInterval, ageOutInterval_.count()},
          {deviceAnalytics::testDateDiffDays, processor_ ? processor_->testDateDiffDays : 0},
          {deviceAnalytics::deploymentMetricDiffDays, processor_ ? processor_->deploymentMetricDiffDays : 0}};
}

Value DeviceAnalytics::summarizeForNetwork(std::string_view network, std::uint64_t maxAgeInDays) {
  usage_.count("AnalyticsProcessor: Summarize Analytics For Network");
  return processor_ ? processor_->summarizeAnalyticsForNetwork(network, maxAgeInDays) : Value{};
}

void DeviceAnalytics::processMessageFiles(Pace pace) {
  if (!processor_) return logger.log("AnalyticsProcessor not ready");
  std::vector<std::string> names;
  try {
    names = Files::current().list(directory_);
  } catch (const FileError& error) {
    return logger.log("No files to process: {}", error.what());
  }
  std::erase_if(names, [](const std::string& name) { return !name.ends_with(".json"); });
  if (pace == Pace::throttled && !isPassDue(names.size())) return logger.log("Cannot process the files");

  usage_.count("AnalyticsProcessor: Age Out Analytics");
  processor_->ageOutAnalytics(ageOutInterval_);
  for (const auto& name : names) {
    try {
      processJSONFile(name);
    } catch (const FileError& error) {
      logger.logError("Failed to read or remove {}", error.what());
    }
  }
  usage_.count("AnalyticsProcessor: Prune");
  processor_->performPruneBasedOnStoreSizeAndSave();
}

bool DeviceAnalytics::isPassDue(std::size_t pendingFiles) const {
  if (processingInterval_ == 0s) return true;
  if (pendingFiles >= filesThatForceAPass) {
    logger.log("Unprocessed file count crossed the threshold. Should process them.");
    return true;
  }
  const auto lastPass = standardUserDefaults().get<Date>(lastPassKey);
  const auto elapsed = lastPass ? referenceTime() - lastPass->referenceTime : 0;
  const bool isDue = !lastPass || elapsed >= processingInterval_.count();
  logger.log("canProcess: {:d} lastProcessedDate: {} secondsBetween:{:2.2f} interval:{:2.2f} pendingJSONs:{}", isDue,
             lastPass, elapsed, processingInterval_.count(), pendingFiles);
  if (!isDue) return false;
  standardUserDefaults().set(lastPassKey, Date{referenceTime()});
  return true;
}

void DeviceAnalytics::processJSONFile(const std::string& name) {
  const auto text = Files::current().read(directory_ / name);
  if (!text) return logger.logError("fileData nil: {}", name);
  const auto parsed = parseJSON(asText(*text));
  if (!parsed) return logger.logError("Malformed json from file: {}", name);
  const auto members = parsed->as<Dictionary>();
  if (!members) return logger.logError("Cannot get dict from json file: {}", name);

  if (members->size() != 1) {
    logger.logError("Unexpected metric dict in {}", name);
  } else if (const auto& [metricName, data] = *members->begin(); metricName == streamMember) {
    processStreamFile(data, dateInFileName(name));
  } else {
    usage_.count("AnalyticsProcessor: Process RS Message Metric");
    processor_->processRSMessageMetric(metricName.description(), data);
  }
  Files::current().remove(directory_ / name);
}

void DeviceAnalytics::processStreamFile(const Value& name, std::optional<Date> date) {
  const auto fileName = name.as<std::string>().value_or("");
  if (!isPlainFileName(fileName)) return logger.logError("Not the name of a message file: {}", name);
  try {
    const auto content = Files::current().read(directory_ / fileName);
    if (const auto data = content ? DatapathMetricStream::getCodableDataFromKeyedArchive(*content) : std::nullopt) {
      usage_.count("AnalyticsProcessor: Datapath Metrics Stream");
      processor_->processDatapathMetricStream(*data, date);
    } else {
      logger.logError("Failed to {}", content ? "getCodableDataFromKeyedArchive" : "readFile");
    }
    Files::current().remove(directory_ / fileName);
  } catch (const FileError& error) {
    logger.logError("Failed to read or remove {}", error.what());
  }
}

}  // namespace radiostatd
