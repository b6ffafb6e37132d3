/*
 * Pits squads of two nations against each other on bare ground and prints how much health is left
 * on either side. Field prepares the content once and lists the fighters; FightAll spreads the
 * pairs over threads, and Field::Fight gives each fight a battle of its own, in which two Army
 * objects stand for the two sides. Armies act on the frame directly between ticks instead of
 * sending inputs. Within a fight the order matters: the first army takes its stance, the second
 * one appears, then both healths are read as the measure for the result. The threads share Field,
 * the list of fighters and the log.
 */
#include "tools/battle/duels.h"

#include <algorithm>
#include <atomic>
#include <future>
#include <mutex>
#include <ostream>
#include <thread>
#include <vector>

#include "battle/content/battle_content.h"
#include "platform/core/format.h"
#include "platform/lockstep/math/floating.h"
#include "platform/lockstep/prototype.h"
#include "platform/lockstep/transform.h"
#include "simulation/covers/commands.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/model/map.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/weapons/targets.h"
#include "tools/battle/arena.h"

namespace game::simulation {
namespace {

constexpr std::string_view kOpenGround = "Battle/Maps/OpenGround/Map";
constexpr std::int32_t kLeastSupply = 150;  // of an army
constexpr FP kPlace = 20;                   // from the middle
// How far a target may stray from the position that a squad was last sent to before Army::Attack
// sends it anew.
constexpr FP kNear = 5;
constexpr std::int32_t kLongestFight = 150;  // in seconds

// Attacking squads get new orders every half second of a fight. The other two stances are taken
// once, in Army's constructor, and then held.
enum class Stance { Attacking, Deployed, InTrenches };

// A kind of squad, and what it does in a fight.
struct Fighter {
  std::string nation;
  std::string kind;
  // Points into the assets that Field holds, so a Fighter must not outlive the Field that listed
  // it.
  const RecruitConfig::SquadInfo* card;
  Stance stance;

  std::string Describe() const {
    return kind + (stance == Stance::Deployed ? ", deployed" : stance == Stance::InTrenches ? ", in trenches" : "");
  }
};

// The fewest squads of either kind that cost the same but for a tenth.
std::pair<std::int32_t, std::int32_t> EvenNumbers(std::int32_t price, std::int32_t otherPrice) {
  // The second number is the one whose cost comes nearest to the sum. With prices 40 and 70, four
  // squads cost 160 against 140 for two, and 20 is more than a tenth; five cost 200 against 210
  // for three, so the answer is 5 and 3. The rounding is off by half of otherPrice at most, so the
  // loop ends at the latest once the sum is five times otherPrice and has reached kLeastSupply.
  // Both prices must be above zero.
  for (std::int32_t count = 1;; ++count) {
    const auto sum = count * price;
    const auto others = (sum + otherPrice / 2) / otherPrice;
    if (sum >= kLeastSupply && std::abs(sum - others * otherPrice) * 10 <= sum) return {count, others};
  }
}

// The squads of one player in one fight. It keeps references to entities and looks the squads up
// again each time, since a squad may be gone after any tick. The frame must outlive it.
class Army {
 public:
  Army(Frame& frame, PlayerRef player, const Fighter& fighter, std::int32_t count) : _frame(frame), _player(player) {
    // Player 0 stands at -20 and player 1 at 20, turned by half a circle from each other, so 40
    // lie between them.
    const FP side = player.Index() == 0 ? -1 : 1;
    for (std::int32_t i = 0; i < count; ++i) {
      // Spreads the squads evenly around the middle, 8 apart: three of them stand at -8, 0 and 8,
      // a single one at 0.
      const FPVector3 place{(i * 2 - count + 1) * 4, 0, kPlace * side};
      _squads.push_back(InstantiateUnitSquad(_frame, fighter.card->squadAsset,
                                             {.player = player,
                                              .position = place,
                                              .rotation = FPQuaternion::Yaw(side < 0 ? 0 : 180),
                                              .destination = place,
                                              .findFreeSpawnPoint = false}));
      if (fighter.stance == Stance::InTrenches) DigIn(_squads.back(), place);
    }
    if (fighter.stance == Stance::Deployed) Order(_squads, &SwitchDeploymentModeCommand::deployed, true);
  }

