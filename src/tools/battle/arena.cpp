/*
 * Sets up battles outside the game from a short description of the match, or repeats recorded
 * ones. A Matchup is first turned into a config with a map, modifiers and bot plans, then into
 * participants, and both go to a LocalBattle together with the shared rules. The random choices
 * made here follow from the matchup's seed, so the same matchup gives the same setup. Wrong names
 * and numbers end in exceptions that say what is possible.
 */
#include "tools/battle/arena.h"

#include <algorithm>

#include "battle/content/bot_build_orders.h"
#include "battle/content/runtime_config_container.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/core/text.h"
#include "platform/lockstep/math/floating.h"
#include "platform/lockstep/prototype.h"
#include "platform/storage/files.h"

namespace game::simulation {
namespace {

using battle::RuntimeConfigContainerAsset;

// The result refers into the assets, which have to outlive it.
const battle::MapEntry& FindMap(const AssetDatabase& assets, std::string_view scene) {
  std::vector<std::string> known;
  // Stores each name and compares it in one step, so that after a vain search the list for the
  // message is complete.
  for (const auto& entry : RuntimeConfigContainerAsset::Of(assets).maps)
    if (known.emplace_back(entry.SceneName(assets)) == scene) return entry;
  throw KeyNotFoundException(Format("There is no \"{0}\", only {1}.", scene, Join(known, ", ")));
}

}  // namespace

// Works on a copy of the container's config, so the shared one stays as it was for the next
// battle. The rules of the 1X1 mode are applied whatever the map.
RuntimeConfig MakeConfig(const AssetDatabase& assets, std::string_view map, std::int32_t seed) {
  const auto& container = RuntimeConfigContainerAsset::Of(assets);
  auto config = container.Config;
  config.Seed = seed;
  ApplyPlayableMap(config, assets, FindMap(assets, map).AssetGuid,
                   *container.battleModeConfigContainer.GetConfig(battle::BattleMode::PvpMode1X1));
  return config;
}

// The parameter is moved into _assets, so the rules are made from the member. This relies on
// _assets being declared before _rules.
Arena::Arena(std::shared_ptr<const AssetDatabase> assets)
    : _assets(std::move(assets)),
      _rules(std::make_shared<const BattleRules>(_assets)),
      _gameModes(FromJson<battle::GameModes>(
          ReadFile(ContentFolder() / Format("{0}.json", battle::GameModes::AddressedKey)))) {}

LocalBattle Arena::Start(const Matchup& matchup, Simulation::Log log) const {
  // A seed of 5 gives -6 here. The generator is used for the bots' plans first and for the
  // generals after that; another order would change the setups that belong to a seed.
  Random random(~matchup.seed);  // other numbers than those of the battle
  auto config = MakeConfig(*_assets, matchup.map, matchup.seed);
  config.GlobalBattleModifiers = FindModifiers(matchup.gameMode);
  config.isNewTutorial = matchup.isScripted;
  config.chosenBotBuildingOrderIndexes = battle::PrepareBotVariantIndexes(
      *_assets, *_assets->Find(config.botPrototypeRef), [&random] { return ToFloat(random.Next()); });
  return Start(config, MakeParticipants(matchup, random), std::move(log));
}

LocalBattle Arena::Start(const RuntimeConfig& config, const std::vector<Participant>& participants,
                         Simulation::Log log) const {
  return {_rules, config, participants, std::move(log)};
}

// An empty name is allowed and goes on to GetMode, while an unknown one throws with the list of
// the modes there are.
GlobalBattleModifiers Arena::FindModifiers(const std::string& gameMode) const {
  if (!gameMode.empty() && !_gameModes.FindMode(gameMode)) {
    std::vector<std::string> known;
    for (const auto& mode : _gameModes.All()) known.push_back(mode.Key);
    throw KeyNotFoundException(Format("There is no \"{0}\", only {1}.", gameMode, Join(known, ", ")));
  }
  return _gameModes.GetMode(gameMode);
}

// Config and participants come with the recording, but the rules are those of this arena.
LocalBattle Arena::Repeat(const Recording& recording, Simulation::Log log) const {
  return {_rules, recording, std::move(log)};
}

// Without numbers the map is filled, up to the most players that the rules allow, and all of them
// are bots. With 2 players and 1 bot, seat 0 is the bot and seat 1 is played by matchup.others.
std::vector<Participant> Arena::MakeParticipants(const Matchup& matchup, Random& random) const {
  const auto seats = std::min(FindMap(*_assets, matchup.map).MaxPlayers, _rules->mostPlayers);
  const auto players = matchup.players.value_or(seats);
  const auto bots = matchup.bots.value_or(players);
  if (players < 2 || players > seats)
    throw InvalidOperationException(
        Format("A battle takes 2 players at least, and {0} has room for {1}.", matchup.map, seats));
  if (bots > players || std::ssize(matchup.generals) > players)
    throw InvalidOperationException(Format("There are more bots or generals than the {0} players.", players));
  const auto nations = _collection.Nations();
  if (nations.empty()) throw InvalidOperationException("There are no nations.");

  std::vector<Participant> participants;
  for (std::int32_t i = 0; i < players; ++i) {
    // Nations take turns, and change sides with the seed.
    const auto turn = (static_cast<std::uint32_t>(matchup.seed) + static_cast<std::uint32_t>(i)) % nations.size();
    // With two nations and a seed of 3, seat 0 gets nation 1 and seat 1 gets nation 0; a seed of 4
    // swaps them. The sum is unsigned, so a negative seed cannot give a negative index.
    const auto generals = _collection.GeneralsOf(nations[turn]);
    // Drawn even when the matchup names a general for this seat, so that naming one does not shift
    // the draws of the seats after it.
    const auto drawn = static_cast<std::size_t>(random.Next(0, static_cast<std::int32_t>(generals.size())));
    const auto seat = static_cast<std::size_t>(i);
    const auto& general = seat < matchup.generals.size() ? matchup.generals[seat] : generals[drawn];

    // The lists of generals, decks and levels may be shorter than the number of seats. The seats
    // beyond their ends get a drawn general, an empty reference and level 1.
    const auto deck = seat < matchup.ownersOfDecks.size() ? matchup.ownersOfDecks[seat] : AssetRef<EntityPrototype>();
    const Career career{.cardLevel = seat < matchup.levels.size() ? matchup.levels[seat] : 1};
    // Seats alternate between the teams 1 and 2, and the bots take the first seats.
    auto setup =
        _collection.MakePlayer(*_assets, general, static_cast<std::uint8_t>(i % 2 + 1), i < bots, deck, career);
    participants.push_back({.setup = std::move(setup), .playedBy = i < bots ? PlayedBy::Bot : matchup.others});
  }
  return participants;
}

}  // namespace game::simulation
