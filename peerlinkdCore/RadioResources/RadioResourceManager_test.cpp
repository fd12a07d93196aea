/*
 * Checks which request gets which time when several priorities compete, how granted time turns
 * into the channel sequence, and how preferred channels are counted. Bitmaps are written as four
 * slots that can be split into halves, which makes partial grants visible.
 */
#include "peerlinkdCore/RadioResources/RadioResourceManager.h"

#include <gmock/gmock.h>

#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"

namespace peerlink {
namespace {

using Priority = RadioSchedulePriority;
using NANBitmap::BandFlag;
using testing::ElementsAre, testing::IsEmpty, testing::SizeIs;
using enum TimeBitmap::Slot;

constexpr ChannelInformation six{6, ChannelFlag::width20MHz}, fortyFour{44, ChannelFlag::width20MHz};

struct RadioResourceManagerTest : testing::Test {
  // Throws if the 5 GHz band has no plan, so a radio with that band and a change after it are
  // needed first.
  const RadioResourceManager::BandPlan& plan() { return manager.plans().at(BandFlag::band5GHz); }

  std::vector<std::uint32_t> sequence() {
    std::vector<std::uint32_t> numbers;
    for (const auto& slot : manager.channelSequence()) numbers.push_back(slot.number());
    return numbers;
  }

  platform::Simulation simulation;
  platform::LogCapture log;
  RadioResourceManager manager;
};

TEST_F(RadioResourceManagerTest, GrantsEachSlotOnceToTheMostUrgentRequest) {
  manager.setNANRadio({.supportedBands = {BandFlag::band2_4GHz, BandFlag::band5GHz}});
  manager.insertSchedule({{six, TimeBitmap::full, TimeBitmap::full}, {fortyFour, TimeBitmap::full}}, Priority::data);
  // Channel 44 takes half of the second slot and all of the third. Channel 6 has no bitmap here
  // and gets nothing.
  manager.insertSchedule({{fortyFour, TimeBitmap{none, firstHalf, all, none}}, {six}}, Priority::userConfigured);
  manager.insertSchedule({{fortyFour, TimeBitmap{none, none, all, all}}}, Priority::infra);
  // Infra adds only the fourth slot to channel 44, since the third is taken. Data comes last
  // though it was inserted first: channel 6 gets the first slot and the rest of the second, and
  // nothing is free for its request for 44.
  EXPECT_THAT(plan().finalSchedule, ElementsAre(ChannelSchedule{fortyFour, TimeBitmap{none, firstHalf, all, all}},
                                                ChannelSchedule{six, TimeBitmap{all, secondHalf, none, none}}));
  EXPECT_EQ(manager.plans().at(BandFlag::band2_4GHz).finalSchedule, plan().finalSchedule);
  EXPECT_THAT(sequence(), IsEmpty()) << "the radio transfers no data";

  manager.removeSchedule(Priority::userConfigured);
  EXPECT_EQ(plan().finalSchedule.at(1), (ChannelSchedule{six, TimeBitmap{all, all, none, none}}));
}

TEST_F(RadioResourceManagerTest, CommitsToTheTimeThatIsOnAChannel) {
  manager.setNANRadio({.supportedBands = BandFlag::band5GHz, .supportsDataTransfer = true});
  manager.insertSchedule({{ChannelInformation::none, TimeBitmap{none, none, none, all}}}, Priority::scan);
  const TimeBitmap wanted{firstHalf, secondHalf, TimeBitmap::Slot{0x11}, all};
  manager.insertSchedule({{fortyFour, wanted}}, Priority::infra, true);
  EXPECT_THAT(sequence(), IsEmpty()) << "the change was deferred";
  ASSERT_THAT(plan().committedAvailability, SizeIs(1));
  EXPECT_EQ(plan().committedAvailability[0].control.rawValue, 0x0019);
  // The fourth slot went to the scan, on channel 0, and was taken out again when the plan was
  // committed.
  EXPECT_EQ(plan().occupiedSlots, wanted.removing({none, none, none, all}));

  // Nothing is held at this priority; the call only brings on the conversion that was deferred.
  // The eight half slots then appear twice.
  manager.removeSchedule(Priority::ranging);
  EXPECT_THAT(sequence(), ElementsAre(44, 0, 0, 44, 44, 44, 0, 0, 44, 0, 0, 44, 44, 44, 0, 0));
}

TEST_F(RadioResourceManagerTest, KeepsRequestsUntilThereIsANANRadio) {
  manager.insertSchedule({{six, TimeBitmap::full}}, Priority::infra);
  EXPECT_TRUE(log.contains("NAN is not configured!"));
  EXPECT_THAT(manager.plans(), IsEmpty());
  manager.setNANRadio({.supportedBands = BandFlag::band5GHz});
  // Setting the radio rebuilds nothing by itself. A later change does, even the removal of an
  // empty priority.
  manager.removeSchedule(Priority::scan);
  EXPECT_THAT(plan().finalSchedule, SizeIs(1));
}

TEST_F(RadioResourceManagerTest, CountsPreferredChannelsByBandAndNumber) {
  constexpr auto high = RadioResourceManager::UsagePreference::high, low = RadioResourceManager::UsagePreference::low;
  constexpr ChannelInformation one{1}, oneIn6GHz{1, ChannelFlag::band6GHz};
  for (const auto& channel : {one, oneIn6GHz, ChannelInformation{1, ChannelFlag::width20MHz}}) {
    manager.addInfraPreferredChannel(channel, high);
  }
  // No entry has this preference, so nothing is counted down. The next call takes channel 1 from
  // two references to one, and only the one after that erases it.
  manager.removeInfraPreferredChannel(one, low);
  manager.removeInfraPreferredChannel(one, high);
  ASSERT_THAT(manager.infraPreferredChannels(), SizeIs(2));
  EXPECT_TRUE(manager.infraPreferredChannels()[0].channel.flags().contains(ChannelFlag::width20MHz));
  manager.removeInfraPreferredChannel(one, high);
  ASSERT_THAT(manager.infraPreferredChannels(), SizeIs(1));
  EXPECT_EQ(manager.infraPreferredChannels()[0].channel, oneIn6GHz);
}

}  // namespace
}  // namespace peerlink
