/*
 * Runs the localisation from files in a temporary folder to the label on the screen, and checks
 * that reading times agree between scripts with and without blanks. The first test builds on its
 * own order: the tables are written before the folder is put to use, and German stays chosen until
 * the label has to follow a change to English.
 */
#include "platform/localisation/localisation.h"

#include <gmock/gmock.h>

#include "platform/assets/assets.h"
#include "platform/core/player_numbers.h"
#include "platform/core/unobserved_errors.h"
#include "platform/localisation/localized_text.h"
#include "platform/localisation/reading_time.h"
#include "platform/scene/scenes.h"
#include "platform/storage/files.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui/ui_classes.h"

namespace game {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;

TEST(LocalisationTest, SpeaksThePlayersLanguage) {
  std::string errors;
  UnobservedErrors::SetHandler([&](const std::exception_ptr& error) { errors += MessageOf(error); });
  const TemporaryFolder folder;
  const auto write = [&](const std::string& file, const std::string& content) {
    create_directories((folder.Path() / "Localisation" / file).parent_path());
    ReplaceFile(folder.Path() / "Localisation" / file, content);
  };
  write("English/Shop.json", R"({"PRICE": "Only {product_id:gold} for {0} {0", "TIME": "{0}h {1}m"})");
  write("English.json", R"({"DAYS": "days"})");
  write("German.json", R"({"DECIMAL_SEPARATOR": ",", "THOUSANDS_SEPARATOR": "."})");
  write("German/Shop.json", R"({"TIME": "{0} Std. {1} Min.", "WEIGHT": "{0:F1} t"})");
  write("German/Broken.json", "{");
  Assets::UseFolder(folder.Path());
  // "None" comes first because SetLanguage() ignores the language that is already current: English
  // might be loaded from before, without these files.
  for (const auto* const language : {"None", "English", "German"}) Localisation::SetLanguage(language);
  EXPECT_THAT(errors, HasSubstr("Localisation/German/Broken: [json.exception.parse_error"));
  EXPECT_THAT(Localisation::Languages(), ElementsAre("English", "German"));

  const auto price = Localisation::AddParameters([](std::string_view name) {
    return name == "product_id:gold" ? std::optional<std::string>("5 €") : std::nullopt;
  });
  EXPECT_EQ(TranslateWith("Shop/TIME", 2, 30), "2 Std. 30 Min.");
  // 7.25 lies exactly between two results and is rounded up, not to the even digit.
  EXPECT_EQ(TranslateWith("Shop/WEIGHT", 7.25), "7,3 t");
  // Only N1 groups the thousands; the plain 1234 stays bare, and the string "1.5" keeps its point.
  EXPECT_EQ(FormatForPlayer("{0:N1}, {1}, {2}, {3}", 1234567.89, -0.5f, 1234, "1.5"), "1.234.567,9, -0,5, 1234, 1.5");
  // German has no such term, so the English text steps in.
  EXPECT_EQ(Translate("DAYS"), "days");
  EXPECT_EQ(Translate("Shop/NOTHING"), "");
  // Nobody answers to "0", and the last brace is never closed, so both stay as written.
  EXPECT_EQ(Translate("Shop/PRICE", true), "Only 5 € for {0} {0");
  EXPECT_EQ(TranslateWith("Shop/PRICE", 3), Translate("Shop/PRICE"));

  RegisterUIClasses();
  const auto text = GameObject::Create("Text")->AddComponent<LocalizedText>();
  text->SetTerm("Shop/TIME");
  Localisation::SetLanguage("English");
  EXPECT_EQ(text->GetComponent<Label>()->GetText(), "{0}h {1}m");
  // Only a slash after the first character marks a term of a table, whose absence shows nothing.
  // "/" therefore shows itself, and the empty term must clear what "/" has left.
  for (const auto& [term, shown] : {std::pair("Shop/NOTHING", ""), {"80%", "80%"}, {"/", "/"}, {"", ""}}) {
    text->SetTerm(term);
    EXPECT_EQ(text->GetComponent<Label>()->GetText(), shown);
  }
  Scenes::Clear();
  // The handler refers to a local string and must not outlive it.
  UnobservedErrors::SetHandler(nullptr);
}

// The first sentence has 14 Chinese characters, each a word, which makes 1 + 14 / 3 = 5.7 seconds;
// the 12 English words make 5. Counted by blanks alone, it would be a single word and take 1.3.
TEST(ReadingTimeTest, ASentenceTakesAsLongWhereNoBlanksPartTheWords) {
  for (const auto* const text : {"敌人占领了地图北部的一面旗帜", "敌人用3辆Sherman占领了北部的旗帜",
                                 "敵がマップ北部の旗を占領しました", "ศัตรูยึดธงทางตอนเหนือของแผนที่แล้ว"})
    EXPECT_NEAR(SecondsToRead(text), SecondsToRead("The enemy has taken a flag in the north of the map"), 1.5) << text;
}

}  // namespace
}  // namespace game
