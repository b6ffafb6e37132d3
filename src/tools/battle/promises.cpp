/*
 * Puts each card's unit or building through a short trial battle and sets what it does there
 * beside what the card states. MeasureCards goes through the configured cards, and MeasureCard
 * gives each one a Range with a Trial of its own, so nothing carries over from one card to the
 * next. Within a Range, Drive, Shoot and Repair move the same battle on, so each begins with the
 * unit where and how the one before left it, while the short getters only read the present frame.
 * Promise::IsKept then decides whether a pair of numbers agrees, and MeasurePromises prints them.
 */
#include "tools/battle/promises.h"

#include <algorithm>
#include <cmath>
#include <ostream>

#include "meta/figures/card_figures.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/id_hash.h"
#include "platform/lockstep/math/floating.h"
#include "protomodel/config/config.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/commands.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/detection_systems.h"
#include "simulation/covers/commands.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/flow/players.h"
#include "simulation/movement/movable.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/weapon.h"
#include "simulation/weapons/weapon_data.h"
#include "tools/battle/skill_promises.h"
#include "tools/battle/trial.h"

namespace game::simulation {
namespace {

constexpr std::int32_t kFullMastery = 5;
constexpr FPVector3 kStart{-45, 0, -57};  // of an open lane
// Shoot writes this into health on every tick, so it only has to outlast the damage of one tick.
constexpr FP kInvincible = 9999;

// Without what generals and skills add.
RuntimePlayer MakePlainPlayer(const Arena& arena, const std::string& nation, std::uint8_t team, std::int32_t mastery) {
  // Takes the first general of the nation, so the nation needs at least one.
  auto player = arena.Cards().MakePlayer(arena.Assets(), arena.Cards().GeneralsOf(nation).front(), team, false, {},
                                         {.mastery = mastery});
  player.general.passiveSkills = {};
  for (auto& card : player.cards) card.skills.clear();
  return player;
}

// With one squad or building of the card.
class Range {
 public:
  // The card's owner is player 0 on team 1 and has the mastery to be measured; the opponent is on
  // team 2 with none. For a building _squad stays empty and _unit is the building itself, which is
  // why the methods below test _squad before they give an attack order.
  Range(const Arena& arena, const std::string& card, bool isBuilding, std::int32_t mastery, const Simulation::Log& log)
      : _trial(arena, {MakePlainPlayer(arena, NationOf(card), 1, mastery), MakePlainPlayer(arena, "usa", 2, 0)}, log),
        _card(card),
        _squad(isBuilding ? EntityRef() : _trial.Spawn(card, kStart)),
        _unit(isBuilding ? Build() : _trial.LeaderOf(_squad)) {}

  // The greatest speed, and the greatest turn in a second, on a way there and back.
  std::pair<double, double> Drive() {
    double speed = 0;
    double turn = 0;
    // From the start at x -45 the way leads to x 15, then back to (-15, -43) and to the start. The
    // second target lies nearly behind the unit, so it has to turn about, and the last one brings
    // it back for the measurements that follow.
    for (const auto& target : {kStart + FPVector3{60, 0, 0}, kStart + FPVector3{30, 0, 14}, kStart}) {
      _trial.Order(_squad, &MoveCommand::target, target);
      // A copy, because the component itself changes with each tick and the difference to the tick
      // before would be lost.
      auto last = *_frame.Get<Transform3D>(_unit);
      // Returning false lets the run use its full time. The greatest value of a single tick is
      // kept, so speeding up and braking don't lower the result: 0.5 covered in a tick of 0.1
      // seconds counts as 5 a second.
      _trial.RunUntil(12, [&] {
        const auto& now = *_frame.Get<Transform3D>(_unit);
        speed = std::max(speed, ToDouble(Distance(now.position, last.position) / _frame.DeltaTime()));
        turn = std::max(turn, ToDouble(AngleDegrees(now.Forward(), last.Forward()) / _frame.DeltaTime()));
        last = now;
        return false;
      });
    }
    return {speed, turn};
  }

