#include "frameworks/hopkit/FennelTrafficRegistrationConfiguration.h"

#include <gtest/gtest.h>

namespace hopkit {
namespace {

TEST(FennelTrafficRegistrationConfiguration, AConflictNamesOnlyALanguageThatIsOne) {
  const std::pair<const char*, const char*> titles[] = {
      {"", "Cannot start Tandem"},
      {"en_GB", "Cannot start Tandem"},
      {"zh-Hant", "Cannot start Tandem (no translation for zh-Hant)"},
      {"de). Type your", "Cannot start Tandem"},
      {"your-password-goes-here", "Cannot start Tandem"},
  };
  for (const auto& [localization, title] : titles) {
    const auto error =
        FennelTrafficRegistrationConfiguration::localizedErrorForConflict("Vidcast", "Tandem", "alice", localization);
    EXPECT_EQ(error.description, title);
  }
}

}  // namespace
}  // namespace hopkit
