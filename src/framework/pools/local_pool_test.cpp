/*
 * Runs the scene pools on small JSON templates and checks what they reuse, in which order, and
 * what becomes of objects that were destroyed elsewhere. The test components write their callbacks
 * to s_log, whose whole content is then compared. Prewarming runs within Make up to its first
 * wait, so its result can be checked at once. After Destroy a frame is run before a test counts on
 * the object being gone.
 */
#include "framework/pools/local_pool.h"

#include <gmock/gmock.h>

#include <chrono>
#include <thread>

#include "framework/pools/game_object_pool.h"
#include "framework/pools/pooling_installer.h"
#include "platform/core/unobserved_errors.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

std::vector<std::string> s_log;

class Card final : public Component, public Implements<IBaseLocalPoolCallbacks> {
 public:
  // An entry "spawn active" would show that the item was switched on before its callback.
  void OnSpawn() override { s_log.push_back(GetGameObject()->IsActive() ? "spawn active" : "spawn"); }
  void OnRelease() override { s_log.emplace_back("release"); }
};

class CardPool final : public BaseLocalPool<Card> {};

class Effect final : public PoolGameObject {
 public:
  void Init() override { s_log.emplace_back("init"); }
  void Activate() override { s_log.emplace_back("activate"); }
  void Deactivate() override { s_log.emplace_back("deactivate"); }
};

class PoolTest : public ::testing::Test {
 protected:
  PoolTest() {
    PoolingInstaller::RegisterComponents();
    ComponentClasses::Register<CardPool, Card, Effect>();
  }
  ~PoolTest() override {
    Scenes::Clear();
    s_log.clear();
    // A handler set by a test refers to that test's local variables, which are gone by now.
    UnobservedErrors::SetHandler(nullptr);
  }

  template <class T>
  static Ref<T> Make(std::string_view json) {
    return Instantiate(LoadTemplate("Pool", json)->GetComponent<T>());
  }
};

TEST_F(PoolTest, ReusesItsItemsInTurn) {
  const auto pool = Make<CardPool>(R"({
    "CardPool": { "_contentContainer": "Idle", "_prefab": "Card", "_prewarmCount": 2 },
    "children": { "Idle": {}, "Card": { "active": false, "Card": {} } }
  })");
  // Two cards don't spend the budget, so the pool was full before Make returned.
  EXPECT_TRUE(pool->PrewarmToken().IsCancelled());
  const auto list = GameObject::Create("List")->GetTransform();
  int released = 0;
  const auto subscription = pool->Released.Subscribe([&](Ref<BaseLocalPool<Card>> sender, Ref<Card> card) {
    EXPECT_TRUE(sender == pool && pool->ContainsInactive(card));
    ++released;
  });

  const auto a = pool->GetOrCreate(list);
  const auto b = pool->GetOrCreate(list, 0);
  EXPECT_THAT(list->Children(), ElementsAre(b->GetTransform(), a->GetTransform()));
  EXPECT_TRUE(a->GetGameObject()->IsActiveInHierarchy());
  pool->Release(a);
  EXPECT_FALSE(a->GetGameObject()->IsActiveInHierarchy());
  pool->Release(a);  // logged
  EXPECT_EQ(pool->GetOrCreate(list), a);
  // The refused second release of the first card has left no entry.
  EXPECT_THAT(s_log, ElementsAre("spawn", "spawn", "release", "spawn"));

  // What was destroyed elsewhere is forgotten, in use or idle.
  pool->Release(b);
  Destroy(a->GetGameObject());
  Destroy(b->GetGameObject());
  FrameLoop::RunFrame({});
  pool->Release(a);
  const auto c = pool->GetOrCreate(list);
  // The idle one was dropped from the queue as null, the other only left the active list, so a new
  // card is made.
  EXPECT_TRUE(c != a && c != b);
  std::vector cards{c, pool->GetOrCreate(list)};
  // The list isn't const, so this picks the overload that empties it.
  pool->ReleaseMany(cards);
  EXPECT_THAT(cards, IsEmpty());
  // One release of each of the first two cards and two from the list; the refused one and the one
  // after destruction raise nothing.
  EXPECT_EQ(released, 4);
}

TEST_F(PoolTest, BareObjectsArePooledToo) {
  const auto pool = Make<GameObjectLocalPool>(R"({
    "GameObjectLocalPool": { "_prefab": "Star", "_prewarmCount": 1 },
    "children": { "Star": {} }
  })");
  const auto list = GameObject::Create("List")->GetTransform();
  const auto a = pool->GetOrCreate(list);
  const auto b = pool->GetOrCreate(list, true);
  EXPECT_THAT(list->Children(), ElementsAre(b->GetTransform(), a->GetTransform()));
  pool->Release(a);
  pool->Release(b);
  Destroy(a);
  FrameLoop::RunFrame({});
  // The other object came back first, but it was destroyed, so the search goes on to this one.
  EXPECT_EQ(pool->GetOrCreate(list), b);
}

