/*
 * Pins down the edge cases of small helpers: sets, boolean expressions, predicates, texts,
 * formulas, flags, lists and random numbers. Where there are many cases, a table of inputs and
 * expected results is walked in a loop. The expression and predicate tests also record which
 * conditions are asked, so that the evaluation itself is tested along with its result.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <limits>
#include <map>

#include "framework/utils/bool_expression.h"
#include "framework/utils/collections.h"
#include "framework/utils/display_text.h"
#include "framework/utils/enums.h"
#include "framework/utils/numbers.h"
#include "framework/utils/ordered_set.h"
#include "platform/core/random.h"

namespace game {
namespace {

using ::testing::ElementsAre;

TEST(OrderedSetTest, RemembersTheOrder) {
  OrderedSet<std::string> set;
  const auto elements = [&] { return std::vector(set.begin(), set.end()); };
  EXPECT_THROW(set.First(), InvalidOperationException);
  for (const auto* item : {"a", "b", "c"}) EXPECT_TRUE(set.Add(item));
  EXPECT_FALSE(set.Add("b"));
  EXPECT_THAT(elements(), ElementsAre("a", "b", "c"));
  EXPECT_TRUE(set.Remove("b"));
  EXPECT_FALSE(set.Remove("b"));
  // An element that comes back after its removal goes to the end, not to its old place.
  set.Add("b");
  EXPECT_THAT(elements(), ElementsAre("a", "c", "b"));
  // The argument refers to the very element that gets destroyed. Remove copes because it looks the
  // item up first and then goes by the iterator alone.
  set.Remove(set.First());
  EXPECT_EQ(set.First(), "c");
}

// & binds tighter than |: for "a|b&c" with "a", c fails, b is skipped and a decides. White space
// is dropped at the outer ends only, so "us | ca" compares " ca" and "us ".
TEST(BoolExpressionTest, Evaluates) {
  const struct {
    const char* expression;
    const char* value;
    bool result;
    // The literals in the order of their comparison: the right operand first, the left one only if
    // it can still change the result. For "us&ca" with "us", "ca" fails and "us" isn't asked.
    std::vector<std::string> asked;
  } cases[] = {
      {" us ", "us", true, {"us"}},
      {"us", "ca", false, {"us"}},
      {"us|ca", "ca", true, {"ca"}},
      {"us&ca", "us", false, {"ca"}},
      {"!us&!ca", "de", true, {"ca", "us"}},
      {"!us&!ca", "us", false, {"ca", "us"}},
      {"a|b&c", "a", true, {"c", "a"}},
      {"(a|b)&c", "a", false, {"c"}},
      {"!(a|b)", "a", false, {"b", "a"}},
      {"!!a", "a", true, {"a"}},
      {"us | ca", "ca", false, {" ca", "us "}},
  };
  for (const auto& [expression, value, result, asked] : cases) {
    std::vector<std::string> literals;
    const auto compare = [&](std::string_view literal, std::string_view with) {
      literals.emplace_back(literal);
      return literal == with;
    };
    EXPECT_EQ(BoolExpressionEvaluator::Evaluate(expression, value, compare), result) << expression;
    EXPECT_EQ(literals, asked) << expression;
  }
  // Blank texts, missing operands and stray or empty brackets raise an exception instead of
  // counting as false.
  for (const auto* malformed : {"", "  ", "a&", "&a", "!", "a)", "(a", "()", ")("})
    EXPECT_THROW(BoolExpressionEvaluator::Evaluate(malformed, "a", std::equal_to<>()), FormatException) << malformed;
}

TEST(MultiPredicateTest, AsksEveryConditionThatStillCounts) {
  MultiPredicate all(MultiPredicate::Operation::And);
  MultiPredicate any(MultiPredicate::Operation::Or);
  // Without conditions both operations give true, Or included.
  EXPECT_TRUE(all.Invoke() && any.Invoke());
  int asked = 0;
  const auto yes = [&] { return ++asked > 0; };
  const auto no = [&] { return ++asked < 0; };
  // A condition counts only while its subscription lives, so these are held to the end of the
  // test.
  const Subscription kept[] = {all.Add(yes), any.Add(no), any.Add(yes)};
  {
    const auto first = all.Add(no);
    const auto second = all.Add(yes);
    EXPECT_FALSE(all.Invoke());
    // All three are asked, although the second has already settled the result.
    EXPECT_EQ(asked, 3);
  }
  // The block's end has dropped its two conditions, and with them the one that failed.
  EXPECT_TRUE(all.Invoke() && any.Invoke());
}

TEST(DisplayTextTest, ShortensNumbers) {
  // From 10'000 on three digits are kept, so 99'999 gives "99.9K". Negative numbers are written in
  // full, and T is the last unit, so the greatest value has more digits.
  const std::pair<std::int64_t, std::string> cases[] = {
      {-5, "-5"},
      {std::numeric_limits<std::int64_t>::min(), "-9223372036854775808"},
      {9'999, "9999"},
      {10'000, "10.0K"},
      {12'399, "12.3K"},
      {12'400, "12.4K"},
      {99'999, "99.9K"},
      {100'000, "100K"},
      {999'999, "999K"},
      {1'000'000, "1.00M"},
      {1'239'999, "1.23M"},
      {12'345'678, "12.3M"},
      {123'456'789, "123M"},
      {2'512'345'678, "2.51B"},
      {456'789'012'345, "456B"},
      {3'456'789'012'345, "3.45T"},
      {456'789'012'345'678, "456T"},
      {std::numeric_limits<std::int64_t>::max(), "9223372T"},
  };
  for (const auto& [value, text] : cases) EXPECT_EQ(ToShortString(value), text);
  // The fraction is cut before the length is judged, so this stays below the 10'000 where
  // shortening starts.
  EXPECT_EQ(ToShortString(9'999.9), "9999");
  EXPECT_EQ(ToShortString(std::numeric_limits<double>::infinity()), "-9223372036854775808");
}

TEST(DisplayTextTest, FormatsWhatComesFromOutside) {
  EXPECT_EQ(FormatOrEmpty("{0} of {1}", 3, "5"), "3 of 5");
  EXPECT_EQ(FormatOrEmpty("Win"), "Win");
  // One argument too few, an open brace and a blank template: each ends as an empty text, not as
  // an exception.
  for (const auto* broken : {"{0} of {1}", "{", " "}) EXPECT_EQ(FormatOrEmpty(broken, 3), "") << broken;
}

TEST(DisplayTextTest, ReadsEveryScript) {
  using enum StringComparison;
  // The no-break space and the ideographic space count as white space too.
  EXPECT_FALSE(HasValue("") || HasValue(" \t\u00A0\u3000"));
  EXPECT_TRUE(HasValue(" \u5175 "));
  // Ignoring case has to work for Cyrillic letters as well, not just for ASCII.
  EXPECT_TRUE(Contains("T-34 \u0422\u0430\u043D\u043A", "\u0442\u0410\u041D", OrdinalIgnoreCase));
  EXPECT_TRUE(Contains("", "", OrdinalIgnoreCase) && Contains("Tiger", "ige", Ordinal));
  EXPECT_FALSE(Contains("Tiger", "tig", Ordinal) || Contains("Tiger", "tigers", OrdinalIgnoreCase));
}

TEST(NumbersTest, Formulas) {
  // 25 between 10 and 20 gives 15 / 10 = 1.5. Reflective jumps only beyond a limit: 3 + 2 = 5
  // equals the maximum and stays. The mean square of 1 and -7 is 50 / 2 = 25, its root 5.
  const std::pair<float, float> cases[] = {
      {Normalize(25, 10, 20), 1.5f},    {NormalizeClamp01(25, 10, 20), 1},
      {NormalizeClamp01(5, 10, 20), 0}, {Normalize0(5, 20), 0.25f},
      {Reflective(0.9f, 0.2f), 0},      {Reflective(0.1f, -0.2f), 1},
      {Reflective(3, 2, -5, 5), 5},     {CalculateRMS(std::vector{1.f, -7.f}), 5},
  };
  for (const auto& [value, expected] : cases) EXPECT_FLOAT_EQ(value, expected);

  // Digits are clamped to 0 through 9: 12 counts as 9, and 5e-10 is below 1e-9. For 0 and -1 the
  // bound is 0, which even equal numbers don't undercut.
  const struct {
    float left, right;
    int digits;
    bool areEqual;
  } pairs[] = {
      {0.1001f, 0.1f, 3, true}, {0.1001f, 0.1f, 4, false}, {1, 1, 0, false}, {5e-10f, 0, 12, true}, {1, 1, -1, false}};
  for (const auto& [left, right, digits, areEqual] : pairs)
    EXPECT_EQ(EqualsNDigitPrecision(left, right, digits), areEqual) << digits;
}

// Plane is bit 40, which would be lost if a helper passed the value through 32 bits.
enum class Kind : std::uint64_t { Infantry = 1, Tank = 4, Plane = 1ULL << 40 };

TEST(EnumsTest, NamesAndFlags) {
  // Names separated by commas are combined into one value of several flags.
  const auto both = ToEnumValue<Kind>("infantry, PLANE", true);
  EXPECT_TRUE(HasFlagNoBoxing(Kind::Plane, both));
  EXPECT_FALSE(HasFlagNoBoxing(both, ToEnumValue<Kind>("Tank")));
  EXPECT_THROW(ToEnumValue<Kind>("tank"), ArgumentException);
}

TEST(CollectionsTest, CutsLists) {
  std::vector list = {1, 1, 2, 3, 4};
  ResizeIfBigger(list, 10);
  // With a braced list Except returns a new list without duplicates and leaves its source alone;
  // the next check still finds all five elements.
  EXPECT_THAT(Except(list, {2, 4}), ElementsAre(1, 3));
  EXPECT_THAT(Shuffled(list), ::testing::UnorderedElementsAre(1, 1, 2, 3, 4));
  ResizeIfBigger(list, 3);
  EXPECT_THROW(ResizeIfBigger(list, -1), ArgumentOutOfRangeException);
  // With a vector Except changes the list itself and takes out one element per match: {1, 1, 2}
  // keeps a 1, and the absent 9 is ignored.
  Except(list, std::vector{1, 9});
  EXPECT_THAT(list, ElementsAre(1, 2));
  // Here the list to change is also the list of what to remove, so it must not be misread while it
  // shrinks.
  Except(list, list);
  EXPECT_THAT(list, ElementsAre());
}

TEST(CollectionsTest, CopiesDictionaries) {
  struct Frame {
    std::vector<std::pair<int, int>> Resolve(int /*reference*/) const { return {{7, 70}, {3, 30}}; }
  } frame;
  EXPECT_THAT(ToArray(frame.Resolve(0)), ElementsAre(7, 3));
  std::map<int, int> field = {{1, 1}, {3, 3}};
  // Merges into the field: 3 is overwritten, 7 is added, and 1, which the frame lacks, stays.
  ConvertToMapField(0, frame, field);
  EXPECT_EQ(field, (std::map<int, int>{{1, 1}, {3, 30}, {7, 70}}));
}

TEST(RandomTest, DrawsFromTheWholeRangeAndRepeatsWithItsSeed) {
  const auto draw = [] {
    Random::Seed(7);
    std::vector<int> numbers = {0, 0, 0, 0};
    // The upper bound is exclusive: a 4 would index past the four counters.
    for (int i = 0; i < 1'000; ++i) ++numbers[static_cast<std::size_t>(Random::Between(0, 4))];
    std::ranges::shuffle(numbers, Random());
    return numbers;
  };
  // About 250 draws are expected for each number, so 200 leaves room for chance.
  EXPECT_THAT(draw(), ::testing::Each(::testing::Gt(200)));
  EXPECT_EQ(draw(), draw());
  const std::vector<int> none;
  EXPECT_THROW(GetRandom(none), IndexOutOfRangeException);
  // A clash would be a matter of luck, so a single try would prove little.
  for (int i = 0; i < 1'000; ++i) EXPECT_NE(GetRandomPlayerName("Player7"), "Player7");
}

}  // namespace
}  // namespace game
