/*
 * Drives a battle from its launch back to the lobby. StartBattle launches it, Surrender ends it
 * through commands, and ExpectLobby or LeaveBattle brings the client back. The steps wait on state
 * that the client itself changes: the battle's cancellation token, the handlers on the state
 * switcher and the window on top. TearDown takes the same ways out for a battle that is left over.
 */
#include "client/testing/battle_journey.h"

#include <algorithm>

#include "battle/content/engine_db.h"
#include "battle/contracts/game_recording.h"
#include "battle/launch/battle_mode_launcher.h"
#include "battle/launch/runtime_config_map_utils.h"
#include "battle/session/battle_unload_tools.h"
#include "framework/locators/global_services.h"
#include "meta/rules/map_selection.h"
#include "meta/server/meta_server.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/scene/scenes.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "simulation/flow/commands.h"
#include "simulation/flow/teams.h"
#include "ui/popups/loading_screen.h"
#include "ui/routes/legacy_state_switcher.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kGameOver = "AnimatedGameOverUIView";

bool IsClientRunning() {
  std::shared_ptr<Resolver> services;
  return GlobalServices::TryGet(services);
}

bool IsInBattleState() {
  return GlobalServices::Get<ILegacyStateSwitcherObserver>()->OnGameOverStateRequested.HasHandlers();
}

}  // namespace

void BattleJourney::StartBattle(battle::BattleMode mode, const std::string& map, const std::string& rules) {
  if (!IsClientRunning()) Start();
  if (!battle::BattleModeExtension::IsContestMode(mode) && mode != battle::BattleMode::CommunityTournaments) {
    auto& owned = MetaServer::Profile()->inventory->maps;
    // The map joins the inventory once, so a second battle on it adds no duplicate. In contest
    // modes and community tournaments the map argument has no effect.
    if (!map.empty() && std::ranges::count(owned, map) == 0) owned.emplace_back(map);
    MapSelectionExt::SetSelectedMapId(map, launch::RuntimeConfigMapUtils::GetBattleMode(mode));
  }
  const auto launch = New<launch::BattleModeLauncher>(mode, rules)->Start(MetaServer::Profile(), MetaServer::Config());
  Until([&] { return launch.IsDone(); }, "the battle's beginning");
  // Passes on the launch's own error, so that a test fails with the cause and not with a later
  // symptom.
  if (const auto error = launch.Error()) std::rethrow_exception(error);
}

bool BattleJourney::IsBattleOpen() { return BattleServices::GetBattleCancellationToken().CanBeCancelled(); }

lockstep::Session& BattleJourney::Game() { return lockstep::SessionRunner::Default()->Game(); }

lockstep::Frame& BattleJourney::Stage() { return const_cast<lockstep::Frame&>(Frame()); }

const lockstep::Recording& BattleJourney::Record() { return BattleServices::Get<battle::GameRecording>()->Record(); }

std::vector<std::unique_ptr<lockstep::Command>> BattleJourney::AllCommands() {
  std::vector<std::unique_ptr<lockstep::Command>> commands;
  // The recording can hold other kinds of input and other players' commands, so both are filtered
  // out before the bytes are read.
  for (const auto& input : Record().inputs)
    if (input.kind == lockstep::InputKind::Command && input.player == Game().LocalPlayers().front())
      commands.push_back(battle::EngineDB::Rules()->commands.Read(input.bytes));
  return commands;
}

void BattleJourney::ClickAt(Vector2 point, PointerButton button) {
  Mouse::Move(point);
  Wait(50ms);
  Mouse::Press(button);
  Wait(50ms);
  // The release lands beside the press: one at (100, 100) ends at (102, 99). What the client takes
  // for a click has to bear that.
  Mouse::Move(point + Vector2{2, -1});
  Wait(50ms);
  Mouse::Release(button);
  Wait(300ms);
}

void BattleJourney::Surrender(bool isOwnTeam) {
  auto players = Game().LocalPlayers();
  if (Game().IsOnline()) players.resize(1);  // The relay takes no orders for bots.
  // Each player is compared with the first one: Win sends the order for those of the other team,
  // Lose for the first player and his allies.
  for (const auto player : players)
    if (simulation::ArePlayersInSameTeam(Frame(), player, players.front()) == isOwnTeam)
      Game().SendCommand(player, simulation::SurrenderCommand());
  Until([] { return !IsInBattleState(); }, "the battle's end");
}

void BattleJourney::LeaveBattle() {
  const auto unload = session::BattleUnloadTools::UnloadBattleAndLoadMeta(
      BattleServices::Get<battle::IBattleModeProvider>()->CurrentMapName, lockstep::SessionRunner::Default());
  Until([&] { return unload.IsDone(); }, "the battle's unload");
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToLobby();
  ExpectLobby();
}

void BattleJourney::ExpectLobby() {
  // Either the battle is unloaded already or the game-over screen is on top; only the second case
  // has buttons to click.
  Until([this] { return !IsBattleOpen() || TopWindow() == kGameOver; }, "the battle's result");
  if (IsBattleOpen()) {
    if (!Find("RewardsPage")) Click("ContinueButton");
    Click("ExitButton");
  }
  Until(
      [] {
        // A closed battle isn't enough: its scene and the loading screen must be gone too, and
        // something must listen for state requests, or the next route would have no receiver.
        return !IsBattleOpen() && !Scenes::Find(session::kBattleScene) &&
               UIServiceCritical::Get<LoadingScreenMainUIWindowCritical>()->Shown() != true &&
               GlobalServices::Get<ILegacyStateSwitcherObserver>()->OnStateRequested.HasHandlers();
      },
      "the lobby");
}

void BattleJourney::TearDown() {
  // IsClientRunning comes first because the other checks ask the client's services. LeaveBattle
  // handles a battle in play and itself ends in the lobby, so the next line then finds nothing
  // open. That line is for a battle past its game-over request, and is left out after a failure.
  if (IsClientRunning() && IsInBattleState() && IsBattleOpen()) LeaveBattle();
  if (IsClientRunning() && IsBattleOpen() && !HasFailure()) ExpectLobby();
  Journey::TearDown();
  if (const auto runner = lockstep::SessionRunner::Default()) runner->Shutdown();
  BattleServices::DeInitialise();
}

}  // namespace game
