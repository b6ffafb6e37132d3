/*
 * Plays small battles and checks when views are bound and let go, and where they stand. Tick hands
 * the battle a script for its next tick, advances the time and returns what was logged meanwhile.
 * Views, frame events and reported errors write to the same log, so their order among each other
 * shows. The fixture makes the updater before a battle starts, and writes the view templates to a
 * temporary folder.
 */
#include <gmock/gmock.h>

#include "platform/assets/assets.h"
#include "platform/core/format.h"
#include "platform/core/unobserved_errors.h"
#include "platform/lockstep_view/entity_view_updater.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/scene/space_math.h"
#include "platform/scene/template.h"
#include "platform/storage/files.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/distant_input_source.h"
#include "platform/testing/temporary_folder.h"

namespace game::lockstep {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;

constexpr TimeSpan kViewedTick{500'030};
// A battle's first entity has index 0 and version 1, and is logged as "0.1".
constexpr EntityRef kFirst{0, 1};

std::vector<std::string> s_log;
std::function<void(Frame&)> s_tick;  // what the battle does next

struct EventOnTick : FrameEvent {};

class LoggingView final : public EntityView {
  void OnWake() override {
    OnEntityInstantiated.Subscribe(this, &LoggingView::Bound);
    OnEntityDestroyed.Subscribe(this, &LoggingView::Unbound);
  }
  void Bound(Session&) { s_log.push_back(Format("+{0}", Entity())); }
  void Unbound(Session&) { s_log.push_back(Format("-{0}", Entity())); }

 public:
  void Die() { StayWhereSeen(); }
};

class ScriptSystem : public System {
  void Update(Frame& frame) override {
    // Taken out before it runs, so a script runs in one tick alone. If that tick was a prediction,
    // the verified one is computed without the script, which is how a test makes a prediction
    // wrong.
    if (const auto tick = std::exchange(s_tick, nullptr)) tick(frame);
    frame.Raise<EventOnTick>();
  }
};

class ViewRules : public Rules {
 public:
  ViewRules() {
    components.Add<Transform3D, View, MapEntityLink>();
    events = EventTypes::Of<EventOnTick>();
    const auto database = std::make_shared<AssetDatabase>();
    database->AddType<EntityViewAsset>("View");
    for (const std::string name : {"Tank", "Soldier", "Lost"})
      database->Load(name, R"({"type": "View", "address": ")" + name + "\"}");
    assets = database;
  }
  Systems CreateSystems(const BattleSetup&) const override { return MakeSystems<ScriptSystem>(); }
  std::unique_ptr<BattleSetup> ReadSetup(std::span<const std::uint8_t>) const override {
    return std::make_unique<BattleSetup>();
  }
  std::unique_ptr<PlayerSetup> ReadPlayer(const Frame&, PlayerRef, std::span<const std::uint8_t>) const override {
    return nullptr;
  }
};

EntityRef Create(Frame& frame, std::string_view view, FP x = 0) {
  const auto entity = frame.Create();
  frame.Set(entity, Transform3D{.position = {x, 0, 0}});
  frame.Set(entity, View{AssetRef<EntityViewAsset>::Parse(view)});
  return entity;
}

class EntityViewTest : public ::testing::Test {
 protected:
  EntityViewTest() {
    RegisterEntityViewClasses();
    ComponentClasses::Register<LoggingView>();
    ReplaceFile(_content.Path() / "Tank.json", R"({"LoggingView": {}})");
    ReplaceFile(_content.Path() / "Soldier.json", R"({"LoggingView": {"ManualDisposal": true}})");
    Assets::UseFolder(_content.Path());
    UnobservedErrors::SetHandler([](const std::exception_ptr& error) { s_log.push_back(MessageOf(error)); });
  }
  ~EntityViewTest() override {
    Scenes::Clear();
    UnobservedErrors::SetHandler(nullptr);
    // Last, so that nothing logged while the scenes are cleared reaches the next test.
    s_log.clear();
  }

