/*
 * Plays small battles of two players in a real simulation and checks what becomes of their squads.
 * SquadBattle adds a few assets to the common test ones, brings both players in, sends commands as
 * serialized input and reads results from the frame and its events. Recruited units get a state
 * machine with the single action March, so that they follow orders without the full behaviour.
 * Where a test needs a death, it sets the health to 0 and calls ProcessPostDamageAction itself;
 * the dead are taken away in later ticks. Logged errors are merely collected, so a test has to
 * check them.
 */
#include <gmock/gmock.h>

#include "platform/lockstep/behaviour/state_machine.h"
#include "platform/lockstep/transform.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/signals.h"
#include "simulation/covers/cover.h"
#include "simulation/economy/resource_system.h"
#include "simulation/movement/forbidden_zone.h"
#include "simulation/movement/movable.h"
#include "simulation/movement/position_utils.h"
#include "simulation/movement/squads_group.h"
#include "simulation/squads/delayed_appearing.h"
#include "simulation/squads/events.h"
#include "simulation/squads/human_animator_systems.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad_evaluation.h"
#include "simulation/squads/squad_life.h"
#include "simulation/squads/unit.h"
#include "simulation/testing/test_battle.h"
#include "simulation/weapons/custom_hit.h"

namespace game::simulation {
namespace {

using ::testing::IsEmpty;

// Soldiers who go where their squad is ordered, each to his place beside the others.
struct March : AIAction {
  void Update(Frame& frame, EntityRef entity) const override {
    const auto& unit = *frame.Get<Unit>(entity);
    const auto& squad = *frame.Get<Squad>(unit.squad);
    // The place depends on squadIndex, so units sharing an index would head for the same point.
    TrySetMoveTarget(frame, entity, GetPointInRadius(unit.squadIndex, 3, squad.activeCommandPosition, 1));
    TrySetLookDirection(frame, entity, squad.activeCommandLookDirection);
  }
  // March has nothing to configure, so its JSON holds just the type.
  void Visit(Fields&) {}
};

std::shared_ptr<const BattleRules> MakeSquadRules() {
  const auto assets = test::LoadAssets();
  // The type must be known before the JSON that names it is loaded.
  assets->AddType<March>("March");
  // Marching has one state that leads back to itself, so each change of command enters it again
  // and runs March with the new order. In Ranks the first rank costs 100 points and a kill of such
  // a squad brings 250. The curve of Fall goes from height 20 at 0 seconds to 0 at 2 seconds, with
  // the landing starting at 1. Paras differ from rifles by isTargetedSpawn, which lets them be
  // recruited at a chosen place.
  const std::pair<const char*, const char*> all[] = {
      {"March", R"({"type": "March"})"},
      {"Marching", R"({"type": "StateMachine", "states": [{"name": "March", "onEnter": ["March"],
          "transitions": [{"event": "SquadCommandChanged", "target": "March"}]}]})"},
      {"Ranks", R"({"type": "RankExperienceData", "rankInfo": [
          {"ExperienceToNextLevel": 100, "ExperienceForKill": 250}, {"ExperienceToNextLevel": 1000}, {}]})"},
      {"Fall", R"({"type": "DelayedAppearingData", "stopUpdateLookAfterSec": 1, "curvesByUnitIndex": [
          {"landingStartSec": 1, "spawnCurveY": {"keys": [{"value": 20}, {"time": 2}]}}]})"},
      {"Squads/Paras/Data", R"({"type": "SquadData", "UnitType": "Infantry", "isTargetedSpawn": true,
          "delayedAppearingDataRef": "Fall", "Units": ["Units/Rifleman", "Units/Rifleman"]})"},
      {"Squads/Paras", R"({"type": "EntityPrototype", "components": {"MetaInfo": {"idHashcode": "paras"},
          "Squad": {"assetConf": "Squads/Paras/Data"}}})"},
      {"Recruits/Paras", R"({"type": "RecruitConfig", "info": {"idHashcode": "paras", "tier": 1,
          "squadAsset": "Squads/Paras", "descriptionAsset": "Squads/Paras/Data"}})"},
      {"Recruits/All", R"({"type": "RecruiterConfig", "info": {"squads": ["Recruits/Rifles", "Recruits/Paras"]}})"},
  };
  for (const auto& [path, json] : all) assets->Load(path, json);
  return std::make_shared<const BattleRules>(assets);
}

// Built at the first call and shared by the battles of this program, which works because the rules
// are constant.
const std::shared_ptr<const BattleRules>& RulesOfSquads() {
  static const auto rules = MakeSquadRules();
  return rules;
}

