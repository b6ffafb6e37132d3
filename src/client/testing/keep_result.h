/*
 * Takes the place of the game-over state without showing anything: OnStart stores the match data
 * in a static, and Execute reads the map's id from there, so OnStart has to come first.
 */
#pragma once

#include <memory>

#include "battle/session/battle_unload_tools.h"
#include "battle/statistics/match_data.h"
#include "features/game_over/game_over_state.h"
#include "platform/lockstep_view/session_runner.h"
#include "ui/routes/battle_states.h"
#include "ui/routes/lobby_states.h"

namespace game {

// Keeps the battle's result, and then goes to the lobby as the game-over screen does when it is closed.
class KeepResult final : public Implements<IGameOverState> {
 public:
  // Shared by all instances and outlives them. It is null before the first battle ends, and then
  // holds that battle's data until the next OnStart replaces it.
  static inline std::shared_ptr<MatchData> Result;

  explicit KeepResult(std::shared_ptr<Resolver> resolver) : _resolver(std::move(resolver)) {}
  Task<> OnStart(GameOverStatePayload payload, ResourcesPtr, ChildrenPtr, CancellationToken) override {
    Result = payload.MatchData;
    return CompletedTask();
  }
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    // The awaited value is dropped; the wait only holds back the unloading until there is an
    // outcome.
    co_await _resolver->Resolve<game_over::GameOverSession>()->Current.outcome;
    // Reads the static again, so a test mustn't reset Result before this point.
    co_await session::BattleUnloadTools::UnloadBattleAndLoadMeta(Result->matchState.mapId,
                                                                 lockstep::SessionRunner::Default());
    co_return GoTo<IRootLobbyState>(_resolver, RootLobbyStatePayload::Default);
  }

 private:
  const std::shared_ptr<Resolver> _resolver;
};

}  // namespace game
