/*
 * Tries skills out in staged battles and prints what they change. For a general's skill two like
 * scenes are built, the skill is used in one, both run equally long and their figures are
 * compared, so what time alone changes drops out. For a unit's skill one squad goes through a
 * chain of situations until the skill changes a value for its leader. Both ways drive a Trial,
 * which moves time on only when it is told to.
 */
#include "tools/battle/skill_promises.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <ostream>

#include "platform/core/format.h"
#include "platform/core/id_hash.h"
#include "platform/core/json.h"
#include "platform/core/text.h"
#include "platform/lockstep/math/floating.h"
#include "platform/storage/files.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/skill/skill.proto.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buildings/building.h"
#include "simulation/combat/commands.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/detection_systems.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/teams.h"
#include "simulation/movement/movable.h"
#include "simulation/movement/movable_data.h"
#include "simulation/skills/skill_effects.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/hits.h"
#include "simulation/weapons/weapon.h"
#include "simulation/weapons/weapon_data.h"
#include "tools/battle/trial.h"

namespace game::simulation {
namespace {

constexpr std::int32_t kLastLevel = 10;
// PointAt has to find a capture point within 1 of this place on the Trial's default map, as
// Measure reads the components of the point without asking whether there is one.
constexpr FPVector3 kDepot{42, 0, 48};
constexpr FPVector3 kAside{-42, 0, -20};

std::string EnemyOf(std::string_view nation) { return nation == "usa" ? "germany" : "usa"; }

EntityRef PointAt(const Frame& frame, FPVector3 place) {
  for (const auto [entity, point, transform] : frame.Filter<CapturePoint, Transform3D>())
    if (Distance(transform.position, place) < 1) return entity;
  return {};
}

// Squads of both sides around a depot that the enemy holds. They don't shoot, so whatever changes, a skill has done.
class Scene {
 public:
  // The steps build on each other. The enemy's infantry has 15 seconds alone at the depot, then
  // player 1 gets a watchtower on each construction point within 15 of it, and only 20 seconds
  // later do the other squads come. The order within the lists counts too: Measure takes _own[0]
  // and _enemies[1] to be the tanks. The enemy's general stays at level 1, whatever the level
  // under trial.
  Scene(const Arena& arena, const std::string& general, std::int32_t level, const Simulation::Log& log)
      : _trial(arena,
               {arena.Cards().MakePlayer(arena.Assets(), general, 1, false, {}, {.generalLevel = level}),
                arena.Cards().MakePlayer(arena.Assets(), arena.Cards().GeneralsOf(EnemyOf(NationOf(general))).front(),
                                         2, false, {}, {.generalLevel = 1})},
               log) {
    const auto own = NationOf(general);
    const auto enemy = EnemyOf(own);
    _enemies = {_trial.Spawn(enemy + "_infantry", kDepot, 1)};
    RunInPeace(15);
    for (const auto [site, point, transform] : _frame.Filter<ConstructionPoint, Transform3D>())
      if (Distance(transform.position, kDepot) < 15)
        ConstructBuildingByIdCommand::Process(_frame, PlayerRef(1), site, IdHash(enemy + "_watchtower"), true);
    RunInPeace(20);
    _enemies.push_back(_trial.Spawn(enemy + "_tank", kDepot + FPVector3{4, 0, 4}, 1));
    _own = {_trial.Spawn(own + "_tank", kDepot + FPVector3{-6, 0, 5}),
            _trial.Spawn(own + "_infantry", kDepot + FPVector3{-5, 0, -4})};
    _target = _trial.Spawn(enemy + "_tank", kAside, 1);
    // Half health leaves room both ways, for a repair as well as for a loss. It is set after the
    // last Spawn, so whatever the squads have lost until then is overwritten. _target isn't in the
    // lists and keeps its health.
    for (const auto& squads : {_own, _enemies})
      for (const auto squad : squads)
        for (const auto unit : _frame.Resolve(_frame.Get<Squad>(squad)->units))
          _frame.Get<Damageable>(unit)->health = MaxHealth(*_frame.Get<Damageable>(unit)) / 2;
    RunInPeace(0.2_fp);
  }