// One battle with its own simulation and frame. The constructor leaves both players in the game
// and able to pay, so a test can recruit at once.
class SquadBattle {
 public:
  explicit SquadBattle(const RuntimeConfig& config = test::MakeConfig())
      : _simulation(RulesOfSquads(), {2, ToBytes(config)},
                    [this](Severity severity, const std::string& text) {
                      // Lesser messages are dropped, so an empty list means that no error was
                      // logged, not that nothing was.
                      if (severity == Severity::Error) errors.push_back(text);
                    }),
        frame(_simulation) {
    std::vector<Input> inputs;
    for (std::int32_t i = 0; i < 2; ++i) {
      auto player = test::MakePlayer(static_cast<std::uint8_t>(i + 1));
      player.recruiterConfig = {AssetIdOf("Recruits/All")};
      // Adds the card for paras, without which the player couldn't recruit the squad defined
      // above.
      player.cards.emplace_back().idHash = IdHash("paras");
      inputs.push_back(test::PlayerDataOf(i, player));
    }
    Advance();
    // The players' data comes as input of a tick of its own. Their states are changed after it,
    // because the loop below relies on them being there.
    Advance(1, inputs);
    for (std::int32_t i = 0; i < 2; ++i) {
      auto& state = *TryGetPlayerState(frame, PlayerRef(i));
      state.supply = 1000;
      state.teamPointsMax = 100;
    }
  }

  // The inputs belong to the first tick; the others run without any, so a command isn't repeated.
  void Advance(int ticks = 1, const std::vector<Input>& inputs = {}) {
    for (int i = 0; i < ticks; ++i) _simulation.Advance(frame, i == 0 ? inputs : std::vector<Input>());
  }
  // Takes one tick, so the command has been carried out when this returns.
  void Send(std::int32_t player, const Command& command) {
    Advance(1, {{.player = PlayerRef(player), .bytes = RulesOfSquads()->commands.Write(command)}});
  }
  template <class E>
  std::vector<E> Events() {
    std::vector<E> events;
    _simulation.ForEachEvent([&](const FrameEvent& event) {
      // The cast relies on the comparison of types before it. Events are copied, so the result
      // stays usable when the battle goes on.
      if (RulesOfSquads()->events.TypeOf(event.id) == Type::Of<E>()) events.push_back(static_cast<const E&>(event));
    });
    return events;
  }

  // Empty when it was refused.
  template <class C = RecruitSquadCommand>
  EntityRef Recruit(const char* card = "rifles", std::int32_t player = 0, const C& order = {}) {
    // The caller's order supplies the fields of its own type, such as the target of paras; the
    // common ones are filled in here.
    auto command = order;
    command.creatorRef = TryGetRecruiterRef(frame, PlayerRef(player));
    command.squadHash = IdHash(card);
    // Recruiting the same card again would otherwise be refused until the cooldown ends. There is
    // no entry to clear if Find returns null.
    if (auto* const cooldown =
            frame.Resolve(frame.Get<Recruiter>(command.creatorRef)->recruitCooldowns).Find(command.squadHash))
      *cooldown = 0;
    Send(player, command);
    const auto recruited = Events<EventOnSquadRecruited>();
    if (recruited.empty()) return {};
    for (const auto unit : UnitsOf(recruited[0].squad)) {
      // Replaces whatever behaviour the units were created with, so that March alone decides where
      // they go.
      frame.Set(unit, StateMachineAgent{});
      StateMachine::SetUp(frame, unit, {AssetIdOf("Marching")});
    }
    return recruited[0].squad;
  }
  // The squad must still exist, since its component is used unchecked.
  List<EntityRef> UnitsOf(EntityRef squad) { return frame.Resolve(frame.Get<Squad>(squad)->units); }
  FPVector3 PositionOf(EntityRef entity) { return frame.Get<Transform3D>(entity)->position; }

 private:
  // Has to stand before frame, which is constructed from it: members are initialised in the order
  // of their declaration.
  Simulation _simulation;

 public:
  Frame frame;
  std::vector<std::string> errors;
};

