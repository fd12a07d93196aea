/*
 * Checks the schema, the message type, its two outward forms and the templates. The schema test
 * and the round trip walk over every record, so a new record is covered without a new test; the
 * others pin exact values for a few records. The round trip relies on fillEverything, which
 * recurses through the sub-messages and carries one running number through them.
 */
#include "frameworks/radiostat/Message.h"

#include <set>

#include <gmock/gmock.h>

#include "frameworks/radiostat/MessageForms.h"
#include "frameworks/radiostat/Templates.h"
#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"
#include "platform/system/Directories.h"

namespace radiostat {
namespace {

using platform::Array;
using platform::Dictionary;
using ::testing::ElementsAre;

/// Sets every field, each number to a value of its own. This ends only if no record contains itself.
void fillEverything(Message& message, std::int64_t& next) {
  for (std::size_t index = 0; index < message.record().fields.size(); ++index) {
    const FieldKey key{&message.record(), index};
    // The sign alternates and the magnitude grows by 977: 1 gives -978, then 1955, then -2932.
    // Signed fields thus meet negative numbers, and unsigned ones meet numbers that must be cut.
    next = -next - (next > 0 ? 977 : -977);
    switch (key.field().shape()) {
      case FieldShape::number:
        message.set(NumberKey{key}, next);
        break;
      case FieldShape::numbers:
        // The zero shows that an element of a list is kept even when its value is 0.
        for (const auto number : {next, std::int64_t{0}}) message.append(NumbersKey{key}, number);
        break;
      case FieldShape::text:
        message.set(TextKey{key}, std::to_string(next));
        break;
      case FieldShape::message:
        fillEverything(message.edit(MessageKey{key}), next);
        break;
      case FieldShape::messages:
        // The reference from append is used up before the next append, which may move the
        // elements. The second element stays empty, so the round trip also covers an element
        // without fields.
        fillEverything(message.append(MessagesKey{key}), next);
        message.append(MessagesKey{key});
        break;
    }
  }
}

TEST(Schema, KeysAreUniqueAndSubRecordsExist) {
  // One set holds record keys, class names and field keys together, so a clash between the kinds
  // fails as well.
  std::set<std::string> keys;
  for (const auto& record : schema::records) {
    EXPECT_TRUE(keys.emplace(record.key).second) << record.key;
    EXPECT_TRUE(keys.emplace(record.className).second) << record.className;
    for (const auto& field : record.fields) {
      const auto key = fmt::format("{}_{}", record.key, field.name);
      EXPECT_TRUE(keys.insert(key).second) << key;
      // The two sides must agree: a sub-message has to name a record that has a row, and a plain
      // field must not name one.
      EXPECT_EQ(findRecordIndex(field.record).has_value(), field.type == FieldType::message) << key;
      // FieldSchema::shape() tests for text before it looks at isRepeated, so a repeated text
      // would be handled as a single one.
      EXPECT_FALSE(field.type == FieldType::text && field.isRepeated) << key;
    }
  }
}

TEST(Message, EveryRecordSurvivesItsDictionaryForm) {
  std::int64_t next = 1;
  for (const auto& record : schema::records) {
    Message message{record};
    fillEverything(message, next);
    message.setUUID("an identity");
    message.setMetricID(7);
    EXPECT_EQ(messageFromDictionary(toDictionary(message)), message) << record.key;
  }
}

TEST(Message, MetricBytesHoldTheSetFieldsByPosition) {
  Message peer{"NWAPS"};
  peer.set("NWAPS_rssiValue", -52);
  peer.set("NWAPS_hashID", "ap");
  peer.append("NWAPS_ccas").set("NWASB_residentTime", 300);
  // Calling edit is enough to set the field. It appears in the bytes as position 11 with a count
  // of 0 fields.
  peer.edit("NWAPS_completions");
  EXPECT_THAT(metricData(peer), testing::ElementsAre(/*fields*/ 4, /*hashID*/ 0, 2, 'a', 'p', /*ccas*/ 2, 1, 1, 1, 0xAC,
                                                     0x02, /*completions*/ 11, 0, /*rssiValue*/ 12, 103));
}

TEST(Message, NumbersTakeTheWidthOfTheirField) {
  Message peer{"NWAPS"};
  // The bit above the 32 of the field is dropped, which leaves 5.
  peer.set("NWAPS_ccaValue", (std::uint64_t{1} << 32) + 5);
  // 0xFFFFFFCC is 2^32 - 52, so the signed 32-bit field reads it as -52.
  peer.set("NWAPS_rssiValue", 0xFFFFFFCCU);
  EXPECT_EQ(peer.u64("NWAPS_ccaValue"), 5U);
  EXPECT_EQ(peer.i64("NWAPS_rssiValue"), -52);
  EXPECT_EQ(dictionaryRepresentation(peer), (Dictionary{{"ccaValue", 5}, {"rssiValue", -52}}));
  // Position 12 comes before 16 although ccaValue was set first: the order is that of the schema.
  EXPECT_THAT(metricData(peer), ElementsAre(2, 12, 103, 16, 5));

  EXPECT_EQ(peer.u32("NWACS_channel"), 0U);
  // Reading through a sub-message that is not set gives zeros and does not create it, as the next
  // check shows.
  EXPECT_EQ(peer.sub("NWAPS_completions").u32("NWATC_noack"), 0U);
  EXPECT_FALSE(peer.has("NWAPS_completions"));
}

TEST(Message, SubtractingReachesListsAndSubMessages) {
  Message before{"TELEMHES"}, after{"TELEMHES"};
  before.set("TELEMHES_heTxtbppdu", 10);
  after.set("TELEMHES_heTxtbppdu", 4);
  after.set("TELEMHES_heColormissCnt", 3);
  before.append("TELEMHES_rxherus", 1);
  for (const int count : {5, 6}) after.append("TELEMHES_rxherus", count);
  before.edit("TELEMHES_omicntrs").set("TELEMOMIC_heOmitxDur", 20);
  after.edit("TELEMHES_omicntrs").set("TELEMOMIC_heOmitxDur", 50);

  // 4 - 10 wraps at 32 bits to 0xFFFFFFFA. The second element of rxherus and heColormissCnt have
  // no counterpart in the earlier message and stay whole.
  EXPECT_EQ(dictionaryRepresentation(after.subtracting(before)),
            (Dictionary{{"heTxtbppdu", 0xFFFFFFFAU},
                        {"heColormissCnt", 3},
                        {"rxherus", Array{4, 6}},
                        {"omicntrs", Dictionary{{"heOmitxDur", 30}}}}));
}

TEST(Message, WhatTheSchemaLacksIsSkipped) {
  const platform::LogCapture log;
  // Five values are skipped: the text for a number, the key of another record, the unknown key,
  // the slowNotice inside slowNotice, and the 7 in a list of messages.
  const Dictionary fields{
      {"SWFR_timestamp", "a text"},
      {"DPSN_cca", 1},
      {"SWFR_unknown", 1},
      {"SWFR_usbEvent", Dictionary{{"USBEN_usbTotals", 2.0}}},
      {"SWFR_slowNotice", Dictionary{{"SWFR_slowNotice", Dictionary{}}}},
      {"SWFR_linkQualSamples", Array{7, Dictionary{{"RSTTELEMLQM_rSSI", std::int8_t{-60}}}}},
  };
  const auto message = messageFromDictionary({{"key", "SWFR"}, {"uuid", "U"}, {"fields", fields}});
  ASSERT_TRUE(message);
  // The emptied slowNotice is still set, and the singular and plural keys have landed in usbEvents
  // and usbTotal.
  EXPECT_EQ(description(*message),
            "SWFR {linkQualSamples = [{rSSI = -60}], slowNotice = {}, usbEvents = [{usbTotal = 2}]}");
  EXPECT_EQ(log.count("Skipped 5 values"), 1U);

  EXPECT_FALSE(messageFromDictionary({{"key", "Nothing"}, {"uuid", "U"}, {"fields", Dictionary{}}}));
  EXPECT_FALSE(messageFromDictionary({{"key", "SWFR"}, {"uuid", "U"}, {"fields", 1}}));
}

TEST(Templates, BelongToGroupsAndGiveNewIdentities) {
  const auto first = makeMessage(GroupType{4}, "DPSR"), second = makeMessage(GroupType{4}, "DPSR");
  ASSERT_TRUE(first && second);
  EXPECT_NE(first->uuid(), second->uuid());
  // This is 0x90068, the identifier in the row of DPSR.
  EXPECT_EQ(first->metricID(), 589928U);
  // DPSR has a template in group 4 alone. 68 is 64 + 4, so a bit test that lets the shift wrap
  // would take it for group 4.
  for (const auto group : {-1, 0, 1, 3, 5, 68}) EXPECT_FALSE(makeMessage(GroupType{group}, "DPSR")) << group;
}

TEST(Templates, AStrayFileCostsOnlyItself) {
  platform::Simulation simulation;
  constexpr GroupType activity{3};
  // Nothing has been written yet, so the model cannot be complete.
  EXPECT_FALSE(readModel(activity).isComplete);

  writeModels(platform::resourceDirectory());
  const auto whole = readModel(activity);
  EXPECT_TRUE(whole.isComplete);
  EXPECT_TRUE(whole.templates.contains("NWA"));
  EXPECT_FALSE(whole.templates.contains("DPSR"));

  // Puts an empty file among those of group 3; the templates read before must come back unchanged.
  platform::Files::current().replace(platform::resourceDirectory() / "radiostat/resources/3/A.txt", {});
  const auto withStray = readModel(activity);
  EXPECT_FALSE(withStray.isComplete);
  EXPECT_EQ(withStray.templates, whole.templates);
}

}  // namespace
}  // namespace radiostat