  FP Health() const {
    FP health;
    for (const auto entity : _squads)
      if (const auto* const squad = _frame.Get<Squad>(entity)) health += Max(squad->health, 0);
    return health;
  }

  // Each squad that has nobody to fight attacks the nearest enemy, or goes there while he is out of sight.
  void Attack(const Army& enemy) {
    for (const auto entity : _squads) {
      const auto* const squad = _frame.Get<Squad>(entity);
      // A squad keeps its target as long as that entity exists, so that repeated calls don't
      // interrupt a fight that is under way.
      if (!squad || (squad->activeCommand == UnitCommand::Attack && _frame.IsValid(squad->activeCommandTarget)))
        continue;
      // Squads without health are no targets. If none is left, the remaining squads have nothing
      // to do either, hence the return.
      const auto target = enemy.Nearest(PositionOf(entity));
      if (!target) return;
      if (const auto leader = _frame.Get<Squad>(target)->leader; IsInViewRange(_frame, entity, leader))
        Order({entity}, &AttackUnit::unitRef, leader);
      else if (Distance(PositionOf(target), squad->activeCommandPosition) > kNear)
        Order({entity}, &MoveCommand::target, PositionOf(target));
    }
  }

 private:
  template <class C, class Field>
  void Order(std::vector<EntityRef> squads, Field C::* field, std::type_identity_t<Field> value) {
    // Fills in the squads and one field, and executes the command at once, without a tick in
    // between. The type of the value isn't deduced, so it converts to that of the field. Commands
    // that have attackAllowed get it set, the others compile without it.
    C command;
    command.selected = std::move(squads);
    command.*field = value;
    if constexpr (requires { command.attackAllowed; }) command.attackAllowed = true;
    command.Execute(_frame, _player);
  }
  FPVector3 PositionOf(EntityRef entity) const { return _frame.Get<Transform3D>(entity)->position; }

  void DigIn(EntityRef squad, FPVector3 place) {
    // Each squad gets a trench of its own. It has to be in place before the order, which is
    // executed right away.
    const auto trench = _frame.Create(AssetRef<EntityPrototype>::Parse("Battle/Places/Trench"));
    _frame.Get<Transform3D>(trench)->position = place;
    Order({squad}, &InCoverCommand::coverEntity, trench);
  }

  EntityRef Nearest(FPVector3 place) const {
    EntityRef nearest;
    // Stays a null reference if no squad has health left, which Attack checks. Of two squads
    // equally far away the earlier one wins.
    FP least = FP::kUsableMax;
    for (const auto entity : _squads)
      if (const auto* const squad = _frame.Get<Squad>(entity); squad && squad->health > 0) {
        const auto distance = Distance(PositionOf(entity), place);
        if (distance < least) least = distance, nearest = entity;
      }
    return nearest;
  }

  Frame& _frame;
  const PlayerRef _player;
  std::vector<EntityRef> _squads;
};

// What all fights have in common. After the constructor it is used through const methods, from
// several threads at a time; whatever changes in a fight belongs to the LocalBattle that Fight
// creates.
class Field {
 public:
  explicit Field(Simulation::Log log) : _log(std::move(log)) {
    auto map = std::make_unique<Map>(nullptr);
    // The open ground starts from Coastlane's geometry and loses its regions and every collider
    // but the ground. It is added under the path that Fight puts into its config, so it has to be
    // there before the first fight.
    map->geometry = _assets->Find(MakeConfig(*_assets, "Coastlane", 1).Map)->geometry;
    map->geometry.regions.clear();
    std::erase_if(map->geometry.colliders, [](const auto& collider) { return collider.name != "ground"; });
    _assets->Add(std::string(kOpenGround), std::move(map));
  }

