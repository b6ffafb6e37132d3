/*
 * Checks prototypes from their JSON text to the components of entities in a frame. The fixture's
 * store and asset database are shared by what a test loads, and its rules bring no systems, so
 * nothing but the test itself changes the frame. Messages of the simulation are gathered in a list
 * that tests compare. The cases cover separate collections for each entity, references between the
 * entities of a map, and data that must be refused.
 */
#include "platform/lockstep/prototype.h"

#include <gmock/gmock.h>

#include "platform/testing/test_game.h"

namespace game::lockstep {
namespace {

class PrototypeTest : public ::testing::Test {
 protected:
  struct NoSystems : test::TestRules {
    explicit NoSystems(std::shared_ptr<AssetDatabase> database) { assets = std::move(database); }
    Systems CreateSystems(const BattleSetup&) const override { return {}; }
  };

  PrototypeTest() { _assets->AddType<EntityPrototype>("EntityPrototype", _store); }

  const EntityPrototype& Load(std::string path, const std::string& components) {
    return dynamic_cast<const EntityPrototype&>(
        _assets->Load(std::move(path), R"({"type": "EntityPrototype", "components": )" + components + "}"));
  }

  const std::shared_ptr<PrototypeStore> _store = std::make_shared<PrototypeStore>(test::TestRules().components);
  const std::shared_ptr<AssetDatabase> _assets = std::make_shared<AssetDatabase>();
  // The rules share _assets, so the frame also finds prototypes that a test loads later. This
  // needs _assets to be declared, and so made, before the simulation.
  Simulation _simulation{std::make_shared<NoSystems>(_assets), test::StartWith(1),
                         [this](Severity, const std::string& text) { _log.push_back(text); }};
  Frame _frame{_simulation};
  std::vector<std::string> _log;
};

TEST_F(PrototypeTest, EntitiesGetCollectionsOfTheirOwn) {
  const auto& prototype = Load("Squads/Riflemen", R"({
      "Mark": {},
      "Walker": {"value": 7, "isAngry": true},
      "Bag": {"items": [3, 1, 2], "prices": {"4": 0.5, "-1": 2}, "home": {"y": 1.5}}})");
  EXPECT_EQ(prototype.Get<test::Walker>()->value, 7);
  EXPECT_FALSE(prototype.Has<test::Heavy>());

  const auto reference = AssetRef<EntityPrototype>::Parse("Squads/Riflemen");
  const auto first = _frame.Create(reference);
  const auto second = _frame.Create(reference);
  EXPECT_TRUE(_frame.Has<test::Mark>(first));
  EXPECT_TRUE(_frame.Get<test::Walker>(first)->isAngry);
  const auto& bag = *_frame.Get<test::Bag>(first);
  // Removes the 3 from the first entity's list. The second entity must still have it, which shows
  // that the two don't share one list from their prototype.
  _frame.Resolve(bag.items).RemoveAt(0);
  EXPECT_THAT(_frame.Resolve(bag.items), ::testing::ElementsAre(1, 2));
  EXPECT_THAT(_frame.Resolve(_frame.Get<test::Bag>(second)->items), ::testing::ElementsAre(3, 1, 2));
  EXPECT_EQ(*_frame.Resolve(bag.prices).Find(-1), 2);
  EXPECT_EQ(_frame.Resolve(bag.home)->y, 1.5_fp);
  EXPECT_FALSE(_frame.Resolve(bag.friends));
  EXPECT_FALSE(_frame.Create(AssetRef<EntityPrototype>::Parse("Squads/None")));
}

TEST_F(PrototypeTest, EntitiesOfAMapNameEachOther) {
  // The key 2 and the items 1, 2 and 9 are places in this array, counted from 1. Map/1 names Map/2
  // before that has its components, and 9 lies beyond the two entities, so it leaves an empty
  // reference and one message.
  const EntityPrototype* const map[] = {
      &Load("Map/1", R"({"Bag": {"circles": {"2": [1, 2, 9]}}})"),
      &Load("Map/2", R"({"Mark": {}})"),
  };
  const auto entities = CreateMapEntities(_frame, map);
  const auto circles = _frame.Resolve(_frame.Get<test::Bag>(entities[0])->circles);
  const auto* const circle = circles.Find(entities[1]);
  ASSERT_TRUE(circle);
  EXPECT_THAT(_frame.Resolve(*circle), ::testing::ElementsAre(entities[0], entities[1], EntityRef()));
  EXPECT_THAT(_log, ::testing::ElementsAre("Map/1 names entity 9, which isn't on the map."));

  const auto alone = _frame.Create(Load("Alone", R"({"Bag": {"circles": {"1": []}}})"));
  EXPECT_TRUE(_frame.Resolve(_frame.Get<test::Bag>(alone)->circles).Contains(alone));
}

TEST_F(PrototypeTest, RefusesDoublesAndUnknownTypes) {
  Load("A", "{}");
  EXPECT_THROW(Load("A", "{}"), DuplicateKeyException);
  EXPECT_THROW(_assets->Load("B", R"({"type": "Tank"})"), FormatException);
  // Keys of this dictionary must fit a signed 32-bit integer: 2147483648 is one too many, and
  // -4294967295 would pass for 1 if only its lower 32 bits were kept.
  for (const auto* const key : {"", "one", "2147483648", "-4294967295"})
    EXPECT_THROW(Load("C", R"({"Bag": {"prices": {")" + std::string(key) + R"(": 1}}})"), FormatException) << key;
  for (int i = 0; i < 500; ++i) Load("Many/" + std::to_string(i), "{}");
  for (int i = 0; i < 500; ++i) EXPECT_TRUE(_assets->Find(AssetIdOf("Many/" + std::to_string(i)))) << i;
  EXPECT_EQ(_assets->Find(AssetIdOf("Many/500")), nullptr);
  // The 500 and A: neither the second A nor the refused B and C left anything behind.
  EXPECT_EQ(_assets->All().size(), 501u);
  EXPECT_TRUE(std::ranges::is_sorted(_assets->All(), {}, &Asset::Id));
}

}  // namespace
}  // namespace game::lockstep
