/*
 * Checks the exact messages for mistakes in a settings file, from syntax to single values.
 * `complaintAbout` walks a file the way a program would and stops at the first error, so each text
 * below has one mistake at most.
 */
#include "platform/system/Setting.h"

#include <gtest/gtest.h>

namespace platform {
namespace {

/// Reads a file as a program would, and returns the complaint.
std::string complaintAbout(std::string_view text) {
  try {
    for (const auto& network : Setting::fromText("a.json", text)["Networks"].elements()) {
      network.allowOnly({"SSID", "Password", "Channel"});
      // This checks only that the key is there. The optional keys below may be absent, and are
      // checked for type and range if present.
      network["SSID"].required();
      network["Password"].text();
      network["Channel"].integer(1, 165);
    }
    return "";
  } catch (const SettingError& error) {
    return error.what();
  }
}

TEST(Setting, NamesTheFileTheLineOrKeyAndWhatWasExpectedButNoValue) {
  // Each pair is a text and its complaint, which is empty for a correct file. Channel 165 is the
  // upper bound and passes, while 0 lies just below the lower one. The password 12345678 must not
  // appear in its message.
  const std::pair<std::string_view, std::string_view> files[] = {
      {R"({"Networks": [{"SSID": "a", "Channel": 165}]})", ""},
      {"{\n\"Networks\": [],\n\"Password\" \"secret\"}", "a.json: line 3: syntax error; expected ':'"},
      {"{\n\"Password\": \"secret\n}", "a.json: line 2: syntax error"},
      {"[]", "a.json: expected an object"},
      {R"({"Networks": {}})", "a.json: Networks: expected a list"},
      {R"({"Networks": [{"SSID": "a"}, {}]})", "a.json: Networks[1].SSID: expected a value"},
      {R"({"Networks": [{"SSID": "a", "Password": 12345678}]})", "a.json: Networks[0].Password: expected a text"},
      {R"({"Networks": [{"SSID": "a", "Channel": 0}]})",
       "a.json: Networks[0].Channel: expected an integer from 1 to 165"},
      {R"({"Networks": [{"ssid": "a"}]})",
       "a.json: Networks[0].ssid: expected one of the keys SSID, Password, Channel"},
  };
  for (const auto& [text, complaint] : files) EXPECT_EQ(complaintAbout(text), complaint);
}

}  // namespace
}  // namespace platform