TEST(SquadTest, IsRecruitedTakesOrdersFormsUpAndArrives) {
  // Formations are made in two ways, depending on the configuration, and the same expectations
  // hold for both.
  for (const bool keepsPlaces : {true, false}) {
    SCOPED_TRACE(keepsPlaces);
    auto config = test::MakeConfig();
    config.MovementCheats.UseCustomFormationCreation = keepsPlaces;
    SquadBattle battle(config);
    auto& frame = battle.frame;
    // Set before recruiting, so that the new squads walk to the rally point without an order of
    // their own.
    SetRallyPointCommand rally;
    rally.point = {10, 0, -40};
    battle.Send(0, rally);
    const std::vector<EntityRef> squads = {battle.Recruit(), battle.Recruit(), battle.Recruit()};
    EXPECT_GE(Distance(battle.PositionOf(squads[0]), battle.PositionOf(squads[2])), 4) << "there is room for each";
    battle.Advance(200);
    // The point was given at height 0, but the units stand at height 1, and distances here count
    // all three axes.
    EXPECT_LT(Distance(battle.PositionOf(squads[0]), {10, 1, -40}), 3);
    for (const auto i : {0, 1}) {
      EXPECT_LT(Distance(battle.PositionOf(squads[i + 1]), {10, 1, -40}), 11);
      EXPECT_GE(Distance(battle.PositionOf(squads[i]), battle.PositionOf(squads[i + 1])), 4) << "both can be seen";
    }

    MoveCommand move;
    move.selected = squads;
    move.target = {-20, 0, 20};
    battle.Send(0, move);
    // Two stretches of time: after 150 ticks the leader must still be on its way, after 400 more
    // the units must have stopped.
    battle.Advance(150);
    EXPECT_TRUE(frame.Get<Movable>(frame.Get<Squad>(squads[0])->leader)->stats.IsMoving());
    battle.Advance(400);
    const auto heading = frame.Get<SquadsGroup>(squads[0])->direction;
    // The way from (10, -40) to (-20, 20) is (-30, 60), or about (-0.45, 0.89) at length 1.
    EXPECT_LT(Distance(heading, FPVector2{-30, 60}.Normalized()), 0.1_fp);
    for (const auto squad : squads) {
      EXPECT_LT(Distance(battle.PositionOf(squad), {-20, 1, 20}), 10);
      // Each squad is measured against the place in its own command, because the group spreads its
      // squads around the common target.
      EXPECT_LT(Distance(battle.PositionOf(squad).XZ(), frame.Get<Squad>(squad)->activeCommandPosition.XZ()), 2.5_fp);
      for (const auto other : squads)
        EXPECT_TRUE(squad == other || Distance(battle.PositionOf(squad), battle.PositionOf(other)) > 4);
      for (const auto unit : battle.UnitsOf(squad)) {
        EXPECT_FALSE(frame.Get<Movable>(unit)->stats.IsMoving());
        EXPECT_LT(AngleDegrees(frame.Get<Transform3D>(unit)->Forward().XZ(), heading), 2);
      }
    }
    EXPECT_THAT(battle.errors, IsEmpty());
  }
}

TEST(SquadGroupTest, JoinsOthersAndOutlivesItsLeader) {
  // The second pair is sent to z = 36 or z = 55 while the first goes to z = 30; a gap of 6 joins
  // the groups, one of 25 doesn't.
  for (const auto& [distance, isJoined] : {std::pair<FP, bool>{6, true}, {25, false}}) {
    SquadBattle battle;
    auto& frame = battle.frame;
    std::vector<EntityRef> squads;
    for (int i = 0; i < 4; ++i) squads.push_back(battle.Recruit());
    const auto leaderOf = [&](int i) { return frame.Get<SquadsGroup>(squads[static_cast<std::size_t>(i)])->leader; };
    MoveCommand move;
    move.selected = {squads[0], squads[1]};
    move.target.z = 30;
    battle.Send(0, move);
    move.selected = {squads[2], squads[3]};
    move.target.z += distance;
    battle.Send(0, move);
    // Right after the orders there are two groups, even if they are close. Joining takes some
    // time, hence the 61 ticks.
    EXPECT_EQ(leaderOf(0), leaderOf(1));
    EXPECT_NE(leaderOf(0), leaderOf(2));
    battle.Advance(61);
    EXPECT_EQ(leaderOf(0) == leaderOf(2), isJoined);
    EXPECT_EQ(leaderOf(2), leaderOf(3));

    const auto leader = leaderOf(0);
    // The group's leader is a squad, so its units have to die for it to go. The hit is empty and
    // names no shooter, so nobody gains experience.
    for (const auto unit : battle.UnitsOf(leader)) {
      frame.Get<Damageable>(unit)->health = 0;
      ProcessPostDamageAction(frame, unit, {}, *frame.Get<Damageable>(unit));
    }
    battle.Advance(3);
    EXPECT_FALSE(frame.IsValid(leader));
    // Squads without a group are passed over; the others must have found a leader that still
    // exists.
    for (const auto squad : squads)
      if (const auto* const group = frame.Get<SquadsGroup>(squad)) EXPECT_TRUE(frame.IsValid(group->leader));
  }
}

