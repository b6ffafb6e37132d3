/*
 * Checks the pools through the container, with templates and game objects: how long a pool lives,
 * what a template's own strategy changes, and what becomes of instances destroyed elsewhere. The
 * fixture registers the component classes before it loads a template, and builds a new container,
 * and with it an empty pool, for each test. Destroyed objects are looked at only after a frame has
 * run.
 */
#include "framework/pools/pooling_installer.h"

#include <gmock/gmock.h>

#include "framework/logging/log_manager.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/canvas.h"
#include "platform/ui/ui_classes.h"

namespace game {
namespace {

class Row final : public Component {};

class PrefabsPoolTest : public ::testing::Test {
 protected:
  PrefabsPoolTest() {
    PoolingInstaller::RegisterComponents();
    ComponentClasses::Register<Row>();
    ContainerBuilder builder;
    // The pool's constructor takes a function that makes a logger for a type, so the pool can't be
    // resolved without this.
    builder.RegisterFunction<std::shared_ptr<ILogger>(Type)>(
        [](Type type) { return LogManager::GetLogger(type.Name()); });
    PoolingInstaller::RegisterDefaultPoolStrategy(builder);
    PoolingInstaller::RegisterPool<Row>(builder);
    container = builder.Build();
    pool = container->Resolve<IPrefabsPool<Row>>();
    row = LoadTemplate("Row", R"({"Row": {}})")->GetComponent<Row>();
    list = GameObject::Create("List")->GetTransform();
  }
  ~PrefabsPoolTest() override { Scenes::Clear(); }

  std::shared_ptr<Resolver> container;
  std::shared_ptr<IPrefabsPool<Row>> pool;
  Ref<Row> row;
  Ref<Transform> list;
};

TEST_F(PrefabsPoolTest, LivesAsLongAsItsReferences) {
  // Makes three instances; the next reference adds two to reach its 5. They too are copies of the
  // first template, hence the name "Row" below.
  const auto first = pool->GetPoolReference(row, 3);
  const auto second = pool->GetPoolReference(LoadTemplate("Other", R"({"Row": {}})")->GetComponent<Row>(), 5);
  EXPECT_EQ(pool->Size(), 5);
  EXPECT_EQ(pool->Root()->Name(), "Pool_" + Type::Of<Row>().FullName());

  const auto one = second->Get(list);
  EXPECT_EQ(one->Name(), "Row");
  EXPECT_EQ(one->GetTransform()->Parent(), list);
  EXPECT_TRUE(one->GetGameObject()->IsActiveInHierarchy());
  second->Return(one);
  second->Return(one);  // logged
  EXPECT_EQ(pool->FreeElementsInPool(), 5);
  const auto kept = second->Get(list);
  // Brings the kept instance back, from 4 idle ones to 5. The second call must neither return it
  // again nor drop another reference, or the pool would be cleared while the first reference
  // lives.
  second->Dispose();
  second->Dispose();
  EXPECT_EQ(pool->FreeElementsInPool(), 5);
  EXPECT_THROW(second->Get(list), ObjectDisposedException);

  const auto root = pool->Root();
  first->Dispose();
  FrameLoop::RunFrame({});
  EXPECT_FALSE(root || kept || pool->Root());
  EXPECT_EQ(pool->Size() + pool->FreeElementsInPool(), 0);
  // The pool starts over: a size of 0 makes nothing ahead, so its single instance comes from Get.
  EXPECT_TRUE(pool->GetPoolReference(row)->Get(list));
  EXPECT_EQ(pool->Size(), 1);
}

TEST_F(PrefabsPoolTest, ATemplateBringsItsOwnStrategy) {
  // IsActive reads the object's own flag. The canvas strategy leaves the moves to the default one,
  // so its idle instance stays active itself and is hidden only by the inactive root.
  const struct {
    std::string strategy;
    bool isActiveInUse, isActiveWhenIdle, staysUnderItsParent;
  } cases[] = {{"KeepParentStrategy", true, false, true},
               {"DisableOnStartStrategy", false, false, false},
               {"DisableCanvasOnCreationPoolStrategy", true, true, false}};
  RegisterUIClasses();
  const auto other = GameObject::Create("Other")->GetTransform();
  for (const auto& [strategy, isActiveInUse, isActiveWhenIdle, staysUnderItsParent] : cases) {
    SCOPED_TRACE(strategy);
    const auto prefab = LoadTemplate("Row", R"({"Canvas": {}, "Row": {}, ")" + strategy + R"(": {}})");
    const auto rows = GetPoolReference(*pool, prefab);
    const auto one = rows->Get(list);
    EXPECT_EQ(one->GetComponent<Canvas>()->IsEnabled(), !strategy.starts_with("DisableCanvas"));
    rows->Return(one);
    EXPECT_EQ(one->GetTransform()->Parent(), staysUnderItsParent ? list : pool->Root());
    EXPECT_EQ(one->GetGameObject()->IsActive(), isActiveWhenIdle);
    EXPECT_EQ(rows->Get(other), one);
    EXPECT_EQ(one->GetTransform()->Parent(), other);
    EXPECT_EQ(one->GetGameObject()->IsActive(), isActiveInUse);
    // Ends the last reference; otherwise the next case would still be served from this template.
    rows->Dispose();
  }
}

TEST_F(PrefabsPoolTest, WhatWasDestroyedElsewhereIsReplaced) {
  const auto rows = pool->GetPoolReference(row);
  const auto idle = rows->Get(list);
  const auto inUse = rows->Get(list);
  rows->Return(idle);
  for (const auto& one : {idle, inUse}) Destroy(one->GetGameObject());
  FrameLoop::RunFrame({});
  // The instance is refused, so the one idle entry is the other destroyed one. Get then replaces
  // that, and the count stays at 2.
  rows->Return(inUse);  // logged
  EXPECT_EQ(pool->FreeElementsInPool(), 1);
  EXPECT_EQ(rows->Get(list)->GetTransform()->Parent(), list);
  EXPECT_EQ(pool->Size(), 2);
}

}  // namespace
}  // namespace game
