#include "tools/battle/arena.h"

#include <algorithm>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/lockstep/prototype.h"
#include "simulation/bot/building_order.h"
#include "simulation/bot/building_order_data.h"

namespace game::simulation {
namespace {

// For each variant of the bots' build order, the entry that they follow in this battle.
std::vector<std::uint8_t> DrawBuildingOrders(const AssetDatabase& assets, const RuntimeConfig& config, Random& random) {
  const auto* const bot = assets.Find(config.botPrototypeRef);
  const auto* const manager = bot ? bot->Get<EntityBuildingManager>() : nullptr;
  const auto* const variants = manager ? assets.Find(manager->buildingOrderVariants) : nullptr;
  std::vector<std::uint8_t> drawn;
  if (!variants) return drawn;
  for (const auto& variant : variants->buildingOrderVariants) {
    const auto number = random.Next();
    const auto entry = std::ranges::find_if(variant.entries, [&](const auto& other) { return other.value > number; });
    drawn.push_back(static_cast<std::uint8_t>(entry == variant.entries.end() ? 0 : entry - variant.entries.begin()));
  }
  return drawn;
}

}  // namespace

Arena::Arena(std::shared_ptr<const AssetDatabase> assets)
    : _assets(std::move(assets)),
      _rules(std::make_shared<const BattleRules>(_assets)),
      _settings(BattleSettings::Of(*_assets)) {}

LocalBattle Arena::Start(const Matchup& matchup, Simulation::Log log) const {
  Random random(~matchup.seed);  // other numbers than those of the battle
  auto config = _settings.MakeConfig(matchup.map, matchup.seed);
  config.isNewTutorial = matchup.isScripted;
  config.chosenBotBuildingOrderIndexes = DrawBuildingOrders(*_assets, config, random);
  return {_rules, config, MakeParticipants(matchup, random), std::move(log)};
}

LocalBattle Arena::Repeat(const Recording& recording, Simulation::Log log) const {
  return {_rules, recording, std::move(log)};
}

std::vector<Participant> Arena::MakeParticipants(const Matchup& matchup, Random& random) const {
  const auto seats = std::min(_settings.FindMap(matchup.map).players, _rules->mostPlayers);
  const auto players = matchup.players.value_or(seats);
  const auto bots = matchup.bots.value_or(players);
  if (players < 2 || players > seats)
    throw InvalidOperationException(
        Format("A battle takes 2 players at least, and {0} has room for {1}.", matchup.map, seats));
  if (bots > players || std::ssize(matchup.generals) > players)
    throw InvalidOperationException(Format("There are more bots or generals than the {0} players.", players));
  if (_settings.nations.empty()) throw InvalidOperationException("There are no nations.");

  std::vector<Participant> participants;
  for (std::int32_t i = 0; i < players; ++i) {
    // Nations take turns, and change sides with the seed.
    const auto turn =
        (static_cast<std::uint32_t>(matchup.seed) + static_cast<std::uint32_t>(i)) % _settings.nations.size();
    const auto& nation = std::next(_settings.nations.begin(), static_cast<std::ptrdiff_t>(turn))->first;
    const auto generals = _collection.GeneralsOf(nation);
    if (generals.empty()) throw InvalidOperationException(Format("The nation {0} has no generals.", nation));
    const auto drawn = static_cast<std::size_t>(random.Next(0, static_cast<std::int32_t>(generals.size())));
    const auto seat = static_cast<std::size_t>(i);
    const auto& general = seat < matchup.generals.size() ? matchup.generals[seat] : generals[drawn];

    auto setup = _collection.MakePlayer(*_assets, NationOf(general), general, static_cast<std::uint8_t>(i % 2 + 1));
    setup.activateBot = i < bots;
    participants.push_back({.setup = std::move(setup), .isDrill = i >= bots});
  }
  return participants;
}

std::string Arena::NationOf(const std::string& general) const {
  std::string known;
  for (const auto& [nation, info] : _settings.nations)
    for (const auto& id : _collection.GeneralsOf(nation)) {
      if (id == general) return nation;
      known += (known.empty() ? "" : ", ") + id;
    }
  throw KeyNotFoundException(Format("There is no \"{0}\", only {1}.", general, known));
}

}  // namespace game::simulation
