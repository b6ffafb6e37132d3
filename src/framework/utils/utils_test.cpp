#include <gmock/gmock.h>
#include <unicode/locid.h>

#include <algorithm>
#include <limits>

#include "framework/utils/bool_expression.h"
#include "framework/utils/display_text.h"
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
  set.Add("b");
  EXPECT_THAT(elements(), ElementsAre("a", "c", "b"));
  set.Remove(set.First());
  EXPECT_EQ(set.First(), "c");
}

TEST(BoolExpressionTest, Evaluates) {
  const struct {
    const char* expression;
    const char* value;
    bool result;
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
  for (const auto* malformed : {"", "  ", "a&", "&a", "!", "a)", "(a", "()", ")("})
    EXPECT_THROW(BoolExpressionEvaluator::Evaluate(malformed, "a", std::equal_to<>()), FormatException) << malformed;
}

TEST(MultiPredicateTest, AsksEveryConditionThatStillCounts) {
  MultiPredicate all(MultiPredicate::Operation::And);
  MultiPredicate any(MultiPredicate::Operation::Or);
  EXPECT_TRUE(all.Invoke() && any.Invoke());
  int asked = 0;
  const auto yes = [&] { return ++asked > 0; };
  const auto no = [&] { return ++asked < 0; };
  const Subscription kept[] = {all.Add(yes), any.Add(no), any.Add(yes)};
  {
    const auto first = all.Add(no);
    const auto second = all.Add(yes);
    EXPECT_FALSE(all.Invoke());
    EXPECT_EQ(asked, 3);
  }
  EXPECT_TRUE(all.Invoke() && any.Invoke());
}

TEST(DisplayTextTest, ShortensNumbers) {
  const auto device = icu::Locale::getDefault();
  UErrorCode status = U_ZERO_ERROR;
  icu::Locale::setDefault(icu::Locale::getUS(), status);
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
  icu::Locale::setDefault(icu::Locale::getGermany(), status);
  EXPECT_EQ(ToShortString(12'345), "12,3K");
  icu::Locale::setDefault(device, status);
}

TEST(DisplayTextTest, FormatsWhatComesFromOutside) {
  EXPECT_EQ(FormatOrEmpty("{0} of {1}", 3, "5"), "3 of 5");
  EXPECT_EQ(FormatOrEmpty("Win"), "Win");
  for (const auto* broken : {"{0} of {1}", "{", " "}) EXPECT_EQ(FormatOrEmpty(broken, 3), "") << broken;
}

TEST(RandomTest, DrawsFromTheWholeRangeAndRepeatsWithItsSeed) {
  const auto draw = [] {
    Random::Seed(7);
    std::vector<int> numbers = {0, 0, 0, 0};
    for (int i = 0; i < 1'000; ++i) ++numbers[static_cast<std::size_t>(Random::Between(0, 4))];
    std::ranges::shuffle(numbers, Random());
    return numbers;
  };
  EXPECT_THAT(draw(), ::testing::Each(::testing::Gt(200)));
  EXPECT_EQ(draw(), draw());
  const std::vector<int> none;
  EXPECT_THROW(GetRandom(none), IndexOutOfRangeException);
  for (int i = 0; i < 1'000; ++i) EXPECT_NE(GetRandomPlayerName("Player7"), "Player7");
}

}  // namespace
}  // namespace game
