#pragma once

#include <map>

#include "platform/files/Files.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// The features of a stall by their names; `StallFeatures.h` computes them.
using WiFiStallDetectInput = std::map<std::string, double>;

struct WiFiStallDetectOutput {
  bool stall = false;           ///< Whether the stall will last more than 10 seconds.
  double stallProbability = 0;  ///< How likely that answer is, whichever it is.
};

/// The stall model, a logistic regression over ln(1 + feature). Its file is JSON:
///
///     {"Bias": -3, "Weights": {"AC_problem_bitfield": 0.2, ...}}
class WiFiStallDetect {
 public:
  /// Loads the installed model. If that file is damaged, it tries the one beside the program.
  static std::optional<WiFiStallDetect> load();

  /// None unless the model has a weight for exactly these features.
  std::optional<WiFiStallDetectOutput> predictionFromFeatures(const WiFiStallDetectInput& features) const;

 private:
  /// None when there is no such file. Throws `SettingError` when it is damaged.
  static std::optional<WiFiStallDetect> withContentsOf(const Path& path);

  double bias_ = 0;
  std::map<std::string, double> weights_;
};

}  // namespace radiostatd
