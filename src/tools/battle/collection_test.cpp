/*
 * Makes a player for each general that isn't a tutorial one and checks that the squads, buildings
 * and skills in the battle content agree with the cards and skills which that player gets from the
 * backend.
 */
#include "tools/battle/collection.h"

#include <gmock/gmock.h>

#include "battle/content/battle_content.h"
#include "battle/content/runtime_config_container.h"
#include "simulation/buildings/building_data.h"
#include "simulation/skills/skill_data.h"
#include "simulation/squads/recruit_config.h"

namespace game::simulation {
namespace {

TEST(BattleContentTest, KnowsWhatTheBackendOffers) {
  const auto assets = LoadBattleContent();
  const Collection collection(ContentFolder());
  const auto& skills = *assets->Find(battle::RuntimeConfigContainerAsset::Of(*assets).Config.skillsContainer);
  for (const auto& general : collection.GeneralsOf("")) {
    SCOPED_TRACE(general);
    const auto player = collection.MakePlayer(*assets, general, 1, false);
    std::vector<std::int32_t> known, offered;
    for (const auto squad : assets->Find(player.recruiterConfig)->info.squads)
      known.push_back(assets->Find(squad)->info.idHashcode);
    for (const auto building : assets->Find(player.constructionData)->availableBuildings)
      known.push_back(assets->Find(building)->id.idHashcode);
    // Skill cards are left out, as the known hashes are those of squads and buildings alone.
    for (const auto& cards : {player.cards, player.buildingCards})
      for (const auto& card : cards)
        if (!card.isSkill) offered.push_back(card.idHash);
    // Order doesn't matter but repetition does: a hash offered twice must be known twice.
    EXPECT_THAT(known, ::testing::UnorderedElementsAreArray(offered));

    // An entry with the right id isn't enough; the skill data it refers to must be found among the
    // assets too.
    const auto has = [&](const auto& all, std::int32_t id) {
      return std::ranges::any_of(all, [&](const auto& skill) {
        return skill.skillConnector.idHashcode == id && assets->Find(skill.refSkillData);
      });
    };
    for (const auto id : player.general.skillIds) EXPECT_TRUE(has(skills.info, id));
    for (const auto& passive : player.general.passiveSkills)
      EXPECT_TRUE(has(skills.passiveSkillInfo, passive.idHashcode));
  }
}

}  // namespace
}  // namespace game::simulation
