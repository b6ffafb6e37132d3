#include "services/moderation/profanity_checker.h"

#include <gtest/gtest.h>

namespace game {
namespace {

TEST(ProfanityCheckerTest, FindsListedWordsBehindTheirDisguises) {
  const auto checker = New<ProfanityChecker>();
  checker->Init({.ReplacementList = {"1#i", "$#ss", "a#b#c"}, .SkipChars = ". "},
                {"helo", "hi", "Bad Word", "Дурак", "boss", "a+b"});
  const std::pair<const char*, bool> cases[] = {
      {"HELO", false},   {"hello", false},  {"hellllo", false}, {"he.l lo", false}, {"h1", false},
      {"word", false},   {"ДУРРАК", false}, {"bo$", false},     {"a+b", false},     {"..", false},
      {"othello", true}, {"hel", true},     {"дура", true},     {"aab", true},      {"h(i", true},
  };
  for (const auto& [name, isGood] : cases) EXPECT_EQ(checker->IsGoodWord(name), isGood) << name;

  EXPECT_FALSE(checker->UpdateList({"hi"}));
  EXPECT_TRUE(checker->UpdateList({"hi", "othello"}));
  EXPECT_FALSE(checker->IsGoodWord("othello"));
}

}  // namespace
}  // namespace game