  static Ref<SessionRunner> Start(DeltaTimeType time = DeltaTimeType::Manual, SessionOptions options = {}) {
    return SessionRunner::StartGame(std::make_shared<ViewRules>(), std::make_shared<LocalInputSource>(BattleStart()),
                                    std::move(options), time);
  }
  // Says what was logged meanwhile.
  static std::vector<std::string> Tick(std::function<void(Frame&)> tick) {
    s_tick = std::move(tick);
    SessionRunner::Default()->Advance(kViewedTick);
    // Has no duration, and a Manual runner ignores frames, so the battle moves by the Advance
    // alone.
    FrameLoop::RunFrame({});
    return std::exchange(s_log, {});
  }

  const TemporaryFolder _content;
  // Made before the battle, since it hears of battles by the events that it subscribes to in
  // OnWake.
  const Ref<EntityViewUpdater> _updater = GameObject::Create("Views")->AddComponent<EntityViewUpdater>();
  const Subscription _events =
      SessionRunner::Events()->Subscribe<EventOnTick>([](const EventOnTick&) { s_log.push_back("event"); });
};

TEST_F(EntityViewTest, HearsAllEventsOfItsEntityAndMovesWithIt) {
  const auto runner = Start();
  EXPECT_THAT(Tick([](Frame& frame) { Create(frame, "Tank", 2); }), ElementsAre("+0.1", "event"));
  const auto tank = _updater->GetView(kFirst);
  EXPECT_EQ(tank->AssetGuid().id, AssetIdOf("Tank"));
  EXPECT_EQ(tank->GetTransform()->Position().x, 2);

  Tick([](Frame& frame) { frame.Get<Transform3D>(kFirst)->position.x = 6; });
  // A quarter of the next tick has passed: 2 + (6 - 2) / 4 = 3.
  runner->Advance(kViewedTick / 4);
  EXPECT_NEAR(tank->GetTransform()->Position().x, 3, 0.001);

  // Another asset on the same entity replaces the view: the old one is let go before the new one
  // is bound.
  EXPECT_THAT(Tick([](Frame& frame) { frame.Set(kFirst, View{{AssetIdOf("Soldier")}}); }),
              ElementsAre("-0.1", "+0.1", "event"));
  EXPECT_FALSE(tank);
  const auto soldier = _updater->GetView(kFirst);
  // The version differs, so the new entity gets its own entry in the updater. It is bound when the
  // tick advances, while the old one is let go after the events.
  EXPECT_THAT(Tick([](Frame& frame) {
                frame.Destroy(kFirst);
                frame.Commit();
                Create(frame, "Tank");  // under the same index
              }),
              ElementsAre("+0.3", "event", "-0.1"));
  EXPECT_FALSE(_updater->GetView(kFirst));
  EXPECT_TRUE(soldier) << "it ends itself";
  EXPECT_FALSE(soldier->Entity());
}

TEST_F(EntityViewTest, GoesOnWhileInputsAreLateAndComesToItsPlaceWithoutAJump) {
  const auto hub = std::make_shared<LocalInputSource>(BattleStart());
  const auto line = std::make_shared<test::DistantInputSource>(hub, 0);
  hub->InputsOf(1);
  SessionRunner::StartGame(std::make_shared<ViewRules>(), line, {.mode = GameMode::Multiplayer}, DeltaTimeType::Real);
  const auto run = [](std::function<void(Frame&)> tick) {
    s_tick = std::move(tick);
    FrameLoop::RunFrame(std::chrono::microseconds(50'003));
  };
  run([](Frame& frame) {
    for (const auto* const view : {"Tank", "Soldier"}) Create(frame, view);
  });
  const auto tank = _updater->GetView(kFirst)->GetTransform();
  const auto soldier = _updater->GetView({1, 1});
  // So it would be without an order, which is still on its way.
  run([](Frame& frame) {
    for (auto [entity, place] : frame.Filter<Transform3D>()) place = {{4, 0, 0}, FPQuaternion::Yaw(90)};
  });
  for (int i = 0; i < 2; ++i) run(nullptr);
  EXPECT_NEAR(tank->Position().x, 4, 0.1);
  EXPECT_NEAR(tank->Angles().y, 90, 1);

  // From here its offset no longer melts, so it stays seen near 4 although its entity is back at
  // 0.
  soldier->As<LoggingView>()->Die();
  // The script is missing from the verified ticks, so both entities are back at 0 and the tank's
  // view closes the gap bit by bit. In a frame of 0.05 seconds Melt takes off at most 5 * 0.05 =
  // 0.25 metres, under the limit of 0.3, and about 15 percent of the angle: 14 of 90 degrees at
  // first, under 20.
  for (int i = 0; i < 60; ++i) {
    const auto x = tank->Position().x;
    const auto angle = tank->Angles().y;
    hub->InputsOf(3 + i);
    run(nullptr);
    EXPECT_NEAR(tank->Position().x, x, 0.3);
    EXPECT_LT(std::abs(DeltaAngle(tank->Angles().y, angle)), 20);
  }
  EXPECT_NEAR(tank->Position().x, 0, 0.02);
  EXPECT_NEAR(DeltaAngle(tank->Angles().y, 0), 0, 1);
  EXPECT_NEAR(soldier->GetTransform()->Position().x, 4, 0.1);
}

TEST_F(EntityViewTest, OneThatCantBeMadeIsReportedOnce) {
  Start();
  // Lost has an asset without a template, Unknown not even an asset; the tank is the third entity,
  // hence 2.1.
  EXPECT_THAT(Tick([](Frame& frame) {
                for (const auto* const view : {"Lost", "Unknown", "Tank"}) Create(frame, view);
              }),
              ElementsAre(HasSubstr("Lost"), HasSubstr("isn't there"), "+2.1", "event"));
  // The failed entries stay in the updater with their assets, so Show passes over them from now
  // on.
  EXPECT_THAT(Tick(nullptr), ElementsAre("event"));
}

TEST_F(EntityViewTest, ThoseOfTheMapServeABattleThatGoesOnFromItsSnapshot) {
  // Inactive at first, and found by its number 7: the link wins over the entity's Tank asset.
  const auto house = Instantiate(LoadTemplate("House", R"({"active": false, "LoggingView": {"MapEntityNumber": 7}})"));
  const auto runner = Start();
  EXPECT_THAT(Tick([](Frame& frame) { frame.Set(Create(frame, "Tank", 5), MapEntityLink{7}); }),
              ElementsAre("+0.1", "event"));
  EXPECT_EQ(_updater->GetView(kFirst)->GetGameObject(), house);
  const auto snapshot = runner->Game().Snapshot();

  runner->Shutdown();
  EXPECT_FALSE(house->IsActive());
  // Starting is enough to bind: the snapshot holds the entity already, so "+0.1" needs no tick;
  // "-0.1" comes from the shutdown.
  Start(DeltaTimeType::Manual, {.snapshot = snapshot});
  EXPECT_THAT(s_log, ElementsAre("-0.1", "+0.1"));
  EXPECT_TRUE(house->IsActive());
  EXPECT_EQ(house->GetTransform()->Position().x, 5);
}

TEST_F(EntityViewTest, RunnerGoesByItsTimeUntilAListenerEndsIt) {
  auto& events = *SessionRunner::Events();
  const auto started =
      events.started.Subscribe([](Session& game) { EXPECT_EQ(&SessionRunner::Default()->Game(), &game); });
  const auto destroyed = events.destroyed.Subscribe([](Session&) { s_log.push_back("destroyed"); });
  const auto runner = Start();
  FrameLoop::RunFrame(kViewedTick);
  EXPECT_EQ(runner->Game().VerifiedFrame().Number(), 0);
  runner->SetDeltaTimeType(DeltaTimeType::Real);
  FrameLoop::RunFrame(kViewedTick);
  EXPECT_EQ(runner->Game().VerifiedFrame().Number(), 1);

  s_log.clear();
  const auto end = events.advanced.Subscribe([&](Session&) { runner->Shutdown(); });
  // Time for three ticks, but the listener shuts the runner down after the first, so a single
  // event is logged before the end.
  runner->Advance(kViewedTick * 3);
  EXPECT_THAT(s_log, ElementsAre("event", "destroyed"));
  EXPECT_FALSE(SessionRunner::Default());
}

}  // namespace
}  // namespace game::lockstep
