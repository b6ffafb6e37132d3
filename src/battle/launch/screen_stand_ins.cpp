#include "battle/contracts/battle_loading_screen.h"
#include "battle/contracts/battle_mode_provider.h"
#include "battle/contracts/chapter_loading_screen.h"
#include "battle/launch/registration.h"
#include "battle/session/battle_unload_tools.h"
#include "battle/session/gameplay_stopwatch.h"
#include "battle/statistics/match_data.h"
#include "framework/assets/view_loader.h"
#include "framework/controllers_tree/controller_registration.h"
#include "meta/server/meta_server.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/scene/component_classes.h"
#include "ui/popups/loading_screen.h"
#include "ui/routes/battle_states.h"
#include "ui/routes/lobby_states.h"

namespace game::launch {
namespace {

using battle::BattleMode;

class PlainLoadingScreen final
    : public Implements<battle::IBattleLoadingScreen, battle::ISplitMatchmakingPoolNotification> {
 public:
  Task<> Show(bool isAnimated) override { return UIServiceCritical::Show(Window(), isAnimated); }
  Task<> Hide(bool isAnimated) override { return UIServiceCritical::Hide(Window(), isAnimated); }
  void Setup(bool, BattleMode, bool, int) override {}
  void Setup(int) override {}
  void EnableCancelButton(bool) override {}
  void SetOnClickCancel(std::function<Task<>()>) override {}
  Task<> ShowOpponents(std::string, battle::BattleProfiles, int, BattleMode) override { return CompletedTask(); }
  Task<> ShowMapTutorial(float, CancellationToken) override { return CompletedTask(); }
  bool PoolWasSplited() const override { return false; }

 private:
  static Type Window() { return Type::Of<LoadingScreenMainUIWindowCritical>(); }
};

class ReturnToLobbyState final : public Implements<IGameOverState> {
 public:
  explicit ReturnToLobbyState(std::shared_ptr<Resolver> resolver) : _resolver(std::move(resolver)) {}

  Task<> OnStart(GameOverStatePayload payload, ResourcesPtr, ChildrenPtr, CancellationToken) override {
    const auto& match = *payload.MatchData;
    const bool isEasyGame = session::GameplayStopwatch::Instance()->IsEasyGame();
    co_await (match.isDefeat ? MetaServer::LoseMatch(match.matchStatistics, match.matchState)
                             : MetaServer::WinMatch(match.matchStatistics, match.matchState, isEasyGame, 0));
  }

  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    co_await session::BattleUnloadTools::UnloadBattleAndLoadMeta(
        BattleServices::Get<battle::IBattleModeProvider>()->CurrentMapName, lockstep::SessionRunner::Default());
    co_return GoTo<IRootLobbyState>(_resolver, RootLobbyStatePayload::Default);
  }

 private:
  const std::shared_ptr<Resolver> _resolver;
};

}  // namespace

// Templates know it by its name, so it stands outside the unnamed namespace.
class EmptyChapterLoadingScreen final : public Component, public Implements<battle::IChapterLoadingScreen> {
 public:
  Task<> Show(std::string, int, LoadingScreenData) override { return CompletedTask(); }
  void StartNextLoadingStep(float) override {}
  void SetStepProgress(float) override {}
  void StopFakeLoader() override {}
  Task<> Hide() override { return CompletedTask(); }
};

void RegisterBattleScreenStandIns(ContainerBuilder& builder) {
  builder.Register<PlainLoadingScreen>(Lifetime::Singleton).AsImplementedInterfaces();
  RegisterController<ReturnToLobbyState>(builder);
  ComponentClasses::Register<EmptyChapterLoadingScreen>();
  RegisterViewLoader<EmptyChapterLoadingScreen, battle::IChapterLoadingScreen>(builder, "EmptyChapterLoadingScreen");
}

}  // namespace game::launch
