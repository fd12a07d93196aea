#pragma once

#include "frameworks/tracewise/TqClient.h"
#include "zevovaze/Base/Base.h"

/// What the agent knows about each kind of problem with a network.
namespace zevovaze {

/// Returns the tests that look for issues.
std::vector<tracewise::TqDiagnosticsTestRequest> healthTests();
/// Returns `IssueType::none` for any other test.
IssueType issueTypeForTest(tracewise::TestID test);
/// Returns the issues that the user's defaults force, whether the network has them or not.
std::vector<IssueType> forcedIssues(const UserDefaults& defaults);

/// The item links to further reading.
RdRecommendationItem recommendationFor(IssueType type);
/// The most urgent issue has the highest.
int priorityOf(IssueType type);
std::string localizedTroubleshootingStep(IssueType type);

}  // namespace zevovaze