  void Use(const std::string& id) {
    const auto& skill = *GetSkillDataByHashcode(_frame, IdHash(id));
    auto& state = *TryGetPlayerState(_frame, PlayerRef(0));
    state.battlePoints = skill.cost;
    // A carpet bombing gets a start and a direction instead of a centre: it begins at (27, 0, 48),
    // 15 short of the depot, and heads along x across it.
    const bool isLine = skill.targetType == SkillData::TargetType::CarpetBombing;
    TryActivateSkill(_frame, PlayerRef(0), {}, IdHash(id),
                     {.position = isLine ? kDepot - FPVector3{15, 0, 0} : kDepot,
                      .direction = {1, 0},
                      .targetRef = PointAt(_frame, kDepot)});
  }
  // After five seconds, or when the last bomb of a strike has fallen.
  void Wait(const std::string& id) {
    // The scene without the skill is given the same id, so that both wait equally long. A skill
    // with a projectile and a duration of 6 takes 8 seconds, one without a projectile takes 5.
    const auto* const skill = GetSkillDataByHashcode(_frame, IdHash(id));
    RunInPeace(skill && skill->projectileInfo.projectile ? skill->duration + 2 : 5);
  }

  // The condition never holds, so the time runs out in full, but RunUntil asks it before each
  // step. This way weapons that have appeared meanwhile are disabled before the battle moves on.
  void RunInPeace(FP seconds) {
    _trial.RunUntil(seconds, [&] {
      for (auto [entity, weapon] : _frame.Filter<Weapon>()) weapon.disabled = true;
      return false;
    });
  }

  using Figures = std::vector<std::pair<std::string_view, double>>;
  // Reads the figures first and strikes afterwards, since the strikes change health and can kill
  // the squad that the figures are about. So call it once for a Scene, as the last thing, and
  // while the own tank still has a leader. DescribeChanges pairs the figures by position, so their
  // order must not depend on the Scene.
  Figures Measure() {
    const auto unit = _trial.LeaderOf(_own[0]);
    const auto& weapon = *_frame.Get<Weapon>(_frame.Get<Damager>(unit)->mainWeaponEntity);
    const auto& data = *_frame.Find(weapon.assetConfId);
    const auto& state = *TryGetPlayerState(_frame, PlayerRef(0));
    const auto point = PointAt(_frame, kDepot);
    Figures figures{
        {"health", HealthOf(_own)},
        {"greatest health", ToDouble(MaxHealth(*_frame.Get<Damageable>(unit)))},
        {"speed",
         ToDouble(_frame.Find(_frame.Get<Movable>(unit)->assetMovable)->forwardMovement.GetMaxSpeed(_frame, unit))},
        {"range", ToDouble(data.GetFireRange(_frame, unit))},
        {"shots a minute", ToDouble(60 / data.GetReloadTimeModified(_frame, unit))},
        {"piercing", ToDouble(data.GetArmorPierce(_frame, unit))},
        {"armour", ToDouble(GetDamageableData(_frame, unit)->GetArmor(_frame, unit, HitSide::Front))},
        {"sight", ToDouble(GetModifiedRadius(_frame, unit))},
        {"hidden", static_cast<double>(IsTargetInvisible(_frame, unit))},
        {"sees the hidden", static_cast<double>(IsTargetDetectingInvisibility(_frame, unit))},
        {"squads", CountSquads(0)},
        {"supply", ToDouble(state.supply)},
        {"income", ToDouble(CalculateResourcesByPlayer(_frame, PlayerRef(0)).second.supply)},
        {"recruiting speed", ToDouble(GetEffectValue(_frame, TryGetRecruiterRef(_frame, PlayerRef(0)),
                                                     EffectType::ReducedRecruitCooldown, -1))},
        {"enemies' health", HealthOf(_enemies)},
        {"enemies' squads", CountSquads(1)},
        {"enemies in flight", CountFleeing()},
        {"enemies' sight", ToDouble(GetModifiedRadius(_frame, _trial.LeaderOf(_enemies[1])))},
        {"enemies' depot", static_cast<double>(_frame.Get<PlayerComponent>(point)->value == PlayerRef(1))},
        {"closed depot", static_cast<double>(IsEffectApplied(_frame, _frame.Get<BuffList>(point)->timedBuffs,
                                                             EffectType::Uncapturable))},
        {"enemies' watchtowers", CountWatchtowers()},
    };
    figures.emplace_back("damage", Strike(unit, _trial.LeaderOf(_target), 100));
    // This hit has no shooter, and 9999 is meant to kill. If the tank's squad still has a leader
    // afterwards the figure is 1; otherwise LeaderOf gives an empty reference and it is 0.
    Strike({}, unit, 9999);
    figures.emplace_back("outlives any hit", static_cast<double>(static_cast<bool>(_trial.LeaderOf(_own[0]))));
    return figures;
  }

