/*
 * Checks the level lookups and the building of generals against a small configuration and a
 * profile, which reach MetaServer through a login as in the game. The fixture sets up the data
 * once for both tests. The expected values cover levels below, between and beyond the entries,
 * unknown ids and generals that aren't owned.
 */
#include <gmock/gmock.h>

#include "meta/testing/test_meta.h"
#include "platform/core/id_hash.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "simulation/skills/general.h"

namespace game {
namespace {

using protomodel::cards::Nation;
using protomodel::player::Profile;

class GeneralLookupsTest : public ::testing::Test {
 protected:
  GeneralLookupsTest() {
    protomodel::config::Config config;
    auto& levels = config.passiveSkillsConfigs["armour"].Set().modifierByLevel;
    // The levels are entered out of order, so the searches can't lean on the order of insertion.
    // The modifier is 0 up to level 2, rises at 3, stays the same at 4 and rises again at 5.
    levels[5] = 0.2;
    levels[1] = levels[2] = 0;
    levels[3] = levels[4] = 0.1;
    config.passiveSkillsConfigs["speed"].Set().modifierByLevel[4] = 0.5;
    config.skillConfigs["strike"].Set().modifierByLevel[2] = 1.5;
    auto& general = config.generalCards["Patton"].Set();
    // One id more than a general has places for. Only "strike" is configured, which is enough
    // because GetGeneral hashes these ids without looking them up.
    general.skillIds = {"strike", "smoke", "supply", "surplus"};
    general.passiveSkillsIds = {"speed"};
    config.generalCards["Monty"].Set().passiveSkillsIds = {"armour", "unknown"};

    Profile profile;
    auto& inventory = profile.inventory.Set();
    inventory.deckSet.Set().selected = Nation::USA;
    inventory.deckSet->byNation[Nation::USA].Set().byIndex[0].Set().generalCardId = "Patton";
    inventory.generals["Patton"].Set().level = 4;
    // The answer to the login must be in place before Connect asks for it.
    _meta.SetLogin(profile, config);
    _meta.meta->Initialize();
    MetaServer::Connect().Forget();
  }

  TestMeta _meta;
};

TEST_F(GeneralLookupsTest, LevelsOfSkills) {
  EXPECT_EQ(MetaServer::GetGeneralSkillLevelModifier("strike", 2), 1.5);
  EXPECT_EQ(MetaServer::GetGeneralSkillLevelModifier("strike", 3), 1.5);  // as at its last level
  // Level 1 lies below the first entry, so the neutral 1 is returned.
  EXPECT_EQ(MetaServer::GetGeneralSkillLevelModifier("strike", 1), 1);
  EXPECT_EQ(MetaServer::GetPassiveSkillLevelModifier("unknown", 3), 1);
  EXPECT_EQ(MetaServer::GetGeneralPassiveSkillLevelsCount("armour"), 5);
  EXPECT_EQ(MetaServer::GetGeneralSkillLevelsCount("unknown"), 1);
  EXPECT_EQ(MetaServer::GetFirstModifiedPassiveSkillLevel("armour").level, 3);
  const struct {
    int from;
    int next;
    bool isFound;
  } cases[] = {{1, 3, true}, {3, 5, true}, {5, 1, false}, {7, 1, false}};
  // From 3 the search skips 4, where the modifier stays at 0.1. Level 5 is the last and 7 has no
  // entry, so both give the default level 1.
  for (const auto& [from, next, isFound] : cases) {
    const auto found = MetaServer::GetNextPassiveUnlockedLevel("armour", from);
    EXPECT_EQ(found.level, next) << from;
    EXPECT_EQ(found.isFound, isFound) << from;
  }
}

TEST_F(GeneralLookupsTest, GeneralsForBattles) {
  const auto own = MetaServer::GetGeneral();
  EXPECT_EQ(own.idHash, IdHash("Patton"));
  EXPECT_EQ(own.level, 4);
  EXPECT_THAT(own.skillIds, ::testing::ElementsAre(IdHash("strike"), IdHash("smoke"), IdHash("supply")));
  EXPECT_EQ(own.passiveSkills[0].idHashcode, IdHash("speed"));
  // 0.5 in fixed point with 16 bits for the fraction: 0.5 * 65536 = 32768.
  EXPECT_EQ(own.passiveSkills[0].modifier.raw, 32768);
  EXPECT_EQ(own.passiveSkills[1].idHashcode, 0);

  const auto other = MetaServer::GetGeneral(nullptr, "Monty");
  EXPECT_EQ(other.level, 1);  // not owned
  // At level 1 the modifier of "armour" is 0, so its place stays empty.
  EXPECT_EQ(other.passiveSkills[0].idHashcode, 0);

  // An empty profile has no deck to take a general from.
  EXPECT_EQ(MetaServer::GetGeneral(std::make_shared<Profile>()).idHash, 0);
  // An unknown general has level 0, which tells it from one that isn't owned and has level 1.
  EXPECT_EQ(MetaServer::GetGeneral(nullptr, "Nobody").level, 0);
}

}  // namespace
}  // namespace game