TEST_F(PoolTest, OnePoolServesAllTemplates) {
  const auto pool = Make<GameObjectPool>(R"({
    "GameObjectPool": {
      "_prefabs": [{ "prefab": "Smoke", "prewarmCount": 1 }],
      "_typePrefabs": [{ "type": "Heal", "prefab": "Heal" }]
    },
    "children": { "Smoke": { "Effect": {} }, "Heal": { "Effect": {} } }
  })");
  EXPECT_EQ(GameObjectPool::Instance, pool);
  const auto smoke = pool->GetTransform()->Find("Smoke")->GetComponent<Effect>();
  const auto fire = LoadTemplate("Fire", R"({"Effect": {}})")->GetComponent<Effect>();
  EXPECT_EQ(pool->AmountObjectsInPool(smoke), 1);
  // Prewarming has logged an "init"; from here on only reuse is to be seen.
  s_log.clear();

  const auto first = pool->Create(smoke, {}, false);
  EXPECT_FALSE(first->GetGameObject()->IsActive());
  GameObjectPool::Release(first);
  GameObjectPool::Release(first);
  EXPECT_EQ(pool->Create(smoke), first);
  EXPECT_TRUE(first->GetGameObject()->IsActive());
  // One "deactivate" for two releases: the second found no template in the instance. No "init"
  // either, since nothing new was made.
  EXPECT_THAT(s_log, ElementsAre("activate", "deactivate", "activate"));

  EXPECT_FALSE(pool->InPool(fire));
  const auto flame = pool->Create(fire);
  // The first use has added a queue, though it is empty while the flame is handed out.
  EXPECT_TRUE(pool->InPool(fire));
  // Its count is 0, so nothing was prewarmed, but the type is known and an instance is made now.
  EXPECT_TRUE(pool->CreateByType<Effect>(PoolGameObjectType::Heal));
  EXPECT_FALSE(pool->CreateByType(PoolGameObjectType::VeterancyTechnic));  // logged
  GameObjectPool::Release(flame);
  pool->RemoveFromPool(fire);
  EXPECT_EQ(pool->AmountObjectsInPool(fire), 0);

  // Not made by the pool, which doesn't matter once the pool is gone: Release then goes by
  // destroyOnFail alone.
  const auto stray = Instantiate(smoke);
  Destroy(pool->GetGameObject());
  FrameLoop::RunFrame({});
  GameObjectPool::Release(stray);
  FrameLoop::RunFrame({});
  EXPECT_TRUE(stray);
  GameObjectPool::Release(stray, true);
  FrameLoop::RunFrame({});
  EXPECT_FALSE(stray);
}

// Filling the pool takes several frames on a slow device, in which the battle needs its effects already.
TEST_F(PoolTest, ATemplateMayBeUsedBeforeItsTurn) {
  class SlowEffect final : public PoolGameObject {
    // Spends the whole budget with one instance, so prewarming stops before it gets to the second
    // template.
    void Init() override { std::this_thread::sleep_for(std::chrono::seconds(1)); }
  };
  ComponentClasses::Register<SlowEffect>();
  const auto pool = Make<GameObjectPool>(R"({
    "GameObjectPool": {
      "_prefabs": [{ "prefab": "Slow", "prewarmCount": 1 }],
      "_typePrefabs": [{ "type": "Heal", "prefab": "Heal", "prewarmCount": 1 }]
    },
    "children": { "Slow": { "SlowEffect": {} }, "Heal": { "Effect": {} } }
  })");
  const auto heal = pool->GetTransform()->Find("Heal")->GetComponent<Effect>();
  // Adds the queue before AddQueue does. The next frame must accept that and still prewarm one,
  // which is the one counted below.
  pool->Create(heal);
  FrameLoop::RunFrame({});
  EXPECT_EQ(pool->AmountObjectsInPool(heal), 1);
  EXPECT_TRUE(pool->CreateByType(PoolGameObjectType::Heal));
}

TEST_F(PoolTest, ATemplateListedTwiceEndsPrewarming) {
  std::string failure;
  // Prewarming runs as a forgotten task, so its exception comes out here and not from Make.
  UnobservedErrors::SetHandler([&](const std::exception_ptr& error) { failure = MessageOf(error); });
  Make<GameObjectPool>(R"({
    "GameObjectPool": { "_prefabs": [{ "prefab": "Smoke" }], "_typePrefabs": [{ "type": "Heal", "prefab": "Smoke" }] },
    "children": { "Smoke": { "Effect": {} } }
  })");
  // Both lists share one set of templates. The template is checked before the type, hence this
  // message.
  EXPECT_EQ(failure, "Pool lists the template Smoke twice.");
}

}  // namespace
}  // namespace game