TEST(SquadGroupTest, HastensForAsLongAsItsBuffsLast) {
  SquadBattle battle;
  auto& frame = battle.frame;
  MoveCommand move;
  move.selected = {battle.Recruit(), battle.Recruit()};
  const auto unit = battle.UnitsOf(move.selected[0])[0];
  const auto hasten = [&] {
    const Effect effects[] = {{.value = 1.5_fp, .type = EffectType::MaxSpeed}};
    // Both squads are hastened, since a group keeps the pace of its slowest unit.
    for (const auto squad : move.selected)
      for (const auto each : battle.UnitsOf(squad)) AddBuff(frame, *frame.GetOrAdd<BuffList>(each), effects, 2, 0);
  };
  const auto speed = [&] { return frame.Get<Movable>(unit)->stats.movement.moveSpeed; };
  hasten();
  battle.Send(0, move);
  // The buff lasts 2 seconds and turns a speed of 4 into 4 * 1.5 = 6. After 30 ticks it still
  // holds, after 50 it has ended. The loop's last step renews it, so the second round shows that a
  // group already on its way hastens again.
  for (int i = 0; i < 2; ++i, hasten()) {
    battle.Advance(30);
    EXPECT_EQ(speed(), 6) << i;
    battle.Advance(20);
    EXPECT_EQ(speed(), 4) << i;
  }
}

TEST(SquadTest, AppearsFromTheSky) {
  SquadBattle battle;
  TargetedRecruitSquadCommand order;
  order.target = {0, 0, 500};
  EXPECT_FALSE(battle.Recruit("paras", 0, order)) << "the place isn't on the map";
  order.target = {0, 0, 30};
  EXPECT_FALSE(battle.Recruit("rifles", 0, order)) << "they come on foot";
  // The zone reaches from z = 40 to z = 80 along the axis: 45 lies 15 from its centre and is
  // refused, 30 lies outside and is allowed.
  const auto base = battle.frame.Create();
  battle.frame.Set(base, Transform3D{.position = {0, 0, 60}});
  battle.frame.Set(base, ForbiddenZone{.radius = 20});
  battle.frame.Set(base, TeamComponent{.index = 2});
  order.target = {0, 0, 45};
  EXPECT_FALSE(battle.Recruit("paras", 0, order)) << "the place is in the enemy's base";
  order.target = {0, 0, 30};

  const auto squad = battle.Recruit("paras", 0, order);
  ASSERT_TRUE(squad);
  const auto unit = battle.UnitsOf(squad)[1];
  // The fall begins at height 20 and one tick of it has passed. Until the landing is over the
  // unit's own movement stays disabled.
  EXPECT_GT(battle.PositionOf(unit).y, 15);
  EXPECT_TRUE(battle.frame.Get<Movable>(unit)->disabled);
  // The state is checked shortly before the end of the 2 seconds, when the unit is still landing;
  // two ticks later it must be free to move.
  battle.Advance(38);
  EXPECT_EQ(battle.frame.Get<DelayedAppearingUnit>(unit)->state, DelayedAppearingState::Landing);
  battle.Advance(2);
  EXPECT_FALSE(battle.frame.Get<Movable>(unit)->disabled);
  EXPECT_FALSE(battle.frame.Has<DelayedAppearingSquad>(squad));
  EXPECT_LT(Distance(battle.PositionOf(unit).XZ(), order.target.XZ()), 1);
}

