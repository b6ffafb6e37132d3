// What a player can do with the things of his ally, in two against two.
#include <gmock/gmock.h>

#include <cstdlib>
#include <memory>

#include "platform/core/format.h"
#include "platform/core/id_hash.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buildings/building.h"
#include "simulation/combat/commands.h"
#include "simulation/combat/damageable.h"
#include "simulation/covers/commands.h"
#include "simulation/covers/cover.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/resource_system.h"
#include "simulation/skills/commands.h"
#include "simulation/skills/skill_data.h"
#include "simulation/skills/skill_effects.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/recruitment.h"
#include "tools/battle/trial.h"

namespace game::simulation {
namespace {

// Begin deals the teams 1, 2, 1, 2, so the players 0 and 2 are allies, and 1 and 3 their enemies.
constexpr PlayerRef kPlayer(0);
constexpr PlayerRef kAlly(2);

// Each test begins trials of its own, so what one does to a frame cannot reach another. Only the
// arena is shared.
class AlliesTest : public ::testing::Test {
 protected:
  // Made at the first use and then kept for the later tests, which is possible because it is
  // constant.
  static const Arena& TheArena() {
    static const Arena arena;
    return arena;
  }
  // Seats four players with the same general on one map. An error that the simulation logs fails
  // the test, even if its own checks would pass.
  static Trial Begin(const std::string& general = "usa_general_scout") {
    std::vector<RuntimePlayer> players;
    for (const std::uint8_t team : {1, 2, 1, 2})
      players.push_back(TheArena().Cards().MakePlayer(TheArena().Assets(), general, team, false));
    return {TheArena(), players,
            [](Severity severity, const std::string& text) {
              if (severity == Severity::Error) ADD_FAILURE() << text;
            },
            "ThreeBridges"};
  }