  // Shots a minute over as many whole clips as fit into a minute.
  double Shoot() {
    const auto* const damager = _frame.Get<Damager>(_unit);
    if (!damager || !damager->mainWeaponEntity) return 0;
    // A unit that can deploy is measured deployed, and gets time to finish that before the target
    // appears.
    if (_frame.Has<UnitDeployment>(_unit)) {
      _trial.Order(_squad, &SwitchDeploymentModeCommand::deployed, true);
      _trial.Run(5);
    }
    const auto target = _trial.Spawn("usa_repair_truck", _trial.PositionOf(_unit) + FPVector3{16, 0, 0}, 1);
    if (_squad) _trial.Order(_squad, &AttackUnit::unitRef, _trial.LeaderOf(target));
    std::vector<FP> shots;
    _trial.RunUntil(75, [&] {
      // Health is restored on every tick so that the target lasts for the whole run. This also
      // overwrites maxHealthBase of the measured unit, so Health() has to be read before Shoot(),
      // as MeasureCard does.
      for (const auto [entity, unit, damageable] : _frame.Filter<Unit, Damageable>())
        damageable.health = damageable.maxHealthBase = kInvincible;
      const auto& weapon = MainWeapon();
      // The weapon keeps only its last time of fire, so a shot is noticed in the tick in which
      // that time equals the present one.
      if (weapon.lastFireTime == _frame.GameTime()) shots.push_back(weapon.lastFireTime);
      return false;
    });
    // At least 1, as the next line divides by it; a weapon without a clip then has all of its
    // intervals counted.
    const auto clip = std::max<std::size_t>(1, static_cast<std::size_t>(WeaponInHand().ClipAmmoMax));
    // Counts intervals between shots, cut down to whole clips so that each clip brings exactly one
    // reload with it. With a clip of 5 and 23 shots, 22 intervals become 20; if shots 0 and 20 are
    // 40 seconds apart, the result is 60 * 20 / 40 = 30 a minute. With no more shots than one clip
    // holds, it is 0.
    const auto counted = shots.empty() ? 0 : (shots.size() - 1) / clip * clip;
    return counted == 0 ? 0 : 60 * static_cast<double>(counted) / ToDouble(shots[counted] - shots[0]);
  }

  // The share of its health that a vehicle beside the unit gains in a second, in percent.
  double Repair() {
    // The patient is a second, fresh squad of the same card, so what Shoot did to the health of
    // earlier units doesn't matter here.
    const auto squad = _trial.Spawn(_card, _trial.PositionOf(_unit) + FPVector3{8, 0, 0});
    auto& damaged = *_frame.Get<Damageable>(_trial.LeaderOf(squad));
    const auto whole = MaxHealth(damaged);
    // Leaves four fifths of the health to be regained, so that the gain isn't cut off early by
    // full health.
    damaged.health = whole / 5;
    // Time for the repair to set in before the first reading.
    _trial.Run(3);
    const auto before = damaged.health;
    _trial.Run(10);
    // The gain of ten seconds, times 100 for percent and divided by 10 for one second, leaves a
    // factor of 10. From 100 to 200 of 500 is 100 * 10 / 500 = 2 percent a second.
    return ToDouble((damaged.health - before) * 10 / whole);
  }

  // Needs a unit with a Damager and a main weapon. Shoot checks for both first, and MeasureCard
  // asks for range and piercing only where the card states a rate of fire.
  const Weapon& MainWeapon() const { return *_frame.Get<Weapon>(_frame.Get<Damager>(_unit)->mainWeaponEntity); }
  // Looked up anew on each call, so if deploying in Shoot changes the weapon's configuration,
  // FireRange() and Penetration() read the new one.
  const WeaponData& WeaponInHand() const { return *_frame.Find(MainWeapon().assetConfId); }
  double FireRange() const { return ToDouble(WeaponInHand().GetFireRange(_frame, _unit)); }
  double Penetration() const { return ToDouble(WeaponInHand().GetArmorPierce(_frame, _unit)); }
  double Health() const { return ToDouble(MaxHealth(*_frame.Get<Damageable>(_unit))); }
  double Sight() const { return ToDouble(GetModifiedRadius(_frame, _unit)); }
  double Armour() const { return ToDouble(GetDamageableData(_frame, _unit)->GetArmor(_frame, _unit, HitSide::Front)); }

 private:
  EntityRef Build() {
    const auto site = _frame.Create();
    _frame.Set(site, Transform3D{kStart, {}});
    _frame.Set(site, PlayerComponent{PlayerRef(0)});
    _frame.Set(site, ConstructionPoint{.constructionsFilter =
                                           ConstructionType::Fortification | ConstructionType::Infrastructure});
    // Processed directly on the frame, because the next line already reads the construction that
    // this writes into the site.
    ConstructBuildingByIdCommand::Process(_frame, PlayerRef(0), site, IdHash(_card), true);
    const auto building = _frame.Get<ConstructionPoint>(site)->construction;
    if (!_frame.Has<Building>(building)) throw InvalidOperationException(Format("Nobody can build {0}", _card));
    _trial.RunUntil(60, [&] { return bool(_frame.Get<Building>(building)->isBuilt); });
    return building;
  }