 private:
  double HealthOf(const std::vector<EntityRef>& squads) const {
    // Squads that are gone are skipped and health below zero counts as none, so -10 and 40 make 40
    // and not 30.
    FP sum;
    for (const auto squad : squads)
      if (_frame.IsValid(squad)) sum += Max(_frame.Get<Squad>(squad)->health, 0);
    return ToDouble(sum);
  }
  double CountSquads(std::int32_t player) const {
    // Goes through the whole battle and not only the Scene's lists, so that squads which a skill
    // has brought are counted. _target is among those of player 1, in both scenes alike.
    double count = 0;
    for (const auto [entity, squad, owner] : _frame.Filter<Squad, PlayerComponent>())
      count += squad.isAlive && owner.value == PlayerRef(player);
    return count;
  }
  double CountFleeing() const {
    double count = 0;
    for (const auto squad : _enemies)
      count += _frame.IsValid(squad) && _frame.Get<Squad>(squad)->activeCommand == UnitCommand::Retreat;
    return count;
  }
  double CountWatchtowers() const {
    double count = 0;
    for (const auto [entity, building, transform] : _frame.Filter<Building, Transform3D>())
      count += Distance(transform.position, kDepot) < 15;
    return count;
  }

  // Returns the health that the hit has taken from the victim.
  double Strike(EntityRef shooter, EntityRef victim, FP damage) {
    const auto before = _frame.Get<Damageable>(victim)->health;
    // The hit is an entity that the battle has to work off, hence the tenth of a second before the
    // second look at the health. Whatever else heals or hurts the victim meanwhile is in the
    // result, and a victim that is gone yields 0.
    CreateHitEntity(_frame, {.shooterRef = shooter, .victimRef = victim, .initialDamage = damage, .penetration = 999});
    RunInPeace(0.1_fp);
    return _frame.IsValid(victim) ? ToDouble(before - _frame.Get<Damageable>(victim)->health) : 0;
  }

