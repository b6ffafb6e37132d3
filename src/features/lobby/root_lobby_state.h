#pragma once

#include "meta/server/of_player.h"
#include "platform/core/cancellation.h"
#include "ui/routes/lobby_states.h"

namespace game {
class IAssetProvider;
class IBattleMusicPlayer;
class IFeatureFlags;
class ILobbyHangar;
class IMusicConfig;
class IMusicPlayer;
class IMusicProtoConfigCache;
class INewTutorialFacade;
class PlayerTeam;
}  // namespace game
namespace game::events {
class DrawFeaturedItemsCacher;
class LeaderboardStatusChecker;
}  // namespace game::events

namespace game::lobby {

// Leaves the machine where it is when a state is cancelled, as it is when another one takes its place.
class NoneDefaultStateMachineErrorHandler final : public Implements<IStateMachineErrorHandler> {
 public:
  InstructionPtr ProcessException(const std::exception_ptr& exception) override;
  void ProcessExceptionAtStopOrDispose(const std::exception_ptr&) override {}
};

// Holds the whole lobby: its scene, its music, and the state machine in which every screen runs above the main menu. It
// ends when one of them leaves for a battle.
class RootLobbyState final : public Implements<IRootLobbyState> {
 public:
  static constexpr auto MetaBankRefContainerAddress = "Audio/LobbyBanks";

  RootLobbyState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IAssetProvider> assetProvider,
                 std::shared_ptr<IMusicPlayer> musicPlayer, std::shared_ptr<IMusicConfig> musicConfig,
                 std::shared_ptr<IBattleMusicPlayer> battleMusicPlayer,
                 std::shared_ptr<IMusicProtoConfigCache> musicConfigCache, std::shared_ptr<IFeatureFlags> featureFlags,
                 std::shared_ptr<INewTutorialFacade> tutorials, std::shared_ptr<PlayerTeam> team,
                 std::shared_ptr<events::DrawFeaturedItemsCacher> featuredItems,
                 std::shared_ptr<events::LeaderboardStatusChecker> leaderboards, std::shared_ptr<ILobbyHangar> hangar);

  // The provider whose assets last as long as the lobby; null outside it.
  static std::shared_ptr<IAssetProvider> AssetProvider();

  Task<> OnInitialize(ResourcesPtr resources, CancellationToken token) override;
  // Leaves the loading screen up, for the main menu to hide.
  Task<> OnStart(RootLobbyStatePayload payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override;
  Task<InstructionPtr> Execute(ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override;
  Task<> OnStop(CancellationToken token) override;

 private:
  Task<> LoadLobbySceneAsync();
  Task<> LoadAudioBanksAsync(CancellationToken token);
  Task<> StopBattleMusic(CancellationToken token);

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<IAssetProvider> _assetProvider;
  const std::shared_ptr<IMusicPlayer> _musicPlayer;
  const std::shared_ptr<IMusicConfig> _musicConfig;
  const std::shared_ptr<IBattleMusicPlayer> _battleMusicPlayer;
  const std::shared_ptr<IMusicProtoConfigCache> _musicConfigCache;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const std::shared_ptr<INewTutorialFacade> _tutorials;
  const std::shared_ptr<PlayerTeam> _team;
  const std::shared_ptr<events::DrawFeaturedItemsCacher> _featuredItems;
  const std::shared_ptr<events::LeaderboardStatusChecker> _leaderboards;
  const std::shared_ptr<ILobbyHangar> _hangar;
  RootLobbyStatePayload _payload;
  LastPlayer _player;
  CancellationTokenSource _ofPlayer;  // ends his screens when another player logs in
};

}  // namespace game::lobby
