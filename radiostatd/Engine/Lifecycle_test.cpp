/*
 * Runs the daemon on a simulated machine and checks what outlasts its end, be it a kill, a
 * termination, a damaged file, a failed write or a late driver. A typical test stores messages
 * through a client program, alters the persistence files or the rate of a fault, starts the next
 * daemon and asks it what it still knows. The files stay in place between the daemons of one test,
 * so each start continues from what the last one left. Time is the simulation's own, which lets a
 * test run through a week.
 */
#include <list>

#include <gmock/gmock.h>

#include "frameworks/radiostat/Templates.h"
#include "platform/log/Log.h"
#include "platform/notices/Notices.h"
#include "platform/queue/EdgeFaults.h"
#include "platform/system/ActivityTransaction.h"
#include "radiostatd/Engine/RSEngine.h"
#include "radiostatd/Persistence/PersistenceFile.h"
#include "testing/AnalyticsNode.h"

namespace radiostatd {
namespace {

class Lifecycle : public testing::Test {
 protected:
  // The tests' messages need this group: a daemon that has lost its registration answers
  // notRegistered, as the test of damaged files shows.
  Lifecycle() { program.ask(&Client::registerMessageGroup, GroupType::networkActivity); }

  // Returns the identifier even when the daemon reports a full disk, so that a test can ask later
  // whether the message was saved after all.
  std::string ingest(bool isDiskFull = false) {
    const auto message = makeMessage("MWFS");
    const auto error = program.ask(&Client::ingestMessage, message);
    EXPECT_EQ(error.has_value(), isDiskFull);
    EXPECT_EQ(error == ErrorCode::fileSystemError, isDiskFull);
    return message.uuid();
  }
  bool isStored(const std::string& uuid) { return program.ask(&Client::getMessageForUUID, uuid).result.has_value(); }

  std::optional<ByteString> read(std::string_view name) {
    return node.administer([&] { return Files::current().read(directory / name); });
  }
  /// Without content the file is removed.
  void write(std::string_view name, const std::optional<ByteString>& content) {
    node.administer([&] {
      content ? Files::current().replace(directory / name, *content) : Files::current().remove(directory / name);
    });
  }

  Value usageOf(std::string_view module) { return program.ask(&Client::getUsageStats).result.value()[module]; }
  Response<Dictionary> command(ManagementCommand which) {
    return program.ask(&Client::issueCountertapManagementCommand, which);
  }