  Trial _trial;
  // Bound to the frame of _trial, so it has to be declared after it.
  Frame& _frame = _trial.frame;
  std::vector<EntityRef> _own;
  std::vector<EntityRef> _enemies;
  EntityRef _target;  // far from all others
};

// Returns what has changed, with the values before and after.
std::string DescribeChanges(const Scene::Figures& before, const Scene::Figures& after) {
  // One decimal decides: 12.31 and 12.34 both become 12.3 and stay unmentioned, while 12.34 and
  // 12.36 are told as 12.3 -> 12.4.
  const auto rounded = [](double value) { return std::round(value * 10) / 10; };
  std::vector<std::string> changes;
  for (std::size_t i = 0; i < before.size(); ++i)
    if (rounded(after[i].second) != rounded(before[i].second))
      changes.push_back(Format("{0} {1} -> {2}", before[i].first, rounded(before[i].second), rounded(after[i].second)));
  return changes.empty() ? "nothing" : Join(changes, ", ");
}

// Compares the same scene without the skill and with it.
std::string TrySkill(const Arena& arena, const std::string& general, std::int32_t level, const std::string& skill,
                     const Simulation::Log& log) {
  // This scene never uses the skill but waits as long as the other, so supply that comes in by
  // itself isn't put down to the skill.
  Scene without(arena, general, level, log);
  without.Wait(skill);
  Scene with(arena, general, level, log);
  with.Use(skill);
  with.Wait(skill);
  return DescribeChanges(without.Measure(), with.Measure());
}

std::string TextOf(std::string_view term) {
  // The file is read at the first call and kept. A term "abc" is looked up as "ABC_DESC", and one
  // without an entry gives an empty text.
  static const auto texts = FromJson<std::map<std::string, std::string>>(
      ReadFile(ContentFolder() / "Localisation" / "English" / "Skills.json"));
  const auto text = texts.find(ToUpper(std::string(term)) + "_DESC");
  return text == texts.end() ? "" : text->second;
}

// Whether a skill of the unit's card changes a value for it; a buff that comes to nothing doesn't.
bool IsChangedByItsCard(const Frame& frame, EntityRef unit) {
  const auto& buffs = *frame.Get<BuffList>(unit);
  const auto changes = [&](const Effect& effect) {
    return effect.type != EffectType::None &&
           buffs.GetEffectValue(frame, effect.type) != buffs.GetEffectValue(frame, effect.type, false);
  };
  for (const auto list : {buffs.timedBuffs, buffs.conditionalBuffs})
    for (const auto& buff : frame.Resolve(list))
      if (buff.IsSkill && std::ranges::any_of(buff.effects, changes)) return true;
  return false;
}

// Has the squad arrive, capture, suffer, kill and retreat, until the skill acts.
bool ActsEver(const Arena& arena, const std::string& skill, const std::string& card, const Simulation::Log& log) {
  constexpr FPVector3 kFlag{-50, 0, 0};
  constexpr FPVector3 kOwnDepot{-42, 0, -48};
  const auto nation = NationOf(card);
  const auto& cards = arena.Cards();
  const auto enemy = EnemyOf(nation);
  Trial trial(arena,
              {cards.MakePlayer(arena.Assets(), cards.GeneralsOf(nation).front(), 1, false, {}, {.unitSkill = skill}),
               cards.MakePlayer(arena.Assets(), cards.GeneralsOf(enemy).front(), 2, false)},
              log);
  auto& frame = trial.frame;
  const auto squad = trial.Spawn(card, kFlag + FPVector3{2, 0, 0});
  const auto unit = trial.LeaderOf(squad);
  const auto acts = [&] { return IsChangedByItsCard(frame, unit); };
  const auto setHealth = [&](FP share) {
    for (const auto member : frame.Resolve(frame.Get<Squad>(squad)->units))
      frame.Get<Damageable>(member)->health = MaxHealth(*frame.Get<Damageable>(member)) * share;
  };

  if (trial.RunUntil(15, acts)) return true;
  // Now there are allies, one squad at the same flag and one at another point. They are disbanded
  // before the next stages, which the squad goes through alone.
  const EntityRef helpers[] = {trial.Spawn(nation + "_infantry", kFlag), trial.Spawn(nation + "_infantry", kOwnDepot)};
  if (trial.RunUntil(20, acts)) return true;
  for (const auto helper : helpers) trial.Order(helper, DisbandCommand());
  setHealth(0.2_fp);
  if (trial.RunUntil(2, acts)) return true;
  const auto victim = trial.Spawn(enemy + "_repair_truck", trial.PositionOf(unit) + FPVector3{0, 0, 24}, 1);
  trial.Order(squad, &AttackUnit::unitRef, trial.LeaderOf(victim));
  // Runs before each step. The squad is filled up to its full health, 1 being a share here, while
  // the truck is held at a single point of health, so that a slight hit kills it. Once it has
  // fallen LeaderOf is empty and nothing more is written.
  const auto killsOne = [&] {
    setHealth(1);
    if (const auto truck = trial.LeaderOf(victim)) frame.Get<Damageable>(truck)->health = 1;
    return acts();
  };
  if (trial.RunUntil(60, killsOne)) return true;
  trial.Order(squad, RetreatCommand());
  return trial.RunUntil(3, acts);
}

}  // namespace

// Each pair of skill and card has a battle of its own. Where the skill never acts, all stages run
// out: 15 + 20 + 2 + 60 + 3 = 100 seconds of game time, and a little for each Spawn. Each line is
// flushed once it is known. A skill whose group has no cards is said to act on all 0 of them.
void TryUnitsSkills(const Arena& arena, std::ostream& out, const Simulation::Log& log) {
  out << "\n";
  const auto& all = arena.Cards().Config().skillCollection.OrEmpty();
  for (const auto& [id, skill] : all.skills) {
    const auto& cards = all.contentGroups.At(skill->contentGroupId)->units;
    std::vector<std::string> idle;
    for (const auto& card : cards)
      if (!ActsEver(arena, id, card, log)) idle.push_back(card);
    out << Format("{0,-18} {1}\n", id,
                  idle.empty() ? Format("acts on all {0} cards", cards.size()) : "never acts on " + Join(idle, ", "))
        << std::flush;
  }
}

void TryGeneralsSkills(const Arena& arena, std::ostream& out, const Simulation::Log& log) {
  for (const auto& nation : arena.Cards().Nations())
    for (const auto& general : arena.Cards().GeneralsOf(nation)) {
      const auto& card = *arena.Cards().Config().generalCards.At(general);
      Scene first(arena, general, 1, log);
      Scene last(arena, general, kLastLevel, log);
      out << Format("\n{0}, from level 1 to {1}: {2}\n", general, kLastLevel,
                    DescribeChanges(first.Measure(), last.Measure()));
      for (const auto& passive : card.passiveSkillsIds) out << Format("  {0}: {1}\n", passive, TextOf(passive));
      for (const auto& id : card.skillIds) {
        out << Format("  {0}: {1}\n", id, TextOf(id));
        // Four scenes for each skill, two at each level, since Measure spoils the one that it has
        // looked at.
        for (const auto level : {1, kLastLevel})
          out << Format("    level {0,2}: {1}\n", level, TrySkill(arena, general, level, id, log)) << std::flush;
      }
    }
}

}  // namespace game::simulation
