/*
 * Checks, for both values of the world parameter, that a notice posted by one process reaches the
 * observers of its name in another, and that failures come back as a status.
 */
#include "platform/notices/Notices.h"

#include "testing/BothWorlds.h"

namespace platform {
namespace {

using NoticesTest = InBothWorlds;
INSTANTIATE_TEST_SUITE_P(, NoticesTest, testing::Bool(), worldName);

TEST_P(NoticesTest, ReachTheObserversOfTheirNameInOtherProcesses) {
  const SerialQueue queue{"observer"};
  CallCounter calls;
  CallCounter otherCalls;
  const NoticeObserver other{"other", queue, otherCalls.handler()};
  const NoticeObserver first{"../name", queue, calls.handler()};
  const NoticeObserver second{"../name", queue, calls.handler()};
  EXPECT_TRUE(first.isValid());

  Process poster{machine, identityOf("/bin/poster")};
  // The counts are totals: both observers of the name share `calls`, so the first post brings it
  // to 2 and the second to 4.
  for (const int count : {2, 4}) {
    EXPECT_EQ(poster.run([] { return postNotice("../name"); }), NoticeStatus::success);
    EXPECT_TRUE(calls.reaches(count));
  }
  EXPECT_FALSE(otherCalls.reaches(1, 0s));
  // A name with `../` in it must not create an entry beside `notices`.
  EXPECT_EQ(Files::current().list(runtimeDirectory()), std::vector<std::string>{"notices"});
}

TEST_P(NoticesTest, FailuresHaveAStatus) {
  EXPECT_EQ(notificationStatusDescription(postNotice("")), "Invalid Name");

  Files::current().replace(runtimeDirectory() / "notices", {});
  const NoticeObserver observer{"name", SerialQueue{"observer"}, [] {}};
  EXPECT_FALSE(observer.isValid());
  EXPECT_EQ(notificationStatusDescription(observer.status()), "Server Not Found");
  EXPECT_EQ(notificationStatusDescription(NoticeStatus{11}), "Unknown");
}

}  // namespace
}  // namespace platform