  // Members are initialised in this order, and it matters: _frame refers into _trial, and Spawn
  // and Build, which fill the last two, use the members above them. A copied Range would still
  // refer to the frame of the first.
  Trial _trial;
  Frame& _frame = _trial.frame;
  const std::string _card;
  const EntityRef _squad;
  const EntityRef _unit;
};

// Menus read the price and the tier from the backend's configuration, and battles from their own data.
std::vector<Promise> ComparePrices(const Arena& arena, const std::string& card, const BuildingData* building) {
  // Throws for a card that isn't configured; MeasureCards passes only ids from this same map.
  const auto& says = arena.Cards().Config().cards.At(card)->combatParameters.OrEmpty();
  // With a tolerance of 0 the two numbers have to be equal, as prices don't depend on ticks.
  const auto exactly = [](std::string_view figure, std::int32_t said, std::int32_t done) {
    return Promise{figure, static_cast<double>(said), static_cast<double>(done), 0};
  };
  if (building) return {exactly("supplies", says.supplyCost, building->cost)};
  const auto& assets = arena.Assets();
  // Searches all assets for the recruit entry with the hash of the card's id, and the first match
  // decides.
  for (const auto* const asset : assets.All())
    if (const auto* const recruit = lockstep::AssetAs<RecruitConfig>(asset);
        recruit && recruit->info.idHashcode == IdHash(card))
      return {exactly("supplies", says.supplyCost, recruit->info.price.supply),
              exactly("tier", says.tier, recruit->info.tier),
              exactly("army", says.teamPointCost, assets.Find(recruit->info.descriptionAsset)->TeamPointsCost)};
  throw InvalidOperationException(Format("Nobody can recruit {0}", card));
}

CardPromises MeasureCard(const Arena& arena, const std::string& card, std::int32_t mastery,
                         const Simulation::Log& log) {
  const CardFigures figures(arena.Assets());
  const auto [unit, building] = figures.Find(card);
  // Uses the same mastery as the player in the Range, so that both sides of a promise describe the
  // same state.
  const auto says = CardFigures::WithLevels(building ? figures.Of(*building) : figures.Of(*unit),
                                            arena.Cards().Config(), card, 1, 0, mastery);
  Range range(arena, card, building != nullptr, mastery, log);
  CardPromises measured{card, mastery, ComparePrices(arena, card, building)};
  auto& promises = measured.promises;
  if (unit) {
    const auto [speed, turn] = range.Drive();
    promises.push_back({"speed", says.MovementSpeed, speed});
    promises.push_back({"turning", says.RotationSpeed, turn});
  }
  promises.push_back({"sight", says.ViewRange, range.Sight()});
  promises.push_back({"health", says.Health, range.Health()});
  promises.push_back({"armour", says.Armor, range.Armour()});
  if (says.FireRate > 0) {
    promises.push_back({"shots", says.FireRate, range.Shoot()});
    promises.push_back({"range", says.FireRange, range.FireRange()});
    promises.push_back({"piercing", says.ArmorPierce, range.Penetration()});
  }
  // What repairs is given anew each second, and is missing for a tick.
  if (says.RepairValue > 0) promises.push_back({"repair", says.RepairValue * 100, range.Repair(), 0.07});
  return measured;
}

}  // namespace

// The tolerance is a share of what is said: with 0.02 and a stated 50, anything from 49 to 51 is
// kept. A stated 0 is kept only by exactly 0.
bool Promise::IsKept() const { return std::abs(does - says) <= tolerance * says; }

std::vector<CardPromises> MeasureCards(const Arena& arena, const Simulation::Log& log) {
  std::vector<CardPromises> cards;
  for (const auto& [id, card] : arena.Cards().Config().cards) {
    const auto [unit, building] = CardFigures(arena.Assets()).Find(id);
    // Cards that are neither a unit nor a building are left out.
    if (unit || building) cards.push_back(MeasureCard(arena, id, 0, log));
    if (unit) cards.push_back(MeasureCard(arena, id, kFullMastery, log));
  }
  return cards;
}

void MeasurePromises(const Arena& arena, std::ostream& out, const Simulation::Log& log) {
  out << "What cards say, and what their units and buildings do, units also with all of their mastery; \"!\" where "
         "that isn't the same:\n";
  for (const auto& card : MeasureCards(arena, log)) {
    out << Format("{0,-24} {1}", card.card, card.mastery);
    // A stated health of 500 and a measured 480 differ by more than the allowed 10, so that pair
    // ends with "!".
    for (const auto& promise : card.promises)
      out << Format("  {0} {1,6:F1} {2,6:F1}{3}", promise.figure, promise.says, promise.does,
                    promise.IsKept() ? " " : "!");
    out << "\n" << std::flush;
  }
  TryGeneralsSkills(arena, out, log);
  TryUnitsSkills(arena, out, log);
}

}  // namespace game::simulation
