#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "platform/core/container.h"
#include "startup/audio_initializer.h"
#include "startup/funnel/loading_funnel.h"
#include "startup/intro_view.h"
#include "startup/root_game_controller.h"
#include "ui/windows/critical_service.h"

namespace game {

// The way from the first scene into the game: a list of steps, which stands at the top of the source file. A feature
// that the client lacks is a step without work.
class StartupSequence final : public Object {
 public:
  struct FirstScene {
    Ref<AudioInitializer> audio;
    Ref<IntroView> intro;
    Ref<UIServiceCritical> criticalWindows;
  };

  StartupSequence(std::shared_ptr<Resolver> services, FirstScene scene,
                  std::shared_ptr<LoadingFunnelCollectingData> funnel)
      : _services(std::move(services)), _scene(scene), _funnel(std::move(funnel)) {}

  // Ends with the main state machine, which the token ends. A step that fails ends the way, and the error names it.
  // When the backend turns the client away, the step that connects tells the player why, and stays.
  Task<> Run(CancellationToken end);

 private:
  struct Step;
  struct Stage;
  static const std::vector<Stage>& Stages();

  Task<> Take(Step step);
  void Begin(LoadingFunnelStage stage);

  template <auto Operation>
  auto Call();
  template <auto Operation>
  Task<> Await();
  template <auto Operation>
  Task<> Forget();

  Task<> ShareFunnel();
  Task<> ReportOvertime();
  Task<> LoadMasterBanks();
  Task<> BeginIntro();
  Task<> LoadTexts();
  Task<> InitializeCriticalWindows();
  Task<> EndIntro();
  Task<> LoadDefaultBanks();
  Task<> PrewarmCriticalWindows();
  Task<> PreloadRemoteAssets();
  Task<> InitializeWindowPool();
  Task<> PreloadNextArt();
  Task<> WaitForRemoteAssets();
  Task<> CreateRoot();
  Task<> StartRoot();
  Task<> HandOver();

  const std::shared_ptr<Resolver> _services;
  const FirstScene _scene;
  std::shared_ptr<LoadingFunnelCollectingData> _funnel;
  CancellationToken _end;
  CancellationTokenSource _loading;  // cancelled when the game is reached
  float _progress = 0;               // what the loading bar shows
  Task<> _remoteAssets;
  bool _isLobby = true;
  std::optional<RunnerOf<RootGameController>> _root;
  Task<InstructionPtr> _game;
};

}  // namespace game