TEST(SquadRecruitmentTest, RefusesWithoutTakingAnything) {
  struct Case {
    const char* name;
    // A plain function pointer suffices, because the changes capture nothing and get what they
    // need as arguments.
    void (*change)(SquadBattle& battle, PlayerState& state, RecruitSquadCommand& command);
    bool isRecruited = false;
  };
  // The first case is a command that works, and the others alter one thing each, so a refusal has
  // a known cause. Team points are tried on both sides of the limit: 97 + 3 fits into 100, 98 + 3
  // doesn't. Supply is the smallest step short of 40. The cooldown is set to two ticks, because
  // the tick that carries the command may already take one off.
  const Case cases[] = {
      {"all is well", [](auto&, auto&, auto&) {}, true},
      {"its team points fit", [](auto&, auto& state, auto&) { state.teamPoints = 97; }, true},
      {"too few team points", [](auto&, auto& state, auto&) { state.teamPoints = 98; }},
      {"too low a tier", [](auto&, auto& state, auto&) { state.tier = 0; }},
      {"too little supply", [](auto&, auto& state, auto&) { state.supply = 40 - FP::kEpsilon; }},
      {"an unknown squad", [](auto&, auto&, auto& command) { command.squadHash = 7; }},
      {"no squad", [](auto&, auto&, auto& command) { command.squadHash = 0; }},
      {"somebody else's recruiter",
       [](auto& battle, auto&, auto& command) { command.creatorRef = TryGetRecruiterRef(battle.frame, PlayerRef(1)); }},
      {"no recruiter",
       [](auto& battle, auto&, auto& command) {
         // A spawn point is an entity that exists but is no recruiter, unlike the made-up
         // reference two cases below.
         command.creatorRef = TryGetSpawnPoint(battle.frame, PlayerRef(0), SpawnPointType::DefaultSoldier);
       }},
      {"an entity that never was", [](auto&, auto&, auto& command) { command.creatorRef = {1 << 30, 7}; }},
      {"it was just recruited",
       [](auto& battle, auto&, auto& command) {
         *battle.frame.Resolve(battle.frame.template Get<Recruiter>(command.creatorRef)->recruitCooldowns)
              .Find(command.squadHash) = battle.frame.DeltaTime() * 2;
       }},
  };
  for (const auto& [name, change, isRecruited] : cases) {
    SCOPED_TRACE(name);
    // Each case gets a fresh battle, so neither cooldown nor supply carries over.
    SquadBattle battle;
    RecruitSquadCommand command;
    command.creatorRef = TryGetRecruiterRef(battle.frame, PlayerRef(0));
    command.squadHash = IdHash("rifles");
    auto& state = *TryGetPlayerState(battle.frame, PlayerRef(0));
    change(battle, state, command);
    // Noted after the change, because a case may set the supply itself.
    const auto supply = state.supply;
    battle.Send(0, command);
    EXPECT_EQ(battle.Events<EventOnSquadRecruited>().size(), isRecruited ? 1U : 0U);
    // Asks for somewhat less than the price of 40, which leaves room for other changes of supply
    // in the same tick.
    EXPECT_EQ(supply - state.supply >= 35, isRecruited);
    EXPECT_THAT(battle.errors, IsEmpty());
  }
}

// Whatever devices send, it concerns only what is the sender's, and what of it can be done is done.
TEST(SquadCommandTest, ConcernsOnlyTheSendersSquads) {
  // Coordinates at the far ends of the range, where careless sums or differences would overflow.
  const FPVector3 nowhere{FP::kMax, FP::kMin, FP::FromRaw(-7'000'000'000'000)};
  for (const bool keepsPlaces : {true, false}) {
    SCOPED_TRACE(keepsPlaces);
    auto config = test::MakeConfig();
    config.MovementCheats.UseCustomFormationCreation = keepsPlaces;
    SquadBattle battle(config);
    auto& frame = battle.frame;
    const EntityRef own[] = {battle.Recruit(), battle.Recruit()};
    const auto gone = battle.Recruit();
    const auto other = battle.Recruit("rifles", 1);
    DisbandCommand disband;
    // The squad is named twice and must be disbanded once; the other player's squad in the same
    // list must survive, as the checks below need it.
    disband.selected = {gone, other, gone};
    battle.Send(0, disband);
    EXPECT_FALSE(frame.IsValid(gone));
    EXPECT_EQ(battle.Events<EventOnSquadDisband>().size(), 1U);

    // Takes the command by value, because it fills in the selection. The expected order is checked
    // after 40 ticks, so that the squads have had time to stray.
    const auto send = [&](auto command, UnitCommand expected) {
      SCOPED_TRACE(static_cast<int>(expected));
      // Mixes the two own squads, one of them twice, with a foreign one, an empty entry, a
      // disbanded squad, a unit in place of a squad and references that never existed.
      command.selected = {other, {}, gone, own[0], battle.UnitsOf(own[0])[0], {-5, 1}, {1 << 30, 3}, own[0], own[1]};
      battle.Send(0, command);
      battle.Advance(40);
      // The foreign squad still has the order it got when it was recruited.
      EXPECT_EQ(frame.Get<Squad>(other)->activeCommand, UnitCommand::MoveDefensive);
      for (const auto squad : own) {
        EXPECT_EQ(frame.Get<Squad>(squad)->activeCommand, expected);
        EXPECT_TRUE(GetMapSize(frame).Contains(battle.PositionOf(squad).XZ()));
      }
      EXPECT_THAT(battle.errors, IsEmpty());
      // Cleared so that an error is reported for the command that caused it and not again for the
      // next ones.
      battle.errors.clear();
    };
    MoveCommand move;
    move.target = move.lookDirection = nowhere;
    send(move, UnitCommand::MoveDefensive);
    move.attackAllowed = true;
    send(move, UnitCommand::MoveAggressive);
    AttackOnArea area;
    area.area = nowhere;
    send(area, UnitCommand::AttackOnArea);
    AttackUnit attack;
    // The target no longer exists, so the attack is ignored and the order sent before it,
    // AttackOnArea, stays. The expectations therefore depend on the order of these calls.
    attack.unitRef = gone;
    send(attack, UnitCommand::AttackOnArea);
    attack.unitRef = other;
    send(attack, UnitCommand::Attack);
    send(StopCommand(), UnitCommand::Stop);
    GatherIntoCarrierCommand gather;
    gather.radius = FP::kMax;
    // None of these can carry anyone: an own squad without a cover, a foreign one, one that has
    // gone, and a unit. The squads keep to Stop.
    for (const auto carrier : {own[0], other, gone, battle.UnitsOf(own[0])[0]}) {
      gather.squadWithCover = carrier;
      send(gather, UnitCommand::Stop);
    }
    send(RetreatCommand(), UnitCommand::Retreat);
    EXPECT_FALSE(frame.Has<SquadsGroup>(other));

    SetRallyPointCommand rally;
    rally.point = nowhere;
    // A copy, so that it can be compared after the command.
    const auto others = TryGetRecruiter(frame, PlayerRef(1))->rallyPoint;
    battle.Send(0, rally);
    EXPECT_EQ(TryGetRecruiter(frame, PlayerRef(1))->rallyPoint, others);
    // This squad heads for the rally point just set and must still end up on the map.
    const auto astray = battle.Recruit();
    battle.Advance(40);
    EXPECT_TRUE(GetMapSize(frame).Contains(battle.PositionOf(astray).XZ()));
    EXPECT_THAT(battle.errors, IsEmpty());
  }
}