  // All that can be recruited, in each stance that it can take.
  std::vector<Fighter> Fighters() const {
    std::vector<Fighter> fighters;
    for (const auto& nation : _collection.Nations())
      for (const auto recruit :
           _assets->Find<RecruiterConfig>(Format("Battle/Units/{0}/Recruits", nation))->info.squads) {
        const auto& card = _assets->Find(recruit)->info;
        const auto& squad = *_assets->Find(card.descriptionAsset);
        const auto add = [&](Stance stance) {
          // Drops the nation and the separator from the id: for nation usa, usa_infantry becomes
          // infantry.
          fighters.push_back({nation, squad.metaConnector.id.substr(nation.size() + 1), &card, stance});
        };
        add(Stance::Attacking);
        // Whether a squad can deploy is read from its first unit, whether it can enter cover from
        // the prototype of the squad itself.
        if (_assets->Find(squad.Units.front())->Has<UnitDeployment>()) add(Stance::Deployed);
        if (_assets->Find(card.squadAsset)->Has<Coverable>()) add(Stance::InTrenches);
      }
    return fighters;
  }

  // What is left of the first one's health less what is left of the second one's, from 1 to -1.
  FP Fight(const Fighter& first, const Fighter& second, std::int32_t seed) const {
    auto config = MakeConfig(*_assets, "Coastlane", seed);
    config.Map = AssetRef<Map>::Parse(kOpenGround);
    LocalBattle battle(_rules, config, {MakePlayer(first, 1), MakePlayer(second, 2)}, _log);
    auto& frame = battle.Stage();
    while (frame.Globals<Globals>().gameState < GameState::Battle) battle.Advance();
    frame.Globals<Globals>().freezeVictoryPoints = true;
    const auto run = [&](FP seconds) {
      // The end is fixed before the first tick, so the run lasts for so many seconds of battle
      // time from now on, rounded up to whole ticks.
      for (const auto end = frame.GameTime() + seconds; frame.GameTime() < end;) battle.Advance();
    };

    const auto [count, others] = EvenNumbers(first.card->price.supply, second.card->price.supply);
    Army army(frame, PlayerRef(0), first, count);
    // Gives the first army eight seconds to deploy or to get into its trenches while there is no
    // enemy on the field yet.
    if (first.stance != Stance::Attacking) run(8);
    Army enemies(frame, PlayerRef(1), second, others);
    run(0.2_fp);
    // Both sums are taken after the short run and before the first orders. They are the divisors
    // of the result: if the first army ends with 60 of 100 and the second one with nothing, the
    // fight counts 0.6.
    const auto whole = army.Health();
    const auto wholeOfEnemies = enemies.Health();
    for (const auto end = frame.GameTime() + kLongestFight;
         frame.GameTime() < end && army.Health() > 0 && enemies.Health() > 0; run(0.5_fp)) {
      // A deployed or entrenched army gets no orders here, which would make it leave its place.
      // The second army attacks in any case, as Meet admits no other stance for it.
      if (first.stance == Stance::Attacking) army.Attack(enemies);
      enemies.Attack(army);
    }
    // Ranks that were won meanwhile give more health than there was.
    return Min(army.Health() / whole, 1) - Min(enemies.Health() / wholeOfEnemies, 1);
  }

 private:
  Participant MakePlayer(const Fighter& fighter, std::uint8_t team) const {
    auto player = _collection.MakePlayer(*_assets, _collection.GeneralsOf(fighter.nation).front(), team, false);
    // Without passive skills and skills of cards, the general chosen and the deck add none of
    // these to the comparison.
    player.general.passiveSkills = {};
    for (auto& card : player.cards) card.skills.clear();
    return {.setup = player};  // no bot has been asked for, so nobody gives orders
  }