  Simulation simulation;
  AnalyticsNode node{simulation};
  AnalyticsNode::Program& program = node.program;
  const Path directory = "/.local/state/morvanesys.radiostatd/.rs";
};

TEST_F(Lifecycle, TheFileIsEncipheredUnderAPrivateKeyThatChanges) {
  const auto uuid = ingest();
  const auto key = read("t.key");
  EXPECT_EQ(asText(read("t.out").value()).find(uuid), std::string_view::npos);
  EXPECT_EQ(node.administer([&] { return Files::current().status(directory / "t.key")->mode; }), 0600);
  // One more message causes another write, which must bring a new key along with the new file.
  ingest();
  EXPECT_NE(read("t.key"), key);
}

TEST_F(Lifecycle, ABurstOfMessagesIsOnDiskWhenItIsAcknowledgedAndTakesFewWrites) {
  // These hundred requests are sent without waiting for an answer; only the one after them is
  // awaited. If its message is on disk when the answer comes, the next daemon must know it. Fewer
  // than 50 writes for 101 messages shows that requests share a write.
  for (auto count = 0; count < 100; ++count) program.client.ingestMessage(makeMessage("MWFS"));
  const auto last = ingest();
  node.startDaemon();
  EXPECT_TRUE(isStored(last));
  EXPECT_LT(usageOf("Module_Engine")["Work Bin: Last PID Work"]["Persist Calls"].number<int>().value(), 50);
}

TEST_F(Lifecycle, AKillDoesNotBringSubmittedMessagesBack) {
  const auto message = makeMessage("MWFS");
  program.ask(&Client::ingestMessage, message);
  // Submitting takes the message out of the daemon's store. That removal has to be on disk by the
  // time of the reply, or the next daemon would read the message back in.
  EXPECT_FALSE(program.ask(&Client::submitMessage, message, GroupType::networkActivity));
  node.startDaemon();
  EXPECT_FALSE(isStored(message.uuid()));
}

TEST_F(Lifecycle, DeathsBetweenTheKeyAndTheFileLeaveTheOldState) {
  const auto old = ingest();
  const auto oldFile = read("t.out");
  // Each round lays out the disk as a death between two writes leaves it: the key is already the
  // new one, t.out is still the old file and the new content is only a draft. The same old file is
  // put back each time, so it must stay readable although every round has brought further keys.
  // The start must also clear the draft away.
  for (auto death = 0; death < 3; ++death) {
    const auto lost = ingest();
    node.daemon().kill();
    const auto draft = fmt::format("{}{}", Files::draftPrefix, death);
    write(draft, read("t.out"));
    write("t.out", oldFile);
    node.startDaemon();
    EXPECT_TRUE(isStored(old));
    EXPECT_FALSE(isStored(lost));
    EXPECT_FALSE(read(draft));
  }
}

TEST_F(Lifecycle, WritesThatFailKeepTheOldFileReadable) {
  const auto old = ingest();
  const auto oldFile = read("t.out");
  write("t.out", std::nullopt);
  // A directory under the file's name makes it impossible to put a new file there. Two failures in
  // a row check that not even the second attempt gives up what is needed to read the old file,
  // which is put back below.
  node.administer([&] { Files::current().makeDirectories(directory / "t.out"); });
  const LogCapture log;
  ingest(/*isDiskFull=*/true);
  ingest(/*isDiskFull=*/true);
  EXPECT_EQ(log.count("Failed to persist!"), 2);

  write("t.out", std::nullopt);
  write("t.out", oldFile);
  node.startDaemon();
  EXPECT_TRUE(isStored(old));
}

TEST_F(Lifecycle, AWriteThatFailsWhenTheFileIsInPlaceLosesNothing) {
  const auto old = ingest();
  for (int round = 0; round < 30; ++round) {
    // A cut may strike either of the two writes or neither, so the outcome of the requests is not
    // checked. What counts is that the old message is there after each of the thirty rounds. The
    // fault is switched off before the start, so that it strikes only the writes of these
    // requests.
    EdgeFaults::current().setRate(EdgeFault::fileWriteIsCut, 2);
    for (int count = 0; count < 2; ++count) program.ask(&Client::ingestMessage, makeMessage("MWFS"));
    EdgeFaults::current().setRate(EdgeFault::fileWriteIsCut, 0);
    node.startDaemon();
    ASSERT_TRUE(isStored(old)) << round;
  }
}

TEST_F(Lifecycle, WhatAFullDiskHasRefusedIsSavedOnceThereIsRoom) {
  EdgeFaults::current().setRate(EdgeFault::fileWriteFails, 1);
  const auto uuid = ingest(/*isDiskFull=*/true);
  EdgeFaults::current().setRate(EdgeFault::fileWriteFails, 0);
  // No client asks for anything in this minute, so the message can reach the disk only if the
  // daemon tries again by itself.
  simulation.runFor(1min);
  node.startDaemon();
  EXPECT_TRUE(isStored(uuid));
}

TEST_F(Lifecycle, ADamagedFileIsSetAsideAndTheDaemonStartsAfresh) {
  // The three kinds of damage are a file with no content, one that lacks its last byte and one
  // with a single flipped bit.
  const std::function<void(ByteString&)> damages[] = {
      [](ByteString& file) { file.clear(); },
      [](ByteString& file) { file.pop_back(); },
      [](ByteString& file) { file.front() ^= 1; },
  };
  for (const auto& damage : damages) {
    const auto uuid = ingest();
    auto file = read("t.out").value();
    damage(file);
    write("t.out", file);
    node.startDaemon();
    EXPECT_EQ(read("t.out.damaged"), file);
    // The fresh daemon has forgotten the group along with the message. Registering it again below
    // is also what lets the next round ingest.
    EXPECT_EQ(program.ask(&Client::getMessageForUUID, uuid).error, ErrorCode::notRegistered);
    EXPECT_FALSE(program.ask(&Client::registerMessageGroup, GroupType::networkActivity));
  }
}

TEST_F(Lifecycle, AFileOfAnotherBuildOrWithoutItsKeyIsRemoved) {
  write("t.key", std::nullopt);
  node.startDaemon();
  EXPECT_FALSE(read("t.out"));

  // This file is written by the daemon's own class and can be deciphered, so only the build
  // version in it is at odds. Such a file is removed, whereas a damaged one would be kept as
  // t.out.damaged.
  node.administer([&] {
    const auto root = archive(Dictionary{{"RS_BUILD_VERSION_PERSIST_KEY", "another"}});
    PersistenceFile{directory}.write(PersistedState::fromRootArchive(root).value());
  });
  node.startDaemon();
  EXPECT_FALSE(read("t.out"));
  EXPECT_FALSE(read("t.out.damaged"));
}

TEST_F(Lifecycle, AnEntryThatCannotBeReadLosesNoOther) {
  const auto uuid = ingest();
  node.administer([&] {
    PersistenceFile file{directory};
    auto state = std::get<PersistedState>(file.read());
    // A UUID stands where a count belongs, and a plain text where the populator's state belongs.
    // Both entries are given up separately: the message is still found, and the usage of the last
    // process reads as an empty dictionary.
    state.put(persisted::usage, Dictionary{{"Persist Calls", UUID{}}});
    state.put(persisted::populator, "nonsense");
    file.write(state);
  });
  node.startDaemon();
  EXPECT_TRUE(isStored(uuid));
  EXPECT_EQ(usageOf("Module_Engine")["Work Bin: Last PID Work"], Dictionary{});
}

TEST_F(Lifecycle, EachEndIsAccountedForInTheNextProcess) {
  EXPECT_EQ(node.terminateDaemon(), 143);
  EXPECT_EQ(program.ask(&Client::getUsageStats).error, connectionError(msgport::Failure::noSuchService));
  node.startDaemon();
  EXPECT_FALSE(program.ask(&Client::killDaemon));
  // The request is answered before the process has ended, so the simulation must settle before the
  // exit status is read.
  simulation.settle();
  EXPECT_EQ(node.daemon().exitStatus(), 143);
  node.startDaemon();
  ingest();
  node.startDaemon();

  // Three daemons have ended by now: one was terminated, one was asked to end, and one was
  // replaced while it ran. The sums therefore show two graceful ends and one unknown. The third
  // daemon is also the "last" one, with the single ingested message, while the present daemon has
  // ingested none and has no such entry.
  const auto engine = usageOf("Module_Engine");
  const auto& last = engine["Work Bin: Last PID Work"];
  const auto& sums = engine["Work Bin: Previous PIDs Work"];
  EXPECT_EQ(engine["Unpersisted Count"], 1);
  EXPECT_TRUE(engine["Client: Ingest Message"].isNull());
  EXPECT_EQ(last["Client: Ingest Message"], 1);
  EXPECT_EQ(last["Terminations - Unknown"], 1);
  EXPECT_EQ(sums["Terminations - Unknown"], 1);
  EXPECT_EQ(sums["Terminations - Graceful"], 2);
  EXPECT_EQ(sums["Unpersisted Count"], 3);
  EXPECT_TRUE(sums["Persist file creation Date"].get<Date>());
  // A process number and a date cannot be added up, so the sums leave them out.
  EXPECT_TRUE(sums["Last Persisted PID"].isNull() && sums["Last Persisted Date"].isNull());
  EXPECT_EQ(usageOf("Module_CTP")["Work Bin: Previous PIDs Work"]["Terminations - Graceful"], 2);
}

TEST_F(Lifecycle, ALateDriverHoldsUpOtherClientsAndTheEndOnlyForSeconds) {
  node.radio().join("Attic");
  EdgeFaults::current().setRate(EdgeFault::driverRequestIsLate, 1);
  AnalyticsNode::Program other{node};
  auto start = now();
  // The query is sent without waiting, so its late driver request is still pending when the other
  // client asks for something. That client must be served within 15 seconds all the same.
  program.client.queryNetworkActivity({});
  EXPECT_FALSE(other.ask(&Client::registerMessageGroup, GroupType::metricsService));
  EXPECT_LT(now() - start, 15s);

  start = now();
  program.client.queryNetworkActivity({});
  // Gives the query time to reach the daemon, so that the termination comes in the middle of the
  // work.
  simulation.runFor(100ms);
  EXPECT_EQ(node.terminateDaemon(), 143);
  EXPECT_LT(now() - start, 15s);
}

TEST_F(Lifecycle, TheEndDoesNotWaitForARowOfSlowRequests) {
  node.radio().join("Attic");
  EdgeFaults::current().setRate(EdgeFault::driverRequestIsLate, 1);
  std::list<AnalyticsNode::Program> crowd;
  // Each of the five programs starts a study that meets a late driver. Waiting for them one after
  // another would add up their delays; the limit of 10 seconds holds for the whole row.
  for (auto count = 0; count < 5; ++count) crowd.emplace_back(node).client.trigger11axPerfStudy();
  simulation.runFor(100ms);
  const auto start = now();
  EXPECT_EQ(node.terminateDaemon(), 143);
  EXPECT_LE(now() - start, 10s);
}

TEST_F(Lifecycle, ASecondDaemonEndsWithoutTouchingTheFile) {
  const auto file = read("t.out");
  Process second{node.machine, {"/usr/libexec/radiostatd"}};
  // The second process goes through the same launch() while the first daemon is still running. It
  // must give up with status 1, and the file must have the same bytes afterwards.
  second.run([] { SerialQueue{"main"}.async(launch); });
  simulation.settle();
  EXPECT_EQ(second.exitStatus(), 1);
  EXPECT_EQ(read("t.out"), file);
}

TEST_F(Lifecycle, ASecondLaunchEventDoesNotExtendTheHold) {
  const auto isHeld = [&] {
    return node.daemon().run([] { return ActivityTransaction::count("morvanesys.radiostat.keepalive"); }) == 1;
  };
  // The events come at 0 s and 14 s, and the hold is checked at 14 s and 28 s. At 31 s it must be
  // over, since it counts from the first event; counted from the second, it would last until 44 s.
  for (const auto* event : {"morvanesys.noticehub.matching", "morvanesys.telem.launch.wifi"}) {
    node.administer([&] { postNotice(event); });
    simulation.runFor(14s);
    EXPECT_TRUE(isHeld());
  }
  simulation.runFor(3s);
  EXPECT_FALSE(isHeld());
}

TEST_F(Lifecycle, ReloadingThePopulatorSaysWhatIsWrongWithTheFile) {
  constexpr auto reload = ManagementCommand::reloadViaUnpersist;
  EXPECT_EQ(command(reload).result.value()["Success"], true);

  // Three bytes cannot be deciphered, which is reported without removing the file. Once the key is
  // gone too, the first reload reports the missing key and removes the file, so the same command
  // then finds no file at all.
  write("t.out", ByteString{1, 2, 3});
  auto answer = command(reload);
  EXPECT_EQ(answer.error, ErrorCode::internalError);
  EXPECT_EQ(answer.result, (Dictionary{{"Command", 0}, {"Success", false}, {"Details", "Cipher failed"}}));

  write("t.key", std::nullopt);
  EXPECT_EQ(command(reload).error, ErrorCode::noObscureKeyFile);
  EXPECT_EQ(command(reload).error, ErrorCode::noPersistenceFile);

  command(ManagementCommand::persist);
  EXPECT_FALSE(command(reload).error);
  command(ManagementCommand::removePersistFiles);
  EXPECT_EQ(command(reload).error, ErrorCode::noPersistenceFile);

  // The known commands are numbered 0 to 8. The number 9 is answered as unsuccessful, but without
  // an error or details.
  answer = command(ManagementCommand{9});
  EXPECT_FALSE(answer.error);
  EXPECT_EQ(answer.result, (Dictionary{{"Command", 9}, {"Success", false}}));
}

TEST_F(Lifecycle, TheWorkReportTellsWhatEachHourHasAdded) {
  ingest();
  ingest();
  simulation.runFor(1h);
  ingest();
  simulation.runFor(167h);

  // One hour and 167 more make 168 hourly reports, which is one week. Each report holds only what
  // its own hour has added: two messages in the first, one in the second and none in the third.
  // The mark for the first week is true in exactly one of them.
  const auto reports = node.events("morvanesys.radiostatd.workreport");
  ASSERT_EQ(reports.size(), 168);
  EXPECT_EQ(reports[0]["client_IngestMessage"], 2);
  EXPECT_EQ(reports[1]["client_IngestMessage"], 1);
  EXPECT_EQ(reports[2]["client_IngestMessage"], 0);
  EXPECT_EQ(reports[1]["engine_Uptime"], 3600);
  EXPECT_EQ(reports[1]["log_WorkReport"], 1);
  EXPECT_EQ(reports[0]["ctp_UnpersistedCalls"], 1);
  EXPECT_EQ(reports[0]["debug_profileInstalled"], false);
  EXPECT_EQ(std::ranges::count(reports, true, [](const auto& report) { return report["singleAgg_InFirstWeek"]; }), 1);
}

}  // namespace
}  // namespace radiostatd
