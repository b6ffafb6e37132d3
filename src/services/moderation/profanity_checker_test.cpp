/*
 * Tests the profanity checker twice: with a few made-up words and rules, where each case shows one
 * trait of the matching, and with the lists that come with the client. The second test also runs
 * over the game's own texts, so a new entry that hits an ordinary word is noticed.
 */
#include "services/moderation/profanity_checker.h"

#include <gtest/gtest.h>

#include <nlohmann/json.hpp>
#include <regex>

#include "meta/config/words_blacklist.h"
#include "platform/core/json.h"
#include "platform/core/json_document.h"
#include "platform/device/application.h"
#include "platform/storage/files.h"

namespace game {
namespace {

std::shared_ptr<ProfanityEventBus> NewBus() {
  return New<ProfanityEventBus>(std::vector{std::make_shared<ProfanityListUpdatedEvent>()});
}

TEST(ProfanityCheckerTest, FindsListedWordsBehindTheirDisguises) {
  const auto bus = NewBus();
  const auto checker = New<ProfanityChecker>(bus);
  // The last rule has two '#' and must be ignored. If it were taken, 'a' would be replaced and
  // "a+b" would no longer be found.
  checker->Init({.ReplacementList = {"1#i", "$#ss", "a#b#c"}, .SkipChars = ". "},
                {"helo", "hi", "Bad Word", "Дурак", "boss", "a+b"});
  // Punctuation that is neither skipped nor replaced stands for itself: "a+b" is refused as
  // listed, while "aab" and "h(i" pass. "hel" and "дура" pass because they are only parts of
  // listed words.
  const std::pair<const char*, bool> cases[] = {
      {"HELO", false},   {"hello", false},  {"hellllo", false}, {"he.l lo", false}, {"h1", false},
      {"word", false},   {"ДУРРАК", false}, {"bo$", false},     {"a+b", false},     {"..", false},
      {"othello", true}, {"hel", true},     {"дура", true},     {"aab", true},      {"h(i", true},
  };
  for (const auto& [name, isGood] : cases) EXPECT_EQ(checker->IsGoodWord(name), isGood) << name;

  int updates = 0;
  // Subscribed after Init, so the event for the built-in words isn't counted.
  bus->Subscribe<ProfanityListUpdatedEvent>(checker.get(), [&](const ProfanityListUpdatedEvent&) { ++updates; });
  checker->UpdateList({"hi"});
  EXPECT_EQ(updates, 0);
  // One known and one new word together raise a single event.
  checker->UpdateList({"hi", "othello"});
  EXPECT_EQ(updates, 1);
  EXPECT_FALSE(checker->IsGoodWord("othello"));
}

TEST(ProfanityCheckerTest, InsultsAreRefusedInBothLanguagesAndOrdinaryNamesAreNot) {
  const auto content = Application::ContentFolder();
  const auto checker = New<ProfanityChecker>(NewBus());
  checker->Init(FromJson<ProfanityConfig>(ReadFile(content / "ProfanityConfig.json")),
                LoadWordsBlacklist(content / "words_blacklist.txt"));
  for (const auto* const insult : {"Asshole", "F.u.c.k", "N1gger", "Hitler", "Arschl0ch", "Hurensohn", "SCHEISSE"})
    EXPECT_FALSE(checker->IsGoodWord(insult)) << insult;
  // These must pass with the shipped list, even where a name resembles an insult or contains one.
  for (const auto* const name : {"Dick", "Fanny", "Randy", "Gay", "Hooker", "Cox", "Kraut", "Mufti", "Ass", "Coon",
                                 "Penner", "Scunthorpe", "Admin", "General Lee", "Jaap", "KK"})
    EXPECT_TRUE(checker->IsGoodWord(name)) << name;

  // Cuts the texts at spaces and common punctuation, so each word is tested alone, as a name would
  // be.
  const std::regex words(R"([^\s.,:;!?"{}<>()/*'_-]+)");
  for (const auto& file : std::filesystem::recursive_directory_iterator(content / "Localisation")) {
    if (!file.is_regular_file()) continue;
    const auto texts = ParseJson(ReadFile(file.path()));
    for (const auto& [term, text] : texts.items()) {
      // The iterator refers to this string, so it needs a variable that outlives the loop.
      const auto all = text.get<std::string>();
      for (std::sregex_iterator word(all.begin(), all.end(), words); word != std::sregex_iterator(); ++word)
        EXPECT_TRUE(checker->IsGoodWord(word->str())) << file.path() << " " << term << ": " << word->str();
    }
  }
}

}  // namespace
}  // namespace game