  // Has to be declared before _rules, which is made from it.
  const std::shared_ptr<AssetDatabase> _assets = LoadBattleContent();
  const std::shared_ptr<const BattleRules> _rules = std::make_shared<const BattleRules>(_assets);
  const Collection _collection{ContentFolder()};
  const Simulation::Log _log;
};

// What Field::Fight says of two of them, on average and in %.
using Results = std::vector<std::vector<double>>;

bool Meet(const Fighter& first, const Fighter& second) {
  // Two attacking kinds therefore meet twice, once as row and once as column. A pair with a
  // deployed or entrenched kind is fought once, with that kind as the row.
  return first.nation != second.nation && second.stance == Stance::Attacking;
}

Results FightAll(const Field& field, const std::vector<Fighter>& fighters, std::int32_t fights, std::int32_t seed) {
  // Pairs that don't meet keep their 0.
  Results results(fighters.size(), std::vector<double>(fighters.size()));
  std::atomic<std::size_t> begun = 0;
  const auto fightInTurn = [&] {
    // Each thread draws the next number until all cells are given out. With 10 fighters, 23 is row
    // 2, column 3. No two threads draw the same cell, so they write to the results without a lock.
    for (std::size_t next = 0; (next = begun++) < fighters.size() * fighters.size();) {
      const auto row = next / fighters.size();
      const auto column = next % fighters.size();
      if (!Meet(fighters[row], fighters[column])) continue;
      FP left;
      // Every pair runs through the same seeds, whichever thread takes it. Fights that leave 0.5
      // and 0.1 give 30. At least one fight is needed, as their number divides the sum.
      for (std::int32_t i = 0; i < fights; ++i) left += field.Fight(fighters[row], fighters[column], seed + i);
      results[row][column] = ToDouble(left) / fights * 100;
    }
  };
  std::vector<std::future<void>> cores(std::max(1U, std::thread::hardware_concurrency()));
  for (auto& core : cores) core = std::async(std::launch::async, fightInTurn);
  // Waits for the thread and passes on an exception thrown in it.
  for (auto& core : cores) core.get();
  return results;
}

}  // namespace

void MeasureDuels(std::int32_t fights, std::int32_t seed, std::ostream& out, const Simulation::Log& log) {
  // Fights on all threads log through this one function, so the lock keeps their lines apart. The
  // caller may pass an empty log.
  std::mutex logging;
  const Field field([&](Severity severity, const std::string& text) {
    const std::scoped_lock lock(logging);
    if (log) log(severity, text);
  });
  const auto fighters = field.Fighters();
  const auto results = FightAll(field, fighters, fights, seed);

  out << "What is left of the row's army less what is left of the column's, in % of their health. Both cost the "
         "same.\n";
  for (std::size_t row = 0; row < fighters.size(); ++row) {
    const auto& fighter = fighters[row];
    // Heading and rows go through the same function and skip the same columns, so a cell stands
    // under its opponent's name.
    const auto write = [&](const std::string& name, const auto& cell) {
      out << Format("{0,-27}", name);
      for (std::size_t column = 0; column < fighters.size(); ++column)
        if (Meet(fighter, fighters[column])) out << " " << cell(column);
      out << "\n";
    };
    // Relies on Fighters listing the kinds nation by nation: a new heading begins wherever the
    // nation changes.
    if (row == 0 || fighters[row - 1].nation != fighter.nation)
      write("\n" + fighter.nation, [&](auto column) { return Format("{0,8}", fighters[column].kind.substr(0, 8)); });
    write(fighter.Describe(), [&](auto column) { return Format("{0,8:F0}", results[row][column]); });
  }

  out << "\nWhom each has to fear most:\n";
  for (std::size_t column = 0; column < fighters.size(); ++column) {
    // Nobody fights against a column with another stance, so there is nothing to compare in it.
    if (fighters[column].stance != Stance::Attacking) continue;
    std::size_t worst = 0;
    for (std::size_t row = 0; row < fighters.size(); ++row)
      if (results[row][column] > results[worst][column]) worst = row;
    out << Format("{0,-27} {1,-37} {2,4:F0}\n", fighters[column].nation + " " + fighters[column].kind,
                  fighters[worst].nation + " " + fighters[worst].Describe(), results[worst][column]);
  }
}

}  // namespace game::simulation
