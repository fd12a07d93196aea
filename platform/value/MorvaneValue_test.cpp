/*
 * Exercises the C interface from C++. Values made through C calls are adopted into C++ values,
 * which then own them, and are lent back to the getters as borrowed references; the tests
 * therefore never call `MorvaneValueRelease`.
 */
#include "platform/value/MorvaneValue.h"

#include <gtest/gtest.h>

#include "platform/value/ValueRef.h"

namespace platform {
namespace {

TEST(ValuesInC, ComeBackAsTheyWereMadeAndAsNoOtherKind) {
  // The other thirteen bytes are zero. The data below uses the first three bytes, the UUID all
  // sixteen.
  const std::uint8_t bytes[16] = {1, 0, 3};
  bool boolean = false;
  double number = 0;
  std::size_t length = 0;
  std::int64_t code = 0;

  auto truth = adoptRef(MorvaneValueCreateBoolean(true));
  EXPECT_TRUE(MorvaneValueGetBoolean(borrowedRef(truth), &boolean) && boolean);
  // 0.5 has an exact form in 32 bits, so it can be compared with == after the conversion to and
  // from double.
  auto half = adoptRef(MorvaneValueCreateFloat(MorvaneValueKindFloat32, 0.5));
  EXPECT_EQ(MorvaneValueGetKind(borrowedRef(half)), MorvaneValueKindFloat32);
  EXPECT_TRUE(MorvaneValueGetFloat(borrowedRef(half), &number) && number == 0.5);
  auto date = adoptRef(MorvaneValueCreateDate(60));
  EXPECT_TRUE(MorvaneValueGetDate(borrowedRef(date), &number) && number == 60);
  auto data = adoptRef(MorvaneValueCreateData(bytes, 3));
  EXPECT_EQ(data, Value{ByteString({1, 0, 3})});
  auto uuid = adoptRef(MorvaneValueCreateUUID(bytes));
  EXPECT_EQ(MorvaneValueGetKind(borrowedRef(uuid)), MorvaneValueKindUUID);
  EXPECT_EQ(MorvaneValueGetBytes(borrowedRef(uuid), &length)[2], 3);
  EXPECT_EQ(length, sizeof bytes);
  // The C interface has no call that creates an error, so this one is built in C++.
  Value error{ErrorObject{"radio", -7}};
  EXPECT_STREQ(MorvaneValueGetError(borrowedRef(error), &code), "radio");
  EXPECT_EQ(code, -7);

  auto null = adoptRef(MorvaneValueCreateNull());
  // The three cases are a value of kind null, a value of another kind, and no value at all.
  for (const auto other : {borrowedRef(null), borrowedRef(data), MorvaneValueRef{}}) {
    EXPECT_FALSE(MorvaneValueGetBoolean(other, &boolean));
    EXPECT_FALSE(MorvaneValueGetFloat(other, &number));
    EXPECT_FALSE(MorvaneValueGetDate(other, &number));
    EXPECT_EQ(MorvaneValueGetError(other, &code), nullptr);
  }
  // A length without bytes is refused, and so is a kind that is not a number.
  EXPECT_EQ(MorvaneValueCreateData(nullptr, 1), nullptr);
  EXPECT_EQ(MorvaneValueCreateFloat(MorvaneValueKindText, 1), nullptr);
}

TEST(ValuesInC, ACopyIsEqualUntilItIsChangedAndLeavesTheOriginalAlone) {
  Value original{Dictionary{{"SSID", "Attic"}, {"RATES", Array{6, 12}}}};
  auto copy = adoptRef(MorvaneValueCopy(borrowedRef(original)));
  EXPECT_TRUE(MorvaneValueEqual(borrowedRef(copy), borrowedRef(original)));

  // The inner array is emptied in place through a borrowed reference. The copy then differs from
  // the original, which shows that nested values were copied too.
  MorvaneValueRemoveAll(MorvaneDictionaryGet(borrowedRef(copy), MorvaneTextKey("RATES")));
  EXPECT_FALSE(MorvaneValueEqual(borrowedRef(copy), borrowedRef(original)));
  EXPECT_TRUE(MorvaneDictionaryRemove(borrowedRef(copy), MorvaneTextKey("SSID")));
  // The second removal finds no entry and says so.
  EXPECT_FALSE(MorvaneDictionaryRemove(borrowedRef(copy), MorvaneTextKey("SSID")));
  // Emptying the array did not remove its entry, so the key is still there with an empty array.
  EXPECT_EQ(copy, Value(Dictionary{{"RATES", Array{}}}));
  MorvaneValueRemoveAll(borrowedRef(copy));
  EXPECT_EQ(MorvaneValueGetCount(borrowedRef(copy)), 0U);
  EXPECT_EQ(MorvaneValueGetCount(borrowedRef(original)), 2U);
}

}  // namespace
}  // namespace platform
