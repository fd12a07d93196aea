/*
 * Loads a bias and named weights from a JSON file and applies them as a logistic regression. The
 * prediction adds to the bias each weight times the log1p of its feature, so a feature of 0 adds
 * nothing, and the sign of the sum is the answer. Loading tries the resource folder first, then
 * the program's own.
 */
#include "radiostatd/Recovery/StallModel.h"

#include <cmath>

#include "platform/queue/Process.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"

namespace radiostatd {
namespace {

constexpr auto modelFileName = "WiFiStallDetect.json";

double coefficientOf(const Setting& setting) {
  const auto number = setting.value().number<double>();
  if (!number) setting.reject("a number");
  return *number;
}

}  // namespace

std::optional<WiFiStallDetect> WiFiStallDetect::load() {
  const Path program = Process::current().identity().executable;
  for (const auto& folder : {resourceDirectory() / "radiostat", program.parent_path()}) {
    try {
      // Any result ends the search, even the empty one for a file without entries; a SettingError
      // leads on to the next folder.
      return withContentsOf(folder / modelFileName);
    } catch (const SettingError& error) {
      logger.logError("The stall model is damaged: {}", error.what());
      if (folder != program.parent_path()) {
        logger.logError("ML cmodel files not found in frameworks.. checking executable path");
      }
    }
  }
  return std::nullopt;
}

std::optional<WiFiStallDetect> WiFiStallDetect::withContentsOf(const Path& path) {
  logger.log("modelUrl is {}", path.string());
  const auto file = Setting::fromFile(path);
  if (file.object()->empty()) return std::nullopt;

  WiFiStallDetect model;
  model.bias_ = coefficientOf(file["Bias"]);
  const auto weights = file["Weights"].required().object();
  for (const auto& [key, weight] : *weights) {
    model.weights_[key.description()] = coefficientOf(file["Weights"][key.description()]);
  }
  return model;
}

std::optional<WiFiStallDetectOutput> WiFiStallDetect::predictionFromFeatures(
    const WiFiStallDetectInput& features) const {
  // Equal sizes and a weight for each feature together mean that the two sets of names are the
  // same.
  if (features.size() != weights_.size()) return std::nullopt;
  double logOdds = bias_;
  for (const auto& [name, value] : features) {
    const auto weight = weights_.find(name);
    if (weight == weights_.end()) return std::nullopt;
    logOdds += weight->second * std::log1p(value);
  }
  if (std::isnan(logOdds)) return std::nullopt;
  // The probability is that of the answer given, not of a stall: sums of 2 and -2 both give 0.88,
  // with `stall` true and false. A sum of 0 gives true at 0.5.
  return WiFiStallDetectOutput{.stall = logOdds >= 0, .stallProbability = 1 / (1 + std::exp(-std::abs(logOdds)))};
}

}  // namespace radiostatd
