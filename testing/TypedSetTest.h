/*
 * Checks how typed sets turn a value into the bytes that a radio receives. A test lists cases for
 * `expectAccepted` or `expectRefused`; both go through `set` and `setBytes`, which script the
 * virtual radio for that type, call the library and leave what arrived in `sent`. Refusals are
 * also checked against the captured log.
 */
#pragma once

#include <gmock/gmock.h>

#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"
#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"
#include "platform/value/ValueRef.h"
#include "standins/radio/VirtualRadio.h"
#include "testing/Hex.h"
#include "testing/LibraryHandle.h"
#include "testing/RecordBytes.h"

namespace wlanctl {

using platform::Array, platform::Dictionary, platform::Value, platform::recordBytes;

inline ByteString textBytes(std::string_view text) { return platform::copyOf(platform::asBytes(text)); }

/// Returns `base` with these entries replaced. A null entry is removed.
inline Dictionary with(Dictionary base, const Dictionary& changes) {
  // A key that `base` lacks is added: {a: 1, b: 2} with {b: null, c: 3} gives {a: 1, c: 3}. The
  // cast gives both branches the type void.
  for (const auto& [key, value] : changes) value.isNull() ? void(base.remove(key)) : base.set(key, value);
  return base;
}

/// Runs typed sets against a radio whose answers the test decides, and records what arrives there.
class TypedSetTest : public testing::Test {
 protected:
  struct Sent {
    std::int32_t type;
    std::int32_t word;
    ByteString record;
    bool operator==(const Sent&) const = default;
  };

  struct Accepted {
    std::int32_t type;
    Value value;
    ByteString record;
  };

  enum Logging { logged, quiet };
  struct Refused {
    std::int32_t type;
    Value value;
    // A case may leave out its last members: a type and a value alone expect one log line and
    // `kM11ParamErr`.
    Logging logging = logged;
    std::int32_t status = kM11ParamErr;
  };

  /// The radio notes the sets of `type` in `sent` and answers them with `driverStatus`.
  void intercept(std::int32_t type) {
    // `driverStatus` is read when the set arrives, so a test may change it after this call.
    radio.script(Request{type}, standins::radio::Direction::set, [this, type](auto& call) {
      sent.push_back({type, call.value, platform::copyOf(call.input)});
      return driverStatus;
    });
  }

  std::int32_t setBytes(std::int32_t type, void* value, std::uint32_t size, std::int32_t index = 0) {
    // Earlier sets are dropped, so `sent` tells of this call alone.
    sent.clear();
    intercept(type);
    return Morvane80211Set(handle, type, index, value, size);
  }

  /// A null value stands for none.
  std::int32_t set(std::int32_t type, Value value = {}, std::int32_t index = 0) {
    // The reference is only borrowed; the parameter keeps the value alive until the call returns.
    return setBytes(type, value.isNull() ? nullptr : platform::borrowedRef(value), 8, index);
  }

  // Counts over the whole log so far, so a caller has to compare the numbers before and after a
  // set.
  std::size_t failureLines() const {
    return std::ranges::count_if(log.entries(), [](const auto& entry) {
      return entry.message.starts_with("Morvane80211SetWithIOCTL:") &&
             entry.message.find(" return ") != std::string::npos;
    });
  }

  void expectAccepted(std::initializer_list<Accepted> cases) {
    for (const auto& [type, value, record] : cases) {
      SCOPED_TRACE(fmt::format("type {}: {:.300}", type, value.description()));
      EXPECT_EQ(set(type, value), 0);
      // A failure here leaves the function, because `sent[0]` would not exist; the remaining cases
      // are then not run.
      ASSERT_EQ(sent.size(), 1U);
      EXPECT_EQ(platform::hexString(sent[0].record), platform::hexString(record));
    }
  }

  void expectRefused(std::initializer_list<Refused> cases) {
    for (const auto& [type, value, logging, status] : cases) {
      SCOPED_TRACE(fmt::format("type {}: {:.300}", type, value.description()));
      const auto linesBefore = failureLines();
      EXPECT_EQ(set(type, value), status);
      EXPECT_TRUE(sent.empty());
      EXPECT_EQ(failureLines() - linesBefore, logging == logged ? 1U : 0U);
    }
  }

  // Declared first, so that the simulation exists before the radio is looked up and the handle
  // opened, and outlives the handle.
  platform::Simulation simulation;
  platform::LogCapture log;
  standins::radio::VirtualRadio& radio = standins::radio::VirtualRadio::current();
  LibraryHandle handle{"en0"};
  std::vector<Sent> sent;
  std::int32_t driverStatus = 0;
};

}  // namespace wlanctl