TEST(SquadTest, RidesInACarrier) {
  SquadBattle battle;
  auto& frame = battle.frame;
  const auto carrier = battle.Recruit();
  const auto vehicle = battle.UnitsOf(carrier)[0];
  // An ordinary unit is made into the carrier, with room for one squad and an entry 2 behind its
  // centre.
  frame.Set(vehicle, Cover{.squadCapacity = 1});
  frame.Allocate(frame.Get<Cover>(vehicle)->entryPoints).Add({0, 0, -2});
  const EntityRef squads[] = {battle.Recruit(), battle.Recruit()};
  // Gives the squads the component in which a ride is recorded; riding is entered there by hand
  // below.
  for (const auto squad : squads) frame.Set(squad, Coverable{});
  GatherIntoCarrierCommand gather;
  gather.squadWithCover = carrier;
  gather.radius = 60;
  // The same command is sent by the wrong player first, while nobody has boarded, so that a
  // refusal can be told from a full carrier.
  battle.Send(1, gather);
  EXPECT_THAT(battle.Events<EventOnGatherIntoCarrierCalled>(), IsEmpty()) << "it isn't theirs";
  battle.Send(0, gather);
  EXPECT_EQ(frame.Get<Squad>(squads[0])->activeCommand, UnitCommand::InCover);
  // The target is the vehicle that has the cover, not the squad it belongs to.
  EXPECT_EQ(frame.Get<Squad>(squads[0])->activeCommandTarget, vehicle);
  EXPECT_EQ(frame.Get<Squad>(squads[1])->activeCommand, UnitCommand::MoveDefensive) << "there is room for one";

  // Boarding is recorded on both sides, in the cover's list and in the squad's Coverable, and the
  // two have to agree.
  frame.Resolve(frame.Get<Cover>(vehicle)->squad).Add(squads[0]);
  *frame.Get<Coverable>(squads[0]) = {vehicle, true};
  MoveCommand move;
  move.selected = {carrier};
  move.target = {20, 0, 20};
  battle.Send(0, move);
  while (frame.Number() % 30 != 10) battle.Advance();
  const auto& transform = *frame.Get<Transform3D>(vehicle);
  // Riders sit at the very position of the vehicle, while their squad's command points to the
  // entry, turned and moved along with it.
  for (const auto unit : battle.UnitsOf(squads[0])) EXPECT_EQ(battle.PositionOf(unit), transform.position);
  EXPECT_EQ(frame.Get<Squad>(squads[0])->activeCommandPosition, transform.ToWorld({0, 0, -2}));
}

