#include "tools/battle/ladder.h"

#include <ostream>

#include "battle/content/runtime_config_container.h"
#include "platform/core/format.h"
#include "platform/lockstep/prototype.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_helper.h"
#include "simulation/combat/damageable.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"

namespace game::simulation {
namespace {

using BotRef = AssetRef<EntityPrototype>;

constexpr std::int32_t kMostSeconds = 30 * 60;

// All bots of a battle are of one kind, so another one takes the place of the one that is about to begin.
void ReplaceBot(Frame& frame, PlayerRef player, BotRef wanted) {
  const auto old = TryGetBotRef(frame, player);
  frame.Get<PlayerComponent>(old)->value = {};
  frame.Destroy(old);
  const auto entity = frame.Create(wanted);
  frame.Get<PlayerComponent>(entity)->value = player;
  frame.Get<Bot>(entity)->activateTimer = frame.DeltaTime();
  // Its headquarters, as for any other bot.
  const auto headquarters = GetPlayerTeam(frame, player).state.headquartersRef;
  if (auto* const damageable = frame.Get<Damageable>(headquarters))
    PostInitialize(frame, headquarters, *damageable, false);
}

}  // namespace

double CountWins(const Arena& arena, Matchup matchup, std::int32_t battles, std::initializer_list<BotRef> bots,
                 const Simulation::Log& log) {
  double wins = 0;
  matchup.bots = static_cast<std::int32_t>(bots.size());
  matchup.others = PlayedBy::Newcomer;
  for (; battles-- > 0; ++matchup.seed) {
    auto battle = arena.Start(matchup, log);
    auto& frame = battle.Stage();
    while (frame.Globals<Globals>().gameState < GameState::Battle) battle.Advance();
    for (std::int32_t seat = 0; const auto bot : bots) ReplaceBot(frame, PlayerRef(seat++), bot);
    while (battle.Advance() && frame.GameTime() < kMostSeconds) continue;
    wins += battle.Winner() == 0 ? 0.5 : battle.Winner() == 1;
  }
  return wins;
}

void MeasureLadder(const Arena& arena, Matchup matchup, std::int32_t battles, std::ostream& out,
                   const Simulation::Log& log) {
  matchup.players = 2;
  const auto& steps =
      battle::RuntimeConfigContainerAsset::Of(arena.Assets()).botComplexityConfigurationData.dynamicComplexityBots;
  out << Format("{0,-24} {1,14} {2,14}\n", "Bot", "by newcomers", "by the next");
  for (std::size_t i = 0; i < steps.size(); ++i) {
    const auto lost = battles - CountWins(arena, matchup, battles, {steps[i].bot}, log);
    const auto beaten =
        i + 1 == steps.size() ? 0 : CountWins(arena, matchup, battles, {steps[i + 1].bot, steps[i].bot}, log);
    out << Format("{0,-24} {1,12:F0} % {2,12:F0} %\n", arena.Assets().Find(steps[i].bot)->Path(), 100 * lost / battles,
                  100 * beaten / battles)
        << std::flush;
  }
}

}  // namespace game::simulation
