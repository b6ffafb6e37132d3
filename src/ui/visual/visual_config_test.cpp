/*
 * Checks the lookup rules of the visual configuration's parts: which key finds a look, which of
 * two duplicates counts, and whether a miss gives null, an empty value or an exception. Each test
 * builds its parts from short JSON through Load, which also runs their OnLoaded step, and then
 * queries them directly. No VisualConfigProvider is set up, so the static accessors can't be used
 * here. The log is shared by the tests and emptied by each Load.
 */
#include "ui/visual/visual_config.h"

#include <gmock/gmock.h>

#include "framework/testing/test_log.h"
#include "platform/core/json.h"

namespace game {
namespace {

using protomodel::cards::Nation;
using simulation::CardSkillTriggerType;
using simulation::ConstructionType;
using simulation::EffectType;
using ::testing::HasSubstr;

// Reads a part of the configuration as the asset system does.
template <class Part>
std::unique_ptr<Part> Load(std::string_view json) {
  // Emptied so that a test sees only the messages of its latest load. Check the log before loading
  // another part.
  TestLog::Install().Clear();
  auto part = std::make_unique<Part>(FromJson<Part>(json));
  // Only some parts have this step. Lookups by hash and the messages about duplicates depend on
  // it, so without it those tests would fail.
  if constexpr (requires { part->OnLoaded(); }) part->OnLoaded();
  return part;
}

TEST(VisualConfigTest, ABattleFindsLooksByTheHashesOfTheirIds) {
  const auto squads = Load<SquadResourcesConfig>(R"({"_resources": {"abc": {"nameLocKey": "Name"}}})");
  // The number is the hash of "abc", and both ways must lead to the same object.
  EXPECT_EQ(squads->GetResource(1099313834), squads->GetResource("abc"));
  EXPECT_EQ(squads->GetResource(7), nullptr);
  EXPECT_THAT(TestLog::Install().Text(), HasSubstr("failed to visual config for squad 7"));

  const auto skills = Load<SkillResourceConfig>(R"({"_resources": {"abc": {}}})");
  EXPECT_EQ(skills->GetSkillIdByHashcode(1099313834), "abc");
  // A squad that isn't found gives null and a log entry, whereas a skill raises an exception.
  EXPECT_THROW(skills->GetSkillSettings(7), KeyNotFoundException);
}

TEST(VisualConfigTest, ABuildingIsFoundByEachOfItsKeysAndTheFirstOneKeepsIt) {
  const auto buildings = Load<BuildingResourcesConfig>(R"({"_resources": [
    {"_buildingDataRef": "Tower", "_id": "tower", "_nation": "USA", "_constructionType": "Infrastructure",
     "nameLocKey": "First"},
    {"_buildingDataRef": "Tower", "nameLocKey": "Second"}]})");
  // The second entry has only the data reference in common with the first, so that is the key
  // reported. The first entry keeps it, as the next line shows.
  EXPECT_THAT(TestLog::Install().Text(), HasSubstr("Duplicate entry: Tower, _configByAssetGuid"));
  EXPECT_EQ(buildings->GetResource(BuildingResourcesConfig::DataRef::Parse("Tower")).nameLocKey, "First");
  EXPECT_EQ(buildings->GetResource(IdHash("tower")).nameLocKey, "First");
  EXPECT_EQ(buildings->TryGetResource(Nation::USA, ConstructionType::Infrastructure), &buildings->GetResource("tower"));
  EXPECT_EQ(buildings->TryGetResource(Nation::Germany, ConstructionType::Infrastructure), nullptr);
}

TEST(VisualConfigTest, AnEventsMapLooksLikeItsBaseMap) {
  const auto maps = Load<MapResourcesConfig>(R"({"_resources": {"desert": {"_mapViewSettingsEntries": [
    {"_playerCount": 2, "_teamIndex": 2, "_mapViewData": {"_minimapRotation": "rot_90"}},
    {"_playerCount": 2, "_teamIndex": 2, "_mapViewData": {"_minimapRotation": "rot_minus90"}}]}}})");
  // TryGetResource wants the exact id, while GetResource also finds "desert" for
  // "desert_winter_2".
  EXPECT_EQ(maps->TryGetResource("desert_winter_2"), nullptr);
  const auto* const desert = maps->GetResource("desert_winter_2");
  ASSERT_NE(desert, nullptr);
  // Both entries are for 2 players and team index 2; the result of -90 comes from the later one.
  EXPECT_EQ(ToAngle(desert->GetMapViewSettings(2, 2, 0).MinimapRotation), -90);
  EXPECT_THROW(desert->GetMapViewSettings(4, 2, 0), KeyNotFoundException);
}

