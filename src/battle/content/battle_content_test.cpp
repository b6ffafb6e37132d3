/*
 * Writes a small tree of content files, most of them faulty, loads it and compares the raised
 * message line by line with what each file should cause. A table holds each file's text beside its
 * mistakes. Rows without mistakes matter as well: they show that sound files, and heirs of faulty
 * ones, add no line.
 */
#include "battle/content/battle_content.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <fstream>
#include <sstream>

#include "platform/core/errors.h"
#include "platform/core/format.h"

namespace game::simulation {
namespace {

using ::testing::StartsWith;

TEST(BattleContentTest, NamesFileRecordAndFieldOfAllMistakes) {
  // The process number keeps test runs that share the temporary folder apart.
  const auto folder = std::filesystem::path(::testing::TempDir()) / Format("content{0}", getpid());
  std::filesystem::create_directories(folder / "Battle" / "Units");
  // The rows must stay sorted by path, and their mistakes by text, because the loader reports from
  // a sorted set and the comparison below minds the order. In heir.json, one null removes the
  // ClipAmmoMax that comes from "./Old"; the other finds no FireRateMax in either base and is
  // reported.
  const struct {
    const char* file;
    const char* json;
    std::vector<const char*> mistakes;  // how they begin, behind the name of the file
  } files[] = {
      {"Battle/Units/better_gun.json",
       R"({"base": "Battle/Units/gun", "Gun": {"Damege": 6}, "Old": null})",
       {"Gun: There is no field Damege."}},
      {"Battle/Units/circle.json", R"({"A": {"base": "./A"}})", {R"(A: "Battle/Units/circle/A" takes itself over.)"}},
      {"Battle/Units/gun.json", R"({"Gun": {"type": "RifleData", "Damage": 5}, "Old": {"type": "RifleData"}})", {}},
      {"Battle/Units/heir.json",
       R"({"base": "Battle/Units/gun", "Gun": {"base": "./Old", "ClipAmmoMax": null, "FireRateMax": null}, "Old": {"ClipAmmoMax": 3}})",
       {"Gun: FireRateMax: null takes nothing away."}},
      {"Battle/Units/names.json",
       R"({"Data": {"type": "SquadData", "Units": ["./Man", "./Nobody", "Man", "./Data", "Battle/torn/Man"]},
           "Man": {"type": "EntityPrototype", "components": {"Damager": {"weaponSpawns": [
               {"weaponAssetConf": "Battle/Units/gun/Gun"}, {"weaponAssetConf": "./Man"}]}}}})",
       {R"(Data: Units: 1: There is no asset "Battle/Units/names/Nobody".)",
        R"(Data: Units: 2: There is no asset "Man".)",
        R"(Data: Units: 3: "Battle/Units/names/Data" is no EntityPrototype.)",
        R"(Man: components: Damager: weaponSpawns: 1: weaponAssetConf: "Battle/Units/names/Man" is no WeaponData.)"}},
      {"Battle/Units/names_heir.json", R"({"base": "Battle/Units/names"})", {}},
      {"Battle/Units/orphan.json",
       R"({"base": "Battle/Units/gum", "Gun": {}})",
       {R"(There is no base "Battle/Units/gum".)"}},
      {"Battle/Units/torn_heir.json", R"({"base": "Battle/torn", "Man": {"base": "Battle/torn"}})", {}},
      {"Battle/Units/torn_man.json", R"({"Man": {"base": "Battle/torn/Man"}})", {}},
      {"Battle/Units/values.json",
       R"({"A": {"type": "RifleData", "Damage": "much"}, "B": {"type": "SquadData", "UnitType": "Horse"},
           "C": {"type": "Rifle"}, "D": 5, "E": {"base": "./F"}})",
       {"A: Damage: ", "B: UnitType: ", R"(C: There is no type "Rifle".)", "D: An asset is an object with a type.",
        R"(E: There is no base "Battle/Units/values/F".)"}},
      {"Battle/list.json", "[]", {"A file holds one object."}},
      {"Battle/single.json", R"({"type": "RifleData", "ClipAmmoMax": 1e30})", {"ClipAmmoMax: "}},
      {"Battle/torn.json", R"({"Man": )", {""}},
  };
  std::vector<::testing::Matcher<std::string>> expected;
  for (const auto& [file, json, mistakes] : files) {
    // The temporary stream closes at the end of the statement, so the file is complete before the
    // loading starts.
    std::ofstream(folder / file) << json;
    // Only the beginning is compared, which leaves the wording of the parser's errors open.
    for (const auto* const mistake : mistakes) expected.push_back(StartsWith(Format("{0}: {1}", file, mistake)));
  }
  std::vector<std::string> lines;
  try {
    // If nothing is raised, `lines` stays empty and the comparison fails.
    LoadBattleContent(folder);
  } catch (const FormatException& error) {
    std::istringstream text(error.what());
    for (std::string line; std::getline(text, line);) lines.push_back(line);
  }
  EXPECT_THAT(lines, ::testing::ElementsAreArray(expected));
  // Reached after a failed comparison too, since EXPECT_THAT doesn't leave the test as ASSERT_THAT
  // would.
  std::filesystem::remove_all(folder);
}

}  // namespace
}  // namespace game::simulation