TEST(SquadTest, LosesUnitsAndGetsThemBack) {
  SquadBattle battle;
  auto& frame = battle.frame;
  const auto squad = battle.Recruit();
  const auto enemy = battle.Recruit("rifles", 1);
  frame.Set(squad, RankExperience{.assetConf = {AssetIdOf("Ranks")}});
  frame.Set(enemy, RankExperience{.assetConf = {AssetIdOf("Ranks")}});
  // The shooter is the enemy's leader, which lets the enemy's squad gain experience. The hit
  // itself deals no damage, so whatever it gains comes from the kill.
  const auto kill = [&](EntityRef unit) {
    auto& damageable = *frame.Get<Damageable>(unit);
    damageable.health = 0;
    ProcessPostDamageAction(frame, unit, {.shooterRef = frame.Get<Squad>(enemy)->leader, .victimRef = unit},
                            damageable);
  };

  // Both are remembered before the kill, because the squad's leader and list change with the next
  // tick.
  const auto leader = frame.Get<Squad>(squad)->leader;
  const auto second = battle.UnitsOf(squad)[1];
  kill(leader);
  battle.Advance();
  EXPECT_FALSE(frame.IsValid(leader));
  EXPECT_EQ(frame.Get<Squad>(squad)->leader, second);
  EXPECT_EQ(frame.Get<Squad>(squad)->unitsCount, 2);

  // Healing a unit is what sets off the reinforcement.
  frame.Signal(&ISignalOnHeal::OnHeal, second);
  battle.Advance();
  EXPECT_EQ(battle.Events<EventOnSquadReinforce>().size(), 1U);
  // Stops the test here if the third unit is missing, since the next line reads it.
  ASSERT_EQ(battle.UnitsOf(squad).Count(), 3);
  const auto& restored = *frame.Get<Damageable>(battle.UnitsOf(squad)[2]);
  // The newcomer starts with 0.01 of its maximum, which in steps of 1/65536 is 655.36, cut to 655.
  EXPECT_EQ(restored.health, MaxHealth(restored) * FP::FromRaw(655));

  for (const auto unit : battle.UnitsOf(squad)) kill(unit);
  // The last death brings 250 points. The first rank costs 100, and the remaining 150 are short of
  // the 1000 for the next.
  EXPECT_EQ(frame.Get<RankExperience>(enemy)->rank, 1) << "one rank at a time";
  EXPECT_EQ(frame.Get<RankExperience>(enemy)->rankExperience, 150);
  // The squad outlives its units by a tick, in which EventOnSquadDamaged is still raised once, and
  // is gone after the next.
  battle.Advance();
  EXPECT_TRUE(frame.IsValid(squad));
  EXPECT_EQ(battle.Events<EventOnSquadDamaged>().size(), 1U);
  battle.Advance();
  EXPECT_FALSE(frame.IsValid(squad));
  EXPECT_THAT(battle.errors, IsEmpty());
}

TEST(SquadTest, ItsLastUnitLeadsIt) {
  SquadBattle battle;
  auto& frame = battle.frame;
  const auto squad = battle.Recruit();
  const auto last = battle.UnitsOf(squad)[2];
  // Two of three die in the same tick, the leader among them, so leadership mustn't end with a
  // unit that is dead itself.
  for (const auto unit : {battle.UnitsOf(squad)[0], battle.UnitsOf(squad)[1]}) {
    frame.Get<Damageable>(unit)->health = 0;
    ProcessPostDamageAction(frame, unit, {}, *frame.Get<Damageable>(unit));
  }
  RecalculateValues(frame, *frame.Get<Squad>(squad), false);  // as a change of mode does, before the dead are gone
  battle.Advance();
  // The count was 1 while three units were still listed, so taking out the first of the dead
  // brings it to 0. The choice of a leader must therefore go by the list.
  EXPECT_EQ(frame.Get<Squad>(squad)->leader, last);
}

TEST(SquadRecruitmentTest, CountsDownOnVerifiedTicksAndNoLongerThanBuffsAllow) {
  SquadBattle battle;
  auto& frame = battle.frame;
  battle.Recruit();
  const auto recruiter = TryGetRecruiterRef(frame, PlayerRef(0));
  // A reference into the frame, so that it shows the value after each update below.
  const auto& cooldown = *frame.Resolve(frame.Get<Recruiter>(recruiter)->recruitCooldowns).Find(IdHash("rifles"));
  const auto tick = frame.DeltaTime();
  // The tick of recruiting has already taken one step off the 5 seconds. An unverified tick
  // changes nothing, a verified one takes off another step. A buff of 3 cuts what is left down to
  // 3, from which the count goes on. A buff of 0 ends it, and it doesn't fall below 0.
  const struct {
    bool isVerified;
    std::optional<FP> buff;
    FP expected;
  } steps[] = {{false, {}, 5 - tick}, {true, {}, 5 - tick * 2}, {true, 3, 3}, {true, {}, 3 - tick}, {true, 0, 0},
               {true, {}, 0}};
  for (const auto& [isVerified, buff, expected] : steps) {
    const Effect effect{.value = buff.value_or(0), .type = EffectType::ReducedRecruitCooldown};
    // An absent buff differs from one with the value 0, which allows no cooldown at all. Its 9
    // seconds don't run out here.
    if (buff) AddNewBuff(frame, frame.Get<BuffList>(recruiter)->timedBuffs, {&effect, 1}, {.timeLeft = 9});
    frame.SetVerified(isVerified);
    // Runs this system alone, so nothing else in a tick can alter the cooldown.
    frame.FindSystem<RecruitmentSystem>()->Update(frame);
    EXPECT_EQ(cooldown, expected) << ToString(cooldown);
  }
}

