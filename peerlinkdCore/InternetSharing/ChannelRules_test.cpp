/*
 * Tabulates the rules of the requester and of the provider, with rows chosen where two conditions
 * hold at once and their order decides the result.
 */
#include "peerlinkdCore/InternetSharing/ChannelRules.h"

#include <gtest/gtest.h>

namespace peerlink {
namespace {

TEST(ChannelRules, TheRequesterAsksWhenItsRadioWouldHaveToSwitch) {
  using enum InternetSharingPolicyChannelState;
  // Own channel 6 and provider channel 100 with one preferred channel give on2_4GHz, because DFS
  // is not considered below two preferred channels. Channels 52 and 149 with three give
  // dfsChannel, as DFS on either side outranks a mere difference.
  const struct {
    std::uint32_t own;
    bool isDualBand;
    std::uint32_t provider;
    std::size_t preferredChannels;
    std::optional<InternetSharingPolicyChannelState> reason;
  } rows[] = {
      {6, false, 6, 2, on2_4GHz},
      {6, true, 6, 2, {}},
      {36, false, 36, 2, {}},
      {0, false, 0, 2, noInfrastructure},
      {0, true, 149, 1, {}},
      {6, false, 100, 1, on2_4GHz},
      {36, true, 149, 2, differentChannel},
      {36, true, 100, 2, dfsChannel},
      {52, false, 149, 3, dfsChannel},
  };
  for (const auto& [own, isDualBand, provider, preferredChannels, reason] : rows) {
    EXPECT_EQ(
        reasonToRequestInternet({ChannelInformation{own}, isDualBand}, ChannelInformation{provider}, preferredChannels),
        reason)
        << own << " and " << provider;
  }
  // Channel number 5 exists in both bands. The flag keeps the first from counting as 2.4 GHz, and
  // makes it differ from the plain 5.
  const ChannelInformation on6GHz{5, {ChannelFlag::band6GHz}};
  EXPECT_FALSE(reasonToRequestInternet({on6GHz}, on6GHz, 2));
  EXPECT_EQ(reasonToRequestInternet({on6GHz}, ChannelInformation{5}, 2), differentChannel);
}

TEST(ChannelRules, TheProviderJudgesByTheRequestersRadioAndItsOwnPreferredChannels) {
  using enum InternetSharingPolicyChannelState;
  // The two results are independent: a list of only channel 100 gives sameChannel, yet its DFS
  // channel means that the parent is not kept.
  const struct {
    std::uint32_t requester;
    bool isDualBand;
    std::vector<Channel> preferredChannels;
    InternetSharingPolicyChannelState state;
    bool keepsParent;
  } rows[] = {
      {6, false, {{149}}, on2_4GHz, false},         {0, false, {{149}}, noInfrastructure, true},
      {6, true, {{149}}, sameChannel, true},        {36, false, {}, differentChannel, true},
      {36, false, {{100}}, sameChannel, false},     {36, true, {{36}, {149}}, differentChannel, true},
      {36, true, {{36}, {100}}, dfsChannel, false},
  };
  for (const auto& [requester, isDualBand, preferredChannels, state, keepsParent] : rows) {
    // Both expectations below share this trace, which tells the row that failed.
    SCOPED_TRACE(fmt::format("{} with {}", requester, textOf(preferredChannels)));
    const RequesterRadio radio{ChannelInformation{requester}, isDualBand};
    EXPECT_EQ(channelStateOfRequester(radio, preferredChannels), state);
    EXPECT_EQ(parentCanRunWithoutSharing(radio, preferredChannels), keepsParent);
  }
}

}  // namespace
}  // namespace peerlink