TEST(VisualConfigTest, ALaterSetOfMapSkinsReplacesAnEarlierOneWhole) {
  const auto skins = Load<MapsVisualConfig>(R"({"_resources": [
    {"id": "winter", "sceneVisualConfigs": [{"mainSceneName": "Old"}]},
    {"id": "winter", "sceneVisualConfigs": [{"mainSceneName": "New", "skinSceneName": "Snow"}],
     "sceneObjectsVisualConfigs": [{"id": "tree", "templateRef": {"reference": "Fir"}}]}]})");
  const auto winter = skins->TryGetVisualConfig("winter");
  // The sets aren't merged: "Old" was only in the first set and is gone with it.
  EXPECT_EQ(winter->TryGetSceneVisualConfig("Old"), nullptr);
  EXPECT_EQ(winter->TryGetSceneVisualConfig("New")->skinSceneName, "Snow");
  EXPECT_EQ(winter->FindSceneObject("tree")->Scope(), AssetReferenceLifeTimeScope::Battle);
}

TEST(VisualConfigTest, SkinsGoToAnotherConfigurationOnce) {
  const auto from = Load<CustomizationCardVisualConfig>(R"({"_resources": {"tank": [
    {"customId": "tank_winter", "_customName": "New"}, {"customId": "tank_desert"}, {"customId": "tank_old_winter"}]}})");
  const auto to = Load<CustomizationCardVisualConfig>(
      R"({"_resources": {"tank": [{"customId": "tank_winter", "_customName": "Own"}], "gun": []}})");
  // The key fits "tank_winter" and "tank_old_winter" but not "tank_desert". On the second round
  // the target has both ids, so each is skipped.
  for (int i = 0; i < 2; ++i) from->DuplicateElementToAnotherConfigByName(*to, "winter");
  // The target had this skin already, so its name isn't overwritten with "New".
  EXPECT_EQ(to->TryGetCustomizationItemConfigContainer("tank", "tank_winter")->CustomNameKey(), "Own");
  EXPECT_NE(to->TryGetCustomizationItemConfigContainer("tank", "tank_old_winter"), nullptr);
  EXPECT_EQ(to->TryGetCustomizationItemConfigContainer("tank", "tank_desert"), nullptr);
  // The empty target has no "tank" card, so the first matching look raises the exception.
  EXPECT_THROW(to->DuplicateElementToAnotherConfigByName(*Load<CustomizationCardVisualConfig>("{}"), "winter"),
               KeyNotFoundException);
}

TEST(VisualConfigTest, AnArmyIsInTheHighestSupplyBandThatItReaches) {
  const auto bands = Load<DebuffEconomyResourceConfig>(R"({"_resources": [
    {"minTeamPoints": 0, "maxTeamPoints": 49}, {"minTeamPoints": 50, "maxTeamPoints": 99}, {"minTeamPoints": 100}]})");
  // 49 and 50 test the border between two bands. 250 falls in the last one, whose missing maximum
  // stays 0 and so prints "100+". -5 is below the first band and gets an empty setting, which
  // prints as "0+".
  const std::pair<int, std::string> cases[] = {{49, "0-49"}, {50, "50-99"}, {250, "100+"}, {-5, "0+"}};
  for (const auto& [points, text] : cases) EXPECT_EQ(bands->GetSetting(points).GetTeamPointsText(), text);
}

TEST(VisualConfigTest, OnlyATradeOffHasATriggerLookForEachEffect) {
  const auto triggers = Load<TriggersVisualConfig>(R"({"_entries": [
    {"TriggerType": "Always", "NameTerm": "First"}, {"TriggerType": "Always", "NameTerm": "Second"},
    {"TriggerType": "AlwaysWithTradeoff"}]})");
  // Entries without an EffectType count as None, so the two "Always" entries collide.
  EXPECT_THAT(TestLog::Install().Text(), HasSubstr("[TriggerType: Always, EffectType: None] has already been added"));
  EXPECT_EQ(triggers->TryGetConfig(CardSkillTriggerType::Always, EffectType::HpIncrease)->NameTerm, "First");
  // For a trade-off the effect must match too: the entry has None, so asking for HpIncrease finds
  // nothing.
  EXPECT_EQ(triggers->TryGetConfig(CardSkillTriggerType::AlwaysWithTradeoff, EffectType::HpIncrease), nullptr);
}

TEST(VisualConfigTest, AVoiceLineIsKnownByItsTrimmedIdAndTheFirstOneCounts) {
  const auto voice = Load<GeneralVoiceSettings>(
      R"({"_voiceData": [{"id": " hello ", "_eventRef": "first"}, {"id": "hello", "_eventRef": "second"}]})");
  EXPECT_EQ(voice->GetEvent("hello"), "first");
  // Ids are trimmed when loaded, but the id asked for isn't, so the spaces make this a miss and
  // the result is empty.
  EXPECT_EQ(voice->GetEvent(" hello "), "");
}

}  // namespace
}  // namespace game