TEST(SquadEvaluationTest, CountsWhatIsAlive) {
  SquadBattle battle;
  auto& frame = battle.frame;
  const auto weak = battle.Recruit();
  const auto strong = battle.Recruit();
  // The units move at a speed of 4, as checked below, so 2 is half of it.
  const auto perUnit = 100 + 10 * FP::FromRaw(45875) + 2;  // health, armour and half of the speed
  EXPECT_EQ(GetPowerOfSquad(frame, strong), perUnit * 3);
  // The health alone is changed and isAlive stays set, so the power must go by the health.
  frame.Get<Damageable>(battle.UnitsOf(weak)[2])->health = 0;
  EXPECT_EQ(GetPowerOfSquad(frame, weak), perUnit * 2);
  // Strong and the squad recruited last have equal power, so the result shows that the first wins.
  // The empty reference in front must be passed over.
  const EntityRef squads[] = {{}, weak, strong, battle.Recruit()};
  EXPECT_EQ(GetMostPowerfulSquad(frame, squads), strong);
  // With the empty reference alone there is no squad to choose.
  EXPECT_EQ(GetMostPowerfulSquad(frame, {squads, 1}), EntityRef());
  EXPECT_EQ(GetMinSpeed(frame, squads), 4);
  EXPECT_EQ(GetLethalityOfSquad(frame, weak), 1);
  EXPECT_FALSE(IsAllInfantry(frame, squads));
  EXPECT_FALSE(IsInfantry(UnitType(17)));
}

TEST(SquadStanceTest, FollowsChancesAndThresholds) {
  SquadBattle battle;
  const auto unit = battle.UnitsOf(battle.Recruit())[0];
  battle.frame.Set(unit, HumanAnimator{.shape = MovableShape::Stand});
  auto& animator = *battle.frame.Get<HumanAnimator>(unit);
  // A standing soldier can't shoot, so getting ready makes him crouch, and the change takes a
  // quarter of a second.
  EXPECT_FALSE(CanShoot(battle.frame, animator, MovableShape::Stand));
  EXPECT_TRUE(TryChangeToShootShape(battle.frame, unit));
  EXPECT_EQ(animator.shape, MovableShape::Crouch);
  EXPECT_EQ(animator.shapeChangeTimer, 0.25_fp);
  ApplyShape(battle.frame, unit, MovableShape::Prone);
  EXPECT_EQ(animator.shapeChangeTimer, 0.25_fp) << "lying down takes no time";
  // An order to move brings him back to his feet, which takes longer than crouching down.
  TrySetMoveTarget(battle.frame, unit, {9, 0, 9});
  EXPECT_EQ(animator.shape, MovableShape::Stand);
  EXPECT_EQ(animator.shapeChangeTimer, 0.5_fp);

  struct Case {
    FP before, after;
    int expected;  // of a thousand who crouch, about so many lie down
  };
  // Reaching half of the health gives a chance of 500 in 1000, but starting from exactly half
  // gives none. A second threshold with 750 lies below 0.3, since the fall to 0.3 doesn't reach
  // it. A hit that passes both, from 0.6 to 0.2, counts for the upper one alone.
  for (const auto& [before, after, expected] :
       {Case{0.6_fp, 0.5_fp, 500}, Case{0.5_fp, 0.3_fp, 0}, Case{0.4_fp, 0.2_fp, 750}, Case{0.6_fp, 0.2_fp, 500}}) {
    int count = 0;
    for (int i = 0; i < 1000; ++i)
      count += GetDesiredShootShapeOnDamage(battle.frame, animator, before, after, MovableShape::Crouch) ==
               MovableShape::Prone;
    // For 1000 tries at even chances the standard deviation is about 16, so 60 is wide enough for
    // chance and still tells the cases apart.
    EXPECT_NEAR(count, expected, 60);
  }
}

}  // namespace
}  // namespace game::simulation
