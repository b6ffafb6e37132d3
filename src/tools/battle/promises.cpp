#include "tools/battle/promises.h"

#include <algorithm>
#include <cmath>
#include <ostream>

#include "meta/figures/card_figures.h"
#include "platform/core/format.h"
#include "platform/lockstep/math/floating.h"
#include "protomodel/config/config.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/detection_systems.h"
#include "simulation/covers/commands.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/movement/movable.h"
#include "simulation/squads/commands.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/weapon.h"
#include "simulation/weapons/weapon_data.h"
#include "tools/battle/skill_promises.h"
#include "tools/battle/trial.h"

namespace game::simulation {
namespace {

constexpr std::int32_t kFullMastery = 5;
constexpr FPVector3 kStart{-45, 0, -57};  // of an open lane

// Without what generals and skills add.
RuntimePlayer MakePlainPlayer(const Arena& arena, const std::string& nation, std::uint8_t team, std::int32_t mastery) {
  auto player = arena.Cards().MakePlayer(arena.Assets(), arena.Cards().GeneralsOf(nation).front(), team, false, {},
                                         {.mastery = mastery});
  player.general.passiveSkills = {};
  for (auto& card : player.cards) card.skills.clear();
  return player;
}

class Range {
 public:
  Range(const Arena& arena, const std::string& card, std::int32_t mastery, const Simulation::Log& log)
      : _trial(arena, {MakePlainPlayer(arena, NationOf(card), 1, mastery), MakePlainPlayer(arena, "usa", 2, 0)}, log),
        _card(card),
        _squad(_trial.Spawn(card, kStart)),
        _unit(_trial.LeaderOf(_squad)) {}

  // The greatest speed, and the greatest turn in a second, on a way there and back.
  std::pair<double, double> Drive() {
    double speed = 0;
    double turn = 0;
    for (const auto& target : {kStart + FPVector3{60, 0, 0}, kStart + FPVector3{30, 0, 14}, kStart}) {
      _trial.Order(_squad, &MoveCommand::target, target);
      auto last = *_frame.Get<Transform3D>(_unit);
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
    if (_frame.Has<UnitDeployment>(_unit)) {
      _trial.Order(_squad, &SwitchDeploymentModeCommand::deployed, true);
      _trial.Run(5);
    }
    const auto target = _trial.Spawn("usa_repair_truck", _trial.PositionOf(_unit) + FPVector3{16, 0, 0}, 1);
    _trial.Order(_squad, &AttackUnit::unitRef, _trial.LeaderOf(target));
    std::vector<FP> shots;
    _trial.RunUntil(75, [&] {
      for (const auto squad : {_squad, target})  // nobody falls
        for (const auto unit : _frame.Resolve(_frame.Get<Squad>(squad)->units))
          _frame.Get<Damageable>(unit)->health = 9999;
      const auto& weapon = MainWeapon();
      if (weapon.lastFireTime == _frame.GameTime()) shots.push_back(weapon.lastFireTime);
      return false;
    });
    const auto clip = std::max<std::size_t>(1, static_cast<std::size_t>(WeaponInHand().ClipAmmoMax));
    const auto counted = shots.empty() ? 0 : (shots.size() - 1) / clip * clip;
    return counted == 0 ? 0 : 60 * static_cast<double>(counted) / ToDouble(shots[counted] - shots[0]);
  }

  // The share of its health that a vehicle beside the unit gains in a second, in percent.
  double Repair() {
    const auto squad = _trial.Spawn(_card, _trial.PositionOf(_unit) + FPVector3{8, 0, 0});
    auto& damaged = *_frame.Get<Damageable>(_trial.LeaderOf(squad));
    const auto whole = MaxHealth(damaged);
    damaged.health = whole / 5;
    _trial.Run(3);
    const auto before = damaged.health;
    _trial.Run(10);
    return ToDouble((damaged.health - before) * 10 / whole);
  }

  const Weapon& MainWeapon() const { return *_frame.Get<Weapon>(_frame.Get<Damager>(_unit)->mainWeaponEntity); }
  const WeaponData& WeaponInHand() const { return *_frame.Find(MainWeapon().assetConfId); }
  double FireRange() const { return ToDouble(WeaponInHand().GetFireRange(_frame, _unit)); }
  double Penetration() const { return ToDouble(WeaponInHand().GetArmorPierce(_frame, _unit)); }
  double Health() const { return ToDouble(MaxHealth(*_frame.Get<Damageable>(_unit))); }
  double Sight() const { return ToDouble(GetModifiedRadius(_frame, _unit)); }
  double Armour() const { return ToDouble(GetDamageableData(_frame, _unit)->GetArmor(_frame, _unit, HitSide::Front)); }

 private:
  Trial _trial;
  Frame& _frame = _trial.frame;
  const std::string _card;
  const EntityRef _squad;
  const EntityRef _unit;
};

UnitPromises MeasureUnit(const Arena& arena, const std::string& card, std::int32_t mastery,
                         const Simulation::Log& log) {
  const CardFigures figures(arena.Assets());
  const auto says =
      CardFigures::WithLevels(figures.Of(*figures.Find(card).unit), arena.Cards().Config(), card, 1, 0, mastery);
  Range range(arena, card, mastery, log);
  const auto [speed, turn] = range.Drive();
  UnitPromises unit{card,
                    mastery,
                    {{"speed", says.MovementSpeed, speed},
                     {"turning", says.RotationSpeed, turn},
                     {"sight", says.ViewRange, range.Sight()},
                     {"health", says.Health, range.Health()},
                     {"armour", says.Armor, range.Armour()}}};
  if (says.FireRate > 0) {
    unit.promises.push_back({"shots", says.FireRate, range.Shoot()});
    unit.promises.push_back({"range", says.FireRange, range.FireRange()});
    unit.promises.push_back({"piercing", says.ArmorPierce, range.Penetration()});
  }
  if (says.RepairValue > 0) unit.promises.push_back({"repair", says.RepairValue * 100, range.Repair()});
  return unit;
}

}  // namespace

bool Promise::IsKept() const { return std::abs(does - says) <= 0.07 * says; }

std::vector<UnitPromises> MeasureUnits(const Arena& arena, const Simulation::Log& log) {
  std::vector<UnitPromises> units;
  for (const auto& [id, card] : arena.Cards().Config().cards)
    if (CardFigures(arena.Assets()).Find(id).unit)
      for (const auto mastery : {0, kFullMastery}) units.push_back(MeasureUnit(arena, id, mastery, log));
  return units;
}

void MeasurePromises(const Arena& arena, std::ostream& out, const Simulation::Log& log) {
  out << "What cards say, and what their units do without mastery and with all of it; \"!\" where that isn't the "
         "same:\n";
  for (const auto& unit : MeasureUnits(arena, log)) {
    out << Format("{0,-24} {1}", unit.card, unit.mastery);
    for (const auto& promise : unit.promises)
      out << Format("  {0} {1,6:F1} {2,6:F1}{3}", promise.figure, promise.says, promise.does,
                    promise.IsKept() ? " " : "!");
    out << "\n" << std::flush;
  }
  TryGeneralsSkills(arena, out, log);
  TryUnitsSkills(arena, out, log);
}

}  // namespace game::simulation
