/*
 * Lets bots fight whole battles and turns the winners into a table in percent. MeasureLadder asks
 * CountWins twice for each step, once against a newcomer and once with the bot above in the first
 * seat. CountWins shares the battles out among threads by their seeds, and WinsOfFirst fights one
 * of them: it waits for the battle to begin, swaps in the wanted bots and plays on to the end or
 * the time limit.
 */
#include "tools/battle/ladder.h"

#include <algorithm>
#include <atomic>
#include <future>
#include <mutex>
#include <ostream>
#include <thread>
#include <vector>

#include "battle/content/runtime_config_container.h"
#include "platform/core/errors.h"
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
  // The old bot gives up the player before the new one gets him, so that no two bots belong to
  // him.
  frame.Get<PlayerComponent>(old)->value = {};
  frame.Destroy(old);
  const auto entity = frame.Create(wanted);
  frame.Get<PlayerComponent>(entity)->value = player;
  // One tick, so the new bot starts almost at once.
  frame.Get<Bot>(entity)->activateTimer = frame.DeltaTime();
  // Its headquarters, as for any other bot.
  const auto headquarters = GetPlayerTeam(frame, player).state.headquartersRef;
  if (auto* const damageable = frame.Get<Damageable>(headquarters))
    PostInitialize(frame, headquarters, *damageable, false);
}

double WinsOfFirst(const Arena& arena, const Matchup& matchup, std::initializer_list<BotRef> bots,
                   const Simulation::Log& log) {
  auto battle = arena.Start(matchup, log);
  auto& frame = battle.Stage();
  while (frame.Globals<Globals>().gameState < GameState::Battle) battle.Advance();
  // Seats are filled in the order of the list. With a single bot, the second seat stays with the
  // newcomer.
  for (std::int32_t seat = 0; const auto bot : bots) ReplaceBot(frame, PlayerRef(seat++), bot);
  while (battle.Advance() && frame.GameTime() < kMostSeconds) continue;
  // Winner 0 means that nobody has lost, as when time runs out, and counts half for each side.
  // Team 1 is that of the first bot.
  return battle.Winner() == 0 ? 0.5 : battle.Winner() == 1;
}

}  // namespace

double CountWins(const Arena& arena, Matchup matchup, std::int32_t battles, std::initializer_list<BotRef> bots,
                 const Simulation::Log& log) {
  matchup.bots = static_cast<std::int32_t>(bots.size());
  matchup.others = PlayedBy::Newcomer;
  matchup.ownersOfDecks = bots;
  // Both seats need an owner for their deck, even if just one bot plays.
  if (bots.size() == 1) matchup.ownersOfDecks.push_back(*bots.begin());  // A newcomer of that bot's league.
  std::mutex logging;
  const Simulation::Log sharedLog = [&](Severity severity, const std::string& text) {
    const std::scoped_lock lock(logging);
    if (log) log(severity, text);
  };
  std::atomic<std::int32_t> begun = 0;
  // Each thread works on its own copy of the matchup, because it changes the seed for every
  // battle.
  const auto fightInTurn = [&, matchup]() mutable {
    double wins = 0;
    // The shared counter gives each battle a seed of its own. From seed 7, three battles use 7, 8
    // and 9; whoever draws 10 stops. The set of battles is the same for any number of threads.
    for (const auto first = matchup.seed; (matchup.seed = first + begun++) < first + battles;)
      wins += WinsOfFirst(arena, matchup, bots, sharedLog);
    return wins;
  };
  std::vector<std::future<double>> cores(std::max(1U, std::thread::hardware_concurrency()));
  for (auto& core : cores) core = std::async(std::launch::async, fightInTurn);
  double wins = 0;
  for (auto& core : cores) wins += core.get();
  return wins;
}

void MeasureLadder(const Arena& arena, Matchup matchup, std::int32_t battles, std::optional<std::int32_t> onlyStep,
                   std::ostream& out, const Simulation::Log& log) {
  matchup.players = 2;
  const auto& steps =
      battle::RuntimeConfigContainerAsset::Of(arena.Assets()).botComplexityConfigurationData.dynamicComplexityBots;
  // A negative step turns into a huge number here and is refused too.
  if (onlyStep && static_cast<std::size_t>(*onlyStep) > steps.size())
    throw InvalidOperationException(Format("The ladder has only {0} steps.", steps.size()));
  out << Format("{0,-24} {1,14} {2,14}\n", "Bot", "by newcomers", "by the next");
  for (std::size_t i = 0; i < steps.size(); ++i) {
    if (onlyStep && static_cast<std::size_t>(*onlyStep) != i + 1) continue;
    // Half wins carry over: with 12 wins and one draw in 20 battles, CountWins gives 12.5, so 7.5
    // are lost, or 37.5 %.
    const auto lost = battles - CountWins(arena, matchup, battles, {steps[i].bot}, log);
    // The harder bot comes first, so these are its wins over this step. The last step has nobody
    // above it and shows 0.
    const auto beaten =
        i + 1 == steps.size() ? 0 : CountWins(arena, matchup, battles, {steps[i + 1].bot, steps[i].bot}, log);
    out << Format("{0,-24} {1,12:F0} % {2,12:F0} %\n", arena.Assets().Find(steps[i].bot)->Path(), 100 * lost / battles,
                  100 * beaten / battles)
        << std::flush;
  }
}

}  // namespace game::simulation