  // What has this component there.
  template <class T>
  static EntityRef Find(const Frame& frame, FPVector3 place) {
    // Height is ignored, and the first match within a distance of 1 is taken. Finding nothing
    // throws, so a wrong place ends the test instead of handing on an empty reference.
    for (const auto [entity, component, transform] : frame.Filter<T, Transform3D>())
      if (Distance(transform.position.XZ(), place.XZ()) < 1) return entity;
    throw std::logic_error("There is nothing.");
  }
  // Sets state, timer and owner together, so that the point looks as it would after a full
  // capture: a full timer belongs to the captured state.
  static void Give(Frame& frame, EntityRef point, PlayerRef player) {
    auto& component = *frame.Get<CapturePoint>(point);
    component.state = CaptureState::Captured;
    component.timer = frame.Find(component.capturePointData)->timerMax;
    *frame.Get<PlayerComponent>(point) = {player};
  }
};

// Places on the map that Begin loads. They have to match it, as Find looks for the point and the
// site right there.
constexpr FPVector3 kDepot{0, 0, -34};
constexpr FPVector3 kSite{12, 0, -34};

// The ally gets a building, squads and riders in a carrier. Then the player gives orders that name
// these things, and none of them may change the frame.
TEST_F(AlliesTest, OrdersLeaveHisSquadsAndBuildingsAlone) {
  auto trial = Begin();
  auto& frame = trial.frame;
  Give(frame, Find<CapturePoint>(frame, kDepot), kAlly);
  trial.Run(0.1_fp);
  const auto site = Find<ConstructionPoint>(frame, kSite);
  ConstructBuildingByIdCommand::Process(frame, kAlly, site, IdHash("usa_watchtower"), true);
  trial.Run(20);
  // The site refers to the building on it, which the orders to attack and to cancel need as their
  // target.
  const auto tower = frame.Get<ConstructionPoint>(site)->construction;
  const auto carrier = trial.Spawn("usa_carrier", {-20, 0, -52}, kAlly.Index());
  const auto riders = trial.Spawn("usa_infantry", {-20, 0, -62}, kAlly.Index());
  const auto gun = trial.Spawn("usa_anti_tank_gun", {30, 0, -52}, kAlly.Index());
  const auto truck = trial.Spawn("usa_repair_truck", {40, 0, -52}, kAlly.Index());
  trial.Order(riders, &InCoverCommand::coverEntity, trial.LeaderOf(carrier));
  // The riders have to be inside, or the order to leave cover would have nothing to change even
  // for their owner.
  ASSERT_TRUE(trial.RunUntil(9, [&] { return frame.Get<Coverable>(riders)->isInCover; }));
  // A damaged carrier gives the repair order something to do.
  frame.Get<Damageable>(trial.LeaderOf(carrier))->health /= 2;
  // With enough supply on both sides, recruiting and building cannot fail for want of means and so
  // pass the test for the wrong reason.
  for (const auto player : {kPlayer, kAlly}) TryGetPlayerState(frame, player)->supply = 1000;
  trial.Run(0.1_fp);

  std::vector<std::unique_ptr<IExecutableCommand>> orders;
  // The parameter is taken by value, so decltype gives the command's own type, and the list keeps
  // different commands behind one interface.
  const auto add = [&](auto order) { orders.push_back(std::make_unique<decltype(order)>(std::move(order))); };
  const auto toAll = [&](auto order) {
    // Each of these orders selects the ally's four squads at once, so a change to any of them
    // shows.
    order.selected = {carrier, riders, gun, truck};
    add(std::move(order));
  };
  // Sets one field through a pointer to member and returns the order, so that an order can be
  // written as a single expression.
  const auto with = [](auto order, auto field, auto value) {
    order.*field = value;
    return order;
  };
  toAll(with(MoveCommand(), &MoveCommand::target, kDepot));
  toAll(with(AttackOnArea(), &AttackOnArea::area, kDepot));
  toAll(with(AttackUnit(), &AttackUnit::unitRef, tower));
  toAll(StopCommand());
  toAll(RetreatCommand());
  toAll(DisbandCommand());
  toAll(OutOfCoverCommand());
  toAll(with(InCoverCommand(), &InCoverCommand::coverEntity, trial.LeaderOf(carrier)));
  toAll(with(SwitchDeploymentModeCommand(), &SwitchDeploymentModeCommand::deployed, true));
  toAll(with(RepairSquad(), &RepairSquad::targetRef, trial.LeaderOf(carrier)));
  add(with(ActivateSquadSkillCommand(), &ActivateSquadSkillCommand::entityRef, truck));
  add(with(CancelConstructBuildingCommand(), &CancelConstructBuildingCommand::buildingRef, tower));
  auto recruit = with(RecruitSquadCommand(), &RecruitSquadCommand::squadHash, IdHash("usa_infantry"));
  add(with(recruit, &RecruitSquadCommand::creatorRef, TryGetRecruiterRef(frame, kAlly)));
  auto rebuild = with(ConstructBuildingByIdCommand(), &ConstructBuildingByIdCommand::constructionSiteRef, site);
  add(with(rebuild, &ConstructBuildingByIdCommand::buildingIdHashcode, IdHash("usa_watchtower")));

  // Taken after the last run. The loop below does not advance the simulation, so a different
  // checksum can only come from an order.
  const auto before = frame.CalculateChecksum();
  for (const auto& order : orders) {
    // The order has to be executable as such. Otherwise an unchanged frame would say nothing about
    // whose things it names.
    ASSERT_TRUE(order->CanExecute(frame));
    order->Execute(frame, kPlayer);
    EXPECT_EQ(frame.CalculateChecksum(), before) << ClassNameOf(*order);
  }
}

// Whatever squads do by themselves, they do for the whole team: it makes no difference which of its players leads them.
TEST_F(AlliesTest, AnArmyFightsTheSameUnderOneLeaderAndUnderTwo) {
  // Two trials get the same squads and the same orders. In the first, player 0 leads the whole
  // team; in the second, the squads take turns between him and his ally. The course of the fight
  // has to be the same.
  constexpr const char* kKinds[] = {"infantry", "machine_gun",  "rocket_team",   "scout_car", "carrier",
                                    "tank",     "repair_truck", "anti_tank_gun", "artillery", "heavy_tank"};
  constexpr std::int32_t kSquads = 16;
  // The environment can ask for more or fewer fights than 30. Each fight's number is its seed, so
  // a failure can be repeated.
  const auto* const wanted = std::getenv("GAME_FIGHTS");
  for (std::int32_t fight = 0; fight < (wanted ? std::atoi(wanted) : 30); ++fight) {
    Trial armies[] = {Begin(), Begin()};
    Random random(fight);
    std::vector<EntityRef> squads;
    for (std::int32_t i = 0; i < kSquads; ++i) {
      const bool isEnemy = i % 2 == 1;
      const auto kind = Format("usa_{0}", kKinds[random.Next(0, static_cast<std::int32_t>(std::size(kKinds)))]);
      const auto x = random.Next(-50, 50);
      const auto z = random.Next(15, 45);
      // Enemies stand at positive z and the team at negative, so the armies start on opposite
      // sides.
      const FPVector3 place{x, 0, isEnemy ? z : -z};
      // The flag serves as the player's index: 1 for an enemy, 0 for the team.
      squads.push_back(armies[0].Spawn(kind, place, isEnemy));
      // For the team i is even, so i % 4 alternates between 0 and 2, the two allies. Both trials
      // have to return the same reference, because the one list of squads is used for both later.
      ASSERT_EQ(armies[1].Spawn(kind, place, isEnemy ? 1 : i % 4), squads.back());
    }
    for (int second = 0; second < 90; ++second) {
      // The random numbers are drawn before the loop over the armies, so both get the same order.
      // A draw inside it would give each army an order of its own.
      const auto squad = squads[random.Next(0, kSquads)];
      const auto other = squads[random.Next(0, kSquads)];
      const auto order = random.Next(0, 8);
      const auto x = random.Next(-60, 60);
      const FPVector3 place{x, 0, random.Next(-40, 40)};
      std::string states[2];
      for (const auto i : {0, 1}) {
        auto& army = armies[i];
        // Looked up in each army's own frame, after the orders and steps of the seconds before.
        const auto target = army.LeaderOf(other);
        // A squad that has fallen has no leader and gets no order.
        if (army.LeaderOf(squad)) switch (order) {
            case 0: army.Order(squad, &MoveCommand::target, place); break;
            case 1: army.Order(squad, &AttackUnit::unitRef, target); break;
            case 2: army.Order(squad, &InCoverCommand::coverEntity, target); break;
            case 3: army.Order(squad, &RepairSquad::targetRef, target); break;
            case 4: army.Order(squad, &SwitchDeploymentModeCommand::deployed, place.x > 0); break;
            case 5: army.Order(squad, OutOfCoverCommand()); break;
            // The numbers 6 and 7 give no order, so there are seconds in which the squads are left
            // to themselves.
            default: break;
          }
        army.Run(1);
        // The owners differ between the two frames, so health and positions are compared, not
        // whole frames.
        for (const auto one : squads)
          states[i] += army.LeaderOf(one) ? Format("{0} with {1} at {2}\n", ToString(one),
                                                   army.frame.Get<Squad>(one)->health, army.PositionOf(one))
                                          : "fallen\n";
      }
      // Compared after each second, so the message names the first second in which the fights
      // part.
      ASSERT_EQ(states[0], states[1]) << "fight " << fight << ", second " << second;
    }
  }
}

// Disbanding takes the carrier away from under the riders. They have to survive that, and also to
// obey afterwards, which the move at the end shows.
TEST_F(AlliesTest, RidersGetOutOfACarrierThatTheirAllyDisbands) {
  auto trial = Begin();
  const auto carrier = trial.Spawn("usa_carrier", {-20, 0, -52}, kAlly.Index());
  const auto riders = trial.Spawn("usa_infantry", {-20, 0, -62});
  trial.Order(riders, &InCoverCommand::coverEntity, trial.LeaderOf(carrier));
  ASSERT_TRUE(trial.RunUntil(9, [&] { return trial.frame.Get<Coverable>(riders)->isInCover; }));
  trial.Order(carrier, DisbandCommand());
  trial.Run(1);
  EXPECT_FALSE(trial.LeaderOf(carrier));
  ASSERT_TRUE(trial.LeaderOf(riders));
  const FPVector3 goal{0, 0, -60};
  trial.Order(riders, &MoveCommand::target, goal);
  EXPECT_TRUE(trial.RunUntil(15, [&] { return Distance(trial.PositionOf(trial.LeaderOf(riders)), goal) < 3; }));
}

// The squad stands 15 from the flag with no orders. In one round the ally holds the point already,
// in the other his infantry stands on it.
TEST_F(AlliesTest, IdleSoldiersStayBesideTheFlagThatHeHoldsOrCaptures) {
  for (const bool isHeld : {true, false}) {
    auto trial = Begin();
    if (isHeld)
      Give(trial.frame, Find<CapturePoint>(trial.frame, kDepot), kAlly);
    else
      trial.Spawn("usa_infantry", kDepot, kAlly.Index());
    const auto post = kDepot - FPVector3{0, 0, 15};
    const auto squad = trial.Spawn("usa_infantry", post);
    // RunUntil is expected to fail: for 8 seconds the squad may not stray more than 1 from its
    // post.
    EXPECT_FALSE(trial.RunUntil(8, [&] { return Distance(trial.PositionOf(squad), post) > 1; })) << isHeld;
  }
}

// Whoever of the team has used the skill.
TEST_F(AlliesTest, AnEnemyTakesAPointWithoutTheSightThatASkillGaveIt) {
  // The player uses the skill in both rounds, while the point belongs first to him and then to his
  // ally.
  for (const auto holder : {kPlayer, kAlly}) {
    auto trial = Begin();
    auto& frame = trial.frame;
    const auto point = Find<CapturePoint>(frame, kDepot);
    Give(frame, point, holder);
    TryGetPlayerState(frame, kPlayer)->battlePoints = 100;
    ASSERT_TRUE(TryActivateSkill(frame, kPlayer, {}, IdHash("skill_recon"), {}));
    // The effects are applied to a value of 1, so 1 means that none is at work and 2 that the
    // skill is.
    const auto sight = [&] { return GetEffectValue(frame, point, EffectType::ViewRange, 1); };
    EXPECT_EQ(sight(), 2);
    trial.Spawn("usa_infantry", kDepot, 1);
    // The effect has to be gone once the owner has changed, so the check waits for the enemy's
    // capture.
    ASSERT_TRUE(trial.RunUntil(18, [&] { return frame.Get<PlayerComponent>(point)->value == PlayerRef(1); }));
    EXPECT_EQ(sight(), 1) << holder.Index();
  }
}

// But for the gas, of which its text warns.
TEST_F(AlliesTest, GeneralsSkillsTakeNoHealthFromHim) {
  // Each skill of each general gets a fresh trial, so no skill can leave damage behind for the
  // next.
  for (const auto* const nation : {"usa", "germany"})
    for (const auto& general : TheArena().Cards().GeneralsOf(nation))
      for (const auto& id : TheArena().Cards().Config().generalCards.At(general)->skillIds) {
        auto trial = Begin(general);
        auto& frame = trial.frame;
        const auto point = Find<CapturePoint>(frame, kDepot);
        Give(frame, point, kAlly);
        // The ally's tank stands where the skill is aimed.
        const auto squad = trial.Spawn(Format("{0}_tank", nation), kDepot, kAlly.Index());
        TryGetPlayerState(frame, kPlayer)->battlePoints = 100;
        // Position, direction and target are given together, so one call suits skills that are
        // aimed in different ways.
        ASSERT_TRUE(TryActivateSkill(frame, kPlayer, {}, IdHash(id),
                                     {.position = kDepot, .direction = {1, 0}, .targetRef = point}));
        trial.Run(12);
        // Works both ways: the gas has to damage the tank, and any other skill must not.
        EXPECT_EQ(frame.Get<Squad>(squad)->IsDamaged(), id == "skill_gas_cloud") << id;
      }
}

}  // namespace
}  // namespace game::simulation
